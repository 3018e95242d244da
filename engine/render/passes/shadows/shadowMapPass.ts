/*
 * Fills layers of a depth texture array with the scene as lights see it. `renderPlanar` does the
 * work for one view and one layer, and `renderCubic` calls it once per cube face with a matrix
 * made for that face. The layers are chosen by the caller, and whoever reads the maps has to count
 * them in the same way.
 */
import { Matrix4 } from "../../../core/math";
import type { DrawState } from "../../gl/drawState";
import { bindDepthTarget } from "../../gl/framebuffers";
import type { RenderTarget2DArray } from "../../gl/renderTargets";
import type { WebGLContext } from "../../gl/webglContext";
import type { GlRenderScene } from "../../scene/glRenderScene";
import { AlphaCutoffMode, DepthDrawer, type DepthStyle } from "../depth/depthDrawer";
import { CUBE_FACE_COUNT, type CubeCaster, cubeViewProjMatrix } from "./cubeFaces";
import SHADOW_MAP_FRAGMENT_SHADER from "./shadowMap.frag.glsl?raw";

const NEAREST: DrawState = { depthTest: "lequal" };

const CASTERS: DepthStyle = {
  alphaCutoff: AlphaCutoffMode.FromMaterial,
  isLight: true,
  // Caps aren't drawn here, so the inside of a cut solid has to stop the light.
  cull: (item) => (item.doubleSided || item.clippingPlanes.length > 0 ? null : "back"),
  // A shadow catcher stays out of the maps and so throws no shadow itself.
  skips: (item) => item.material.shadowCatcher,
};

/**
 * Shared by all faces and overwritten for each, which works because a face is drawn before the
 * next matrix is made.
 */
const faceMatrix = new Matrix4();

/** Draws the opaque PBR items, as a light sees them, into layers of the shadow-map array. */
export class ShadowMapPass {
  private readonly drawer: DepthDrawer;

  constructor(private readonly webGL: WebGLContext) {
    this.drawer = new DepthDrawer(webGL, SHADOW_MAP_FRAGMENT_SHADER);
  }

  renderPlanar(scene: GlRenderScene, viewProj: Matrix4, target: RenderTarget2DArray, layer: number): void {
    const { state } = this.webGL;
    bindDepthTarget(target, layer);
    // The target is bound first so that the clear hits this layer, and the state is applied before
    // the clear because WebGL's clear obeys the depth mask.
    state.apply(NEAREST);
    state.clearDepth();
    this.drawer.draw(scene.opaqueTrianglePBR, viewProj, CASTERS);
    this.drawer.draw(scene.opaqueTrianglePBRSSS, viewProj, CASTERS);
  }

  /** Fills six layers. */
  renderCubic(
    scene: GlRenderScene,
    light: CubeCaster,
    target: RenderTarget2DArray,
    firstLayer: number,
  ): void {
    for (let face = 0; face < CUBE_FACE_COUNT; face++) {
      // With a `firstLayer` of 2 the faces land in layers 2 to 7.
      this.renderPlanar(scene, cubeViewProjMatrix(face, light, faceMatrix), target, firstLayer + face);
    }
  }

  dispose(): void {
    this.drawer.dispose();
  }
}
