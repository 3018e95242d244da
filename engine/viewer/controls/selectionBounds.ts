import { Box3, type Matrix4, Vector3 } from "../../core/math";
import { toRad } from "../../core/math/mathHelpers";
import type { Camera } from "../../scene/cameras/camera";
import type { Selectable } from "../../scene/handles/selectable";
import type { MeshTask } from "../../scene/meshTask";
import { NullRenderScene } from "../../scene/nullRenderScene";
import type { Plugin } from "../../scene/plugin/plugin";
import type { Selection } from "../../scene/selection/selection";

/** The box in view space of an object or, with `handles`, of those of its handles. */
type Measure = (object: Plugin, viewMatrix: Matrix4, handles?: ReadonlySet<Selectable>) => Box3;

const FIT_MARGIN = 1.15;

const measureBox: Measure = (object, viewMatrix) =>
  object.getBBox(new Box3(), object.getMatrix().premultiply(viewMatrix));

/** By the vertices that are drawn, which takes longer and gives cameras and lights an extent too. */
export const measureDrawn: Measure = (object, viewMatrix, handles) => {
  const box = new Box3();
  const scene = new NullRenderScene({});
  scene.addMeshTask = ({ geometry, worldMatrix, selectionSubindex }: Readonly<MeshTask>) => {
    const handle = handles && object.getSelectableByIndex(selectionSubindex);
    if (!handles || (handle && handles.has(handle)))
      geometry.getBoundaryBox(box, worldMatrix.clone().premultiply(viewMatrix));
  };
  object.collectRenderTasks(scene, object.getParentMatrix(), null);
  return box.isEmpty() && !handles ? measureBox(object, viewMatrix) : box;
};

/** The box around what a selection holds, in view space. Locked objects don't count. */
export function getSelectionBounds(selection: Selection, viewMatrix: Matrix4, measure = measureBox): Box3 {
  const box = new Box3();
  const addTree = (object: Plugin) => {
    if (object.isLocked()) return;
    box.union(measure(object, viewMatrix));
    if (object.canHaveChildren()) object.children.forEach(addTree);
  };

  const owner = selection.object;
  if (owner && selection.getVertices().size > 0) {
    const matrix = owner.getMatrix().premultiply(viewMatrix);
    for (const position of selection.getVerticesPositions())
      box.expandByPoint(position.clone().applyMatrix4(matrix));
  } else if (owner && selection.getSubObjects().size > 0) {
    box.union(measure(owner, viewMatrix, selection.getSubObjects()));
  } else {
    for (const object of selection.getObjects()) addTree(object);
  }
  return box;
}

/** From the centre of a box in view space to where the camera's perspective shows all of it. */
export function getFitDistance(box: Box3, { settingsAspectRatio, settingsPerspective }: Camera): number {
  const half = box.getSize(new Vector3()).multiplyScalar(0.5);
  const height = Math.max(half.y, half.x / settingsAspectRatio.cameraAspect) * FIT_MARGIN;
  return half.z + height / Math.tan(toRad(settingsPerspective.fov) / 2);
}
