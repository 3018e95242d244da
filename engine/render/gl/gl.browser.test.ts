/*
 * Runs the GL layer against real contexts and checks what comes back: memory totals, cached
 * framebuffers, pixels, log lines and the results of shader chunks. Most tests share one WebGL 2
 * context, so bindings, errors and allocated targets carry over from one to the next. Messages go
 * to the latest RenderLog, which is why a test that inspects them creates its own first and a
 * fresh one at its end. The shader chunks run on a WebGL 1 context as well.
 */
import { describe, expect, it, vi } from "vitest";
import { WrapMode } from "../../textures/settings/textureConfig";
import { BlurPass } from "../passes/effects/blurPass";
import { fillTarget } from "../passes/fillTarget";
import { renderBlurredTexture } from "../pipeline/drawSteps";
import type { Frame } from "../pipeline/frame";
import { createTestContext, drawFragment, readPixels } from "../testing/testContext";
import { bindRenderTarget, getFramebuffer } from "./framebuffers";
import { RenderLog } from "./renderLog";
import { RenderbufferTarget, RenderTarget2D, RenderTarget2DArray, type TextureTarget } from "./renderTargets";
import { ShaderProgram } from "./shaderProgram";
import { ShaderVariants } from "./shaderVariants";
import { mipChainMemorySize, mipLevelCount, textureMemorySize } from "./textureMemory";

const { webGL } = createTestContext();
const gl = webGL.gl2!;

describe("render targets", () => {
  it("count their memory", () => {
    expect([mipLevelCount(1024, 512), mipLevelCount(1, 1), mipLevelCount(1000, 1)]).toEqual([11, 1, 10]);
    // RGBA16F takes 8 bytes a texel, and three levels of 4 by 2 have 8 + 2 + 1 texels: 88 bytes.
    expect(textureMemorySize(webGL, gl.RGBA16F, 4, 2, 3)).toBe(88);
    // RGBA8 takes 4 bytes a texel. The square chain has 16 + 4 + 1 texels, so 84 bytes; the 16
    // bytes for height 1 are those of the 4 texels at its base.
    expect([4, 1].map((height) => mipChainMemorySize(webGL, gl.RGBA8, 4, height))).toEqual([84, 16]);

    const target = new RenderbufferTarget(webGL, gl.RGBA16F);
    target.resize(100, 100);
    target.setSampleCount(1000);
    // Resizing allocates nothing yet; the storage comes with the first framebuffer, and the 1000
    // samples are cut to what the context supports. The total covers the whole context, so the
    // zeros hold only while no other target has storage, and later tests leave theirs behind.
    expect(webGL.renderTargetMemory).toBe(0);
    getFramebuffer(target);
    expect(webGL.renderTargetMemory).toBe(100 * 100 * 8 * webGL.gl_maxSamples);
    target.dispose();
    expect(webGL.renderTargetMemory).toBe(0);
  });

  it("share a framebuffer until one of them changes its size", () => {
    const color = new RenderTarget2D(webGL, gl.RGBA8);
    const depth = new RenderTarget2D(webGL, gl.DEPTH24_STENCIL8);
    const [shared, alone] = [getFramebuffer(color, depth), getFramebuffer(color)];
    // A new target is 1 by 1 already, so this changes nothing and the framebuffer survives. The
    // next resize does change the size: it deletes the shared framebuffer and takes it off the
    // colour target's list too, while the one without depth stays.
    depth.resize(1, 1);
    expect(getFramebuffer(color, depth)).toBe(shared);
    depth.resize(2, 2);
    expect([gl.isFramebuffer(shared), color.framebuffers.map((cached) => cached.framebuffer)]).toEqual([
      false,
      [alone],
    ]);

    const log = new RenderLog(false);
    // The new size drops the cached framebuffer, so the next lookup builds one and its status
    // check logs the error.
    color.resize(0, 5);
    getFramebuffer(color);
    expect(log.buffer).toEqual(["# Error #: Framebuffer error: FRAMEBUFFER_INCOMPLETE_MISSING_ATTACHMENT\n"]);
    new RenderLog();
  });

  /** As some drivers do. */
  function discardAsWhole({ framebuffers }: TextureTarget) {
    // Invalidating any framebuffer of the texture wipes all of its cached ones, and with them the
    // other layers or levels. `clearBufferfv` takes its colour as an argument, so the clear colour
    // that the state remembers stays true.
    return vi.spyOn(gl, "invalidateFramebuffer").mockImplementation(() => {
      const { framebuffer } = webGL.state;
      if (!framebuffers.some((cached) => cached.framebuffer === framebuffer)) return;
      for (const cached of framebuffers) {
        webGL.state.bindFramebuffer(cached.framebuffer);
        gl.clearBufferfv(gl.COLOR, 0, [0, 0, 0, 0]);
      }
      webGL.state.bindFramebuffer(framebuffer);
    });
  }

  it("keep the layers of an array while another is filled, even if the driver discards textures as a whole", () => {
    const target = new RenderTarget2DArray(webGL, gl.R8);
    target.resize(1, 1, 2);
    const discard = discardAsWhole(target);
    const white = new ShaderProgram(webGL, {
      fragment: "DECL_OUTPUT_COLOR void main() { OUTPUT_COLOR = vec4(1.0); }",
    });
    // Layer 0 is filled first and read at the end, so it is still white only if filling layer 1
    // did not discard the texture.
    for (const layer of [0, 1]) {
      white.use();
      fillTarget(webGL, target, 0, layer);
    }
    discard.mockRestore();

    const red = new Uint8Array(4);
    bindRenderTarget(target, null, 0, 0);
    gl.readPixels(0, 0, 1, 1, gl.RGBA, gl.UNSIGNED_BYTE, red);
    expect(red[0]).toBe(255);
  });

  it("keep the levels of a mip chain on such drivers", () => {
    const [source, scratch, chain] = [false, true, true].map((mipmaps) => {
      const target = new RenderTarget2D(webGL, gl.RGBA8, { mipmaps });
      target.resize(4, 4);
      return target;
    });
    bindRenderTarget(source);
    webGL.state.clearColor(1, 1, 1, 1);
    const discard = discardAsWhole(chain);
    const passes = { blur: new BlurPass(webGL) };
    // The cast hides that the frame has just these fields; the function can use no others here.
    renderBlurredTexture(
      { webGL, passes, targets: { hdrMips1RT: scratch } } as unknown as Frame,
      source,
      chain,
    );
    discard.mockRestore();
    // Blurring white gives white, so a darker level was wiped or never filled. The levels are 4, 2
    // and 1 texels wide.
    expect([0, 1, 2].map((level) => readPixels(chain, level)[0] > 0.9)).toEqual([true, true, true]);
  });
});

