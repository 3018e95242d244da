/*
 * Turns the opaque surfaces and the background into the image in `hdr1RT`, with or without
 * multisampling. The plain route draws depth, shades against it and adds subsurface scattering in
 * place. The multisampled route finishes the scattering surfaces alone in `hdr2RT`, copies them
 * into the multisampled targets, shades the rest there and resolves the result. Reflections are
 * traced before the shading, and depth of field may follow it. The `when` conditions choose the
 * route, and the passes rely on their order in the frame.
 */
import { BackgroundType } from "../../materials/environment/bgOptions";
import { BLEND } from "../gl/drawState";
import { bindRenderTarget, blitColor, blitDepth } from "../gl/framebuffers";
import type { ColorPassInputs, ColorPassOptions } from "../passes/shading/colorPassPbr";
import {
  blurImageByDepth,
  clearDepth,
  clearTarget,
  drawColor,
  drawDepth,
  drawDepthOnly,
  drawReflections,
  drawSubsurface,
  getOpaque,
} from "./drawSteps";
import type { Frame, FramePass, TargetName } from "./frame";

// Opaque surfaces are shaded once: their depth is drawn first, and the colour pass tests for equal depth. The image's
// alpha is the share of a transparent background that still shows, so a surface that isn't blended writes 0.

const LIGHTING: readonly TargetName[] = [
  "newDepthHalfResRT",
  "rgba1HalfResRT",
  "ssrOpaqueRT",
  "shadowMapsRT",
  "softShadowsRT",
  "aoRT",
];
const SUBSURFACE_SCRATCH: readonly TargetName[] = ["r1RT", "hdrMips1RT", "hdrMips2RT"];

/**
 * Looked up anew for each draw, because `drawReflections` swaps `ssrOpaqueRT` with its trace
 * target and a reference kept from before would be the wrong image.
 */
function getLighting({ targets, shadowMapsRT }: Frame): ColorPassInputs {
  return {
    halfResDepth: targets.newDepthHalfResRT,
    halfResTriNormal: targets.rgba1HalfResRT,
    ssrResult: targets.ssrOpaqueRT,
    shadowMaps: shadowMapsRT,
    softShadows: targets.softShadowsRT,
    ssao: targets.aoRT,
  };
}

function getBlending({ flags }: Frame): Required<Pick<ColorPassOptions, "blend" | "alphaMultiplier">> {
  return { blend: flags.backgroundFirst, alphaMultiplier: flags.backgroundFirst ? 1 : 0 };
}

/** Baked shadow catchers have a pass of their own for their colour, but share that of the depth. */
function getCatchers({ scene }: Frame) {
  return { items: scene.opaqueTriangleBakedShadowCatchers, planes: [] };
}

/** Multisampled frames draw their own depth, and need this one only to trace reflections. */
export const opaqueDepth: FramePass = {
  name: "opaque depth",
  reads: [],
  writes: ["newDepthRT"],
  when: ({ flags }) => !flags.multisampling || flags.reflections,
  draw(frame) {
    const surfaces = getOpaque(frame.scene);
    clearDepth(frame.targets.newDepthRT);
    // Depth that serves only for tracing leaves the catchers out; depth that the colour is tested
    // against includes them.
    drawDepth(frame, frame.flags.multisampling ? surfaces : [...surfaces, getCatchers(frame)]);
  },
};

export const opaqueReflections: FramePass = {
  name: "opaque reflections",
  reads: ["newDepthRT", "oldDepthRT", "oldOpaqueColorRT", "ssrOpaqueRT"],
  writes: ["ssrOpaqueRT"],
  scratch: ["hdr1RT", "rgbaRT", "ssrHelper1RT", "ssrHelper2RT", "hdrMips1RT", "newDepthRT"],
  when: ({ flags }) => flags.reflections,
  draw(frame) {
    const { newDepthRT: depth, oldDepthRT: oldDepth, oldOpaqueColorRT: color } = frame.targets;
    // Rays go through the previous frame's depth and colour, as this frame's surfaces haven't been
    // shaded yet.
    const scene = { depth: oldDepth, color };
    drawReflections(frame, getOpaque(frame.scene), {
      depth,
      oldDepth,
      scene,
      trace: "hdr1RT",
      history: "ssrOpaqueRT",
    });
  },
};

