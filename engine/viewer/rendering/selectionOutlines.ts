/*
 * Collects each selected object again into a private scene and sorts the resulting mesh tasks into
 * outlines, as triangles or as lines. The outlines are built anew on every call; only the private
 * scene is kept between calls.
 */
import { MaterialPBR } from "../../materials/materialPbr";
import { OutlineSettings, SelectionRenderItem } from "../../render/frame/outlineSettings";
import { RenderScene } from "../../render/scene/renderScene";
import type { RenderMeshTask } from "../../render/scene/renderTasks";
import type { Camera } from "../../scene/cameras/camera";
import type { Plugin } from "../../scene/plugin/plugin";

/**
 * Shared by all calls without a selection, so they allocate nothing.
 */
const NO_OUTLINES: readonly OutlineSettings[] = [];

/** Turns the selection tasks of a frame into outlines. Objects of one colour, weight and kind share an outline. */
export class SelectionOutlines {
  /** Only its tasks are read, so it makes no items. */
  private readonly renderSceneSelection = new RenderScene({ reset() {} });

  /** The scene is complete. */
  getSelectionItems(
    { renderSelectionTasks, options, glScene }: RenderScene,
    activeCamera: Camera,
  ): readonly OutlineSettings[] {
    if (renderSelectionTasks.length === 0) return NO_OUTLINES;
    const scene = this.renderSceneSelection;
    const cuts = glScene.getCuts();
    const layers = new Map<string, { outline: OutlineSettings; objects: Set<Plugin> }>();
    for (const { selection, color, weight, overlay } of renderSelectionTasks) {
      // For example "1-0-0-2-true" for red, weight 2, as an overlay.
      const key = [...color.toArray(), weight, overlay].join("-");
      const layer = layers.get(key) ?? {
        outline: new OutlineSettings(color.clone(), weight, [], [], overlay),
        objects: new Set<Plugin>(),
      };
      layers.set(key, layer);
      for (const object of selection.getObjects()) {
        // Several tasks may select the same object. It is added once per outline, but may still
        // appear in outlines of another look.
        if (layer.objects.has(object)) continue;
        layer.objects.add(object);
        // The scene is reused, so the tasks of one object are turned into items before the next
        // `init`.
        scene.init({ renderModeActive: options?.renderModeActive, activeCamera, activeObject: object });
        object.collectRenderTasks(scene, object.getParentMatrix(), null);
        for (const task of scene.renderMeshTasks) addItem(layer.outline, task, cuts);
      }
    }
    return [...layers.values()].map(({ outline }) => outline);
  }
}

function addItem(
  { triangleItems, lineItems }: OutlineSettings,
  task: RenderMeshTask,
  cuts: ReturnType<RenderScene["glScene"]["getCuts"]>,
): void {
  const { facesMaterial: material } = task;
  // Without either material the task shows nothing to outline.
  if (!material && !task.edgesMaterial) return;
  const item = new SelectionRenderItem(task.geometry);
  item.worldMatrix.copy(task.worldMatrix);
  item.jointMatrices = task.jointMatrices?.length ? task.jointMatrices : null;
  // A negative determinant means mirroring, which reverses the winding of the triangles. With
  // joints, the first one stands for all.
  item.worldMatrixDeterminant = (item.jointMatrices?.[0] ?? item.worldMatrix).determinant();
  item.constantScreenSize = task.constantScreenSize;
  item.morphWeights = task.morphWeights;
  // Needed only where a texture shapes the opacity; otherwise the geometry alone gives the
  // silhouette.
  item.material = material instanceof MaterialPBR && material.opacityConfig.texture ? material : null;
  item.doubleSided = material?.doubleSided ?? false;
  // Lines get no clipping planes, nor do meshes without an entry in the cuts.
  item.clippingPlanes = (material && cuts.get(task.geometryInstanceId)) ?? [];
  // A task with both faces and edges is outlined by its faces alone.
  (material ? triangleItems : lineItems).push(item);
}
