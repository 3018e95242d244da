/*
 * Lists, assigns, removes and edits materials, both of single objects and of the whole scene.
 * Requests name objects and materials by id or name, and answers pass through
 * `MaterialJsonSerializer`, which also writes the requested changes into a material. Operations
 * that only read answer null for an object that isn't found, while assigning and removing go
 * through `requireObject`.
 */
import type { MaterialInterface } from "../../materials/materialInterface";
import { MaterialPBR } from "../../materials/materialPbr";
import type { Plugin } from "../../scene/plugin/plugin";
import type { ApiContext, ObjectRequest } from "../apiContext";
import { type ApiMaterialChanges, MaterialJsonSerializer } from "../json/materialJsonSerializer";
import { findObject, requireObject } from "../lookups";

type MaterialRequest = ObjectRequest<{ materialNameOrId: string }>;

interface EditRequest {
  /** Without an object, any material of the scene can be edited, and none added. */
  readonly objectNameOrId?: string;
  readonly material: ApiMaterialChanges;
  /** For a new material; true by default. */
  readonly isActive?: boolean;
}

const toJson = ({ app }: ApiContext, material: MaterialInterface | null) =>
  new MaterialJsonSerializer(app.library).serialize(material);

/**
 * An entry matches by id or by name, and the first in the list's order wins. Of two materials with
 * the same name, the second can be reached only by its id.
 */
const findListed = (object: Plugin, nameOrId: string) =>
  object
    .getMaterialList()
    .find((material) => [material.getDatabaseId(), material.getName()].includes(nameOrId));

/** Materials of other kinds than PBR are reported as null. */
export const materialOperations = {
  getAllMaterials: (context: ApiContext) =>
    context.app.library.materials.getAll().map((material) => toJson(context, material)),

  getMaterials(context: ApiContext, { objectNameOrId }: ObjectRequest) {
    const materials = findObject(context.app.library, objectNameOrId)?.getMaterialList();
    // Null means that there is no such object; an object without materials gives an empty array.
    return materials?.map((material) => toJson(context, material)) ?? null;
  },

  // A missing object and an object without an active material both end in null.
  getActiveMaterial: (context: ApiContext, { objectNameOrId }: ObjectRequest) =>
    toJson(context, findObject(context.app.library, objectNameOrId)?.getActiveMaterial() ?? null),

  setActiveMaterial({ app }: ApiContext, { objectNameOrId, materialNameOrId }: MaterialRequest): void {
    const object = requireObject(app.library, objectNameOrId);
    const material = findListed(object, materialNameOrId);
    if (!material) throw new Error(`The material with id ${materialNameOrId} wasn't found.`);
    object.setActiveMaterial(null, material, "replace");
    app.renderer.requestRender();
  },

  removeMaterial({ app }: ApiContext, { objectNameOrId, materialNameOrId }: MaterialRequest): void {
    const object = requireObject(app.library, objectNameOrId);
    const material = findListed(object, materialNameOrId);
    if (!material)
      throw new Error(`The material ${materialNameOrId} wasn't found in the object ${objectNameOrId}.`);
    object.removeMaterialFromList(null, material);
    app.renderer.requestRender();
  },

  /** Edits the material of that id, or without an id that of that name. If there is none, it is added. */
  addOrEditMaterial({ app }: ApiContext, { objectNameOrId, material: changes, isActive }: EditRequest) {
    const { library } = app;
    const object = objectNameOrId ? findObject(library, objectNameOrId) : null;
    // An object name that matches nothing also falls back to all materials of the scene. The call
    // then fails only if no material matches either, because a new one would have no object to go
    // to.
    const found = (object?.getMaterialList() ?? library.materials.getAll()).find((material) =>
      changes.id ? material.getDatabaseId() === changes.id : material.getName() === changes.name,
    );
    if (!found && !object) throw new Error(`Object ${objectNameOrId} not found.`);
    const material = found ?? new MaterialPBR();
    // Checked before any change is written, so a material of another kind stays as it was.
    if (!(material instanceof MaterialPBR))
      throw new Error(`The material ${material.getName()} is not a PBR material.`);

    const serializer = new MaterialJsonSerializer(library);
    // A new material gets its values before it is added, so if this throws, neither the library
    // nor the object has gained a half-filled one.
    serializer.deserialize(material, changes);
    if (!found) {
      library.materials.add(material, null, true);
      // An explicit false adds the material to the object's list without making it active.
      object?.addMaterialToList(null, material, false, isActive ?? true);
    }
    app.renderer.requestRender();
    // Serialized after the changes, so the caller also learns the id of a material that was just
    // added.
    return serializer.serialize(material);
  },
};
