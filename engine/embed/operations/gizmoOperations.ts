/*
 * Changes the transform gizmo and reports its state in one call. Each field that is given goes to
 * its setter on the gizmo controller, and then everything is read back from the controller, so a
 * call without changes is a plain query.
 */
import type { GizmoController } from "../../gizmos/gizmoController";
import type { HandleVisibility, HandleVisibilityPatch } from "../../gizmos/handleVisibility";
import type { ApiContext } from "../apiContext";

/**
 * Its return type also defines the `snap` part of `GizmoConfiguration` and of the accepted
 * changes. A field added here is therefore accepted by the types at once, but needs its own
 * `apply` line to take effect.
 */
function readSnap(gizmo: GizmoController) {
  return {
    enabled: gizmo.isSnapEnabled(),
    grid: gizmo.isGridSnapEnabled(),
    angle: gizmo.isAngleSnapEnabled(),
    gridResolution: gizmo.getGridResolution(),
    angleParam: gizmo.getAngleSnapParam(),
    toEnd: gizmo.isSnapToEndEnabled(),
    toMid: gizmo.isSnapToMidEnabled(),
    toEdge: gizmo.isSnapToEdgeEnabled(),
    toFace: gizmo.isSnapToFaceEnabled(),
  };
}

export interface GizmoConfiguration {
  readonly enabled: boolean;
  readonly advancedMode: boolean;
  readonly localSpace: boolean;
  readonly handles: HandleVisibility;
  readonly snap: ReturnType<typeof readSnap>;
}

/**
 * `Partial` reaches only the top level, so the two nested objects are left out and given partial
 * types of their own.
 */
interface GizmoChanges extends Partial<Omit<GizmoConfiguration, "handles" | "snap">> {
  readonly handles?: HandleVisibilityPatch;
  readonly snap?: Partial<GizmoConfiguration["snap"]>;
}

export const gizmoOperations = {
  /** Applies the given fields and returns the whole configuration. */
  configureGizmo(
    { app: { gizmoController: gizmo } }: ApiContext,
    changes?: GizmoChanges,
  ): GizmoConfiguration {
    const { enabled, advancedMode, localSpace, handles, snap } = changes ?? {};
    // The setters are passed as bare functions and would lose their `this`, hence `call`. Null is
    // skipped like undefined, but false and 0 are applied.
    const apply = <Value>(value: Value | undefined, set: (value: Value) => void) => {
      if (value !== undefined && value !== null) set.call(gizmo, value);
    };
    apply(enabled, gizmo.setEnabled);
    apply(advancedMode, gizmo.setAdvancedMode);
    apply(localSpace, gizmo.setLocalSpace);
    apply(handles, gizmo.setHandleVisibility);
    apply(snap?.enabled, gizmo.setSnapEnabled);
    apply(snap?.grid, gizmo.setGridSnapEnabled);
    apply(snap?.angle, gizmo.setAngleSnapEnabled);
    apply(snap?.gridResolution, gizmo.setGridResolution);
    apply(snap?.angleParam, gizmo.setAngleSnapParam);
    apply(snap?.toFace, gizmo.setSnapToFace);
    apply(snap?.toEnd, gizmo.setSnapToEnd);
    apply(snap?.toMid, gizmo.setSnapToMid);
    apply(snap?.toEdge, gizmo.setSnapToEdge);
    // Read after all setters have run, so the caller sees what the gizmo holds and not an echo of
    // the request.
    return {
      enabled: gizmo.isEnabled(),
      advancedMode: gizmo.isAdvancedMode(),
      localSpace: gizmo.isLocalSpace(),
      snap: readSnap(gizmo),
      handles: gizmo.getHandleVisibility(),
    };
  },
};
