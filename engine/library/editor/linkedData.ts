/*
 * Finds out which objects of the scene trees hold the same geometry, material or settings
 * instance, and gives chosen objects copies of their own. The link checks and the unlink functions
 * build a map from each shared instance to its holders over the whole library, so a link to an
 * object outside the selection counts too. Unlinking then walks the selection and takes objects
 * out of that map one by one, which leaves the last holder with the original. The copies are put
 * in place through the recorder, so that undo brings the shared instance back.
 */
import { type Recorder, runEdit } from "../../core/undoRedo";
import type { MaterialInterface } from "../../materials/materialInterface";
import { BufferObject } from "../../scene/meshes/bufferObject";
import type { Plugin } from "../../scene/plugin/plugin";
import type { PluginSettings } from "../../scene/plugin/pluginSettings";
import type { SceneLibrary } from "../sceneLibrary";
import { findInTrees, flattenTrees } from "../treeNodes";
import { replaceMaterialOn } from "./materialEdits";
import type { MeshGeometry } from "./meshEdits";

// Objects can share a geometry, materials and settings. Unlinking gives them copies; one holder keeps the original.

export type Holders<Shared> = Map<Shared, Set<Plugin>>;

/**
 * A part that is left out is not unlinked. For `material` and `settings` an empty object is enough
 * to ask for it, as `unlink` only tests whether they are present.
 */
export interface UnlinkOptions {
  readonly geometry?: boolean;
  readonly material?: { readonly materialId?: string; readonly keepOnlyActiveMaterial?: boolean };
  /**
   * The given objects themselves are unlinked in any case. These two widen that to all their
   * descendants or to those in the set.
   */
  readonly settings?: { readonly unlinkAllChildren?: boolean; readonly unlinkChildren?: ReadonlySet<Plugin> };
}

/**
 * The keys are compared by identity, so two equal but separate instances are not linked. The
 * holders are sets because overlapping roots bring up the same object twice, and it must not count
 * as linked to itself.
 */
function mapHolders<Shared>(
  roots: readonly Plugin[],
  getShared: (object: Plugin) => readonly Shared[],
): Holders<Shared> {
  const holders: Holders<Shared> = new Map();
  for (const object of flattenTrees(roots)) {
    for (const shared of getShared(object))
      holders.set(shared, (holders.get(shared) ?? new Set()).add(object));
  }
  return holders;
}

/**
 * An instance that is not in the map has no holders and so is not linked.
 */
const isLinked = <Shared>(holders: Holders<Shared>, shared: Shared) => (holders.get(shared)?.size ?? 0) > 1;

/** Takes an object out of the holders, unless it is the last one. */
function release<Shared>(holders: Holders<Shared>, shared: Shared, object: Plugin): boolean {
  // True only if the object was taken out, which is the signal to give it a copy. With three
  // holders A, B and C, A leaves two behind and B leaves one, so both get copies; C is then the
  // only holder, gets false and keeps the original.
  return isLinked(holders, shared) && !!holders.get(shared)?.delete(object);
}

const getMeshes = (roots: readonly Plugin[]) =>
  flattenTrees(roots).filter((object) => object instanceof BufferObject);

export function mapGeometries(roots: readonly Plugin[]): Holders<MeshGeometry> {
  return mapHolders(roots, (object) => (object instanceof BufferObject ? [object.geometry] : []));
}

export function mapMaterials(roots: readonly Plugin[], materialId?: string): Holders<MaterialInterface> {
  return mapHolders(roots, (object) =>
    object.canHaveMaterial()
      ? object.getMaterialList().filter(({ databaseId }) => !materialId || databaseId === materialId)
      : [],
  );
}

export function mapSettings(roots: readonly Plugin[]): Holders<PluginSettings> {
  return mapHolders(roots, ({ settings }) => (settings ? [settings] : []));
}

// Queries

/** The first mesh of each subtree, with the objects that share its geometry. */
export function getLosWithLinkedGeometry(library: SceneLibrary, objects: readonly Plugin[]): Plugin[] {
  const holders = mapGeometries(library.objects);
  const found = new Set<Plugin>();
  for (const object of objects) {
    const mesh = findInTrees([object], (member) => member instanceof BufferObject);
    // A mesh that is already in the set came in with its whole group, so its links need no second
    // look.
    if (!(mesh instanceof BufferObject) || found.has(mesh)) continue;
    for (const linked of [mesh, ...(holders.get(mesh.geometry) ?? [])]) found.add(linked);
  }
  return [...found];
}

