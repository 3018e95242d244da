import type { Matrix4, Quaternion, Vector3 } from "../core/math";
import type { Geometry } from "../geometry/geometry";
import type { MaterialInterface } from "../materials/materialInterface";
import type { Selectable } from "../scene/handles/selectable";
import { ViewType } from "../scene/meshes/viewType";
import { beginMeshTask, type MeshTask } from "../scene/meshTask";
import { PluginChangeType } from "../scene/plugin/pluginEnums";
import type { VectorInput } from "../scene/plugin/pluginTransform";
import type { RenderCollector } from "../scene/sceneServices";
import { decomposeTransform } from "./decomposeTransform";
import type { Modifier } from "./modifier";

// What modifiers do with the handle they own: a cage, an axis or a mirror plane.

/** Makes the handle the modifier's, whose result follows its moves. */
export function attachHandle<Handle extends Selectable>(modifier: Modifier, handle: Handle): Handle {
  handle.setParentObject(modifier);
  handle.sigTransform.connect(() => {
    modifier.needsUpdate = true;
    modifier.emitChange(PluginChangeType.MODIFICATOR);
  });
  return handle;
}

export function setHandleMatrix(handle: Selectable, matrix: Matrix4): void {
  const { position, orientation, scale } = decomposeTransform(matrix);
  placeHandle(handle, position, orientation, scale);
}

export function copyHandle(handle: Selectable, other: Selectable): void {
  placeHandle(handle, other.position, other.orientation, other.scale);
}

/** Returns a step that puts the handle back where it is. */
export function rememberHandle(handle: Selectable): () => void {
  const place = [handle.position.clone(), handle.orientation.clone(), handle.scale.clone()] as const;
  return () => placeHandle(handle, ...place);
}

function placeHandle(
  handle: Selectable,
  position: Readonly<Vector3>,
  orientation: Readonly<Quaternion>,
  scale: VectorInput,
): void {
  handle.setPosition(position);
  handle.setOrientation(orientation);
  handle.setScale(scale);
}

/** Moves and turns the handle along with the modifier's children. Its scale stays. */
export function moveHandle(handle: Selectable, matrix: Matrix4): void {
  handle.setPosition(handle.getPosition().applyMatrix4(matrix));
  handle.setOrientation(decomposeTransform(matrix).orientation.multiply(handle.orientation));
}

/** Handles show while their modifier is selected in a scene that is edited, and in scenes without options. */
export function isHandleShown(modifier: Modifier, { options }: RenderCollector): boolean {
  return !options || (!options.renderModeActive && !!options.selection?.getObjects().has(modifier));
}

interface HandleLines {
  readonly worldMatrix: Matrix4;
  readonly geometry: Geometry;
  readonly material: MaterialInterface;
}

/** Begins the task of a handle's lines, which are picked as sub-index 0 of the modifier. */
export function beginHandleTask(
  modifier: Modifier,
  { options }: RenderCollector,
  { worldMatrix, geometry, material }: HandleLines,
): MeshTask {
  const task = beginMeshTask(worldMatrix, geometry);
  task.edgesMaterial = modifier.getCurrentViewType() === ViewType.BOXED ? null : material;
  task.objectID = modifier.getSelectID(options, modifier);
  task.active = options?.activeObject === modifier;
  task.highlight = modifier.highlightColor;
  task.selectionSubindex = 0;
  return task;
}
