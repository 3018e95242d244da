import type { BakedShape, FlattenedGeometryBake } from "../../../core/model/geometryBake";
import { structuredGeometryToBuffer } from "../../../geometry/conversions";
import { weldPointsOnTheSamePosition } from "../../../geometry/edits/cleanUp";
import { UV_TYPE } from "../../../geometry/geometry";
import { QeltBufferGeometry } from "../../../geometry/triangleArrays/bufferGeometry";
import { qeltWasmModule } from "../../../scene/qeltWasmModule";
import { createPiece, getLeafGeometry, type Piece } from "../../piece";
import { canCopyAsPolygons, copyAsPolygons, copyAsTriangles } from "../polygonCopies";
import type { SimplifySettings } from "./simplify";
import { SimplifyImpl } from "./simplifyImpl";

/** Hands each mesh to the simplification module. Until that has loaded, the meshes stay as they are. */
export class NewSimplifyImpl extends SimplifyImpl<Piece> {
  protected prepare(leaf: FlattenedGeometryBake<BakedShape>, { weldPoints }: SimplifySettings): Piece {
    const source = getLeafGeometry(leaf);
    const copy = weldPoints ? copyWelded(source) : copyAsTriangles(source);
    copy.applyMatrix(leaf.matrix);
    return createPiece(leaf.original, copy);
  }

  protected simplifySource({ source, geometry }: Piece, fraction: number): Piece {
    const result = qeltWasmModule.simplifyMesh?.(geometry as QeltBufferGeometry, fraction);
    if (!result) return createPiece(source, geometry.clone());
    const simplified = new QeltBufferGeometry();
    simplified.vertices = result.positions;
    simplified.normals = result.normals;
    simplified.uvs.set(UV_TYPE.TEXCOORD0, result.uvs);
    simplified.vertexIndices = result.indices ?? null;
    simplified.createVertexIndices();
    simplified.computeTangents();
    return createPiece(source, simplified);
  }
}

function copyWelded(geometry: BakedShape): QeltBufferGeometry {
  if (!canCopyAsPolygons(geometry)) {
    const copy = copyAsTriangles(geometry);
    copy.vertexIndices = null;
    copy.createVertexIndices(); // joins equal positions too
    return copy;
  }
  const mesh = copyAsPolygons(geometry);
  weldPointsOnTheSamePosition(mesh);
  return structuredGeometryToBuffer(mesh);
}
