import { type Recorder, runEdit } from "../../core/undoRedo";
import { equalArrays } from "../../core/values/sets";
import type { MaterialInterface } from "../../materials/materialInterface";
import type { Plugin } from "../../scene/plugin/plugin";
import type { SceneLibrary } from "../sceneLibrary";
import { getUnreferencedTextures } from "./textureCleanup";

/**
 * Deletes the materials and textures that nothing uses. A sweep looks at the whole scene, and every material change
 * of an object asks for one, so those that can't find anything are skipped and those of one edit are merged.
 */
export class MaterialSweeper {
  /** The material list of each object at the last sweep; null once a material or texture has been added. */
  private sweptLists: WeakMap<Plugin, readonly MaterialInterface[]> | null = null;
  private batchDepth = 0;
  private deferred: { readonly undoredo: Recorder } | null = null;

  constructor(private readonly library: SceneLibrary) {
    library.materials.sigMaterialAdded.connect(this.invalidate, this);
    library.textures.sigTextureAdded.connect(this.invalidate, this);
  }

  /** What interactions can switch to is used too. */
  sweep(undoredo: Recorder): void {
    const { library } = this;
    const { materials, textures } = library;
    const used = new Set(library.getAllUsedMaterials());
    for (const material of materials.getAll()) {
      if (used.has(material)) continue;
      const next = materials.getNextObject(material);
      runEdit(
        undoredo,
        () => materials.remove(material),
        () => materials.atomicAdd(material, next),
      );
      library.interactions.removeMaterialFromAll(material, null, materials, undoredo);
    }
    // The used textures include those of the remaining materials, the hotspots and the user interface.
    // An authored texture that an uploaded image hides comes back with the base state.
    const authoredIds = new Set(
      [...used].flatMap((material) => [...(library.pBaseStateMap.get(material)?.values() ?? [])]),
    );
    for (const texture of getUnreferencedTextures(textures.getAll(), library.getAllUsedTextures())) {
      if (!authoredIds.has(texture.getDatabaseId())) textures.remove(texture, undoredo);
    }
    this.sweptLists = new WeakMap(
      library.getAllRecursive().map((object) => [object, object.getMaterialList()]),
    );
  }

  /** Merely showing another material, as configurators do, leaves none unused. */
  onMaterialChange(object: Plugin, undoredo: Recorder): void {
    if (equalArrays(this.sweptLists?.get(object), object.getMaterialList())) return;
    if (this.batchDepth > 0) this.deferred = { undoredo };
    else this.sweep(undoredo);
  }

  /** Runs an edit of many objects with at most one sweep, at its end. */
  batch(edit: () => void): void {
    this.batchDepth++;
    try {
      edit();
    } finally {
      this.batchDepth--;
    }
    if (this.batchDepth > 0 || !this.deferred) return;
    const { undoredo } = this.deferred;
    this.deferred = null;
    this.sweep(undoredo);
  }

  private invalidate(): void {
    this.sweptLists = null;
  }
}
