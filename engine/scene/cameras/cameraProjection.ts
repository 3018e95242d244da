import {
  Matrix4,
  type OrthographicCamera,
  type PerspectiveCamera,
  Quaternion,
  type Vector2Like,
  Vector3,
} from "../../core/math";
import { toRad } from "../../core/math/mathHelpers";
import type { Camera } from "./camera";
import { CameraType } from "./cameraSettings";

/** A camera of the maths library, set up to draw or pick through. */
export type RendererCamera = PerspectiveCamera | OrthographicCamera;

/** A camera's position and orientation in the world. The vectors are of unit length. */
export interface CameraViewData {
  readonly target: Vector3;
  readonly position: Vector3;
  readonly rightVector: Vector3;
  readonly upVector: Vector3;
  /** From the target to the camera. */
  readonly directionVector: Vector3;
  readonly lookAtVector: Vector3;
  readonly distance: number;
}

/** A part of the canvas that a camera is drawn in. */
export interface Viewport {
  /** In pixels. */
  getResolution(): Vector2Like;
}

// The view

export function getTargetViewData(camera: Camera): CameraViewData {
  const matrix = camera.getMatrix();
  const position = new Vector3().setFromMatrixPosition(matrix);
  const target = camera.targetPoint.getPosition().applyMatrix4(matrix);
  const [rightVector, upVector, directionVector] = [0, 1, 2].map((column) =>
    new Vector3().setFromMatrixColumn(matrix, column).normalize(),
  );
  return {
    target,
    position,
    rightVector,
    upVector,
    directionVector,
    lookAtVector: directionVector.clone().negate(),
    distance: target.distanceTo(position),
  };
}

/** Aims the camera within its parent's space, for a control that ignores the resulting change. */
export function setView(
  camera: Camera,
  position: Readonly<Vector3>,
  target: Readonly<Vector3>,
  up: Readonly<Vector3>,
): void {
  const orientation = new Quaternion().setFromRotationMatrix(new Matrix4().lookAt(position, target, up));
  const distance = position.distanceTo(target);
  camera.changePosition(position, true);
  camera.changeQuaternion(orientation, true);
  camera.targetPoint.setDistance(distance, true);
}

export function getViewMatrix(camera: Camera): Matrix4 {
  const { position, target, upVector } = camera.getTargetViewData();
  return new Matrix4().lookAt(position, target, upVector).setPosition(position).invert();
}

// The projection

/** Half the height of the view at the distance. */
export function getViewHeightHalfAtDistance(camera: Camera, distance: number): number {
  return camera.cameraType === CameraType.PERSPECTIVE
    ? getHeightHalf(camera.settingsPerspective.fov, distance)
    : camera.settingsOrthographic.heightHalf;
}

export function getHeightHalf(fov: number, distance: number): number {
  return Math.tan(toRad(fov) / 2) * distance;
}

/** The projection of the settings alone. */
export function getProjectionMatrix(camera: Camera): Matrix4 {
  const { clipNear, clipFar } = camera.settingsCommon;
  const top = getViewHeightHalfAtDistance(camera, clipNear);
  const right = top * camera.settingsAspectRatio.cameraAspect;
  const volume = [-right, right, top, -top, clipNear, clipFar] as const;
  switch (camera.cameraType) {
    case CameraType.PERSPECTIVE:
      return new Matrix4().makePerspective(...volume);
    case CameraType.ORTHOGRAPHIC:
      return new Matrix4().makeOrthographic(...volume);
    default:
      throw new Error("unknown camera type");
  }
}

/** The renderer camera with the projection's parameters. Its pose and view offset stay as they were. */
export function createThreeCamera(camera: Camera): RendererCamera {
  const { clipNear: near, clipFar: far } = camera.settingsCommon;
  const { cameraAspect: aspect } = camera.settingsAspectRatio;
  switch (camera.cameraType) {
    case CameraType.PERSPECTIVE:
      return Object.assign(camera.cachedPerspective, {
        fov: camera.settingsPerspective.fov,
        aspect,
        near,
        far,
      });
    case CameraType.ORTHOGRAPHIC: {
      const top = camera.settingsOrthographic.heightHalf;
      const right = top * aspect;
      const volume = { left: -right, right, top, bottom: -top, near, far };
      return Object.assign(camera.cachedOrthographic, volume);
    }
    default:
      throw new Error("unknown camera type");
  }
}

