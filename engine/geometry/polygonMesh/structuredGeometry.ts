import type { Matrix4, Vector3, Vector3Like } from "../../core/math";
import { toRad } from "../../core/math/mathHelpers";
import type { Recorder } from "../../core/undoRedo";
import { Command } from "../../core/undoRedo";
import { type GeometryStats, UV_TYPE, type UVMapping } from "../geometry";
import { MAX_COMPARED_NORMALS, NormalTree } from "../normalTree";
import { StructuredGeometryCopyMaps } from "./copyMaps";
import type { Face, WeightedNormal } from "./face";
import { associateFaces, disassociateFaces } from "./faceAssociation";
import {
  type ReplacedFaces,
  StructuredGeometryTemplate,
  type VertexPosition,
} from "./structuredGeometryTemplate";
import { TextureGeometry } from "./textureGeometry";
import type { Vertex } from "./vertex";
import {
  getBinCoordinateForPosition,
  getUnflooredBinCoordinateForPosition,
  getVertexBinIndex,
  insertToBins,
} from "./welding/spatialBins";

/** A face to be made: its corners, their normals and, per UV set, their UV vertices. */
export interface NewFace {
  readonly vertices: readonly Vertex[];
  readonly normals?: readonly Vector3[] | null;
  readonly uvs: ReadonlyMap<UV_TYPE, readonly Vertex[]>;
}

/** What a face is associated with under a key; null for nothing. */
type Association = readonly [face: Face, type: UV_TYPE, associated: Face | null];

const UV_SETS = [UV_TYPE.TEXCOORD0, UV_TYPE.TEXCOORD1] as const;

/**
 * The editable polygon mesh. Each UV set is a mesh of its own, whose faces are associated with the faces here; a face
 * without one in a set has no UVs there.
 */
export class StructuredGeometry extends StructuredGeometryTemplate {
  /** The grid in which welding finds vertices, for callers that search a mesh by position. */
  static readonly getUnflooredBinCoordinateForPosition = getUnflooredBinCoordinateForPosition;
  static readonly getBinCoordinateForPosition = getBinCoordinateForPosition;
  static readonly getVertexBinIndex = getVertexBinIndex;
  static readonly insertToBins = insertToBins;

  readonly textureGeometries = new Map<UV_TYPE, TextureGeometry>();

  // Copying and merging

  clone(): StructuredGeometry {
    const clone = new StructuredGeometry();
    clone.copy(this);
    return clone;
  }

  /** Replaces the content by a copy of the other mesh; returns maps from its elements to the copies. */
  copy(other: StructuredGeometry): StructuredGeometryCopyMaps {
    const copyMaps = new StructuredGeometryCopyMaps(other);
    this.copyElements(copyMaps.elements);
    this.textureGeometries.clear();
    for (const [type, elements] of copyMaps.textureElementsMap) {
      const textureGeometry = new TextureGeometry();
      textureGeometry.copyElements(elements);
      this.atomicAddTextureGeometry(type, textureGeometry);
    }
    this.markTransformed();
    return copyMaps;
  }

  cloneAndMergeGeometry(
    undoredo: Recorder,
    additionalGeometry: StructuredGeometry,
  ): StructuredGeometryCopyMaps {
    return this.mergeGeometry(undoredo, new StructuredGeometryCopyMaps(additionalGeometry));
  }

  /** Adds copied elements, with their UV sets. */
  mergeGeometry(undoredo: Recorder, clonedMap: StructuredGeometryCopyMaps): StructuredGeometryCopyMaps {
    this.addCopyElements(undoredo, clonedMap.elements);
    for (const [type, elements] of clonedMap.textureElementsMap) {
      let textureGeometry = this.getTextureGeometry(type);
      if (!textureGeometry) {
        textureGeometry = new TextureGeometry();
        this.addTextureGeometry(undoredo, type, textureGeometry);
      }
      textureGeometry.addCopyElements(undoredo, elements);
    }
    return clonedMap;
  }

  // UV sets

  hasUVs(type?: UV_TYPE): boolean {
    return type === undefined ? this.textureGeometries.size > 0 : this.textureGeometries.has(type);
  }

  getTextureGeometry(type: UV_TYPE): TextureGeometry | null {
    return this.textureGeometries.get(type) ?? null;
  }

  forEachTextureGeometry(callback: (textureGeometry: TextureGeometry, type: UV_TYPE) => void): void {
    this.textureGeometries.forEach(callback);
  }

  atomicAddTextureGeometry(type: UV_TYPE, texGeometry: TextureGeometry): void {
    this.textureGeometries.set(type, texGeometry);
  }

  atomicRemoveTextureGeometry(type: UV_TYPE): void {
    this.textureGeometries.delete(type);
  }

