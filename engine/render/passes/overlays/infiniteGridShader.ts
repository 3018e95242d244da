/*
 * Draws the grid's geometry with a shader that gets both the view-projection matrix and its
 * inverse, and blends the result over the bound target. One program serves the ground and the
 * snapped view: a flag and two direction vectors tell them apart. The settings are read from the
 * material on each call, so nothing of a grid is kept between frames.
 */
import { Matrix4, type Vector2, Vector3 } from "../../../core/math";
import type { MaterialGrid } from "../../../materials/materialGrid";
import { BLEND, type DrawState } from "../../gl/drawState";
import { ShaderVariants } from "../../gl/shaderVariants";
import type { WebGLContext } from "../../gl/webglContext";
import type { GeometryBuffer } from "../../resources/geometryBuffer";
import { NO_DEFINES } from "../defines";
import { drawGeometry } from "../drawGeometry";
import { setColor } from "../drawTarget";
import fragment from "./infiniteGrid.frag.glsl?raw";
import vertex from "./infiniteGrid.vert.glsl?raw";

const UNIFORMS = [
  "uViewProjMatrix",
  "uViewProjectionMatrixInverse",
  "uIsInSnappedView",
  "uWeightsU",
  "uWeightsV",
  "uViewAspect",
  "uSquareBaseScale",
  "uGridOpacity",
  "uFading",
  "uFadingSuperior",
  "uLineThickness",
  "uMinorLineColor",
  "uMajorLineColor",
  "uSuperiorLineColor",
  "uMajorPointColor",
  "uMajorPointRadius",
] as const;
/**
 * The negative offset pulls the grid towards the camera, so that it wins against surfaces in the
 * same plane instead of flickering. It leaves the depth alone, and so can't hide what is drawn
 * after it.
 */
const DRAW_STATE: DrawState = {
  depthTest: "lequal",
  depthWrite: false,
  blend: BLEND.over,
  polygonOffset: -1,
};
/**
 * The directions of the grid's two families of lines on the ground. A snapped view takes the
 * camera's right and up instead.
 */
const X_AXIS = new Vector3(1, 0, 0);
const Y_AXIS = new Vector3(0, 1, 0);

/**
 * Scratch space shared by all instances. Its content is valid only within one call of `render`.
 */
const inverse = new Matrix4();

/** Draws the editing grid, on the ground or facing the camera. */
export class InfiniteGridShader {
  private readonly shader;

  constructor(private readonly webGL: WebGLContext) {
    this.shader = new ShaderVariants(webGL, { vertex, fragment, uniforms: UNIFORMS });
  }

  /** The buffer holds a part of the plane z = 0 or, for a snapped view, a square from -1 to 1 on the screen. */
  render(buffer: GeometryBuffer, grid: MaterialGrid, viewProj: Matrix4, pixelSize: Vector2): void {
    const uniforms = this.shader.use(NO_DEFINES);
    uniforms.uViewProjMatrix.setMatrix(viewProj);
    // Inverted in a copy, because `invert` changes its own matrix and `viewProj` belongs to the
    // caller, who goes on using it.
    uniforms.uViewProjectionMatrixInverse.setMatrix(inverse.copy(viewProj).invert());
    uniforms.uIsInSnappedView.set(grid.snappedView);
    uniforms.uWeightsU.setVector(grid.snappedView ? grid.cameraRight : X_AXIS);
    uniforms.uWeightsV.setVector(grid.snappedView ? grid.cameraUp : Y_AXIS);
    uniforms.uViewAspect.set(pixelSize.x / pixelSize.y);
    uniforms.uSquareBaseScale.set(grid.squareBaseScale);
    uniforms.uGridOpacity.set(grid.animationOpacity);
    uniforms.uFading.set(grid.fadingMultiplier, grid.fadingExponent);
    uniforms.uFadingSuperior.set(grid.fadingMultiplierSuperior, grid.fadingExponentSuperior);
    uniforms.uLineThickness.set(grid.minorLineThickness, grid.majorLineThickness, grid.superiorLineThickness);
    // Colours and opacities are stored apart in the material and joined into one uniform here.
    setColor(uniforms.uMinorLineColor, grid.minorLineColorValue, grid.minorLineInitialOpacity);
    setColor(uniforms.uMajorLineColor, grid.majorLineColorValue, grid.majorLineInitialOpacity);
    setColor(uniforms.uSuperiorLineColor, grid.superiorLineColorValue, grid.superiorLineInitialOpacity);
    setColor(uniforms.uMajorPointColor, grid.majorPointColorValue, 1);
    // Both radii are scaled by the x component, which keeps their proportion to each other.
    uniforms.uMajorPointRadius.set(
      grid.majorPointInnerRadius * pixelSize.x,
      grid.majorPointOuterRadius * pixelSize.x,
    );
    this.webGL.state.apply(DRAW_STATE);
    drawGeometry(this.webGL, buffer, "TRIANGLES");
  }

  dispose(): void {
    this.shader.dispose();
  }
}
