import type { FramePass } from "./frame";
import { ambientOcclusion, halfResPrepass, shadowMaps, softShadows } from "./lightingPasses";
import {
  multisampledOpaque,
  multisampledSubsurface,
  opaqueColor,
  opaqueDepth,
  opaqueDepthOfField,
  opaqueReflections,
} from "./opaquePasses";
import { accumulationResult, bloom, history, overlays, postProcess, presentReadback } from "./outputPasses";
import {
  compositeLayers,
  opaqueCopy,
  peelLayers,
  sortedTransparency,
  splats,
  visibilityTests,
} from "./transparentPasses";

/** The WebGL 2 frame. Between passes, `hdr1RT` holds the image so far and `newDepthRT` the opaque depth. */
export const FRAME_PASSES: readonly FramePass[] = [
  halfResPrepass,
  shadowMaps,
  softShadows,
  ambientOcclusion,

  opaqueDepth,
  opaqueReflections,
  opaqueColor,
  multisampledSubsurface,
  multisampledOpaque,
  opaqueDepthOfField,
  splats,

  opaqueCopy,
  visibilityTests,
  peelLayers,
  compositeLayers,
  sortedTransparency,

  overlays,
  bloom,
  postProcess,
  accumulationResult,
  presentReadback,
  history,
];