describe("programs", () => {
  it("are built once for equal defines, where 0 is not false", () => {
    const variants = new ShaderVariants(webGL, { fragment: "void main() {}" });
    const programs = [false, 0, null, true, 0].map((A) => variants.compile({ A, B: 2 }));
    // Each number is the place where the same program first appeared: null shares that of false,
    // while 0 and true get their own, and the last 0 finds the earlier one.
    expect(programs.map((program) => programs.indexOf(program))).toEqual([0, 1, 0, 3, 1]);
  });

  it("report a compile error at their first use, with the lines around it", () => {
    const log = new RenderLog(false);
    const program = new ShaderProgram(webGL, {
      fragment: `${"\n".repeat(9)}oops;${"\n".repeat(9)}`,
      uniforms: ["uA"],
    });
    expect(log.getNumLines()).toBe(0);
    program.use().uA.set(1);
    // Without the headline, 11 lines remain: five before the faulty one, the line itself at index
    // 5, and five after.
    const excerpt = log.buffer[0].trimEnd().split("\n").slice(1);
    expect([excerpt.length, excerpt[5]]).toEqual([11, expect.stringMatching(/^>\d+:oops;$/)]);
    // Reading the error clears it, so that none is left for later tests in this context.
    gl.getError();
    new RenderLog();
  });

  it("report a uniform that they read but don't list", () => {
    const log = new RenderLog(false);
    // Both uniforms have to reach the output, or the compiler may drop them. GL names the array
    // `uB[0]`, yet listing it as `uB` has to be enough.
    const fragment = `uniform float uA, uB[2];
      DECL_OUTPUT_COLOR void main() { OUTPUT_COLOR = vec4(uA, uB[0], uB[1], 1.0); }`;
    new ShaderProgram(webGL, { fragment, uniforms: ["uB"] }).use();
    expect(log.buffer).toEqual([expect.stringContaining("uniform uA ")]);
    new RenderLog();
  });
});

