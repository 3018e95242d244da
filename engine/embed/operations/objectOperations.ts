/*
 * Finds, selects, duplicates, moves, removes and hides objects of the scene on behalf of the
 * embedding API. Names or ids are resolved to objects through the lookups, the library or the
 * selection is changed, and a render is requested. Several operations answer with the JSON of the
 * objects concerned. Removal has the most steps, since removed objects must also be released and
 * dropped from the selection.
 */
import type { SceneLibrary } from "../../library/sceneLibrary";
import { flattenTrees } from "../../library/treeNodes";
import type { Plugin } from "../../scene/plugin/plugin";
import { touchPointToCanvasPixel, updateHighlightedSet } from "../../viewer/input/hoverTest";
import type { ApiContext } from "../apiContext";
import { type ApiObjectJson, objectToJson } from "../json/objectToJson";
import { findObjects, requireObject } from "../lookups";

interface ObjectsRequest {
  readonly objectNamesOrIds: string | readonly string[];
}

/** By database id. The parent of the sibling wins; without either, the place is the end of the top level. */
interface PlaceRequest extends ObjectsRequest {
  readonly insertUnderId?: string;
  readonly insertBeforeId?: string;
}

function toJson(library: SceneLibrary, objects: Iterable<Plugin>): ApiObjectJson[] {
  return Array.from(objects, (object) => objectToJson(library, object));
}

/**
 * With a sibling, its own parent is used and `insertUnderId` is ignored, since the two could
 * contradict each other. If the lamp is in the group "Set", inserting before the lamp means the
 * parent "Set", whatever else was asked for.
 */
function findPlace(library: SceneLibrary, { insertUnderId, insertBeforeId }: PlaceRequest) {
  const next = library.getById(insertBeforeId ?? "");
  return { parent: next ? next.parent : library.getById(insertUnderId ?? ""), next };
}

const getSelectedObjects = ({ app }: ApiContext) => toJson(app.library, app.selection.getObjects());

export const objectOperations = {
  getSelectedObjects,

  /** Without names, the top-level objects. */
  getObjects({ app: { library } }: ApiContext, request?: Partial<ObjectsRequest>) {
    const names = request?.objectNamesOrIds;
    return toJson(library, names ? findObjects(library, names) : library.objects);
  },

  /** The object under the pointer, and all others of its name. */
  getHoveredObjects({ app }: ApiContext) {
    const { lastPositionX: x, lastPositionY: y } = app.mouseController;
    // The highlighted set is brought up to date from the last pointer position before it is read.
    updateHighlightedSet(app, touchPointToCanvasPixel(app.renderer.canvas, { x, y }), true);
    const names = Array.from(app.highlightedSet.getObjects(), (object) => object.getName());
    return toJson(app.library, findObjects(app.library, names));
  },

  selectObjects(context: ApiContext, request: ObjectsRequest & { readonly addToSelection?: boolean }) {
    const { library, selection, renderer } = context.app;
    const objects = findObjects(library, request.objectNamesOrIds);
    // By default the selection is replaced, so a request that matches nothing leaves nothing
    // selected.
    if (!request.addToSelection) selection.clear();
    selection.addObjects(objects);
    renderer.requestRender();
    return getSelectedObjects(context);
  },

  /** Without names, all. */
  deselectObjects({ app }: ApiContext, request?: Partial<ObjectsRequest>): void {
    const names = request?.objectNamesOrIds;
    if (names) for (const object of findObjects(app.library, names)) app.selection.removeObject(object);
    else app.selection.clear();
    app.renderer.requestRender();
  },

  duplicateObjects(
    { app: { library, renderer } }: ApiContext,
    request: PlaceRequest & { readonly keepName?: boolean; readonly keepParent?: boolean },
  ) {
    // The place is looked up once, before any copy exists, and holds for all copies.
    const { parent, next } = findPlace(library, request);
    const copies = findObjects(library, request.objectNamesOrIds).map((object) => {
      const copy = object.clone();
      // `keepParent` counts only without a sibling. Given one, the copy must have the sibling's
      // parent, or the two arguments would name different places.
      library.add(
        copy,
        null,
        request.keepName ?? true,
        next,
        request.keepParent && !next ? object.parent : parent,
      );
      return copy;
    });
    renderer.requestRender();
    return toJson(library, copies);
  },

  moveObjects(
    { app: { library, renderer } }: ApiContext,
    request: PlaceRequest & { readonly keepGlobalPosition?: boolean },
  ): void {
    const { parent, next } = findPlace(library, request);
    // The sibling can itself be among the objects found. It stays put, since it can't be placed
    // before itself.
    for (const object of findObjects(library, request.objectNamesOrIds))
      if (object !== next) library.move(object, null, next, parent, request.keepGlobalPosition ?? true);
    renderer.requestRender();
  },

  removeObjects({ app: { library, selection, renderer } }: ApiContext, request: ObjectsRequest) {
    const objects = findObjects(library, request.objectNamesOrIds);
    // A name and an id in the request can lead to the same object; the set passes it on once.
    library.removeAll([...new Set(objects)]);
    // Copies listen to the settings and meshes that they share with their originals. Without the
    // release, of descendants too, those would hold on to the removed objects.
    for (const object of flattenTrees(objects)) object.release();
    // The loop runs over a copy because `removeObject` changes the selection. Asking the library
    // also catches selected descendants of the removed objects, which the request didn't name.
    for (const object of [...selection.getObjects()])
      if (!library.contains(object)) selection.removeObject(object);
    renderer.requestRender();
    // The answer describes objects that have already left the library and been released.
    return toJson(library, objects);
  },

  /** Takes the first object of each name, and flips it unless `visible` is given. */
  toggleVisibility(
    { app: { library, renderer } }: ApiContext,
    request: { readonly objectNamesOrIds: readonly string[]; readonly visible?: boolean },
  ): void {
    for (const nameOrId of request.objectNamesOrIds) {
      const object = requireObject(library, nameOrId);
      // A given false is kept by `??`, so it hides the object instead of flipping it.
      object.setVisible(request.visible ?? !object.isVisible());
    }
    renderer.requestRender();
  },
};
