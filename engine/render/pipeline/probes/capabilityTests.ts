/*
 * Draws known patterns into small targets to learn whether a driver's occlusion queries and
 * multisampled half-float targets can be used. Both tests need a WebGL 2 context, create their own
 * shaders and targets, and leave bindings and draw state changed. The multisampling test goes from
 * a multisampled target through a resolved one to bytes, which are compared with a ramp computed
 * on the CPU.
 */
import { NO_TESTS } from "../../gl/drawState";
import { bindDepthTarget, bindRenderTarget, blitColor, readTargetPixels } from "../../gl/framebuffers";
import { RenderbufferTarget, RenderTarget2D } from "../../gl/renderTargets";
import { ShaderProgram } from "../../gl/shaderProgram";
import type { WebGLContext } from "../../gl/webglContext";
import type { PassthroughPass } from "../../passes/surfaces/passthroughPass";
import fragment from "./probe.frag.glsl?raw";

// Some drivers offer these features and get them wrong. Each test runs once, and frees what it has used.

const QUERY_COUNT = 20;
const QUERY_TEST_SIZE = 64;
const MSAA_TEST_RECT = { x: 0, y: 0, width: 541, height: 313 };
/**
 * About 5 steps of 255, which leaves room for 8-bit rounding and for sampling at pixel centres.
 */
const MSAA_TOLERANCE = 0.02;

/** Whether occlusion queries leave out discarded fragments. */
export function testQueries(webGL: WebGLContext): boolean {
  const gl = webGL.gl2!;
  const shader = new ShaderProgram(webGL, { fragment });
  const depth = new RenderTarget2D(webGL, gl.DEPTH24_STENCIL8);
  depth.resize(QUERY_TEST_SIZE, QUERY_TEST_SIZE);
  bindDepthTarget(depth);
  // Cleared first, so that no depth from earlier can hide the fragments.
  webGL.state.clearDepth();
  webGL.state.apply({ depthTest: "less" });
  shader.use();
  const queries = Array.from({ length: QUERY_COUNT }, () => gl.createQuery());
  for (const query of queries) {
    gl.beginQuery(gl.ANY_SAMPLES_PASSED, query);
    webGL.drawFullscreen();
    gl.endQuery(gl.ANY_SAMPLES_PASSED);
  }
  const passed = queries.every((query) => gl.getQueryParameter(query, gl.QUERY_RESULT) === 0);
  for (const query of queries) gl.deleteQuery(query);
  shader.dispose();
  depth.dispose();
  return passed;
}

/** Whether multisampled half floats resolve to what was drawn last, not to an earlier image. */
export function testMSAA(webGL: WebGLContext, passthrough: PassthroughPass): boolean {
  const gl = webGL.gl2!;
  const { width, height } = MSAA_TEST_RECT;
  const shader = new ShaderProgram(webGL, { fragment, defines: { RAMP: true }, uniforms: ["multiplier"] });
  // Resolving a multisampled half-float target needs the same format on both sides, hence RGBA16F
  // here and in `resolved`.
  const color = new RenderbufferTarget(webGL, gl.RGBA16F, 2);
  const depth = new RenderbufferTarget(webGL, gl.DEPTH_COMPONENT24, 2);
  const resolved = new RenderTarget2D(webGL, gl.RGBA16F);
  const bytes = new RenderTarget2D(webGL, gl.RGBA8);
  for (const target of [color, depth, resolved, bytes]) target.resize(width, height);

  // Two rounds through the same targets, differing only in the multiplier. Only the second is
  // checked, so a resolve that keeps the first image shows up as a wrong ramp.
  for (const multiplier of [0, 1]) {
    bindRenderTarget(color, depth);
    webGL.state.clearColorAndDepth(0.5, 0.5, 0.5, 0.5);
    webGL.state.apply(NO_TESTS);
    shader.use().multiplier.set(multiplier);
    webGL.drawFullscreen();
    blitColor(color, resolved);
    bindRenderTarget(bytes);
    // White differs from the ramp nearly everywhere, so a copy that draws nothing fails as well.
    webGL.state.clearColor(1, 1, 1, 1);
    passthrough.render({ color: resolved });
  }
  const pixels = readTargetPixels(bytes, MSAA_TEST_RECT);
  // The pixels are already in memory, so everything can be freed before the loop, which may return
  // early.
  for (const owned of [shader, color, depth, resolved, bytes]) owned.dispose();

  for (let i = 0; i < width * height; i++) {
    // Red should rise with x and green with y. At x = 270 red should be 270 / 541, about 0.499,
    // and byte 127 gives 0.498. An all-zero image fails at x = 11 of the first row, where 11 / 541
    // exceeds 0.02.
    const errorX = Math.abs(pixels[4 * i] / 255 - (i % width) / width);
    const errorY = Math.abs(pixels[4 * i + 1] / 255 - Math.floor(i / width) / height);
    if (Math.max(errorX, errorY) > MSAA_TOLERANCE) return false;
  }
  return true;
}
