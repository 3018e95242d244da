/*
 * Answers which object a ray meets first. A ray is taken from the request or built from the last
 * pointer position, by way of canvas fractions that the inverse camera matrices turn into world
 * space. The cast then walks the baked geometry trees of the candidate objects, compares the hits
 * by their distance in world space and returns the nearest one as plain values, or null.
 */
import { Vector3, type Vector3Like } from "../../core/math";
import { clamp01 } from "../../core/math/scalars";
import { rayCastExportMesh } from "../../geometry/tools/rayCast";
import { CameraType } from "../../scene/cameras/cameraSettings";
import { Plugin } from "../../scene/plugin/plugin";
import type { ApiContext, ObjectRequest } from "../apiContext";
import { toPoint, toVector } from "../json/values";
import { findObject } from "../lookups";

/** In world space. */
export interface ApiRay {
  readonly start: Vector3Like;
  readonly direction: Vector3Like;
}

/** The position and the normal are in the space of the geometry that was hit. */
export interface ApiHit {
  readonly id: string;
  readonly name: string;
  readonly position: Vector3Like;
  readonly normal: Vector3Like;
  readonly uv: Vector3Like;
}

/**
 * Maps 0 to 1 onto -1 to 1: 0.75 becomes 0.5. Clamping comes first, so a point outside the canvas
 * gives the ray through its edge.
 */
const toDeviceCoordinate = (fraction: number) => 2 * clamp01(fraction) - 1;

/** Takes fractions of the canvas, from its top-left corner. */
function getRayFromCoordinate(
  { app }: ApiContext,
  point: { readonly x: number; readonly y: number },
): ApiRay {
  const camera = app.orbitControls.getCamera();
  // Takes device coordinates back through the projection and then the view. The product is built
  // on a clone, which keeps the camera's own projection matrix out of it.
  const toWorld = camera.getProjectionMatrix().clone().multiply(camera.getViewMatrix()).invert();
  const unproject = (x: number, y: number, z: number) => new Vector3(x, y, z).applyMatrix4(toWorld);
  // Device coordinates grow upwards while the fractions grow downwards, hence the flip of y: (0.5,
  // 0.25) becomes (0, 0.5).
  const [x, y] = [point.x, 1 - point.y].map(toDeviceCoordinate);
  const isPerspective = camera.cameraType === CameraType.PERSPECTIVE;
  // Perspective rays all leave from the camera's position. Otherwise the rays are parallel, so
  // each starts at its own point of the near plane, at depth -1.
  const start = isPerspective ? camera.getTargetViewData().position : unproject(x, y, -1);
  // The depth of 0.5 only has to lie beyond the start, because normalizing removes the length.
  return { start: toPoint(start), direction: toPoint(unproject(x, y, 0.5).sub(start).normalize()) };
}

/**
 * With the canvas starting at 100 and 400 wide, a pointer at 300 gives the fraction 0.5.
 */
function getPointerRay(context: ApiContext): ApiRay {
  const { mouseController, renderer } = context.app;
  const { clientLeft, clientTop, clientWidth, clientHeight } = renderer.canvas;
  return getRayFromCoordinate(context, {
    x: (mouseController.lastPositionX - clientLeft) / clientWidth,
    y: (mouseController.lastPositionY - clientTop) / clientHeight,
  });
}

/** Hidden objects are hit too. */
function raycast(
  objects: readonly Plugin[],
  { start, direction }: ApiRay,
  deepSelect: boolean,
): ApiHit | null {
  // The direction in a request may have any length.
  const unit = toVector(direction).normalize();
  let nearest: ApiHit | null = null;
  let nearestDistance = Number.POSITIVE_INFINITY;
  for (const object of objects) {
    for (const tree of object.getBakedBufferGeometries({ ignoreVisibility: true })) {
      tree.forEachChildAndThis((node) => {
        // Ends the callback for this node only; its children are still visited.
        if (!node.vGeometry) return;
        const toWorld = node.getMatrixWorld().premultiply(object.getParentMatrix());
        // The largest number is both the far limit and the mark of a miss, which the next line
        // tests for.
        const hit = rayCastExportMesh(start, unit, node.vGeometry, toWorld, 0, Number.MAX_VALUE);
        if (hit.rayParam === Number.MAX_VALUE) return;
        // The ray parameters of geometries of different scales can't be compared.
        const distance = hit.position.clone().applyMatrix4(toWorld).distanceTo(start);
        // Written as a negation so that a distance of NaN is rejected too. Of two hits equally far
        // away, the first one found stays.
        if (!(distance < nearestDistance)) return;
        // A deep hit names the plugin that the node was baked from. Nodes that stem from something
        // else fall back to the object whose tree is searched.
        const owner = deepSelect && node.originalLo instanceof Plugin ? node.originalLo : object;
        const [position, normal, uv] = [hit.position, hit.normal, hit.uv].map(toPoint);
        nearest = { id: owner.getDatabaseId(), name: owner.getName(), position, normal, uv };
        nearestDistance = distance;
      });
    }
  }
  return nearest;
}

/** Without a ray, the one through the pointer is cast. */
export const rayOperations = {
  getRayFromCoordinate,

  raycastObject(
    context: ApiContext,
    { objectNameOrId, ray }: ObjectRequest<{ ray?: ApiRay }>,
  ): ApiHit | null {
    // An unknown object gives null, and then no ray is built from the pointer.
    const object = findObject(context.app.library, objectNameOrId);
    return object && raycast([object], ray ?? getPointerRay(context), true);
  },

  /** With `deepSelect` false, the hit names the top-level object. */
  raycastAll: (context: ApiContext, request?: { readonly deepSelect?: boolean; readonly ray?: ApiRay }) =>
    raycast(context.app.library.objects, request?.ray ?? getPointerRay(context), request?.deepSelect ?? true),
};
