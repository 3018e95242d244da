import type { BakedShape, FlattenedGeometryBake } from "../core/model/geometryBake";
import { getLeafGeometry, type Piece } from "./piece";

/** Some gigabytes of arrays. Clones share their meshes, so a small file can describe far more than that. */
export const MAX_COPIED_FACES = 10_000_000;

/** Every copy costs kilobytes and a tenth of a millisecond, and nested modifiers copy the copies. */
const MAX_COPIES = 10_000;

/** What a copy of a small mesh costs, in faces. */
const MIN_FACES_OF_COPY = 50;

/** Whether every piece can get its own mesh within the memory limit. */
export function canCopyPieces(pieces: readonly Piece[]): boolean {
  if (pieces.length > MAX_COPIES) return false;
  return pieces.reduce((sum, { geometry }) => sum + geometry.getStats().faceCount, 0) <= MAX_COPIED_FACES;
}

/** Keeps the first leaf of every mesh, and further leaves of it until these have `maxFaces` in all. */
export function dropExcessClones<Leaf extends FlattenedGeometryBake<BakedShape>>(
  leaves: readonly Leaf[],
  maxFaces: number,
): Leaf[] {
  const seen = new Set<BakedShape>();
  let [faces, copies] = [0, 0];
  return leaves.filter((leaf) => {
    const geometry = getLeafGeometry(leaf);
    if (!seen.has(geometry)) {
      seen.add(geometry);
      return true;
    }
    faces += Math.max(geometry.getStats().faceCount, MIN_FACES_OF_COPY);
    return faces <= maxFaces && ++copies <= MAX_COPIES;
  });
}
