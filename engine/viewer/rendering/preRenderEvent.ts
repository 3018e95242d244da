import type { RenderScene } from "../../render/scene/renderScene";
import type { WebXRManager } from "../xr/webXRManager";

/** Asks its listeners to advance the scene and to collect it, before a view is drawn. */
export interface PreRenderEvent {
  readonly renderScene: RenderScene;
  /** In milliseconds; 0 in static frames. */
  readonly deltaTime: number;
  /** In an XR session, where one collection serves all views of a frame. */
  readonly xrView?: WebXRManager["view"];
}
