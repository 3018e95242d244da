/*
 * Measures what polygon meshes cost: heap per triangle, removing all faces, welding and
 * triangulating. run builds inputs of several sizes and passes them through measure, which
 * prepares fresh input for each run and scales the best time by the number of corners. As long as
 * the work grows in step with the size, the times per corner stay level from one size to the next.
 */
import { Vector3 } from "../engine/core/math";
import { bufferGeometryToStructured } from "../engine/geometry/conversions";
import { StructuredGeometry } from "../engine/geometry/polygonMesh/structuredGeometry";
import { Vertex } from "../engine/geometry/polygonMesh/vertex";
import { weld } from "../engine/geometry/polygonMesh/welding/weld";
import { makeGrid } from "../engine/geometry/testing/testMeshes";
import { getTriangulatedIndices } from "../engine/geometry/triangulation";
import { bestTime } from "./support/bestTime";
import { makeGeometry, makeTorus } from "./support/torus";

/** Triangles in the XY plane that touch, but share no vertices: what importers of triangle soups hand over. */
function makeSoup(cornerCount: number): StructuredGeometry {
  const mesh = new StructuredGeometry();
  // Each cell has two triangles and so six corners. The count is met only roughly: 10,000 corners
  // give a side of 41 and thus 10,086 corners.
  const side = Math.round(Math.sqrt(cornerCount / 6));
  for (let cell = 0; cell < side * side; cell++) {
    const [x, y] = [cell % side, Math.floor(cell / side)];
    mesh.addFaceFromVertices(null, [new Vertex(x, y), new Vertex(x + 1, y), new Vertex(x + 1, y + 1)]);
    mesh.addFaceFromVertices(null, [new Vertex(x, y), new Vertex(x + 1, y + 1), new Vertex(x, y + 1)]);
  }
  return mesh;
}

/** An outline that is reflex at every second corner. */
function makeStar(cornerCount: number): Vector3[] {
  return Array.from({ length: cornerCount }, (_, i) => {
    const angle = (2 * Math.PI * i) / cornerCount;
    // Even with ten corners, the line between two neighbouring outer corners passes the centre at
    // 100 · cos 36° = 80.9, so an inner corner at 80 is still reflex. With eight it would pass at
    // 70.7, and the outline would be convex there.
    const radius = i % 2 === 0 ? 100 : 80;
    return new Vector3(radius * Math.cos(angle), radius * Math.sin(angle), 0);
  });
}

/** Microseconds per corner, the best of some runs; each run gets fresh input. */
function measure<T>(runs: number, cornerCount: number, prepare: () => T, task: (input: T) => void): number {
  const best = bestTime(runs, () => {
    // Prepared in the outer function, apart from the task that is returned to be timed.
    const input = prepare();
    return () => task(input);
  });
  // The factor turns milliseconds into microseconds: 50 ms for 10,000 corners are 5 µs each.
  return (1000 * best) / cornerCount;
}

function removeFacesFromFront(mesh: StructuredGeometry): void {
  while (mesh.facesSet.size > 0) {
    // Asks the set for its first face anew after each removal, so a cost that builds up with the
    // faces already removed shows in the time. The loop ends only because removeFace takes the
    // face out of this set.
    const [first] = mesh.facesSet;
    mesh.removeFace(null, first);
  }
}

/** The heap that a mesh of separate triangles with smooth normals and one UV set retains. */
function measureBytesPerTriangle(): number {
  const geometry = makeGeometry(makeTorus(200_000));
  // This and the normals are dealt with before the first reading, so the difference covers the
  // conversion and not the source geometry.
  geometry.triangulations = null;
  geometry.computeSmoothNormals(40);
  const getUsedBytes = () => {
    // Node offers gc only when started with --expose-gc; without it, garbage counts towards the
    // result.
    globalThis.gc?.();
    return process.memoryUsage().heapUsed;
  };
  const before = getUsedBytes();
  const mesh = bufferGeometryToStructured(geometry);
  // The size is read after the second reading of the heap, which keeps the mesh reachable until
  // then.
  return (getUsedBytes() - before) / mesh.facesSet.size;
}

export async function run(report: (name: string, value: string) => void): Promise<void> {
  report("polygon mesh, bytes per triangle with UVs", measureBytesPerTriangle().toFixed(0));
  // The corner count of 1 doesn't matter, as only the ratio is reported. Four times the faces
  // should take about 4 times as long if the cost is linear, and about 16 times if it is
  // quadratic.
  const [many, few] = [800, 200].map((rows) =>
    measure(7, 1, () => makeGrid(100, rows), removeFacesFromFront),
  );
  report("remove all faces, 80,000 against 20,000", (many / few).toFixed(2));

  for (const count of [10_000, 100_000, 1_000_000]) {
    const time = measure(count < 1_000_000 ? 5 : 1, count, () => makeSoup(count), weld);
    report(`weld ${count.toLocaleString("en")} corners`, `${time.toFixed(1)} µs per corner`);
  }
  for (const count of [10, 100, 1_000, 10_000]) {
    // Small outlines are repeated until about 10,000 corners are done: 1,000 times for 10 corners,
    // once for 10,000. This keeps the timed spans long enough to compare.
    const outlines = Math.ceil(10_000 / count);
    const time = measure(
      5,
      count * outlines,
      () => makeStar(count),
      (star) => {
        for (let i = 0; i < outlines; i++) getTriangulatedIndices(star);
      },
    );
    report(
      `triangulate polygons of ${count.toLocaleString("en")} corners`,
      `${time.toFixed(1)} µs per corner`,
    );
  }
}
