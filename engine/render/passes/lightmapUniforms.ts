/*
 * Fills the lightmap uniforms for one mesh, taking the texture either from a bake preview shared
 * through the frame's info or from the mesh's own data.
 */
import type { RenderInfo } from "../frame/renderInfo";
import type { Uniforms } from "../gl/shaderProgram";
import { setUvTransformUniform } from "../gl/uniformHelpers";
import type { WebGLContext } from "../gl/webglContext";
import type { RenderTrianglesItemPBR } from "../scene/renderItems";

/** The uniforms of the `lightmap` chunk, and the transform of its UVs. */
export const LIGHTMAP_UNIFORMS = [
  "sLightmap",
  "uLightmapStrength_resolution",
  "uLightmapUvTransformR0",
  "uLightmapUvTransformR1",
] as const;

export function bindLightmap(
  { samplers }: WebGLContext,
  uniforms: Uniforms<(typeof LIGHTMAP_UNIFORMS)[number]>,
  { material, data, bakePreview }: RenderTrianglesItemPBR,
  info: RenderInfo,
): void {
  // A program without the lightmap sampler needs none of the values below.
  if (!uniforms.sLightmap.active) return;
  const { wrapping, mapping } = material.lightmapConfig;
  // An item that asks for the preview still falls back to its own lightmap while the frame has no
  // preview texture.
  const preview = bakePreview ? info.lightmapPreviewTexture : null;
  if (preview) uniforms.sLightmap.bind(preview, samplers.samplerBilinearClampNoMips);
  else uniforms.sLightmap.bind(data.lightmapTexture, samplers.getSamplerNearest(wrapping, false));
  // Three values share one uniform: a strength of 1 with a map of 512 by 256 arrives as (1, 512,
  // 256).
  uniforms.uLightmapStrength_resolution.set(
    material.lightmapStrength,
    data.lightmapWidth,
    data.lightmapHeight,
  );
  setUvTransformUniform(uniforms.uLightmapUvTransformR0, uniforms.uLightmapUvTransformR1, mapping);
}
