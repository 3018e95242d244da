/*
 * Picks the objects and animations of a scene that leave it in an export, and passes publishing
 * and preview on to their own functions. Object lists hold roots only, since a root brings its
 * subtree along, and buffer objects without content are left out of them. The class keeps no state
 * besides the library, so each call reflects the scene as it is then.
 */
import type { Recorder } from "../core/undoRedo";
import type { Animation } from "../interactions/animation/animation";
import { Camera } from "../scene/cameras/camera";
import type { Plugin } from "../scene/plugin/plugin";
import { PluginSelection } from "../scene/selection/pluginSelection";
import { getPreviewableObjects, type PreviewableObjects } from "./editor/previewableObjects";
import { reduceForPublishing } from "./editor/publishing";
import { findObjectOrSelection } from "./edits/objectReferences";
import { isEmptyBufferObject } from "./objectKinds";
import type { SceneLibrary } from "./sceneLibrary";
import { flattenTrees } from "./treeNodes";

/** Decides what an export, an AR file, a published project or a preview takes of a scene. */
export class LibraryExporter {
  constructor(private readonly library: SceneLibrary) {}

  /** The roots to export: those of the scene or, with an id, the visible ones of that object or selection. */
  getExportableObjects(selectionId?: string | null, includeHidden = false): Plugin[] {
    const { library } = this;
    // Only null and undefined stand for the whole scene. With an id, `includeHidden` has no
    // effect.
    if (selectionId !== undefined && selectionId !== null) return this.getSelectedRoots(selectionId);
    return (includeHidden ? library.getAll() : library.getVisibleObjects()).filter(
      (object) => !isEmptyBufferObject(object),
    );
  }

  /** The animations that drive nothing outside of the default export. */
  getExportableAnimations(): Animation[] {
    // The roots are flattened because an animation may move a nested object. One that animates no
    // objects passes too, as `every` is true for an empty list.
    const exported = new Set(flattenTrees(this.getExportableObjects()));
    const animations = this.library.animations.getAll();
    return animations.filter((animation) =>
      animation.getAllAnimatedPlugins().every((object) => exported.has(object)),
    );
  }

  processLibraryObjectsForPublish(undoredo: Recorder = null): ReturnType<typeof reduceForPublishing> {
    return reduceForPublishing(this.library, undoredo);
  }

  getPreviewableObjects(): PreviewableObjects {
    return getPreviewableObjects(this.library);
  }

  isEmptyBufferObject(object: Plugin): boolean {
    return isEmptyBufferObject(object);
  }

  isCameraOrHasCameraInside(object: Plugin): boolean {
    return object.findChildAndThis((member) => member instanceof Camera) !== null;
  }

  /**
   * Collects the visible objects that belong to the target, then drops those whose parent is also
   * kept, since the parent already brings them along. If a selection covers the group "Car" and
   * its child "Door", both are kept at first, but only "Car" is returned.
   */
  private getSelectedRoots(id: string): Plugin[] {
    const target = findObjectOrSelection(this.library, id);
    const isSelected = (object: Plugin) =>
      target instanceof PluginSelection ? target.containsRecursively(object) : object === target;
    const kept = new Set(this.library.getVisibleObjectsRecursive().filter(isSelected));
    const isCovered = ({ parent }: Plugin) => parent?.canHaveChildren() && kept.has(parent);
    return [...kept].filter((object) => !isCovered(object) && !isEmptyBufferObject(object));
  }
}