  addTextureGeometry(undoredo: Recorder, uvType: UV_TYPE, textureGeometry: TextureGeometry): void {
    const add = this.atomicAddTextureGeometry;
    const former = this.getTextureGeometry(uvType);
    if (former) this.step(undoredo, add, [uvType, textureGeometry], add, [uvType, former]);
    else this.step(undoredo, add, [uvType, textureGeometry], this.atomicRemoveTextureGeometry, [uvType]);
  }

  /** Makes a UV set in which every face is an island of its own, with the default UVs of its corner count. */
  computeDefaultUvs(type: UV_TYPE, undoredo: Recorder = null): void {
    const textureGeometry = new TextureGeometry();
    this.addTextureGeometry(undoredo, type, textureGeometry);
    for (const face of this.facesSet) {
      const uvs = face.getDefaultUvs().map((uv) => uv.clone());
      this.associateFaces(
        undoredo,
        face,
        textureGeometry.addFaceFromVertices(undoredo, uvs, null, false),
        type,
      );
    }
    this.markTransformed();
    textureGeometry.markTransformed();
  }

  applyUVTransform(mapping: UVMapping, uvType: UV_TYPE): void {
    const textureGeometry = this.getTextureGeometry(uvType);
    if (!textureGeometry) return;
    const { repeatX, repeatY, offsetX, offsetY, rotation } = mapping;
    const [cos, sin] = [Math.cos(rotation), Math.sin(rotation)];
    for (const vertex of textureGeometry.verticesSet) {
      const x = vertex.x * repeatX + offsetX;
      const y = vertex.y * repeatY + offsetY;
      vertex.x = x * cos - y * sin;
      vertex.y = x * sin + y * cos;
    }
    this.markTransformed();
    textureGeometry.markTransformed();
  }

  // Associations with UV faces

  atomicAssociateFaces(sgFace: Face, tgFace: Face, type: UV_TYPE): void {
    this.atomicDisassociateFaces(sgFace, type);
    associateFaces(sgFace, tgFace, type);
    this.markTransformed();
  }

  atomicDisassociateFaces(sgFace: Face, type: UV_TYPE): void {
    disassociateFaces(sgFace, type);
    this.markTransformed();
  }

  /** Associates a face with its UV face; not possible when their corner counts differ. */
  associateFaces(undoredo: Recorder, sgFace: Face | null, tgFace: Face | null, type: UV_TYPE): boolean {
    if (!sgFace || !tgFace || sgFace.vertices.length !== tgFace.vertices.length) return false;
    if (!this.facesSet.has(sgFace)) throw new Error("first face must be in this geometry");
    if (this.facesSet.has(tgFace)) throw new Error("second face cannot be in this geometry");
    const former = undoredo ? getAssociations(sgFace, type, tgFace) : [];
    this.step(undoredo, this.atomicAssociateFaces, [sgFace, tgFace, type], this.restoreAssociations, [
      former,
    ]);
    return true;
  }

  /** Detaches a face from its UV face, which leaves the UV set unless another face has taken it over. */
  disassociateFaces(undoredo: Recorder, sgFace: Face, type: UV_TYPE): void {
    if (!this.facesSet.has(sgFace)) throw new Error("face must be in this geometry");
    const uvFace = sgFace.getAssociatedFace(type);
    const textureGeometry = this.getTextureGeometry(type);
    if (!uvFace || !textureGeometry) return;
    const former = getAssociations(sgFace, type);
    this.step(undoredo, this.atomicDisassociateFaces, [sgFace, type], this.restoreAssociations, [former]);
    const isTakenOver = uvFace.getAssociatedFace(UV_TYPE.STRUCTURED) !== null;
    if (!isTakenOver) textureGeometry.removeFace(undoredo, uvFace);
  }

  private restoreAssociations(associations: readonly Association[]): void {
    for (const [face, type, associated] of associations) {
      face.setAssociatedFace(type, associated);
    }
    this.markTransformed();
  }

  // Faces

  /** Adds a face, or takes the one on the same loop, and gives it UV faces in the sets that exist. */
  createAddAndAssociateFaces(undoredo: Recorder, { vertices, normals, uvs }: NewFace): Face | null {
    const face = this.addFaceFromVertices(undoredo, vertices, normals);
    for (const [type, uvVertices] of uvs) {
      const textureGeometry = this.getTextureGeometry(type);
      if (uvVertices.length === 0 || !textureGeometry) continue;
      this.associateFaces(undoredo, face, textureGeometry.addFaceFromVertices(undoredo, uvVertices), type);
    }
    return face;
  }

  /** Removes a face and its UV faces; its edges and vertices stay. */
  override removeFace(undoredo: Recorder, face: Face): void {
    for (const type of UV_SETS) this.disassociateFaces(undoredo, face, type);
    super.removeFace(undoredo, face);
  }

