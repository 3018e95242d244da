import { BufferAttribute, BufferGeometry } from "../engine/core/math";
import { bufferGeometryToStructured, structuredGeometryToBuffer } from "../engine/geometry/conversions";
import { UV_TYPE } from "../engine/geometry/geometry";
import { StructuredGeometry } from "../engine/geometry/polygonMesh/structuredGeometry";
import { QeltBufferGeometry } from "../engine/geometry/triangleArrays/bufferGeometry";

/** A torus of quads in indexed form, with two triangles per quad. */
function makeTorus(triangleCount: number) {
  const rings = Math.round(Math.sqrt(triangleCount));
  const sides = Math.round(triangleCount / 2 / rings);
  const positions: number[] = [];
  const uvs: number[] = [];
  const indices: number[] = [];
  for (let ring = 0; ring < rings; ring++) {
    for (let side = 0; side < sides; side++) {
      const [u, v] = [ring / rings, side / sides];
      const radius = 300 + 100 * Math.cos(2 * Math.PI * v);
      positions.push(radius * Math.cos(2 * Math.PI * u), radius * Math.sin(2 * Math.PI * u));
      positions.push(100 * Math.sin(2 * Math.PI * v));
      uvs.push(u, v);
      const [nextRing, nextSide] = [(ring + 1) % rings, (side + 1) % sides];
      const [a, b] = [ring * sides + side, nextRing * sides + side];
      const [c, d] = [nextRing * sides + nextSide, ring * sides + nextSide];
      indices.push(a, b, c, a, c, d);
    }
  }
  return { positions, uvs, indices };
}

type Torus = ReturnType<typeof makeTorus>;

function makeGeometry({ positions, uvs, indices }: Torus): QeltBufferGeometry {
  const geometry = new QeltBufferGeometry();
  geometry.setFromIndexedBuffers(positions, indices, null, new Map([[UV_TYPE.TEXCOORD0, uvs]]));
  geometry.triangulations = Array.from({ length: indices.length / 6 }, (_, quad) => [2 * quad, 2 * quad + 1]);
  geometry.computeNormals();
  geometry.computeTangents();
  return geometry;
}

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
    () => {
      peer.deleteAttribute("normal");
      peer.computeVertexNormals();
    },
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
