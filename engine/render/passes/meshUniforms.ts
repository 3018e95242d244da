import { Matrix4, Vector3, Vector4 } from "../../core/math";
import { clamp } from "../../core/math/scalars";
import type { Geometry } from "../../geometry/geometry";
import { QeltBufferGeometry } from "../../geometry/triangleArrays/bufferGeometry";
import type { MaterialPBR } from "../../materials/materialPbr";
import type { Uniforms } from "../gl/shaderProgram";
import type { Uniform } from "../gl/uniform";
import { setCombinedUvTransformUniform } from "../gl/uniformHelpers";
import type { WebGLContext } from "../gl/webglContext";
import type { MorphTargetTexture } from "../resources/morphTargetTexture";

/** The uniforms of the `meshVertex` chunk. */
export const MESH_UNIFORMS = [
  "uWorldRows",
  "uOrigin",
  "uOriginViewProjMatrix",
  "uViewProjectionMatrix",
  "uDecalLift",
  "uJointMatrices",
  "sMorphTargets",
  "uMorphWeights",
  "uMorphTextureSize",
  "sHeightMap",
  "uHeightMap",
  "uHeightUvTransformR0",
  "uHeightUvTransformR1",
] as const;
export type MeshUniforms = Uniforms<(typeof MESH_UNIFORMS)[number]>;

export interface PlacedMesh {
  readonly geometry: Geometry;
  readonly worldMatrix: Matrix4;
  readonly jointMatrices: readonly Matrix4[] | null;
  readonly morphWeights?: readonly number[] | null;
  readonly decalLayer?: number;
  readonly clippingPlanes?: readonly { readonly plane: Vector4 }[];
}

/**
 * How much nearer a decal is drawn than the layer below: by this share of its distance or, in a parallel view, of
 * twice the view's height. From afar, the depth buffer can't tell the gap between the two.
 */
const DECAL_LIFT = 1 / 8192;
/**
 * So many layers are lifted that far. Dozens would cover what stands in front of them, such as a handle, so each further
 * one gets only the depth that a buffer of 24 bits reliably tells apart.
 */
const WHOLE_LIFTS = 4;
const LEAST_LIFT = 4 / 2 ** 23;

const toLocal = new Matrix4();
const localEye = new Vector4();

/**
 * Places rigid meshes with one upload of twelve floats each, which is what limits scenes of many objects. Positions are
 * taken from an origin at the camera, so that floats keep their precision far from the origin of the world.
 */
class RigidPlacement {
  private readonly viewProj = new Matrix4().multiplyScalar(Number.NaN);
  private readonly origin = new Vector3();
  /** Homogeneous: a direction in parallel views. */
  private readonly eye = new Vector4();
  private readonly originViewProj = new Matrix4();
  private readonly rows = new Float32Array(12);
  /** What lifts one layer of decals, in clip space. */
  private layerLift = 0;
  /** The last that were given the origin. */
  uniforms: MeshUniforms | null = null;

  place(uniforms: MeshUniforms, { elements }: Matrix4, viewProj: Matrix4): void {
    const { origin, rows } = this;
    this.follow(viewProj);
    if (uniforms !== this.uniforms) {
      this.uniforms = uniforms;
      uniforms.uOrigin.setVector(origin);
      uniforms.uOriginViewProjMatrix.setMatrix(this.originViewProj);
    }
    for (let row = 0; row < 3; row++) {
      rows[4 * row] = elements[row];
      rows[4 * row + 1] = elements[4 + row];
      rows[4 * row + 2] = elements[8 + row];
    }
    rows[3] = elements[12] - origin.x;
    rows[7] = elements[13] - origin.y;
    rows[11] = elements[14] - origin.z;
    uniforms.uWorldRows.setArray(rows);
  }

  lift(uDecalLift: Uniform, viewProj: Matrix4, decalLayer: number): void {
    if (decalLayer === 0) {
      uDecalLift.set(0);
      return;
    }
    this.follow(viewProj);
    const wholeLifts = clamp(decalLayer, -WHOLE_LIFTS, WHOLE_LIFTS);
    uDecalLift.set(wholeLifts * this.layerLift, (decalLayer - wholeLifts) * LEAST_LIFT);
  }

  /** Whether a flat decal turns its back to the viewer. */
  showsBack({ geometry, worldMatrix }: PlacedMesh, viewProj: Matrix4): boolean {
    const { min, max } = geometry.getBBox();
    const up = geometry instanceof QeltBufferGeometry && geometry.normals?.[2];
    if (!up || max.z - min.z > 0.001 * (max.x - min.x)) return false;
    this.follow(viewProj);
    const { z, w } = localEye.copy(this.eye).applyMatrix4(toLocal.copy(worldMatrix).invert());
    return up * (z - w * min.z) < 0;
  }