  protected override rebuildFaces(
    undoredo: Recorder,
    vert1: Vertex,
    vert2: Vertex,
    oldToNewFaces: ReplacedFaces | null,
  ): void {
    for (const face of vert2.faces) {
      const kept = face.vertices.indexOf(vert1);
      const removed = face.vertices.indexOf(vert2);
      if (removed < 0) continue; // listed at the vertex by mistake; the removal drops it
      const uvs = new Map<UV_TYPE, readonly Vertex[]>();
      for (const type of UV_SETS) {
        const corners = face.getAssociatedFace(type)?.vertices;
        if (corners) uvs.set(type, corners.with(removed, corners[removed].clone()));
      }
      const rebuilt = { vertices: face.vertices.with(removed, vert1), normals: face.normals, uvs };
      const pieces =
        kept < 0 ? [rebuilt] : cutFace(rebuilt, Math.min(kept, removed), Math.max(kept, removed));
      const newFaces = pieces.map((piece) => this.createAddAndAssociateFaces(undoredo, piece));
      oldToNewFaces?.set(face, newFaces);
    }
  }

  /** Turns faces around, all of which have to be in the mesh. */
  flipNormals(faces: readonly Face[]): void {
    if (faces.length === 0 || !faces.every((face) => this.facesSet.has(face))) return;
    for (const face of faces) face.flip();
    this.markTransformed();
  }

  // Positions and normals

  override positionVertices(
    undoredo: Recorder,
    vertexToPositionMap: Iterable<VertexPosition>,
    recomputeNormals = false,
  ): void {
    if (undoredo && recomputeNormals) {
      // Recomputing the normals after the undo would lose the former smoothing.
      const normals = Array.from(
        this.facesSet,
        ({ normals }) => [normals, normals.map((n) => n.clone())] as const,
      );
      undoredo.do(new Command(this, undefined, undefined, this.restoreNormals, [normals]));
    }
    super.positionVertices(undoredo, vertexToPositionMap, recomputeNormals);
  }

  private restoreNormals(normals: readonly (readonly [current: Vector3[], former: Vector3[]])[]): void {
    for (const [current, former] of normals) {
      former.forEach((normal, i) => {
        current[i].copy(normal);
      });
    }
    this.markTransformed();
  }

  override setPositionVertices(
    vertices: readonly Vertex[],
    positions: readonly Vector3Like[],
    recomputeNormals = false,
  ): void {
    super.setPositionVertices(vertices, positions);
    if (recomputeNormals) this.computeSmoothNormals();
  }

  /** Smooths the normals at every vertex over the faces that meet below the angle; with 0, faces are flat. */
  computeSmoothNormals(thresholdDegrees = 0): void {
    const thresholdDot = Math.cos(toRad(thresholdDegrees));
    const faceNormals = new Map<Face, WeightedNormal>();
    for (const face of this.facesSet) faceNormals.set(face, face.getNormalWithWeight());
    const normalTrees = new Map<Vertex, NormalTree>();
    for (const vertex of this.verticesSet) {
      if (vertex.faceIncidences.length <= MAX_COMPARED_NORMALS) continue;
      const normals = vertex.faces.flatMap((face) => {
        const { normal, weight } = faceNormals.get(face) ?? face.getNormalWithWeight();
        return [normal.x, normal.y, normal.z, weight];
      });
      normalTrees.set(vertex, new NormalTree(Float64Array.from(normals)));
    }
    for (const face of this.facesSet) face.updateNormals(thresholdDot, faceNormals, normalTrees);
    this.markTransformed();
  }

  // Measures

  getSurfaceArea(m: Matrix4 | null = null): number {
    let area = 0;
    for (const face of this.facesSet) area += m ? face.getSurfaceAreaWithMatrix(m) : face.getSurfaceArea();
    return area;
  }

  getStats(): GeometryStats {
    return {
      vertexCount: this.verticesSet.size,
      edgeCount: this.edgesSet.size,
      faceCount: this.facesSet.size,
    };
  }
}

/** Cuts a face that meets itself at a vertex: the corners from `start` up to `end`, and the others. */
function cutFace({ vertices, normals, uvs }: NewFace, start: number, end: number): NewFace[] {
  const inside = <T>(corners: readonly T[]) => corners.slice(start, end);
  const outside = <T>(corners: readonly T[]) => corners.toSpliced(start, end - start);
  return [inside, outside].map((take) => ({
    vertices: take(vertices),
    normals: normals && take(normals),
    uvs: new Map(Array.from(uvs, ([type, corners]) => [type, take(corners)])),
  }));
}

/** All that changes when a face of the mesh gets another UV face, or none. */
function getAssociations(sgFace: Face, type: UV_TYPE, tgFace: Face | null = null): Association[] {
  const former = sgFace.getAssociatedFace(type);
  const associations: Association[] = [[sgFace, type, former]];
  for (const uvFace of [former, tgFace]) {
    if (uvFace) {
      associations.push([uvFace, UV_TYPE.STRUCTURED, uvFace.getAssociatedFace(UV_TYPE.STRUCTURED)]);
    }
  }
  return associations;
}
