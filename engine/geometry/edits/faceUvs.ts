import { UV_TYPE } from "../geometry";
import type { Face } from "../polygonMesh/face";
import type { Vertex } from "../polygonMesh/vertex";

const UV_SETS = [UV_TYPE.TEXCOORD0, UV_TYPE.TEXCOORD1] as const;

/** Returns the UV corners of a new face, made from those of an old one, for each set that the old one is in. */
export function mapFaceUvs(face: Face, map: (uvs: readonly Vertex[]) => Vertex[]): Map<UV_TYPE, Vertex[]> {
  const result = new Map<UV_TYPE, Vertex[]>();
  for (const type of UV_SETS) {
    const uvFace = face.getAssociatedFace(type);
    if (uvFace) result.set(type, map(uvFace.vertices));
  }
  return result;
}