  /** To the middle of the near plane. It follows from the matrix alone, so all passes of a view get the same depth. */
  private follow(viewProj: Matrix4): void {
    if (viewProj.equals(this.viewProj)) return;
    const toWorld = this.originViewProj.copy(viewProj).invert();
    this.eye.set(0, 0, -1, 0).applyMatrix4(toWorld);
    const { x, y, z } = this.origin.set(0, 0, -1).applyMatrix4(toWorld);
    this.origin.set(Math.fround(x) || 0, Math.fround(y) || 0, Math.fround(z) || 0);
    this.originViewProj.makeTranslation(this.origin).premultiply(viewProj);
    this.layerLift = DECAL_LIFT * getDepthOfEye(this.originViewProj);
    this.viewProj.copy(viewProj);
    this.uniforms = null;
  }
}

const [yRow, zRow] = [new Vector3(), new Vector3()];

/** What moving a point all the way to the eye or, in a parallel view, by twice its height takes from its depth. */
function getDepthOfEye({ elements: e }: Matrix4): number {
  const isPerspective = e[3] !== 0 || e[7] !== 0 || e[11] !== 0;
  if (isPerspective) return 2 * e[15]; // twice the distance of the near plane
  return (4 * zRow.set(e[2], e[6], e[10]).length()) / yRow.set(e[1], e[5], e[9]).length();
}

const rigidPlacement = new RigidPlacement();
const weights: number[] = [];

/** For a renderer that ends: the uniforms that were used last would keep its context and canvas alive. */
export function forgetMeshUniforms(): void {
  rigidPlacement.uniforms = null;
}

export function bindMorphTargets(uniforms: MeshUniforms, morph: MorphTargetTexture | null): void {
  if (morph === null) return;
  uniforms.sMorphTargets.bind(morph.texture);
  uniforms.uMorphTextureSize.set(morph.width, morph.height);
}

export function bindHeightMap(
  { samplers }: WebGLContext,
  uniforms: MeshUniforms,
  material: MaterialPBR,
  texture: WebGLTexture | null,
): void {
  if (!uniforms.sHeightMap.active) return;
  // Stored projects were made with height maps that wrap like the emission slot.
  uniforms.sHeightMap.bind(texture, samplers.getSamplerBilinear(material.emissionConfig.wrapping, false));
  uniforms.uHeightMap.set(material.heightScale, material.heightBias);
  const { uHeightUvTransformR0: r0, uHeightUvTransformR1: r1 } = uniforms;
  setCombinedUvTransformUniform(r0, r1, material.heightConfig.mapping, material.globalMapping);
}

/** Has a program draw points as near as the decals of a layer. */
export function liftToDecals(uDecalLift: Uniform, viewProj: Matrix4, layer: number): void {
  rigidPlacement.lift(uDecalLift, viewProj, layer);
}

/**
 * Sets what differs from item to item. Morph targets that the item has no weight for are at rest. For a light, decals
 * lie where they are.
 */
export function placeMesh(
  uniforms: MeshUniforms,
  item: PlacedMesh,
  viewProj: Matrix4,
  morph: MorphTargetTexture | null,
  isLight = false,
): void {
  const decalLayer = isLight ? 0 : (item.decalLayer ?? 0);
  // From behind, a decal lies beyond its surface.
  const isReversed =
    decalLayer > 0 && item.jointMatrices === null && rigidPlacement.showsBack(item, viewProj);
  liftToDecals(uniforms.uDecalLift, viewProj, isReversed ? -decalLayer : decalLayer);
  if (item.jointMatrices === null) {
    rigidPlacement.place(uniforms, item.worldMatrix, viewProj);
  } else {
    uniforms.uViewProjectionMatrix.setMatrix(viewProj);
    uniforms.uJointMatrices.setMatrices(item.jointMatrices);
  }
  if (morph === null) return;
  for (let i = 0; i < morph.morphTargetCount; i++) weights[i] = item.morphWeights?.[i] ?? 0;
  uniforms.uMorphWeights.setArray(weights);
}

/** The options of the `meshVertex` and `clipping` chunks, for programs that have no others. */
export class MeshDefines {
  JOINTS = 0;
  MORPH_TARGETS = 0;
  MORPH_STRIDE = 1;
  CLIPPING_PLANE_COUNT = 0;

  select(item: PlacedMesh, morph: MorphTargetTexture | null): this {
    this.JOINTS = item.jointMatrices?.length ?? 0;
    this.MORPH_TARGETS = morph?.morphTargetCount ?? 0;
    this.MORPH_STRIDE = morph?.stride ?? 1;
    this.CLIPPING_PLANE_COUNT = item.clippingPlanes?.length ?? 0;
    return this;
  }
}
