import { Matrix4 } from "../../core/math";
import type { MaterialPBR } from "../../materials/materialPbr";
import type { Uniforms } from "../gl/shaderProgram";
import { setCombinedUvTransformUniform } from "../gl/uniformHelpers";
import type { WebGLContext } from "../gl/webglContext";
import type { MorphTargetTexture } from "../resources/morphTargetTexture";

/** The uniforms of the `meshVertex` chunk. */
export const MESH_UNIFORMS = [
  "uWorldMatrix",
  "uWorldViewProjMatrix",
  "uViewProjectionMatrix",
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
  readonly worldMatrix: Matrix4;
  readonly jointMatrices: readonly Matrix4[] | null;
  readonly morphWeights?: readonly number[] | null;
}

const worldViewProj = new Matrix4();
const weights: number[] = [];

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

/** Sets what differs from item to item. Morph targets that the item has no weight for are at rest. */
export function placeMesh(
  uniforms: MeshUniforms,
  item: PlacedMesh,
  viewProj: Matrix4,
  morph: MorphTargetTexture | null,
): void {
  if (item.jointMatrices === null) {
    uniforms.uWorldViewProjMatrix.setMatrix(worldViewProj.multiplyMatrices(viewProj, item.worldMatrix));
    if (uniforms.uWorldMatrix.active) uniforms.uWorldMatrix.setMatrix(item.worldMatrix);
  } else {
    uniforms.uViewProjectionMatrix.setMatrix(viewProj);
    uniforms.uJointMatrices.setMatrices(item.jointMatrices);
  }
  if (morph === null) return;
  for (let i = 0; i < morph.morphTargetCount; i++) weights[i] = item.morphWeights?.[i] ?? 0;
  uniforms.uMorphWeights.setArray(weights);
}

/** The options of the `meshVertex` chunk, for programs that have no others. */
export class MeshDefines {
  JOINTS = 0;
  MORPH_TARGETS = 0;
  MORPH_STRIDE = 1;

  select(item: PlacedMesh, morph: MorphTargetTexture | null): this {
    this.JOINTS = item.jointMatrices?.length ?? 0;
    this.MORPH_TARGETS = morph?.morphTargetCount ?? 0;
    this.MORPH_STRIDE = morph?.stride ?? 1;
    return this;
  }
}
