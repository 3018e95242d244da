import { type Matrix4, type Vector2Like, Vector3 } from "../../core/math";
import type { Camera } from "../../scene/cameras/camera";
import {
  getCameraDirection,
  getCameraDirectionStart,
  unprojectScreenPoint,
} from "../../scene/cameras/cameraProjection";
import type { Plugin } from "../../scene/plugin/plugin";
import { DragHelper, type DragMove, type DragStart, getDragStart } from "./dragHelper";

/** The matrices of the current XR view; `scene` leads from scene to XR space. */
export interface XRMatrices {
  readonly view: Matrix4;
  readonly projection: Matrix4;
  readonly scene: Matrix4;
}

interface PointerDragStart extends DragStart {
  readonly startPlanePointWorld: Vector3;
}

type Pointer = [camera: Camera, coordinates: Vector2Like | null | undefined, xr?: XRMatrices | null];

const CENTER: Vector2Like = { x: 0.5, y: 0.5 };

/** Drags objects in the plane that faces the viewer. Coordinates run from 0 to 1, with y upward; none is the centre. */
export class PointerDragHelper extends DragHelper<PointerDragStart> {
  initObject(object: Plugin, ...pointer: Pointer): void {
    const start = getDragStart(object);
    this.draggedInfo.set(object, {
      ...start,
      startPlanePointWorld: mouseIntersect(start.startObjectPositionWorld, ...pointer),
    });
  }

  drag(...[camera, coordinates, xr]: Pointer): DragMove | undefined {
    // Objects join in a later frame, when the caller's coordinates may have moved on.
    const point = coordinates && { x: coordinates.x, y: coordinates.y };
    return this.move(
      (object) => this.initObject(object, camera, point, xr),
      ({ startObjectPositionWorld, startPlanePointWorld, startOrientation }) => ({
        point: mouseIntersect(startObjectPositionWorld, camera, point, xr),
        offset: startObjectPositionWorld.clone().sub(startPlanePointWorld),
        orientation: startOrientation.clone(),
      }),
    );
  }
}

/** Where the pointer's ray meets the plane through a point that faces the viewer. */
function mouseIntersect(planePoint: Vector3, ...[camera, coordinates, xr]: Pointer): Vector3 {
  const { x, y } = coordinates ?? CENTER;
  if (!xr)
    return intersect(
      getCameraDirectionStart(camera, x, y),
      getCameraDirection(camera, x, y),
      planePoint,
      getCameraDirection(camera),
    );
  const eye = new Vector3().applyMatrix4(xr.view.clone().invert());
  const direction = unprojectScreenPoint(xr.view, xr.projection, x, y).sub(eye);
  const normal = unprojectScreenPoint(xr.view, xr.projection).sub(eye);
  return intersect(eye, direction, planePoint.clone().applyMatrix4(xr.scene), normal).applyMatrix4(
    xr.scene.clone().invert(),
  );
}

/** A ray parallel to the plane gives the plane's own point. */
function intersect(origin: Vector3, direction: Vector3, planePoint: Vector3, normal: Vector3): Vector3 {
  const distance = planePoint.clone().sub(origin).dot(normal) / direction.dot(normal);
  return Number.isFinite(distance) ? origin.addScaledVector(direction, distance) : planePoint.clone();
}
