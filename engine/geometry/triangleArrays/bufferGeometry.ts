import { Box3, type BufferGeometry, type Matrix4 } from "../../core/math";
import { Geometry, type GeometryStats, type UV_TYPE, type UVMapping } from "../geometry";
import { createSubgeometryFromFaces, mergeGeometries, removeFaces } from "./bufferEdit";
import { getBoundaryBox, getSurfaceArea } from "./bufferMeasures";
import { computeNormals, computeTangents } from "./bufferNormals";
import { correctNormalsToOutward, flipFaceOrientation, flipFaceOrientationSingle } from "./bufferOrientation";
import {
  type EdgeCache,
  getEdgeArray,
  getFullTriangulations,
  getIndicesFromNgons,
  getNgonVerticesFromTriangulation,
  reduceArrayUsingIndices,
} from "./bufferPolygons";
import { createFromAttributeGeometry, type IndexedUvs, setFromIndexedBuffers } from "./bufferSources";
import { applyJointTransforms, applyMatrix, applyMorphTargets, getJointMatrix } from "./bufferTransforms";
import { applyUVTransform, computeDefaultUvs } from "./bufferUvs";
import { checkValues } from "./bufferValidation";
import { clearContent, copyContent } from "./cornerArrays";
import { createSelectIndices, createVertexIndices } from "./cornerIndices";
import { computeSmoothNormals } from "./smoothNormals";

/** A blend shape: displacements that are added to every corner, times the target's weight. */
export interface MorphTarget {
  name?: string;
  positions: Float32Array;
  normals?: Float32Array | null;
  tangents?: Float32Array | null;
}

/**
 * The form in which meshes are stored, drawn and exported: arrays of values per triangle corner, without an index
 * buffer. Corner c of triangle t is corner 3t + c. An optional array that is empty counts as absent.
 *
 * The arrays may be written to; call `markTransformed` afterwards.
 */
export class QeltBufferGeometry extends Geometry {
  static readonly getNgonVerticesFromTriangulation = getNgonVerticesFromTriangulation;
  static readonly reduceArrayUsingIndices = reduceArrayUsingIndices;

  /** x, y, z. */
  vertices: Float32Array = new Float32Array();
  /** Unit normals x, y, z. */
  normals: Float32Array | null = new Float32Array();
  /** u, v. */
  uvs = new Map<UV_TYPE, Float32Array>();
  /** Unit tangents x, y, z and the handedness: the bitangent is (normal x tangent) * w. */
  tangents: Float32Array | null = new Float32Array();
  /** Four indices into the skin's list of joint matrices. */
  joints: Uint16Array | null = new Uint16Array();
  jointWeights: Float32Array | null = new Float32Array();
  morphTargets: MorphTarget[] = [];
  /** The default weight of each morph target; the object that shows the mesh keeps the live ones. */
  morphWeights: number[] = [];
  /** Groups of triangles that form one polygon. A triangle in no group is a polygon of its own. */
  triangulations: number[][] | null = null;
  /** Corners with the same id are one vertex of the mesh. Ids may have gaps. */
  vertexIndices: Uint32Array | null = null;
  /** Corners with the same id share a UV vertex; where one mesh vertex has several, a seam runs. */
  uvIndices = new Map<UV_TYPE, Uint32Array>();

  edgeCache: EdgeCache | null = null;

  constructor(id?: string | null, revision = 0) {
    super(id);
    this.revision = revision;
  }

  clone(): QeltBufferGeometry {
    const clone = new QeltBufferGeometry();
    clone.copy(this);
    return clone;
  }

  copy(other: QeltBufferGeometry): void {
    copyContent(this, other);
  }

  clear(): void {
    clearContent(this);
  }

  /** Fills the geometry from arrays with one entry per input vertex and a list of three vertices per triangle. */
  setFromIndexedBuffers(
    vertices: ArrayLike<number>,
    indices: ArrayLike<number>,
    normals: ArrayLike<number> | null | undefined,
    uvsMap: IndexedUvs,
    tangents?: ArrayLike<number> | null,
    joints?: ArrayLike<number> | null,
    jointWeights?: ArrayLike<number> | null,
  ): void {
    setFromIndexedBuffers(this, { vertices, indices, normals, uvsMap, tangents, joints, jointWeights });
  }

  /** Copies a triangle geometry of the maths library, or one of its groups. */
  createFromAttributeGeometry(source: BufferGeometry, groupIndex = -1): this {
    createFromAttributeGeometry(this, source, groupIndex);
    return this;
  }

  // What the geometry has

  isEmpty(): boolean {
    return this.vertices.length === 0;
  }

  hasNgons(): boolean {
    return isFilled(this.triangulations);
  }

  hasVertexIndices(): boolean {
    return isFilled(this.vertexIndices);
  }

  hasNormals(): boolean {
    return isFilled(this.normals);
  }

  hasTangents(): boolean {
    return isFilled(this.tangents);
  }

  hasJoints(): boolean {
    return isFilled(this.joints);
  }

  hasJointWeights(): boolean {
    return isFilled(this.jointWeights);
  }

  hasJointData(): boolean {
    return this.hasJoints() && this.hasJointWeights();
  }

