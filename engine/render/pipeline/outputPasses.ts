/*
 * Takes the finished linear image in `hdr1RT` to its destinations and saves what the next frame
 * needs. Overlays are drawn into that image first, bloom is derived from it without changing it,
 * and `postProcess` joins the two. The result goes straight to the canvas, through `rgbaRT`, or
 * into the running sum in `staticAccumRT`, which `accumulationResult` then turns into a mean.
 * `staticAccumCount` ties those last two together, and `history` has to follow every reader of
 * this frame's depth.
 */
import { BackgroundType } from "../../materials/environment/bgOptions";
import { bindCanvas, bindRenderTarget } from "../gl/framebuffers";
import { renderBlurredTexture } from "./drawSteps";
import type { FramePass } from "./frame";

/** All that isn't lit: grid, lines, matcaps, flat colours, sprites, selections and their outlines. */
export const overlays: FramePass = {
  name: "overlays and outlines",
  reads: ["hdr1RT", "newDepthRT"],
  writes: ["hdr1RT", "newDepthRT"],
  draw({ passes, request, info, targets }) {
    bindRenderTarget(targets.hdr1RT, targets.newDepthRT);
    passes.overlays.renderFrame(info);
    passes.overlays.renderOutlines(info, request.outlines ?? [], request.viewport.canvasSize, targets.hdr1RT);
  },
};

export const bloom: FramePass = {
  name: "bloom",
  reads: ["hdr1RT"],
  writes: ["hdrMips1RT"],
  scratch: ["hdr2RT", "hdrMips2RT"],
  when: ({ flags }) => flags.bloom,
  draw(frame) {
    const { passes, info, targets } = frame;
    // The extract is blurred into a second chain, so `hdr1RT` stays as it was and `postProcess`
    // can still read it beside the combined bloom.
    passes.bloom.renderExtract(info, targets.hdr1RT, targets.hdr2RT);
    renderBlurredTexture(frame, targets.hdr2RT, targets.hdrMips2RT);
    passes.bloom.renderCombine(info, targets.hdrMips2RT, targets.hdrMips1RT);
  },
};

/** From linear light to display values. Accumulated frames are summed after this, so highlights don't alias. */
export const postProcess: FramePass = {
  name: "post-processing",
  reads: ["hdr1RT", "hdrMips1RT"],
  writes: ["staticAccumRT", "rgbaRT", "canvas"],
  scratch: ["hdr2RT"],
  when: ({ request }) => Boolean(request.accumulate || request.toReadback || request.toScreen),
  draw({ passes, request, info, flags, targets }) {
    const { settings, accumulate = false } = request;
    // Accumulation takes precedence over read-back, and null stands for neither. With `accumulate`
    // and `toScreen` both set, nothing reaches the screen here; `accumulationResult` draws it from
    // the sum.
    passes.postProcess.render({
      source: targets.hdr1RT,
      bloom: flags.bloom ? targets.hdrMips1RT : null,
      prepassTarget: targets.hdr2RT,
      output: accumulate ? targets.staticAccumRT : request.toReadback ? targets.rgbaRT : null,
      external: request.xrView ?? null,
      options: settings.postprocessOptions,
      fxaa: settings.twoRendererSettings.renderSettings.FXAA,
      resolution: info.resolution,
      canvasSize: request.viewport.canvasSize,
      transparentBackground: info.backgroundType === BackgroundType.NONE,
      premultiplied: request.premultipliedAlpha ?? false,
      additive: accumulate && targets.staticAccumCount > 0,
    });
    // Counted after the render, so the first frame sees 0 and replaces old contents while later
    // ones add. After three frames the sum is divided by 3.
    if (accumulate) targets.staticAccumCount++;
  },
};

export const accumulationResult: FramePass = {
  name: "mean of the still frames",
  reads: ["staticAccumRT"],
  writes: ["rgbaRT", "canvas"],
  when: ({ request }) => Boolean(request.accumulate && (request.toReadback || request.toScreen)),
  draw({ webGL, passes, request, targets }) {
    // When both outputs are wanted, only `rgbaRT` is filled here and `presentReadback` copies it
    // to the canvas.
    if (request.toReadback) bindRenderTarget(targets.rgbaRT);
    else bindCanvas(webGL, request.viewport.canvasSize);
    passes.renormalizationShader.render(targets.staticAccumRT, targets.staticAccumCount);
  },
};

export const presentReadback: FramePass = {
  name: "read-back image on the canvas",
  reads: ["rgbaRT"],
  writes: ["canvas"],
  when: ({ request }) => Boolean(request.toReadback && request.toScreen),
  draw({ webGL, passes, request, targets }) {
    bindCanvas(webGL, request.viewport.canvasSize);
    passes.passthrough.render({ color: targets.rgbaRT, bilinear: true });
  },
};

/** What the next frame reprojects from. */
export const history: FramePass = {
  name: "history",
  reads: ["newDepthRT", "newDepthHalfResRT"],
  writes: ["oldDepthRT", "oldDepthHalfResRT"],
  draw({ info, flags, targets }) {
    targets.oldViewMatrix.copy(info.viewMatrix);
    targets.oldProjMatrix.copy(info.projMatrix);
    // A swap saves copying the depth, but afterwards `newDepthRT` no longer names this frame's
    // image.
    if (flags.reflections) targets.swap("newDepthRT", "oldDepthRT");
    if (flags.ambientOcclusion) targets.swap("newDepthHalfResRT", "oldDepthHalfResRT");
  },
};
