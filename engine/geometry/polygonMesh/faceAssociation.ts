import { UV_TYPE } from "../geometry";
import type { Face } from "./face";

/** Associates the face of a polygon mesh with its face in a UV mesh, in place of a former one. */
export function associateFaces(sgFace: Face, tgFace: Face, uvType: UV_TYPE): void {
  disassociateFaces(sgFace, uvType);
  sgFace.setAssociatedFace(uvType, tgFace);
  tgFace.setAssociatedFace(UV_TYPE.STRUCTURED, sgFace);
}

/** Detaches a face from its UV face, which stays with another face that has taken it over. */
export function disassociateFaces(sgFace: Face, uvType: UV_TYPE): void {
  const tgFace = sgFace.getAssociatedFace(uvType);
  if (tgFace?.getAssociatedFace(UV_TYPE.STRUCTURED) === sgFace) tgFace.disassociateFace(UV_TYPE.STRUCTURED);
  sgFace.disassociateFace(uvType);
}