  hasMorphTargets(): boolean {
    return this.morphTargets.length > 0;
  }

  /** Without a type, whether there is any UV set, even an empty one. */
  hasUVs(type?: UV_TYPE): boolean {
    return type === undefined ? this.uvs.size > 0 : isFilled(this.uvs.get(type));
  }

  hasUvIndices(type: UV_TYPE): boolean {
    return isFilled(this.uvIndices.get(type));
  }

  // Measures

  getVerticesLength(): number {
    return this.vertices.length / 3;
  }

  getFacesLength(): number {
    return this.vertices.length / 9;
  }

  getStats(): GeometryStats {
    return { vertexCount: this.getVerticesLength(), edgeCount: 0, faceCount: this.getFacesLength() };
  }

  /** Expands the box by every corner, moved by the joints first and then by the matrix. */
  getBoundaryBox(box = new Box3(), matrix?: Matrix4, jointMatrices?: readonly Matrix4[] | null): Box3 {
    return getBoundaryBox(this, box, matrix, jointMatrices);
  }

  getSurfaceArea(matrix?: Matrix4 | null): number {
    return getSurfaceArea(this, matrix);
  }

  // Ids and picking

  /** Gives corners at equal positions the same vertex id, unless the geometry has ids. */
  createVertexIndices(): void {
    createVertexIndices(this);
  }

  /** A colour per corner, as a vertex attribute, that identifies triangles in a picking image. */
  createSelectIndices(vertexArrayLength: number): Float32Array {
    return createSelectIndices(vertexArrayLength);
  }

  // Transforms

  applyMatrix(matrix: Matrix4): void {
    applyMatrix(this, matrix);
  }

  getJointMatrix(jointMatrices: readonly Matrix4[], cornerIndex: number): Matrix4 {
    return getJointMatrix(this, jointMatrices, cornerIndex);
  }

  applyJointTransforms(jointMatrices: readonly Matrix4[]): void {
    applyJointTransforms(this, jointMatrices);
  }

  applyMorphTargets(weights: readonly number[]): void {
    applyMorphTargets(this, weights);
  }

  /** Bakes a texture slot's mapping into one UV set. */
  applyUVTransform(mapping: UVMapping, uvType: UV_TYPE): void {
    applyUVTransform(this, mapping, uvType);
  }

  /** Reverses the winding of every triangle and leaves the normals. The caller marks the change. */
  flipFaceOrientation(): void {
    flipFaceOrientation(this);
  }

  /** Turns one triangle around, its normals too. The caller marks the change. */
  flipFaceOrientationSingle(triangleIndex: number): void {
    flipFaceOrientationSingle(this, triangleIndex);
  }

  /** Turns around every connected part whose normals point inward. Needs vertex ids. */
  correctNormalsToOutward(): void {
    correctNormalsToOutward(this);
  }

  // Shading attributes

  computeNormals(): void {
    computeNormals(this);
  }

  /** Smooths across polygons whose normals differ by less than the threshold. Needs vertex ids. */
  computeSmoothNormals(thresholdDegrees: number): void {
    computeSmoothNormals(this, thresholdDegrees);
  }

  /** `markTransformed` is off where the revision must stay, as while the renderer uploads the geometry. */
  computeTangents(markTransformed = true): void {
    computeTangents(this, markTransformed);
  }

  computeDefaultUvs(type: UV_TYPE): void {
    computeDefaultUvs(this, type);
  }

  // Polygons

  /** The polygon groups and, after them, one group for each triangle that is in none. */
  getFullTriangulations(reportImplicitTriangles = true): number[][] {
    return getFullTriangulations(this, reportImplicitTriangles);
  }

  /** An id per corner that only corners of one polygon at one vertex share; none without vertex ids. */
  getIndicesFromNgons(): Uint32Array {
    return getIndicesFromNgons(this);
  }

  /** The outline edges of all polygons, two corners per edge. Cached per revision; don't modify it. */
  getEdgeArray(): Uint32Array {
    return getEdgeArray(this);
  }

  // Editing

  removeFaces(faceIndices: readonly number[] | null | undefined): void {
    removeFaces(this, faceIndices);
  }

  /** A new geometry of the polygon groups with the given indices. */
  createSubgeometryFromFaces(faces: ReadonlySet<number>): QeltBufferGeometry {
    return createSubgeometryFromFaces(this, faces, new QeltBufferGeometry());
  }

  /** Fills this empty geometry with all the given ones, which gain the normals, UVs and tangents they lack. */
  mergeGeometries(geometries: readonly QeltBufferGeometry[]): void {
    mergeGeometries(this, geometries);
  }

  /**
   * Repairs or drops damaged data and removes triangles without area; damaged positions make it throw. What it
   * did is reported to the user through `warningsSet` and, as single words, to the error report through `issues`.
   */
  checkValues(actionType: string, issues: string[], warningsSet?: Set<string>): this {
    checkValues(this, actionType, issues, warningsSet);
    return this;
  }
}

function isFilled(array: ArrayLike<unknown> | null | undefined): boolean {
  return array !== null && array !== undefined && array.length > 0;
}
