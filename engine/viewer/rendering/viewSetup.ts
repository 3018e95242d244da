/*
 * Carries camera and viewport state into the form the renderer draws from, and rescales collected
 * items whose on-screen size must stay constant. The first function overwrites an existing target
 * in place. The second walks the scene's item lists and multiplies each world matrix in place, so
 * a second pass over the same collection would compound the scale.
 */
import { Vector3 } from "../../core/math";
import type { RenderViewport } from "../../render/frame/renderViewport";
import type { SelectRenderScene } from "../../render/picking/selectRenderScene";
import type { GlRenderScene } from "../../render/scene/glRenderScene";
import type { RenderMeshItem } from "../../render/scene/renderItems";
import type { Viewport } from "../../render/viewport";

/**
 * Shared by every scaleItem call, so its content holds only until the next use.
 */
const scratch = new Vector3();

/** Copies what the renderer needs of a viewport and its camera. */
export function updateRenderViewport(target: RenderViewport, viewport: Viewport): void {
  const { camera } = viewport;
  const { settingsCommon, settingsDepthOfField, settingsAspectRatio } = camera;
  target.canvasSize.copy(viewport.canvasSize);
  target.resolution.copy(viewport.getResolution());
  target.internalResolution.copy(viewport.getInternalResolution());
  target.clipNear = settingsCommon.clipNear;
  target.clipFar = settingsCommon.clipFar;
  target.viewMatrix.copy(camera.getViewMatrix());
  target.projMatrix.copy(camera.mixedProjectionMatrix ?? camera.getProjectionMatrix());
  target.dofEnabled = settingsDepthOfField.enabled;
  // The offset counts from the camera's target: a target distance of 500 with a depthOffset of -50
  // gives 450.
  target.dofOffset = camera.getTargetDistance() + settingsDepthOfField.depthOffset;
  target.dofSize = settingsDepthOfField.size;
  target.customAspectRatioEnabled = settingsAspectRatio.enabled;
  target.customAspectRatio = settingsAspectRatio.getCustomAspect();
}

/** Scales the items that keep their size on screen, so that one of their units covers one CSS pixel. Once per collection. */
export function updateConstantScreenSizeItems(
  scene: GlRenderScene | SelectRenderScene,
  viewport: Viewport,
): void {
  for (const item of scene.constantScreenSizeTriangleItems)
    if (!item.jointMatrices) scaleItem(item, viewport);
  for (const item of scene.constantScreenSizeLineItems) scaleItem(item, viewport);
  if ("constantScreenSizeBBoxItems" in scene)
    for (const item of scene.constantScreenSizeBBoxItems) scaleItem(item, viewport);
}

function scaleItem({ worldMatrix }: RenderMeshItem, viewport: Viewport): void {
  // The position must be read before scratch is refilled with the scale below. A coefficient of
  // 0.5 at a pixel ratio of 2 gives a scale of 1.
  const scale =
    viewport.getScreenScaleCoefficient(scratch.setFromMatrixPosition(worldMatrix)) * devicePixelRatio;
  worldMatrix.scale(scratch.setScalar(scale));
}
