/*
 * Adds to the opaque image what needs its depth or colour: splats, point visibility tests and
 * transparent surfaces. Transparency takes one of two routes, a single sorted draw or depth
 * peeling. When peeling, `peelLayers` fills the layers from front to back, since each needs the
 * depth of the one before, and `compositeLayers` shades them from back to front into `hdr1RT`.
 * Between layers `hdrMips2RT` carries the image so far, for the next nearer layer to refract. Many
 * scratch targets are reused by each layer, so a layer must be finished before the next begins.
 */
import { BackgroundType } from "../../materials/environment/bgOptions";
import { bindDepthTarget, bindRenderTarget, blitColor, blitDepth } from "../gl/framebuffers";
import type { RenderTarget2D } from "../gl/renderTargets";
import type { ColorPassInputs, ColorPassOptions } from "../passes/shading/colorPassPbr";
import {
  blurImageByDepth,
  clearDepth,
  copyDepth,
  copyImage,
  drawColor,
  drawDepth,
  drawDepthOfField,
  drawDepthOnly,
  drawMask,
  drawReflections,
  drawSubsurface,
  getTransparent,
  renderSoftShadows,
} from "./drawSteps";
import type { Frame, FramePass, TargetName } from "./frame";
import type { TransparentLayer } from "./transparentLayers";

const BLENDED: ColorPassOptions = { transparent: true, blend: true, alphaMultiplier: 1 };
/**
 * For surfaces drawn alone into a target of their own, which a later step blends over the image as
 * a whole.
 */
const UNBLENDED: ColorPassOptions = { transparent: true, blend: false, alphaMultiplier: 1 };
const DEPTH_OF_FIELD_SCRATCH: readonly TargetName[] = [
  "hdr2RT",
  "hdrMips1RT",
  "r1RT",
  "r2RT",
  "r1HalfResRT",
  "r2HalfResRT",
];

/**
 * Shared by `peelLayers` and `compositeLayers`, so layers are never shaded without being peeled in
 * the same frame. `sortedTransparency` covers the remaining transparent frames.
 */
const peels = ({ flags }: Frame) => flags.transparency && flags.depthPeeling;

export const splats: FramePass = {
  name: "gaussian splats",
  reads: ["hdr1RT", "newDepthRT"],
  writes: ["hdr1RT"],
  when: ({ scene }) => scene.gaussianSplats.length > 0,
  draw({ webGL, passes, request, info, targets }) {
    bindRenderTarget(targets.hdr1RT, targets.newDepthRT);
    if (info.backgroundType === BackgroundType.NONE) {
      // Without a background only alpha may change here, as the colours already in the image have
      // to survive. The full mask must be back before the splats draw.
      webGL.state.setColorWrite("alpha");
      passes.background.render(info, true);
      webGL.state.setColorWrite(true);
    }
    passes.splats.render(info, request.complete);
  },
};

/** For refraction in this frame and for reflections in the next. */
export const opaqueCopy: FramePass = {
  name: "copy of the opaque image",
  reads: ["hdr1RT"],
  writes: ["oldOpaqueColorRT"],
  scratch: ["hdrMips1RT"],
  when: ({ flags }) => flags.reflections || flags.refraction,
  draw(frame) {
    copyImage(frame, frame.targets.fit("oldOpaqueColorRT"));
  },
};

/** Only opaque surfaces hide a point. */
export const visibilityTests: FramePass = {
  name: "visibility tests",
  reads: ["newDepthRT"],
  writes: [],
  when: ({ scene }) => scene.visibilityTests.length > 0,
  draw({ passes, info, targets }) {
    // The test draws against whatever depth is bound, so this has to be the opaque depth.
    bindDepthTarget(targets.newDepthRT);
    passes.visibilityTest.render(info);
  },
};

/** Without peeling: items from back to front, each blended as a whole. */
export const sortedTransparency: FramePass = {
  name: "sorted transparency",
  reads: ["hdr1RT", "newDepthRT", "newDepthHalfResRT", "oldOpaqueColorRT", "shadowMapsRT"],
  writes: ["hdr1RT"],
  scratch: ["oldDepthRT", "newDepthRT", ...DEPTH_OF_FIELD_SCRATCH],
  when: ({ flags }) => flags.transparency && !flags.depthPeeling,
  draw(frame) {
    const { flags, targets } = frame;
    // Reflections can't read the depth buffer that is being tested against.
    if (flags.reflections) blitDepth(targets.newDepthRT, targets.fit("oldDepthRT"));
    // With reflections on, `oldDepthRT` now holds this frame's opaque depth. Passes that need the
    // previous frame's depth must have run before this.
    const inputs = {
      reflectionRefractionColor: targets.oldOpaqueColorRT,
      reflectionRefractionDepth: targets.oldDepthRT,
      shadowMaps: frame.shadowMapsRT,
    };
    bindRenderTarget(targets.hdr1RT, targets.newDepthRT);
    drawColor(frame, getTransparent(frame.scene)[0], inputs, BLENDED);
    if (flags.depthOfField) blurImageByDepth(frame);
  },
};

