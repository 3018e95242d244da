/*
 * Draws planes that show nothing but the shadow stored in their light maps, blended over the
 * picture. `render` sets the draw state once and passes on the items without joints; `draw` then
 * selects a shader variant for the item, fills its uniforms and issues the draw call. The
 * `defines` object is shared and rewritten for each item, so it has to be complete before the
 * program is selected.
 */
import type { RenderInfo } from "../../frame/renderInfo";
import { BLEND, type DrawState } from "../../gl/drawState";
import { ShaderVariants } from "../../gl/shaderVariants";
import { setCombinedUvTransformUniform } from "../../gl/uniformHelpers";
import type { WebGLContext } from "../../gl/webglContext";
import type { RenderBakedShadowCatcherItem } from "../../scene/renderItems";
import { setColor } from "../drawTarget";
import { bindLightmap, LIGHTMAP_UNIFORMS } from "../lightmapUniforms";
import { bindHeightMap, MESH_UNIFORMS, placeMesh } from "../meshUniforms";
import fragment from "./bakedShadowCatcher.frag.glsl?raw";
import vertex from "./bakedShadowCatcher.vert.glsl?raw";

const UNIFORMS = [
  ...MESH_UNIFORMS,
  ...LIGHTMAP_UNIFORMS,
  "sOpacity",
  "uOpacityUvTransformR0",
  "uOpacityUvTransformR1",
  "uColor_opacity",
  "uInvResolution_conversion",
] as const;
/**
 * With "equal", a fragment passes only at exactly the depth already stored, so the positions
 * computed here must match those of the pre-pass to the last bit.
 */
const DRAW_STATE: DrawState = { depthTest: "equal", depthWrite: false, blend: BLEND.over };
/** Stands in for equal black and white points, which then give a hard edge. */
const MIN_RANGE = 1e-6;

/** Darkens what lies behind shadow planes by their light maps. The depth pre-pass has drawn the planes. */
export class BakedShadowCatcherPass {
  private readonly shader;
  private readonly defines = { LIGHTMAP_PREVIEW: false, LIGHTMAP_RGBE: false, HEIGHT_MAP: false };

  constructor(private readonly webGL: WebGLContext) {
    this.shader = new ShaderVariants(webGL, { vertex, fragment, uniforms: UNIFORMS });
  }

  render(info: RenderInfo): void {
    const items = info.scene.opaqueTriangleBakedShadowCatchers;
    if (items.length === 0) return;
    this.webGL.state.apply(DRAW_STATE);
    for (const item of items) if (item.jointMatrices === null) this.draw(info, item);
  }

  dispose(): void {
    this.shader.dispose();
  }

  private draw(info: RenderInfo, item: RenderBakedShadowCatcherItem): void {
    const { webGL, defines } = this;
    const { material, data, blackPoint, whitePoint } = item;
    // The preview needs both the item's wish and an existing preview texture.
    defines.LIGHTMAP_PREVIEW = item.bakePreview && info.lightmapPreviewTexture !== null;
    defines.LIGHTMAP_RGBE = data.lightmapRGBE;
    defines.HEIGHT_MAP = webGL.gl2 !== null && data.heightTexture !== null;
    const uniforms = this.shader.use(defines);

    const { mapping, wrapping } = material.opacityConfig;
    const { uOpacityUvTransformR0: r0, uOpacityUvTransformR1: r1 } = uniforms;
    setCombinedUvTransformUniform(r0, r1, mapping, material.globalMapping);
    uniforms.sOpacity.bind(data.textures.colorOpacity, webGL.samplers.getSamplerAnisotropic(wrapping));
    setColor(
      uniforms.uColor_opacity,
      material.colorConfig.getOverlayColor(material.baseColor),
      material.opacity,
    );
    // Maps the black point to 0 and the white point to 1. Levels 0.25 and 0.75 give a scale of 2,
    // so light of 0.5 becomes (0.5 - 0.25) * 2 = 0.5. Only a difference of zero takes the
    // fallback; reversed levels keep their negative scale.
    const scale = 1 / (whitePoint - blackPoint || MIN_RANGE);
    uniforms.uInvResolution_conversion.set(info.pixelSize.x, info.pixelSize.y, blackPoint, scale);
    bindLightmap(webGL, uniforms, item, info);
    bindHeightMap(webGL, uniforms, material, data.heightTexture);
    placeMesh(uniforms, item, info.viewProjMatrix, null);

    // A mirroring matrix reverses the order of the vertices on screen, so culling depends on the
    // winding set here.
    webGL.state.setWinding(item.worldMatrixDeterminant);
    webGL.state.setCull(item.doubleSided ? null : "back");
    item.geometryBuffer.bindGeometry(item.geometryUV1Buffer);
    webGL.gl.drawArrays(webGL.gl.TRIANGLES, 0, item.geometryBuffer.getVertexCount());
  }
}
