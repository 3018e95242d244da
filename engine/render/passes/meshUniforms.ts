import { Matrix4, Vector3, type Vector4 } from "../../core/math";
import type { Geometry } from "../../geometry/geometry";
import type { MaterialPBR } from "../../materials/materialPbr";
import type { Uniforms } from "../gl/shaderProgram";
import { setCombinedUvTransformUniform } from "../gl/uniformHelpers";
import type { WebGLContext } from "../gl/webglContext";
import type { MorphTargetTexture } from "../resources/morphTargetTexture";
import { decalLift } from "./decalLift";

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
 * Places rigid meshes with one upload of twelve floats each, which is what limits scenes of many objects. Positions are
 * taken from an origin at the camera, so that floats keep their precision far from the origin of the world.
 */
class RigidPlacement {
  private readonly viewProj = new Matrix4().multiplyScalar(Number.NaN);
  private readonly origin = new Vector3();
  private readonly originViewProj = new Matrix4();
  private readonly rows = new Float32Array(12);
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

  /** To the middle of the near plane. It follows from the matrix alone, so all passes of a view get the same depth. */
  private follow(viewProj: Matrix4): void {
    if (viewProj.equals(this.viewProj)) return;
    const { x, y, z } = this.origin.set(0, 0, -1).applyMatrix4(this.originViewProj.copy(viewProj).invert());
    this.origin.set(Math.fround(x) || 0, Math.fround(y) || 0, Math.fround(z) || 0);
    this.originViewProj.makeTranslation(this.origin).premultiply(viewProj);
    this.viewProj.copy(viewProj);
    this.uniforms = null;
  }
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
  if (isLight) uniforms.uDecalLift.set(0);
  else decalLift.liftMesh(uniforms.uDecalLift, item, viewProj);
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
