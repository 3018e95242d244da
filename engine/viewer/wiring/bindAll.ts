import type { App } from "../app";
import { bindArButton } from "./bindArButton";
import { bindCameraAndSceneChanges } from "./bindCameraAndSceneChanges";
import { bindCustomizers } from "./bindCustomizers";
import { bindDebugMenu } from "./bindDebugMenu";
import { bindDropImport } from "./bindDropImport";
import { bindExpressionTracker } from "./bindExpressionTracker";
import { bindGizmo } from "./bindGizmo";
import { bindHotspots } from "./bindHotspots";
import { bindKeyboard } from "./bindKeyboard";
import { bindMaterialSwatches } from "./bindMaterialSwatches";
import { bindOverlayActions } from "./bindOverlayActions";
import { bindPointerInput } from "./bindPointerInput";
import { bindXRButton } from "./bindXRButton";
import { updatePreRenderScene } from "./updatePreRenderScene";

/** The order is that of the listeners of shared signals: markers are placed after the scene has moved, for example. */
const WIRING: readonly ((app: App) => void)[] = [
  updatePreRenderScene,
  bindGizmo,
  bindCameraAndSceneChanges,
  bindHotspots,
  bindPointerInput,
  bindKeyboard,
  bindExpressionTracker,
  bindDropImport,
  bindOverlayActions,
  bindMaterialSwatches,
  bindCustomizers,
  bindXRButton,
  bindArButton,
  bindDebugMenu,
];

/** Connects the services of a new `App`. Call it once, before anything is loaded. */
export function bindAll(app: App): void {
  // For scripts of the hosting page. No viewer reads it, so all can share it.
  Object.assign(globalThis, { qelt: { cameraTransitionTime: 1 } });
  for (const bind of WIRING) bind(app);
}