/** Each layer gets, for every pixel, the nearest transparent surface behind the layer before it. */
export const peelLayers: FramePass = {
  name: "depth peeling",
  reads: ["newDepthRT", "newDepthHalfResRT"],
  writes: ["transparentLayers"],
  when: peels,
  draw(frame) {
    const { webGL, flags, targets } = frame;
    const { transparentLayers } = targets;
    const surfaces = getTransparent(frame.scene);
    for (const [index, layer] of transparentLayers.layers.entries()) {
      // Undefined for the first layer, which therefore has no near limit and takes the nearest
      // surfaces.
      const nearer: TransparentLayer | undefined = transparentLayers.layers[index - 1];
      // Starting from the opaque depth keeps hidden surfaces out. With an opaque surface at
      // distance 10 and transparent ones at 3, 5 and 12, the layers get 3, then 5, and the third
      // keeps 10, which means that it is empty at this pixel.
      copyDepth(frame, targets.newDepthRT, layer.depth);
      const drawLayer = () => drawDepth(frame, surfaces, { refDepth: nearer?.depth, alphaCutoff: true });
      if (flags.useQueries) {
        layer.queries.measure(drawLayer);
      } else {
        drawLayer();
        // Has to follow the draw, because it compares the layer's depth with the opaque depth to
        // see whether anything was added.
        transparentLayers.testOcclusion(index, frame);
      }

      // The extra layer at index `count` is peeled only to be measured and never shaded, so it
      // needs no half-resolution images. With a count of 2, layers 0 and 1 get them and layer 2
      // doesn't.
      if (index >= transparentLayers.count || !(flags.softShadows || flags.halfResDepthOfField)) continue;
      copyDepth(frame, targets.newDepthHalfResRT, layer.halfResDepth);
      bindRenderTarget(layer.halfResNormals, layer.halfResDepth);
      webGL.state.clearColor(0, 0, 0, 0);
      drawDepth(frame, surfaces, { refDepth: nearer?.halfResDepth, normal: true, alphaCutoff: true });
    }
  },
};

/** Shades the peeled layers from back to front, each over all that lies behind it. */
export const compositeLayers: FramePass = {
  name: "transparent layers",
  reads: [
    "hdr1RT",
    "newDepthRT",
    "transparentLayers",
    "oldOpaqueColorRT",
    "shadowMapsRT",
    "ssrTransparentRT",
    "oldTransparentDepthRT",
  ],
  writes: ["hdr1RT", "ssrTransparentRT", "oldTransparentDepthRT"],
  scratch: [
    "transparentLayers",
    "backfaceRT",
    "subsurfaceRT",
    "softShadowsRT",
    "rgbaRT",
    "ssrHelper1RT",
    "ssrHelper2RT",
    "hdrMips2RT",
    "oldDepthRT",
    "msaaColorRT",
    "msaaDepthRT",
    ...DEPTH_OF_FIELD_SCRATCH,
  ],
  when: peels,
  draw(frame) {
    const { flags, targets } = frame;
    const { layers, count } = targets.transparentLayers;
    // The farthest layer has only the opaque image behind it, in the copy that `opaqueCopy` made
    // in this frame.
    let behind = { color: targets.oldOpaqueColorRT, depth: targets.newDepthRT };
    for (let index = count - 1; index >= 0; index--) {
      const layer = layers[index];
      compositeLayer(frame, layer, behind, index === 0);
      // A layer can't read `hdr1RT` while drawing into it, so the next nearer one refracts this
      // copy. With two layers, layer 1 is shaded over the opaque image, copied, and then refracted
      // by layer 0. Nothing lies in front of layer 0, so its depth is kept for the next frame's
      // reflections instead.
      if (index > 0) copyImage(frame, targets.hdrMips2RT);
      else if (flags.reflections) targets.keepAsTransparentHistory(layer);
      behind = { color: targets.hdrMips2RT, depth: layer.depth };
    }
  },
};

interface Behind {
  readonly color: RenderTarget2D;
  readonly depth: RenderTarget2D;
}

/** Only the nearest layer gets traced reflections and multisampling. */
function compositeLayer(frame: Frame, layer: TransparentLayer, behind: Behind, isNearest: boolean): void {
  const { flags, targets } = frame;
  const { depth, halfResDepth, halfResNormals } = layer;
  if (flags.refraction) drawBackFaces(frame, depth);
  if (flags.softShadows) renderSoftShadows(frame, halfResDepth, halfResNormals);
  // Must come before shading: the trace uses `hdr2RT` as scratch space, and shading may later put
  // the layer or its subsurface light there.
  if (flags.reflections && isNearest) {
    drawReflections(frame, getTransparent(frame.scene), {
      depth,
      oldDepth: targets.oldTransparentDepthRT,
      scene: behind,
      trace: "hdr2RT",
      history: "ssrTransparentRT",
    });
  }

  const inputs: ColorPassInputs = {
    halfResDepth,
    halfResTriNormal: halfResNormals,
    refractionBackFaceDepth: targets.backfaceRT,
    ssrResult: isNearest ? targets.ssrTransparentRT : null,
    reflectionRefractionColor: behind.color,
    reflectionRefractionDepth: behind.depth,
    shadowMaps: frame.shadowMapsRT,
    softShadows: targets.softShadowsRT,
  };
  // Depth of field needs the layer alone in `hdr2RT`, while the multisampled path blends straight
  // into `hdr1RT`, so the two exclude each other.
  if (flags.multisampling && isNearest && !flags.depthOfField) shadeMultisampled(frame, depth, inputs);
  else shade(frame, depth, inputs);

  // `shade` has left the layer unblended in `hdr2RT`. It is blurred here and only then blended
  // over the image.
  if (flags.depthOfField) {
    drawDepthOfField(frame, {
      image: targets.hdr2RT,
      depth,
      halfResDepth,
      destination: targets.hdr1RT,
      blend: true,
    });
  }
}

