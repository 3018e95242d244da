import { BufferAttribute, BufferGeometry } from "../engine/core/math";
import { bufferGeometryToStructured, structuredGeometryToBuffer } from "../engine/geometry/conversions";
import { StructuredGeometry } from "../engine/geometry/polygonMesh/structuredGeometry";
import { makeGeometry, makeTorus } from "./support/torus";

/** The shortest time of each task in milliseconds; the tasks take turns, so that disturbances hit all of them. */
function measure(runs: number, ...tasks: (() => unknown)[]): number[] {
  const best = tasks.map(() => Number.POSITIVE_INFINITY);
  for (let run = 0; run < runs; run++) {
    tasks.forEach((task, i) => {
      const start = performance.now();
      task();
      best[i] = Math.min(best[i], performance.now() - start);
    });
  }
  return best;
}

export async function run(report: (name: string, value: string) => void): Promise<void> {
  const torus = makeTorus(1_000_000);
  const peer = new BufferGeometry();
  peer.setAttribute("position", new BufferAttribute(new Float32Array(torus.positions), 3));
  peer.setIndex(torus.indices);
  const geometry = makeGeometry(torus);
  const [ours, theirs] = measure(
    15,
    () => geometry.computeSmoothNormals(40),
    () => peer.computeVertexNormals(), // both sides overwrite the normals of the run before
  );
  report("smooth normals of 1,000,000 triangles, against three", (ours / theirs).toFixed(2));

  for (const count of [10_000, 100_000, 1_000_000]) measureGrowth(count, report);
}

/** Times that have to stay the same per triangle, however many there are. */
function measureGrowth(count: number, report: (name: string, value: string) => void): void {
  const geometry = makeGeometry(makeTorus(count));
  let polygonMesh = new StructuredGeometry();
  const [ids, validation] = measure(
    8,
    () => {
      geometry.vertexIndices = null;
      geometry.createVertexIndices();
    },
    () => geometry.checkValues("Benchmark", []),
  );
  const [toPolygons, fromPolygons] = measure(
    count < 1_000_000 ? 8 : 2,
    () => {
      polygonMesh = new StructuredGeometry(); // so that only one large mesh fills the memory
      polygonMesh = bufferGeometryToStructured(geometry);
    },
    () => structuredGeometryToBuffer(polygonMesh),
  );
  for (const [name, time] of [
    ["vertex ids", ids],
    ["validation", validation],
    ["to a polygon mesh", toPolygons],
    ["from a polygon mesh", fromPolygons],
  ] as const) {
    const nanoseconds = (1e6 * time) / geometry.getFacesLength();
    report(`${name}, ${count.toLocaleString("en")} triangles`, `${nanoseconds.toFixed(0)} ns per triangle`);
  }
}