export function getThreeCamera(
  camera: Camera,
  viewportHeight: number | undefined,
  dofJitter: Vector2Like | undefined,
): RendererCamera {
  const rendererCamera = createThreeCamera(camera);
  const { position, target, upVector, distance } = camera.getTargetViewData();
  rendererCamera.up.copy(upVector);
  rendererCamera.position.copy(position);
  rendererCamera.lookAt(target);
  if (dofJitter) setDofJitter(rendererCamera, dofJitter, target);
  if (viewportHeight) {
    const focusDistance = distance + camera.settingsDepthOfField.depthOffset;
    const pixelSize = (2 * camera.getViewHeightHalfAtDistance(focusDistance)) / viewportHeight;
    const width = viewportHeight * camera.settingsAspectRatio.cameraAspect;
    // What lies at the focus distance stays in place.
    const x = (camera.aaOffset?.x ?? 0) - (dofJitter?.x ?? 0) / pixelSize;
    const y = (camera.aaOffset?.y ?? 0) + (dofJitter?.y ?? 0) / pixelSize;
    rendererCamera.setViewOffset(width, viewportHeight, x, y, width, viewportHeight);
  } else {
    rendererCamera.clearViewOffset();
  }
  rendererCamera.updateMatrixWorld();
  if (camera.mixedProjectionMatrix !== null) {
    rendererCamera.projectionMatrix.copy(camera.mixedProjectionMatrix);
    rendererCamera.projectionMatrixInverse.copy(camera.mixedProjectionMatrix).invert();
  }
  return rendererCamera;
}

/** Slides a renderer camera within its lens, and keeps the direction in which it sees the target. */
export function setDofJitter(
  rendererCamera: RendererCamera,
  jitter: Vector2Like,
  target: Readonly<Vector3>,
): void {
  const { position, up } = rendererCamera;
  const direction = target.clone().sub(position).normalize();
  const right = direction.clone().cross(up).normalize();
  up.crossVectors(right, direction).normalize();
  position.addScaledVector(right, jitter.x).addScaledVector(up, jitter.y);
  rendererCamera.lookAt(direction.add(position));
  rendererCamera.updateMatrixWorld();
}

// Between the world and the screen

export function getViewProjectionMatrix(rendererCamera: RendererCamera): Matrix4 {
  const { matrixWorld, matrixWorldInverse, projectionMatrix } = rendererCamera;
  matrixWorldInverse.copy(matrixWorld).invert();
  return projectionMatrix.clone().multiply(matrixWorldInverse);
}

/** Pixels from the left and bottom edges, and the depth in the direction of view. */
export function projectTo2D(
  camera: Camera,
  viewport: Viewport,
  positions: readonly Readonly<Vector3>[],
  objectMatrix: Matrix4 | null,
  viewProjectionMatrix: Matrix4 | null,
): Vector3[] {
  const rendererCamera = camera.getThreeCamera();
  const direction = rendererCamera.getWorldDirection(new Vector3());
  const matrix = viewProjectionMatrix ?? getViewProjectionMatrix(rendererCamera);
  const { x: width, y: height } = viewport.getResolution();
  return positions.map((position) => {
    const point = position.clone();
    if (objectMatrix) point.applyMatrix4(objectMatrix);
    const depth = point.clone().sub(rendererCamera.position).dot(direction);
    point.applyMatrix4(matrix);
    return point.set((point.x * 0.5 + 0.5) * width, (point.y * 0.5 + 0.5) * height, depth);
  });
}

// Rays through a point of the viewport. Its coordinates run from 0 at the left and bottom edges to 1.

/** The unit direction of the ray. */
export function getCameraDirection(camera: Camera, x = 0.5, y = 0.5): Vector3 {
  const rendererCamera = camera.getThreeCamera();
  return camera.cameraType === CameraType.PERSPECTIVE
    ? toScreenSpace(x, y, 0.5).unproject(rendererCamera).sub(rendererCamera.position).normalize()
    : rendererCamera.getWorldDirection(new Vector3());
}

/** Where the ray starts: in a perspective camera, or on the near plane of an orthographic one. */
export function getCameraDirectionStart(camera: Camera, x = 0.5, y = 0.5): Vector3 {
  const rendererCamera = camera.getThreeCamera();
  return camera.cameraType === CameraType.PERSPECTIVE
    ? rendererCamera.position.clone()
    : toScreenSpace(x, y, -1).unproject(rendererCamera);
}

/** A point under the viewport point, for views of which there are only the matrices, as those of XR devices. */
export function unprojectScreenPoint(
  viewMatrix: Matrix4,
  projectionMatrix: Matrix4,
  x = 0.5,
  y = 0.5,
): Vector3 {
  return toScreenSpace(x, y, 0.5)
    .applyMatrix4(projectionMatrix.clone().invert())
    .applyMatrix4(viewMatrix.clone().invert());
}

function toScreenSpace(x: number, y: number, depth: number): Vector3 {
  return new Vector3(2 * x - 1, 2 * y - 1, depth);
}
