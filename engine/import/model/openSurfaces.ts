import type { QeltBufferGeometry } from "../../geometry/triangleArrays/bufferGeometry";
import { MaterialPBR } from "../../materials/materialPbr";

/**
 * Where more of a mesh's faces than this have others on their backs, both sides were modelled. They may differ in looks,
 * and would shine through each other.
 */
const MAX_BACKED_SHARE = 0.1;
/** Of a larger mesh, about as many faces are looked at to estimate that share. */
const SAMPLE_SIZE = 10_000;

/** For formats that can't say which sides of a surface show. */
export function showBothSides(meshes: readonly { material: MaterialPBR | null }[]): void {
  for (const mesh of meshes) {
    mesh.material ??= new MaterialPBR();
    mesh.material.doubleSided = true;
  }
}

/** Whether it has a rim. */
export const isOpenSurface = (geometry: QeltBufferGeometry) => sum(hashFaces(geometry)) !== 0;

/**
 * Finds the geometries whose backs can be seen. A closed surface, which the parts of an object or several objects may
 * form together, hides its inside.
 */
export function findOpenSurfaces(
  objects: readonly (readonly QeltBufferGeometry[])[],
): ReadonlySet<QeltBufferGeometry | null> {
  const surfaces = objects.map((geometries) =>
    geometries.map((geometry) => {
      const faces = hashFaces(geometry);
      return { geometry, faces, rim: sum(faces) };
    }),
  );
  const isOpen = (parts: readonly { rim: number }[]) => sum(Int32Array.from(parts, ({ rim }) => rim)) !== 0;
  const open = surfaces.filter(isOpen).flat();
  if (!isOpen(open)) return new Set();

  const hasBack = createBackSearch(open.map(({ faces }) => faces));
  const isBacked = (faces: Int32Array) => {
    const step = Math.ceil(faces.length / SAMPLE_SIZE);
    const sample = faces.filter((_, i) => i % step === 0);
    return sample.filter(hasBack).length > MAX_BACKED_SHARE * sample.length;
  };
  const shown = open.filter((surface) => isOpen([surface]) && !isBacked(surface.faces));
  return new Set(shown.map(({ geometry }) => geometry));
}

const sum = (numbers: Int32Array) => numbers.reduce((total, number) => (total + number) | 0, 0);

/** Tells whether a face has one with the same edges on its back. The faces can be too many for a `Set`. */
function createBackSearch(lists: readonly Int32Array[]): (face: number) => boolean {
  const sorted = new Int32Array(lists.reduce((length, list) => length + list.length, 0));
  let offset = 0;
  for (const list of lists) {
    sorted.set(list, offset);
    offset += list.length;
  }
  sorted.sort();
  return (face) => {
    let [low, high] = [0, sorted.length];
    while (low < high) {
      const middle = (low + high) >>> 1;
      if (sorted[middle] < -face) low = middle + 1;
      else high = middle;
    }
    return sorted[low] === -face;
  };
}

/**
 * Gives the sum of the edges of each polygon. An edge is a number made of the positions of its ends, and the opposite
 * number in the other direction. Inside a surface, every edge is run through once in each, so that the sum of all its
 * polygons is that of the rim.
 */
function hashFaces({ vertices, triangulations }: QeltBufferGeometry): Int32Array {
  const bits = new Int32Array(vertices.buffer, vertices.byteOffset, vertices.length);
  const hashCorner = (corner: number) => {
    let hash = 0;
    for (let i = 3 * corner; i < 3 * corner + 3; i++) hash = mix(hash, vertices[i] === 0 ? 0 : bits[i]); // also -0
    return hash;
  };
  const faces = new Int32Array(vertices.length / 9);
  for (let face = 0; face < faces.length; face++) {
    const a = hashCorner(3 * face);
    const b = hashCorner(3 * face + 1);
    const c = hashCorner(3 * face + 2);
    faces[face] = mix(a, b) - mix(b, a) + mix(b, c) - mix(c, b) + mix(c, a) - mix(a, c);
  }
  for (const [first, ...others] of triangulations ?? []) {
    for (const other of others) {
      faces[first] += faces[other];
      faces[other] = 0;
    }
  }
  return faces.filter(Boolean);
}

function mix(hash: number, value: number): number {
  const mixed = Math.imul(hash ^ Math.imul(value, 0x85ebca6b), 0x9e3779b1);
  return mixed ^ (mixed >>> 15);
}
