import type { Piece } from "./piece";

/** Some gigabytes of arrays. Clones share their meshes, so a small file can describe far more than that. */
const MAX_COPIED_FACES = 10_000_000;

export const COPY_LIMIT_MESSAGE = `More than ${MAX_COPIED_FACES} faces: the meshes are shown unchanged.`;

/** Whether there is room to give every piece a mesh of its own. */
export function canCopyPieces(pieces: readonly Piece[]): boolean {
  return pieces.reduce((sum, { geometry }) => sum + geometry.getStats().faceCount, 0) <= MAX_COPIED_FACES;
}