/** Where light leaves the refracting bodies that it enters at a layer. */
function drawBackFaces(frame: Frame, refDepth: RenderTarget2D): void {
  const { passes, scene, info } = frame;
  clearDepth(frame.targets.backfaceRT);
  passes.depthPass.renderRefractionBackfaces(scene.refractionTrianglePBR, info, { refDepth });
  // Each clipping plane has its own stencil mask, so masks and planes have to alternate and can't
  // be drawn as one batch.
  for (const plane of scene.refractionClippingPlanesPBR) {
    drawMask(frame, plane);
    passes.depthPass.renderRefractionBackfaces([plane.itemPBR], info, { refDepth, stencil: true });
  }
}

/** Blends a layer over the image or, where it is to be blurred first, draws it alone into `hdr2RT`. */
function shade(frame: Frame, depth: RenderTarget2D, inputs: ColorPassInputs): void {
  const { flags, targets } = frame;
  const [plain, subsurface] = getTransparent(frame.scene);
  const blend = !flags.depthOfField;
  // When the layer itself goes to `hdr2RT`, the subsurface light has to move to `subsurfaceRT`, or
  // it would be read from the target it is drawn into.
  const [destination, source] = blend
    ? [targets.hdr1RT, targets.hdr2RT]
    : [targets.hdr2RT, targets.subsurfaceRT];
  bindRenderTarget(destination, depth);
  // Starts from zero alpha, so that pixels without a surface leave the image unchanged when the
  // layer is blended later. When blending directly, `hdr1RT` must keep its contents.
  if (!blend) frame.webGL.state.clearColor(0, 0, 0, 0);
  drawColor(frame, plain, inputs, blend ? BLENDED : UNBLENDED);
  if (flags.transparentSubsurface) {
    drawSubsurface(frame, subsurface, {
      inputs,
      options: UNBLENDED,
      depth,
      source,
      destination,
      blend,
      alphaMultiplier: 1,
    });
  }
}

/**
 * Loads the image so far into the multisampled targets, draws the plain surfaces over it and
 * resolves the result back into `hdr1RT`. Subsurface surfaces are drawn beforehand without
 * multisampling, so their depth has to be passed on for the plain ones to be hidden behind them.
 */
function shadeMultisampled(frame: Frame, depth: RenderTarget2D, inputs: ColorPassInputs): void {
  const { webGL, passes, flags, targets } = frame;
  const { hdr1RT, hdr2RT, msaaColorRT, msaaDepthRT } = targets;
  const [plain, subsurface] = getTransparent(frame.scene);
  let finishedDepth = targets.newDepthRT;
  if (flags.transparentSubsurface) {
    const draw = { inputs, options: UNBLENDED, depth, source: hdr2RT, destination: hdr1RT };
    // `hdrMips2RT` may hold the layers behind, which the plain surfaces have yet to refract.
    drawSubsurface(frame, subsurface, {
      ...draw,
      scratch: targets.subsurfaceRT,
      blend: true,
      alphaMultiplier: 1,
    });
    // The subsurface depth goes into a copy, because `newDepthRT` has to stay purely opaque for
    // the passes that follow and for the next frame's history. `oldDepthRT` serves as scratch
    // space here.
    finishedDepth = targets.fit("oldDepthRT");
    copyDepth(frame, targets.newDepthRT, finishedDepth);
    drawDepth(frame, [subsurface], { alphaCutoff: true });
  }
  bindRenderTarget(msaaColorRT, msaaDepthRT);
  // WebGL can't blit into a multisampled framebuffer, so colour and depth are written by a draw.
  passes.passthrough.render({ color: hdr1RT, depth: finishedDepth });
  // Depth goes first, so that the nearest plain surface of each sample is settled before any
  // colour is blended.
  drawDepthOnly(frame, plain, true);
  drawColor(frame, plain, inputs, BLENDED);
  blitColor(msaaColorRT, hdr1RT);
  // The resolve changes the framebuffer bindings, and invalidation applies to the bound one.
  // Without this, the finished image could be discarded.
  bindRenderTarget(msaaColorRT, msaaDepthRT);
  // The samples aren't needed once resolved, and tile-based GPUs can then skip storing them.
  webGL.invalidate("all");
}