export function containsUnlinkableGeometry(library: SceneLibrary, objects: readonly Plugin[]): boolean {
  const holders = mapGeometries(library.objects);
  return getMeshes(objects).some(({ geometry }) => isLinked(holders, geometry));
}

export function containsUnlinkableMaterial(
  library: SceneLibrary,
  objects: readonly Plugin[],
  materialId?: string,
): boolean {
  const holders = mapMaterials(library.objects, materialId);
  // The selection only supplies the materials to ask about; the holders are counted over the
  // scene. A material on one selected and one unselected object therefore counts as linked.
  return [...mapMaterials(objects, materialId).keys()].some((material) => isLinked(holders, material));
}

export function containsUnlinkableSettings(
  library: SceneLibrary,
  objects: readonly Plugin[],
  recursive: boolean,
): boolean {
  const holders = mapSettings(library.objects);
  return (recursive ? flattenTrees(objects) : objects).some(
    ({ settings }) => settings && isLinked(holders, settings),
  );
}

/** An object is listed once for each of the materials that it holds. */
export function getByMaterials(
  materials: readonly MaterialInterface[],
  objects: readonly Plugin[],
): Plugin[] {
  const holders = mapMaterials(objects);
  return materials.flatMap((material) => [...(holders.get(material) ?? [])]);
}

// Unlinking

export function unlink(
  library: SceneLibrary,
  objects: readonly Plugin[],
  undoredo: Recorder,
  options: UnlinkOptions,
): void {
  const { geometry, material, settings } = options;
  if (geometry) unlinkGeometry(library, objects, undoredo);
  if (material) unlinkMaterial(library, objects, undoredo, material);
  if (settings) unlinkSettings(library, objects, undoredo, settings);
}

export function unlinkGeometry(library: SceneLibrary, objects: readonly Plugin[], undoredo: Recorder): void {
  // Built once before the loop and kept up to date by `release`. If it were built again for each
  // mesh, the result would have to rely on the edits made so far.
  const holders = mapGeometries(library.objects);
  for (const mesh of getMeshes(objects)) {
    const { geometry } = mesh;
    if (!release(holders, geometry, mesh)) continue;
    const own = geometry.clone(); // made once, as later steps refer to it
    runEdit(
      undoredo,
      () => mesh.setGeometry(own),
      () => mesh.setGeometry(geometry),
    );
  }
}

export function unlinkSettings(
  library: SceneLibrary,
  objects: readonly Plugin[],
  undoredo: Recorder,
  { unlinkAllChildren, unlinkChildren }: NonNullable<UnlinkOptions["settings"]>,
): void {
  const holders = mapSettings(library.objects);
  for (const root of objects) {
    for (const object of flattenTrees([root])) {
      const { settings } = object;
      // An object can come up twice when one root lies inside another. The second visit does no
      // harm, since `release` has nothing left to take out for it.
      const isWanted = object === root || unlinkAllChildren || unlinkChildren?.has(object);
      if (!isWanted || !settings || !release(holders, settings, object)) continue;
      const own = settings.clone();
      runEdit(
        undoredo,
        () => object.linkSettings(own),
        () => object.linkSettings(settings),
      );
    }
  }
}

export function unlinkMaterial(
  library: SceneLibrary,
  objects: readonly Plugin[],
  undoredo: Recorder,
  { materialId, keepOnlyActiveMaterial }: NonNullable<UnlinkOptions["material"]>,
): void {
  library.materialSweeper.batch(() => {
    if (keepOnlyActiveMaterial)
      for (const object of flattenTrees(objects)) dropInactiveMaterials(library, object, undoredo);
    // Built after the inactive materials are dropped, so that an object no longer counts as a
    // holder of a material it has just lost.
    const sceneHolders = mapMaterials(library.objects, materialId);
    // This second map covers only the selection. `release` deletes from the scene map, so the set
    // that is being looped over stays unchanged.
    for (const [material, holders] of mapMaterials(objects, materialId)) {
      for (const object of holders) {
        if (release(sceneHolders, material, object))
          replaceMaterialOn(library, object, undoredo, material.clone(), material);
      }
    }
  });
}

function dropInactiveMaterials(library: SceneLibrary, object: Plugin, undoredo: Recorder): void {
  const active = object.getActiveMaterial(false);
  for (const material of object.getMaterialList()) {
    if (material === active) continue;
    // The forward half is empty because the removal below gets the recorder itself. Only the undo
    // has work here: it makes sure that the library has the material again.
    runEdit(
      undoredo,
      () => {},
      () => library.materials.add(material),
    ); // it may have been swept by then
    object.removeMaterialFromList(undoredo, material);
  }
}
