/*
 * Turns a scene object and everything below it into plain JSON for API callers. Identity and
 * transform are read from the object itself, while materials and settings need the library and are
 * added only for objects it contains. Each child goes through the same steps, so that test is made
 * anew at every level.
 */
import type { Vector3Like } from "../../core/math";
import type { SceneLibrary } from "../../library/sceneLibrary";
import { Text3D } from "../../objects/text/text3D";
import type { Plugin } from "../../scene/plugin/plugin";
import { type ApiMaterialJson, MaterialJsonSerializer } from "./materialJsonSerializer";
import { isPrimitive, type PrimitiveJson, primitiveToJson } from "./primitiveJson";
import { type Text3dJson, textToJson } from "./textJson";
import { type RotationJson, toPoint, toRotationJson } from "./values";

/** The transform is local. An object that has left the scene has no materials and no settings. */
export interface ApiObjectJson {
  readonly id: string;
  readonly instanceId: string | null;
  readonly name: string;
  readonly visible: boolean;
  readonly type: string;
  readonly position: Vector3Like;
  readonly rotation: Required<RotationJson>;
  readonly scale: Vector3Like;
  /**
   * Keeps the order of the object's material list, with null where the serializer yields null, so
   * an index means the same in both.
   */
  readonly materials?: readonly (ApiMaterialJson | null)[];
  /**
   * For a Text3D this holds the same settings as text3d.
   */
  readonly primitive?: PrimitiveJson | Text3dJson;
  readonly text3d?: Text3dJson;
  readonly children: readonly ApiObjectJson[];
  readonly parentId?: string;
}

export function objectToJson(library: SceneLibrary, object: Plugin): ApiObjectJson {
  return {
    id: object.getDatabaseId(),
    instanceId: object.instanceId,
    name: object.getName(),
    visible: object.isVisible(),
    type: object.getType(),
    position: toPoint(object.getPosition()),
    rotation: toRotationJson(object.getEuler()),
    scale: toPoint(object.getScale()),
    ...(library.contains(object) && getContents(library, object)),
    children: object.children.map((child) => objectToJson(library, child)),
    ...(object.parent && { parentId: object.parent.getDatabaseId() }),
  };
}

/**
 * Spreading false adds no key, so an object that is neither a primitive nor a text gets materials
 * alone. The text spread comes last and would replace a primitive set before it.
 */
function getContents(library: SceneLibrary, object: Plugin) {
  const serializer = new MaterialJsonSerializer(library);
  return {
    materials: object.getMaterialList().map((material) => serializer.serialize(material)),
    ...(isPrimitive(object) && { primitive: primitiveToJson(object) }),
    ...(object instanceof Text3D && { primitive: textToJson(object), text3d: textToJson(object) }),
  };
}
