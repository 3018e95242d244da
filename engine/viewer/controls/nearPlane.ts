import { Box3, type Matrix4, Vector3 } from "../../core/math";
import type { Geometry } from "../../geometry/geometry";
import type { Camera } from "../../scene/cameras/camera";
import type { MeshTask } from "../../scene/meshTask";

/** Where the near plane lies in close-ups, as a share of the distance or of the scene's size, if that is less. */
const NEAR_SHARE = 0.05;
/** The least share of the scene's size. Nearer, the depth buffer couldn't tell distant surfaces apart. */
const LEAST_NEAR_SHARE = 0.0005;

type Task = Pick<MeshTask, "geometry" | "worldMatrix" | "jointMatrices" | "constantScreenSize">;

const sceneBox = new Box3();
const box = new Box3();
const size = new Vector3();

/** Moves the near plane of a camera that is close to a small model towards it, so that nothing is cut off. */
export function adaptNearPlane(camera: Camera, tasks: readonly Task[]): void {
  const { clipNear, clipFar } = camera.settingsCommon;
  const distance = camera.getTargetDistance();
  if (NEAR_SHARE * distance >= clipNear) return; // nearly always, so the scene needn't be measured
  sceneBox.makeEmpty();
  for (const { geometry, worldMatrix, jointMatrices, constantScreenSize } of tasks) {
    if (constantScreenSize) continue;
    if (jointMatrices) for (const matrix of jointMatrices) addToScene(geometry, matrix);
    else addToScene(geometry, worldMatrix);
  }
  const sceneSize = sceneBox.getSize(size).length();
  const near = Math.max(NEAR_SHARE * Math.min(distance, sceneSize), LEAST_NEAR_SHARE * sceneSize);
  if (near > 0) camera.setClipPlanes(Math.min(clipNear, near), clipFar);
}

function addToScene(geometry: Geometry, matrix: Matrix4): void {
  sceneBox.union(box.copy(geometry.getBBox()).applyMatrix4(matrix));
}
