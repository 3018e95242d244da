/*
 * Draws several kinds of markers as GL points with one shader in four variants. A private helper
 * sets the state, the variant and the common uniforms, after which the caller adds its matrix and,
 * where needed, a colour, and draws. Mesh vertices, selections and splats bring their own geometry
 * buffers, while sprites go through streams that are kept per target and shape.
 */
import { constants } from "../../../core/constants";
import type { Matrix4 } from "../../../core/math";
import type { SpritePoint } from "../../../scene/renderTasks";
import type { RenderInfo } from "../../frame/renderInfo";
import { ShaderVariants } from "../../gl/shaderVariants";
import type { WebGLContext } from "../../gl/webglContext";
import type { GeometryBuffer } from "../../resources/geometryBuffer";
import { drawGeometry, setMatrixProduct } from "../drawGeometry";
import { DRAW_TARGETS, type DrawTarget, setColor } from "../drawTarget";
import fragment from "./pointSprite.frag.glsl?raw";
import vertex from "./pointSprite.vert.glsl?raw";
import { SpriteStream } from "./spriteStream";

const UNIFORMS = [
  "uWorldViewMatrix",
  "uProjectionMatrix",
  "uScreenSize",
  "uColor",
  "uSize",
  "uOpaqueAlpha",
] as const;

/**
 * The key is the kind that callers pass to use. Without COLORS the caller has to set uColor
 * itself, as renderVertices and renderSelection do.
 */
const VARIANTS = {
  vertex: { ROUND: false, COLORS: false, SIZES: false },
  cloud: { ROUND: false, COLORS: true, SIZES: false },
  square: { ROUND: false, COLORS: true, SIZES: true },
  round: { ROUND: true, COLORS: true, SIZES: true },
};

/** Draws markers of a constant size on screen: sprites, the vertices of meshes, and splats that are being edited. */
export class PointSpriteShader {
  private readonly shader;
  /** One for each list, so that a list that stays the same needs no upload. */
  private readonly streams: Record<DrawTarget, { square?: SpriteStream; round?: SpriteStream }> = {
    frame: {},
    overlay: {},
  };

  constructor(private readonly webGL: WebGLContext) {
    this.shader = new ShaderVariants(webGL, { vertex, fragment, uniforms: UNIFORMS });
  }

  renderSprites(info: RenderInfo, target: DrawTarget): void {
    this.drawSprites(info, info.scene.spritePoints, "square", target);
    this.drawSprites(info, info.scene.roundSpritePoints, "round", target);
  }

  renderVertices(info: RenderInfo, target: DrawTarget): void {
    for (const { worldMatrix, geometryBuffer } of info.scene.opaqueVertices) {
      // Must come before the other uniforms are written, since it makes the program current and
      // returns them.
      const uniforms = this.use(info, "vertex", target);
      uniforms.uColor.set(0, 0, 0);
      setMatrixProduct(uniforms.uWorldViewMatrix, info.viewMatrix, worldMatrix);
      drawGeometry(this.webGL, geometryBuffer, "POINTS");
    }
  }

  /**
   * Selections go to the frame with an alpha of 1, and each item carries its own colour.
   */
  renderSelection(info: RenderInfo): void {
    for (const { worldMatrix, color, data } of info.scene.selectionsVertices) {
      const uniforms = this.use(info, "vertex", "frame");
      setColor(uniforms.uColor, color, 1);
      setMatrixProduct(uniforms.uWorldViewMatrix, info.viewMatrix, worldMatrix);
      drawGeometry(this.webGL, data.geometryBuffer, "POINTS");
    }
  }

  /** The buffer holds positions and linear colours. Unlike the other markers, these hide each other. */
  renderSplatPointCloud(info: RenderInfo, buffer: GeometryBuffer, worldMatrix: Matrix4): void {
    setMatrixProduct(this.use(info, "cloud", "frame").uWorldViewMatrix, info.viewMatrix, worldMatrix);
    drawGeometry(this.webGL, buffer, "POINTS");
  }

  dispose(): void {
    this.shader.dispose();
    // A stream exists only if its list was ever drawn with sprites in it, hence the optional
    // calls.
    for (const { square, round } of Object.values(this.streams)) {
      square?.dispose();
      round?.dispose();
    }
  }

  private drawSprites(
    info: RenderInfo,
    sprites: readonly SpritePoint[],
    shape: "square" | "round",
    target: DrawTarget,
  ): void {
    // An empty list changes no GL state and creates no stream.
    if (sprites.length === 0) return;
    const streams = this.streams[target];
    // The view matrix alone, because sprite positions are already in world space.
    this.use(info, shape, target).uWorldViewMatrix.setMatrix(info.viewMatrix);
    // Created on first use and then kept, also while the list is empty for some frames.
    streams[shape] ??= new SpriteStream(this.webGL);
    streams[shape].draw(sprites, target);
  }

  private use(info: RenderInfo, kind: keyof typeof VARIANTS, target: DrawTarget) {
    const { opaqueAlpha, blend } = DRAW_TARGETS[target];
    // Markers are tested against the depth buffer, but only the cloud writes to it. Blending is
    // for the round shape alone, in the manner of the target.
    this.webGL.state.apply({
      depthTest: "lequal",
      depthWrite: kind === "cloud",
      blend: kind === "round" ? blend : null,
    });
    const uniforms = this.shader.use(VARIANTS[kind]);
    uniforms.uProjectionMatrix.setMatrix(info.projMatrix);
    uniforms.uScreenSize.setVector(info.resolution);
    // Converts the size to device pixels and rounds it to whole ones: 5 at a ratio of 1.5 gives 8.
    // The ratio falls back to 1 where the global is absent or 0.
    uniforms.uSize.set(Math.round(constants.SIZES.NOT_SELECTED_VERTEX * (globalThis.devicePixelRatio || 1)));
    uniforms.uOpaqueAlpha.set(opaqueAlpha);
    return uniforms;
  }
}
