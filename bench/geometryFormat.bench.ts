/*
 * Measures how long a stored geometry of a million triangles takes to decode, against merely
 * inflating the same bytes with pako. The sheet is built and serialized once, outside the measured
 * time. The ratio shows what our decoding costs on top of decompression: at 1 it would cost
 * nothing more.
 */
import { inflateRaw } from "pako";
import { UV_TYPE } from "../engine/geometry/geometry";
import { QeltBufferGeometry } from "../engine/geometry/triangleArrays/bufferGeometry";
import { deserialize, serialize } from "../engine/serialization/geometry/geometryFormat";
import { compareTimes } from "./support/compareTimes";

const COLUMNS = 1000;
const ROWS = 500;
/**
 * A row has COLUMNS + 1 points, so the point above corner 0 is 1001 and its neighbour 1002.
 */
const QUAD_CORNERS = [0, 1, COLUMNS + 2, 0, COLUMNS + 2, COLUMNS + 1];

/** A wavy sheet of a million triangles in quads, with all that an imported mesh has. */
function createSheet(): QeltBufferGeometry {
  const quads = Array.from({ length: COLUMNS * ROWS }, (_, quad) => quad);
  const points = Array.from({ length: (COLUMNS + 1) * (ROWS + 1) }, (_, i) => [
    i % (COLUMNS + 1),
    Math.floor(i / (COLUMNS + 1)),
  ]);
  const geometry = new QeltBufferGeometry();
  geometry.setFromIndexedBuffers(
    points.flatMap(([x, y]) => [x / 7, y / 7, Math.sin(x / 9) * Math.cos(y / 11)]),
    quads.flatMap((quad) => QUAD_CORNERS.map((corner) => corner + quad + Math.floor(quad / COLUMNS))),
    points.flatMap(([x, y]) => [Math.cos(x / 9) * Math.cos(y / 11), Math.sin(x / 9) * Math.sin(y / 11), 1]),
    new Map([[UV_TYPE.TEXCOORD0, points.flatMap(([x, y]) => [x / COLUMNS, y / ROWS])]]),
  );
  // Names the two triangles of each quad: quad 3 owns triangles 6 and 7.
  geometry.triangulations = quads.map((quad) => [2 * quad, 2 * quad + 1]);
  return geometry;
}

export async function run(report: (name: string, value: string) => void): Promise<void> {
  const { jsonObject, bin } = serialize(createSheet());
  const stored = new Uint8Array(await (bin as Blob).arrayBuffer());
  const [decoding, inflating] = await compareTimes([
    () => deserialize(new QeltBufferGeometry(), jsonObject, stored),
    () => inflateRaw(stored),
  ]);
  report("decode 1,000,000 triangles", `${decoding.toFixed(0)} ms`);
  report("decode 1,000,000 triangles against inflating alone", (decoding / inflating).toFixed(2));
}
