import { getOrAdd } from "../../core/values/getOrAdd";
import type { QeltBufferGeometry } from "../../geometry/triangleArrays/bufferGeometry";
import { MaterialPBR } from "../../materials/materialPbr";

interface Mesh {
  readonly geometry: QeltBufferGeometry | null;
  material: MaterialPBR | null;
}

/** Many models may share a geometry. */
const edgeSums = new WeakMap<QeltBufferGeometry, number>();

/**
 * For formats that can't say which sides of a surface show. A closed one, which the meshes may form together, hides its
 * inside, and is left as it is.
 */
export function showBothSidesIfOpen(meshes: readonly Mesh[]): void {
  const sums = meshes.map(({ geometry }) =>
    geometry ? getOrAdd(edgeSums, geometry, () => sumEdges(geometry.vertices)) : 0,
  );
  if (sums.reduce((total, sum) => (total + sum) | 0, 0) === 0) return;
  for (const [i, mesh] of meshes.entries()) {
    if (sums[i] === 0) continue;
    mesh.material ??= new MaterialPBR();
    mesh.material.doubleSided = true;
  }
}

/**
 * Inside a surface, every edge is run through once in each direction, which cancels out. Only the rim is left. An edge
 * is a number made of the positions of its ends, so that meshes of any size need no table of them.
 */
function sumEdges(vertices: Float32Array): number {
  const bits = new Int32Array(vertices.buffer, vertices.byteOffset, vertices.length);
  const hashCorner = (corner: number) => {
    let hash = 0;
    for (let i = 3 * corner; i < 3 * corner + 3; i++) hash = mix(hash, vertices[i] === 0 ? 0 : bits[i]); // also -0
    return hash;
  };
  let sum = 0;
  for (let corner = 0; corner < vertices.length / 3; corner += 3) {
    const a = hashCorner(corner);
    const b = hashCorner(corner + 1);
    const c = hashCorner(corner + 2);
    sum = (sum + mix(a, b) - mix(b, a) + mix(b, c) - mix(c, b) + mix(c, a) - mix(a, c)) | 0;
  }
  return sum;
}

function mix(hash: number, value: number): number {
  const mixed = Math.imul(hash ^ Math.imul(value, 0x85ebca6b), 0x9e3779b1);
  return mixed ^ (mixed >>> 15);
}
