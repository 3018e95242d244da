/*
 * Chooses the variant of the colour shader for each material and item before drawing. One function
 * serves the items of a prepared scene and stores the result on them, where the colour pass can
 * find it. The other works from materials alone, and drops the result, so that compilation can
 * start before a mesh needs it.
 */
import type { MaterialPBR } from "../../materials/materialPbr";
import { HDRImageTexture } from "../../textures/hdr/hdrImageTexture";
import type { ColorPassPBR } from "../passes/shading/colorPassPbr";
import { setMappingFlags } from "../resources/materialTextures";
import { isSeeThrough } from "../scene/glRenderScene";
import type { RenderTrianglesItemPBR } from "../scene/renderItems";
import { RenderDataPBR } from "./renderData";
import type { RenderInfo } from "./renderInfo";

/** Gives every run of prepared items its variant of the colour pass. The size is 0 without shadow maps. */
export function compileColorShaders(pass: ColorPassPBR, info: RenderInfo, shadowMapSize: number): void {
  const { pbrLists, clippingPlaneLists } = info.scene;
  const invShadowMapSize = shadowMapSize > 0 ? 1 / shadowMapSize : 0;
  const compile = (item: RenderTrianglesItemPBR, list: number, cap: boolean) => {
    // Keeps a shader that the data already has, so items that share their data compile once. The
    // position of the list gives two flags: 0 is opaque, 1 opaque with subsurface, 2 transparent
    // and 3 transparent with subsurface.
    item.data.colorShader ??= pass.compileShader(info, {
      material: item.material,
      data: item.data,
      bakePreview: item.bakePreview,
      invShadowMapSize,
      transparent: list >= 2,
      sss: list % 2 === 1,
      ssr: item.ssr,
      cap,
      jointCount: item.jointMatrices?.length ?? 0,
      clippingPlaneCount: item.clippingPlanes.length,
      morphTargetCount: item.data.morph?.morphTargetCount ?? 0,
    });
  };
  for (let list = 0; list < pbrLists.length; list++) {
    for (const item of pbrLists[list]) compile(item, list, false);
    // The caps of clipping planes go through the same function, with the flags of the list they
    // belong to.
    for (const plane of clippingPlaneLists[list]) compile(plane.itemPBR, list, true);
  }
}

/** Starts compiling the variant that a plain mesh with each of the materials would need. */
export function precompileColorShaders(
  pass: ColorPassPBR,
  info: RenderInfo,
  shadowMapSize: number,
  materials: Iterable<MaterialPBR>,
): void {
  // One object serves all materials, so the fields that depend on the material are set anew in
  // each round.
  const data = new RenderDataPBR();
  for (const material of materials) {
    const lightmap = material.lightmapConfig.texture;
    // A material without a lightmap counts as RGBE too.
    data.lightmapRGBE = lightmap === null || lightmap instanceof HDRImageTexture;
    setMappingFlags(data, material);
    pass.compileShader(info, {
      material,
      data,
      bakePreview: false,
      invShadowMapSize: shadowMapSize > 0 ? 1 / shadowMapSize : 0,
      transparent: isSeeThrough(material),
      sss: material.subsurface > 0,
      ssr: false,
      cap: false,
      jointCount: 0,
      clippingPlaneCount: 0,
      morphTargetCount: 0,
    });
  }
}
