import { expect } from "vitest";
import { Matrix4, Vector2 } from "../../../core/math";
import { RendererSettings } from "../../../library/settings/rendererSettings";
import type { RenderInfo } from "../../frame/renderInfo";
import { RenderTarget2D, type TextureTargetOptions } from "../../gl/renderTargets";
import { ShaderProgram } from "../../gl/shaderProgram";
import type { WebGLContext } from "../../gl/webglContext";
import { readPixels } from "../../testing/testContext";
import { fillTarget } from "../fillTarget";

export const SIZE = 64;

/** Half floats on WebGL 2, bytes on WebGL 1. */
export function createTarget(webGL: WebGLContext, options?: TextureTargetOptions): RenderTarget2D {
  const target = new RenderTarget2D(webGL, webGL.gl2?.RGBA16F ?? webGL.gl.RGBA, options);
  target.resize(SIZE, SIZE);
  return target;
}

/** An image whose colour is a GLSL expression of `pixel`, counted in whole numbers from the lower left. */
export function paint(webGL: WebGLContext, color: string, target = createTarget(webGL)): RenderTarget2D {
  const fragment = `DECL_OUTPUT_COLOR\nvoid main() { vec2 pixel = floor(gl_FragCoord.xy); OUTPUT_COLOR = ${color}; }`;
  const program = new ShaderProgram(webGL, { fragment });
  program.use();
  fillTarget(webGL, target);
  program.dispose();
  return target;
}

export function pixelAt(target: RenderTarget2D, x = SIZE / 2, y = SIZE / 2): number[] {
  const offset = 4 * (y * target.width + x);
  return [...readPixels(target).subarray(offset, offset + 4)];
}

/** As much of a frame as the full-screen passes read. */
export function createInfo(fields: Partial<RenderInfo> = {}): RenderInfo {
  return {
    settings: new RendererSettings(),
    resolution: new Vector2(SIZE, SIZE),
    pixelSize: new Vector2(1 / SIZE, 1 / SIZE),
    projMatrix: new Matrix4(),
    temporalOffset: 0,
    staticScene: false,
    ...fields,
  } as RenderInfo;
}

/** Compares as many values as are expected. */
export function expectNear(actual: ArrayLike<number>, expected: readonly number[], tolerance = 0.004): void {
  const snapped = expected.map((value, i) => (Math.abs(actual[i] - value) <= tolerance ? value : actual[i]));
  expect(snapped).toEqual(expected);
}
