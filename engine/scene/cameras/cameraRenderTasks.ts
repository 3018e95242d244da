/*
 * Turns a camera into four mesh tasks for the editor: a frame where it is in focus, a pyramid from
 * there to the camera, a handle above the frame and a line to the target. All are placed in the
 * camera's own space, looking along -z, and share one world matrix, object ID and highlight.
 * Nothing is added in render mode, for the camera being looked through or for a hidden one.
 */
import { Matrix4, Vector3 } from "../../core/math";
import type { QeltBufferGeometry } from "../../geometry/triangleArrays/bufferGeometry";
import { beginMeshTask } from "../meshTask";
import {
  LIGHTS_AND_CAMERA_MATERIAL_FACES_SEMITRANSPARENT as FACES,
  LIGHTS_AND_CAMERA_MATERIAL_LINES as LINES,
} from "../outlines/outlineMaterials";
import { FRAME_GEOMETRY, PYRAMID_GEOMETRY, TARGET_LINE_GEOMETRY } from "../outlines/outlineShapes";
import { SUB_INDEX_NONE } from "../plugin/pluginEnums";
import { removeScale } from "../removeScale";
import type { RenderCollector } from "../sceneServices";
import type { Camera } from "./camera";

/** The handle keeps its size on the screen: one unit is a pixel of the page. */
const TRIANGLE_SCALE_X = 300;
const TRIANGLE_SCALE_Y = 100;

/** Draws the camera in edit mode, as its frame and its frustum. */
export function collectRenderTasks(
  camera: Camera,
  scene: RenderCollector,
  parentTransformation: Readonly<Matrix4>,
): void {
  const { options } = scene;
  if (options === null || options.renderModeActive || options.activeCamera === camera) return;
  if (!camera.isEffectivelyVisible()) return;

  // The sizes below are world units, so a parent's scale must not stretch them. Its position and
  // rotation still apply.
  const world = removeScale(parentTransformation.clone()).multiply(camera.getLocalMatrix());
  const objectId = camera.getSelectID(options, camera);
  const isActive = options.activeObject === camera;
  const addTask = (
    matrix: Matrix4,
    geometry: QeltBufferGeometry,
    hasFaces: boolean,
    castShadow = true,
    selectionSubindex: number = SUB_INDEX_NONE,
    constantScreenSize = false,
  ) => {
    const task = beginMeshTask(matrix.premultiply(world), geometry);
    task.facesMaterial = hasFaces ? FACES : null;
    task.edgesMaterial = LINES;
    task.objectID = objectId;
    task.active = isActive;
    task.highlight = camera.highlightColor;
    task.castShadow = castShadow;
    task.selectionSubindex = selectionSubindex;
    task.constantScreenSize = constantScreenSize;
    scene.addMeshTask(task);
  };

  const { selection } = options;
  const isSelected =
    selection !== undefined &&
    (selection.getObjects().has(camera) || camera.targetPoint.isSelected(selection));
  const { enabled: hasDepthOfField, depthOffset } = camera.settingsDepthOfField;
  const targetDistance = camera.getTargetDistance();
  // With an offset of 50 and a target at 100, the frame moves to 150 while depth of field is
  // enabled, and stays at 100 otherwise.
  const distance = targetDistance + (hasDepthOfField ? depthOffset : 0);
  const height = 2 * camera.getViewHeightHalfAtDistance(distance);
  const { settingsAspectRatio } = camera;
  const width = height * (settingsAspectRatio.getActiveCustomAspect() ?? settingsAspectRatio.cameraAspect);

  // A depth equal to the distance stretches the pyramid back to the camera at the origin.
  const placeFrame = (depth: number) =>
    new Matrix4().makeTranslation(0, 0, -distance).scale(new Vector3(width, height, depth));
  addTask(placeFrame(1), FRAME_GEOMETRY, isSelected && hasDepthOfField);
  addTask(placeFrame(distance), PYRAMID_GEOMETRY, false);

  const handle = camera.triangleSelectable;
  // The handle is placed anew at each collection, as the frame's upper edge moves with the field
  // of view and the focus.
  handle.position.set(0, height / 2, -distance);
  handle.scale.cache(TRIANGLE_SCALE_X, TRIANGLE_SCALE_Y, 1);
  addTask(handle.getLocalMatrix(), handle.getGeometry(), isSelected, false, 0, true);

  addTask(new Matrix4().makeScale(1, 1, targetDistance), TARGET_LINE_GEOMETRY, false, false);
}