export const opaqueColor: FramePass = {
  name: "opaque colour and background",
  reads: ["newDepthRT", ...LIGHTING],
  writes: ["hdr1RT"],
  scratch: ["hdr2RT", "newDepthRT", ...SUBSURFACE_SCRATCH],
  when: ({ flags }) => !flags.multisampling,
  draw(frame) {
    const { webGL, passes, info, flags } = frame;
    const { hdr1RT, hdr2RT, newDepthRT: depth } = frame.targets;
    const [plain, subsurface] = getOpaque(frame.scene);
    const inputs = getLighting(frame);
    const blending = getBlending(frame);
    bindRenderTarget(hdr1RT, depth);
    const cleared = passes.background.clear(info);
    // Only colour may be dropped here, since the depth drawn by `opaqueDepth` is still needed. The
    // old colour gets replaced in full, either by a background drawn first or by one that fills
    // the gaps last.
    if (!cleared) webGL.invalidate("color");
    if (!cleared && flags.backgroundFirst) passes.background.render(info, false);
    drawColor(frame, plain, inputs, blending);
    passes.bakedShadowCatcher.render(info);
    if (flags.opaqueSubsurface) {
      const options = { alphaMultiplier: 1 };
      drawSubsurface(frame, subsurface, {
        inputs,
        options,
        depth,
        source: hdr2RT,
        destination: hdr1RT,
        ...blending,
      });
      // `drawSubsurface` leaves `hdr1RT` bound without depth, which the background below needs to
      // find the uncovered pixels.
      bindRenderTarget(hdr1RT, depth);
    }
    if (!cleared && !flags.backgroundFirst) passes.background.render(info, true);
  },
};

/** Scattering can't be multisampled, so these surfaces are finished first and then copied under the others. */
export const multisampledSubsurface: FramePass = {
  name: "subsurface scattering before multisampling",
  reads: LIGHTING,
  writes: ["hdr2RT", "newDepthRT"],
  scratch: ["hdr1RT", ...SUBSURFACE_SCRATCH],
  when: ({ flags }) => flags.multisampling && flags.opaqueSubsurface,
  draw(frame) {
    const { hdr1RT: source, hdr2RT: destination, newDepthRT: depth } = frame.targets;
    const [, surfaces] = getOpaque(frame.scene);
    const showsThrough = frame.info.backgroundType === BackgroundType.NONE && !frame.flags.backgroundFirst;
    // An alpha of 1 lets `BLEND.over` cover a background drawn first when `multisampledOpaque`
    // copies this image.
    const options = { alphaMultiplier: showsThrough ? 0 : 1 };
    // Any depth left from tracing reflections is replaced, so that `newDepthRT` holds just the
    // scattering surfaces that are to be copied.
    clearDepth(depth);
    drawDepth(frame, [surfaces]);
    clearTarget(destination);
    const inputs = getLighting(frame);
    drawSubsurface(frame, surfaces, {
      inputs,
      options,
      depth,
      source,
      destination,
      blend: false,
      alphaMultiplier: 1,
    });
  },
};

export const multisampledOpaque: FramePass = {
  name: "multisampled opaque colour and background",
  reads: ["hdr2RT", "newDepthRT", ...LIGHTING],
  writes: ["hdr1RT", "newDepthRT"],
  scratch: ["msaaColorRT", "msaaDepthRT"],
  when: ({ flags }) => flags.multisampling,
  draw(frame) {
    const { webGL, passes, info, flags } = frame;
    const { hdr1RT, hdr2RT, newDepthRT, msaaColorRT, msaaDepthRT } = frame.targets;
    const [{ items, planes }] = getOpaque(frame.scene);
    bindRenderTarget(msaaColorRT, msaaDepthRT);
    webGL.invalidate("all");
    if (flags.backgroundFirst) passes.background.render(info, false);
    if (flags.opaqueSubsurface) {
      // Brings in colour and depth together, so that nearer scattering surfaces hide the plain
      // ones. Blending keeps the background where `hdr2RT` was cleared to alpha 0.
      passes.passthrough.render({
        color: hdr2RT,
        depth: newDepthRT,
        blend: flags.backgroundFirst ? BLEND.over : null,
      });
    } else {
      passes.clearShader.render();
    }

    const inputs = getLighting(frame);
    // All depth has to be in place before shading, which tests for equal depth. Colour writes stay
    // off meanwhile, as a background or copied surfaces may already be there.
    drawDepthOnly(frame, getCatchers(frame));
    drawDepthOnly(frame, { items, planes });
    drawColor(frame, { items, planes }, inputs, getBlending(frame));
    passes.bakedShadowCatcher.render(info);
    if (!flags.backgroundFirst) passes.background.render(info, true);

    // Later passes read the ordinary targets, so both blits must come before the invalidate, which
    // gives up the multisampled contents.
    blitDepth(msaaDepthRT, newDepthRT);
    blitColor(msaaColorRT, hdr1RT);
    bindRenderTarget(msaaColorRT, msaaDepthRT);
    webGL.invalidate("all");
  },
};

/** Sorted transparency blurs the whole image afterwards instead. */
export const opaqueDepthOfField: FramePass = {
  name: "depth of field over the opaque image",
  reads: ["hdr1RT", "newDepthRT", "newDepthHalfResRT"],
  writes: ["hdr1RT"],
  scratch: ["hdr2RT", "hdrMips1RT", "r1RT", "r2RT", "r1HalfResRT", "r2HalfResRT"],
  // With transparency but no peeling this is skipped; with peeling, or with nothing transparent,
  // it runs.
  when: ({ flags }) => flags.depthOfField && (flags.depthPeeling || !flags.transparency),
  draw: blurImageByDepth,
};
