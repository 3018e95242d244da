import { QeltBufferGeometry } from "../../geometry/triangleArrays/bufferGeometry";
import { getNextCorner, toDenseIndices } from "../../geometry/triangleArrays/cornerIndices";

/**
 * Returns the closed solid that a sheet sweeps out along z, or for a depth of 0 a copy of the sheet. The sheet lies in a
 * plane of constant z, faces +z and gains vertex ids. Its UVs go to both caps and down the walls, which are quads if it has polygons.
 */
export function extrudePlanarGeometry(sheet: QeltBufferGeometry, depth: number): QeltBufferGeometry {
  sheet.createVertexIndices();
  if (!depth || !sheet.vertexIndices) return sheet.clone();
  const { indices: ids, count: idCount } = toDenseIndices(sheet.vertexIndices);
  const rim = findRim(ids, idCount);
  const from = sheet.vertices;
  const cornerCount = 2 * ids.length + 6 * rim.length;
  const sources = new Uint32Array(cornerCount);
  const vertices = new Float32Array(3 * cornerCount);
  const normals = new Float32Array(3 * cornerCount);
  const vertexIndices = new Uint32Array(cornerCount);
  const heights = [from[2] + Math.min(depth, 0), from[2] + Math.max(depth, 0)];

  let corner = 0;
  const addCorner = (source: number, level: 0 | 1, nx: number, ny: number, nz: number) => {
    const i = 3 * corner;
    vertices[i] = from[3 * source];
    vertices[i + 1] = from[3 * source + 1];
    vertices[i + 2] = heights[level];
    normals[i] = nx;
    normals[i + 1] = ny;
    normals[i + 2] = nz;
    sources[corner] = source;
    vertexIndices[corner++] = ids[source] + level * idCount;
  };

  for (let i = 0; i < ids.length; i++) addCorner(i, 1, 0, 0, 1);
  for (let i = 0; i < ids.length; i += 3) for (let k = 2; k >= 0; k--) addCorner(i + k, 0, 0, 0, -1);
  const tops = sheet.triangulations;
  const triangulations = tops && [
    ...tops.map((group) => [...group]),
    ...tops.map((group) => group.map((triangle) => triangle + ids.length / 3)),
  ];
  for (const a of rim) {
    const b = getNextCorner(a);
    const dx = from[3 * b] - from[3 * a];
    const dy = from[3 * b + 1] - from[3 * a + 1];
    const length = Math.sqrt(dx * dx + dy * dy) || 1;
    const nx = dy / length;
    const ny = -dx / length;
    triangulations?.push([corner / 3, corner / 3 + 1]);
    addCorner(a, 0, nx, ny, 0);
    addCorner(b, 0, nx, ny, 0);
    addCorner(b, 1, nx, ny, 0);
    addCorner(a, 0, nx, ny, 0);
    addCorner(b, 1, nx, ny, 0);
    addCorner(a, 1, nx, ny, 0);
  }

  const solid = Object.assign(new QeltBufferGeometry(), { vertices, normals, vertexIndices, triangulations });
  for (const [type, sheetUvs] of sheet.uvs) {
    const uvs = new Float32Array(2 * cornerCount);
    for (let i = 0; i < cornerCount; i++) {
      uvs[2 * i] = sheetUvs[2 * sources[i]];
      uvs[2 * i + 1] = sheetUvs[2 * sources[i] + 1];
    }
    solid.uvs.set(type, uvs);
    solid.uvIndices.set(type, vertexIndices.slice());
  }
  return solid;
}

/** Returns the first corners of the sides that no other triangle runs along the opposite way. */
function findRim(ids: ArrayLike<number>, idCount: number): number[] {
  // The corners at each vertex, as chains.
  const heads = new Int32Array(idCount).fill(-1);
  const next = new Int32Array(ids.length);
  for (let corner = 0; corner < ids.length; corner++) {
    next[corner] = heads[ids[corner]];
    heads[ids[corner]] = corner;
  }
  const rim: number[] = [];
  for (let corner = 0; corner < ids.length; corner++) {
    let other = heads[ids[getNextCorner(corner)]];
    while (other >= 0 && ids[getNextCorner(other)] !== ids[corner]) other = next[other];
    if (other < 0) rim.push(corner);
  }
  return rim;
}
