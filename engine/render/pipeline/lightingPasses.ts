/*
 * Prepares what surfaces are lit with: half-resolution depth and normals, shadow maps, soft-shadow
 * layers and ambient occlusion. The prepass has to come first because soft shadows and occlusion
 * both read its two images, and soft shadows also need the shadow maps. The passes hand their
 * results on through the frame's shared targets.
 */
import type { Matrix4 } from "../../core/math";
import { bindRenderTarget } from "../gl/framebuffers";
import { CUBE_FACE_COUNT } from "../passes/shadows/cubeFaces";
import { drawDepth, getOpaque, renderSoftShadows } from "./drawSteps";
import type { FramePass } from "./frame";

// What the surfaces are lit with.

export const halfResPrepass: FramePass = {
  name: "half-resolution depth and normals",
  reads: [],
  writes: ["newDepthHalfResRT", "rgba1HalfResRT"],
  // Depth of field counts here only when it runs at half resolution; otherwise it works from the
  // full-size depth.
  when: ({ flags }) => flags.softShadows || flags.ambientOcclusion || flags.halfResDepthOfField,
  draw(frame) {
    bindRenderTarget(frame.targets.rgba1HalfResRT, frame.targets.newDepthHalfResRT);
    frame.webGL.state.clearColorAndDepth(0, 0, 0, 0);
    drawDepth(frame, getOpaque(frame.scene), { normal: true });
  },
};

/** The shaders expect the layers in this order. */
export const shadowMaps: FramePass = {
  name: "shadow maps",
  reads: [],
  writes: ["shadowMapsRT"],
  when: ({ shadowMapsRT }) => shadowMapsRT.layers > 0,
  draw({ passes: { shadowMapPass }, scene, info, shadowMapsRT }) {
    // A planar map takes one layer and a cubic one six. With an environment shadow, one sphere
    // light and one spot light, the layers are 0, 1 to 6, and 7.
    let layer = 0;
    const drawPlanar = (viewProj: Matrix4) =>
      shadowMapPass.renderPlanar(scene, viewProj, shadowMapsRT, layer++);
    if (info.envShadowViewProjMatrix) drawPlanar(info.envShadowViewProjMatrix);
    for (const light of [...scene.shadowsRectangleLights, ...scene.shadowsSphereLights]) {
      shadowMapPass.renderCubic(scene, light, shadowMapsRT, layer);
      layer += CUBE_FACE_COUNT;
    }
    for (const light of scene.shadowsSpotLights) drawPlanar(light.shadowViewProjMatrix);
    for (const light of scene.shadowsDirectionalLights) drawPlanar(light.finalShadowViewProjMatrix);
  },
};

export const softShadows: FramePass = {
  name: "soft shadows",
  reads: ["newDepthHalfResRT", "rgba1HalfResRT", "shadowMapsRT"],
  writes: ["softShadowsRT"],
  scratch: ["r1HalfResRT", "r2HalfResRT"],
  when: ({ flags }) => flags.softShadows,
  draw(frame) {
    renderSoftShadows(frame, frame.targets.newDepthHalfResRT, frame.targets.rgba1HalfResRT);
  },
};

export const ambientOcclusion: FramePass = {
  name: "ambient occlusion",
  reads: ["newDepthHalfResRT", "rgba1HalfResRT", "oldDepthHalfResRT", "aoRT"],
  writes: ["aoRT"],
  scratch: ["rg1HalfResRT", "rg2HalfResRT", "aoAvg1RT", "aoAvg2RT"],
  when: ({ flags }) => flags.ambientOcclusion,
  draw({ passes, info, targets }) {
    // The previous frame's depth and occlusion go in with the current images, and the new
    // occlusion ends up in `aoRT` again.
    passes.hbao.render(info, {
      depth: targets.newDepthHalfResRT,
      normals: targets.rgba1HalfResRT,
      oldDepth: targets.oldDepthHalfResRT,
      scratch1: targets.rg1HalfResRT,
      scratch2: targets.rg2HalfResRT,
      average1: targets.aoAvg1RT,
      average2: targets.aoAvg2RT,
      ao: targets.aoRT,
    });
  },
};
