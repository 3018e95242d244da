/*
 * Draws triangles of one plain colour, and selection highlights, with a single program. `render`
 * takes either the opaque or the transparent list of the scene, while `renderSelection` draws the
 * selected faces as triangles and then the selected edges as lines. Both paths call `use` once
 * before their loop to select the program, upload the projection and set the draw state, then set
 * the matrix and colour of each item. An empty list returns before any of this.
 */
import type { RenderInfo } from "../../frame/renderInfo";
import { BLEND, type DrawState } from "../../gl/drawState";
import { ShaderVariants } from "../../gl/shaderVariants";
import type { WebGLContext } from "../../gl/webglContext";
import type { RenderItemSelection } from "../../scene/renderItems";
import { NO_DEFINES } from "../defines";
import { drawGeometry, type Primitive, setMatrixProduct } from "../drawGeometry";
import { DRAW_TARGETS, type DrawTarget, type Opacity, setColor } from "../drawTarget";
import fragment from "./flatColor.frag.glsl?raw";
import vertex from "./flatColor.vert.glsl?raw";

const UNIFORMS = [
  "uWorldViewMatrix",
  "uProjMatrix",
  "uColor",
  "uFading",
  "uDistanceFrom",
  "uDistanceTo",
] as const;
const SELECTION: DrawState = { depthTest: "lequal", depthWrite: false, blend: BLEND.over };

/** Draws meshes of one unlit colour, and the selected faces and edges of meshes. */
export class FlatColorShader {
  private readonly shader;

  constructor(private readonly webGL: WebGLContext) {
    this.shader = new ShaderVariants(webGL, { vertex, fragment, uniforms: UNIFORMS });
  }

  /** Transparent items show through everything. Skinned items are left out. */
  render(info: RenderInfo, opacity: Opacity, target: DrawTarget): void {
    const { state } = this.webGL;
    const isOpaque = opacity === "opaque";
    const items = isOpaque ? info.scene.opaqueTriangleFlatColor : info.scene.transparentTriangleFlatColor;
    if (items.length === 0) return;
    const { opaqueAlpha, blend } = DRAW_TARGETS[target];
    // One call serves the whole loop, since no define varies between items and the projection is
    // the same for them.
    const uniforms = this.use(info, isOpaque ? { depthTest: "lequal" } : { blend });
    for (const item of items) {
      if (item.jointMatrices !== null) continue;
      const { material } = item;
      state.setCull(material.doubleSided ? null : "back");
      state.setWinding(item.worldMatrixDeterminant);
      setMatrixProduct(uniforms.uWorldViewMatrix, info.viewMatrix, item.worldMatrix);
      // An opaque item ignores its material's opacity and writes the alpha that the draw target
      // asks for.
      setColor(uniforms.uColor, material.colorValue, isOpaque ? opaqueAlpha : material.opacity, target);
      uniforms.uFading.set(material.fading);
      uniforms.uDistanceFrom.set(material.fadingFrom);
      uniforms.uDistanceTo.set(material.fadingTo);
      drawGeometry(this.webGL, item.data.geometryBuffer, "TRIANGLES");
    }
  }

  renderSelection(info: RenderInfo): void {
    this.drawSelections(info, info.scene.selectionsFaces, "TRIANGLES");
    this.drawSelections(info, info.scene.selectionsEdges, "LINES");
  }

  dispose(): void {
    this.shader.dispose();
  }

  private drawSelections(
    info: RenderInfo,
    items: readonly RenderItemSelection[],
    primitive: Primitive,
  ): void {
    if (items.length === 0) return;
    const uniforms = this.use(info, SELECTION);
    // Uniforms keep their values between draws, and `render` uses the same program. Without this
    // line a selection would fade whenever the last mesh drawn had fading on.
    uniforms.uFading.set(false);
    for (const { worldMatrix, color, data } of items) {
      setMatrixProduct(uniforms.uWorldViewMatrix, info.viewMatrix, worldMatrix);
      // The fourth component of the selection colour is its opacity.
      setColor(uniforms.uColor, color, color.w);
      drawGeometry(this.webGL, data.geometryBuffer, primitive);
    }
  }

  private use(info: RenderInfo, drawState: DrawState) {
    const uniforms = this.shader.use(NO_DEFINES);
    uniforms.uProjMatrix.setMatrix(info.projMatrix);
    this.webGL.state.apply(drawState);
    return uniforms;
  }
}
