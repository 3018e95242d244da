import type { ImageRequest } from "../../render/thumbnails/imageRenderer";
import type { Camera } from "../../scene/cameras/camera";
import type { Plugin } from "../../scene/plugin/plugin";
import type { InteractionCondition } from "../model/interactionCondition";
import type { ProjectStateStore } from "./linkActions";

// What interactions use of the viewer, which is in a higher layer and injects it.

export interface InteractionRenderer {
  /** Its size is in device pixels. */
  getCanvas(): { readonly width: number; readonly height: number };
  requestRender(): void;
  /** See `meetsBreakpoint`. */
  meetsBreakpointCondition(condition: InteractionCondition): boolean;
  renderToImage(request: ImageRequest, onBlob: (blob: Blob) => void): void;
}

export interface AnalyticsLogger {
  logEvent(event: [name: string, parameters: Record<string, unknown>]): void;
}

export interface ConditionServices {
  readonly renderer: InteractionRenderer;
  meetsCameraCondition(condition: InteractionCondition, object: Plugin): boolean;
  isXRAvailable(): boolean;
  isARAvailable(): boolean;
}

export interface ViewerServices extends ConditionServices {
  /** The camera that the user looks through. */
  getCurrentCamera(): Camera;
  getLogger(): AnalyticsLogger | null | undefined;
  readonly createProjectStateId: ProjectStateStore;
  /** While it returns false, no trigger fires. */
  isInPreviewMode?(): boolean;
}
