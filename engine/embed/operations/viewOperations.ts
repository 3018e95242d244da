/*
 * Controls what the viewer's camera shows and how the visitor may move it. Nearly everything is
 * passed on to the orbit controls, which own the camera; views are read from it as plain points
 * and set by way of a changed copy. Framing collects the objects in a temporary selection, which
 * leaves the visitor's own selection alone.
 */
import type { Vector3Like } from "../../core/math";
import { Camera } from "../../scene/cameras/camera";
import { Selection } from "../../scene/selection/selection";
import { PreviewConstraintsFromCameraBehavior } from "../../viewer/controls/orbitControls";
import type { ApiContext } from "../apiContext";
import { toPoint, toVector } from "../json/values";
import { findObjects } from "../lookups";

export interface ViewState {
  readonly position: Vector3Like;
  readonly target: Vector3Like;
  readonly upVector: Vector3Like;
}

export const viewOperations = {
  getFov: ({ app }: ApiContext) => app.orbitControls.getFov(),

  setFov({ app }: ApiContext, { fov }: { readonly fov: number }): void {
    app.orbitControls.setFov(fov);
  },

  // Returns the form that `setViewState` takes, so a host can store a view and come back to it.
  getViewState({ app }: ApiContext): ViewState {
    const { position, target, upVector } = app.orbitControls.getAttachedCamera().getTargetViewData();
    return { position: toPoint(position), target: toPoint(target), upVector: toPoint(upVector) };
  },

  /** The camera's limits count from the new view, unless `keepLimitAnchor` is true. */
  setViewState(
    { app: { orbitControls } }: ApiContext,
    { viewState, keepLimitAnchor }: { readonly viewState: ViewState; readonly keepLimitAnchor?: boolean },
  ): void {
    const camera = orbitControls.getAttachedCamera().clone(); // without a parent: the vectors are in the world
    // Only the copy is changed here. The attached camera gets the view through the controls, which
    // also apply the limits.
    camera.setView(toVector(viewState.position), toVector(viewState.target), toVector(viewState.upVector));
    orbitControls.setViewFromCameraData(camera, PreviewConstraintsFromCameraBehavior.COPY_FROM_CAMERA, {
      keepLimitAnchor: keepLimitAnchor === true,
    });
  },

  /** Frames the named objects, or the whole scene. */
  fitToView(
    { app }: ApiContext,
    request?: { readonly objectNameOrId?: string; readonly preventAnimation?: boolean },
  ): void {
    const { library, orbitControls } = app;
    // An empty name counts as none and frames the whole scene.
    const objects = request?.objectNameOrId ? findObjects(library, request.objectNameOrId) : library.getAll();
    const selection = new Selection();
    // Hidden objects and cameras would widen the frame by things that nobody sees. They are left
    // out even when the request names them.
    selection.addObjects(objects.filter((object) => object.isVisible() && !(object instanceof Camera)));
    orbitControls.fitToSelected(selection, {
      fitDistance: true,
      preventAnimation: request?.preventAnimation,
    });
  },

  // Goes out as a signal, so it reaches whatever is connected at this moment.
  enableZoomWheel({ app }: ApiContext, { enable }: { readonly enable: boolean }): void {
    app.orbitControls.sigZoomWheelEnabled.emit(enable);
  },

  setControlsEnabled({ app }: ApiContext, { enabled }: { readonly enabled: boolean }): void {
    app.orbitControls.setControlsEnabled(enabled);
  },

  /** "AR" or "XR"; anything else offers neither. */
  setXRMode({ app }: ApiContext, { mode }: { readonly mode?: string }): void {
    // Both switches are set on each call, so a change from "AR" to "XR" turns the first off as
    // well as the second on.
    app.ui.arUI.setVisible(mode === "AR");
    app.chooseXR(mode === "XR");
  },
};