it("has a trilinear sampler for each wrap mode", () => {
  const read = (wrap: WrapMode, name: number) =>
    gl.getSamplerParameter(webGL.samplers.getSamplerTrilinear(wrap)!, name);
  expect(read(WrapMode.REPEAT, gl.TEXTURE_MIN_FILTER)).toBe(gl.LINEAR_MIPMAP_LINEAR);
  expect(read(WrapMode.REPEAT, gl.TEXTURE_WRAP_S)).toBe(gl.REPEAT);
  expect(read(WrapMode.CLAMP, gl.TEXTURE_WRAP_T)).toBe(gl.CLAMP_TO_EDGE);
});

it("folds the oldest lines of the log into a count", () => {
  const log = new RenderLog(false, 2);
  for (let line = 1; line <= 5; line++) log.log(`${line}`);
  expect(log.buffer).toEqual(["...truncated 3", "4\n", "5\n"]);
  new RenderLog();
});

describe.each([
  ["WebGL 2", webGL],
  ["WebGL 1", createTestContext({ webgl1: true }).webGL],
])("the chunk library on %s", (_, context) => {
  // Columns first. Depth 1 is the far plane, so the point at the right edge and half height comes
  // out at x = 2, y = 0, z = -2.
  const PROJECTION = "mat4(1, 0, 0, 0, 0, 1, 0, 0, 0, 0, -3, -1, 0, 0, -4, 0)"; // from 1 to 2
  // Some values can be worked out by hand: Schlick gives 0.04 + 0.96 * 0.5^5 = 0.07, the first of
  // 16 Vogel samples lies at sqrt(0.5 / 16) = 0.17678, and 0.21764 is 0.5^2.2, with alpha left
  // alone.
  it.each([
    ["orthonormalBasis", "getOrthonormalBasis(vec3(0, 0, -1))[1]", "vec3(0, -1, 0)"],
    ["orthonormalBasis", "getOrthonormalBasis(vec3(1, 0, 0))[0]", "vec3(0, 0, -1)"],
    ["depth", `getViewPositionDynamic(vec3(1, 0.5, 1), ${PROJECTION})`, "vec3(2, 0, -2)"],
    ["checkerboard", "vec2(checkerboard(vec2(1, 0), 0.0), checkerboard(vec2(1, 0), 1.0))", "vec2(1, 0)"],
    ["vogelDiskSample", "VogelDiskSample(0, 16, 0.0)", "vec2(0.17678, 0)"],
    ["schlickFresnel", "SchlickFresnel(vec3(0.04), 0.5)", "vec3(0.07)"],
    ["srgbConversion", "sRGBAlphaToLinear(vec4(0.5))", "vec4(vec3(0.21764), 0.5)"],
    ["flatMipmaps", "flatMipmapUV(vec2(0.5), 1.0, vec2(0.01))", "vec2(0.25, 0.625)"],
    ["specularOcclusion", "computeSpecOcclusion(0.14, 0.5, 0.0)", "0.3"],
    ["bsdfMicrofacet", "microfacet_f(vec3(0, 0, 1), vec3(0.6, 0, 0.8), 0.5)", "vec3(0.25252)"],
    ["distributionLambert", "cosine_sample(0.36, 0.25)", "vec3(0, 0.6, 0.8)"],
    ["rgbmCodec", "LinearToRGBM(vec4(0.5, 0.25, 0, 1), 1.0)", "vec4(0.99609, 0.49805, 0, 0.50196)"],
    ["rgbeCodec", "RGBEToLinear(LinearToRGBE(vec4(3, 0.5, 0.25, 1)))", "vec4(3, 0.5, 0.25, 1)"],
    ["depthPacking", "decodeDepth(encodeDepth(0.3337))", "0.3337"],
  ])("%s: %s", (chunk, actual, expected) => {
    // Including the chunk twice proves that it tolerates repetition. The comparison happens in the
    // shader, where the tolerance isn't lost to the rounding of 8-bit output.
    const shader = `#include <${chunk}>\n#include <${chunk}>\nDECL_OUTPUT_COLOR
      void main() { OUTPUT_COLOR = vec4(distance(${actual}, ${expected}) < 5e-4); }`;
    expect(drawFragment(context, shader)[0]).toBe(1);
  });
});
