import { expect, it } from "vitest";
import { EmptyObject } from "./groups/emptyObject";
import { ObjectSwitcher } from "./groups/objectSwitcher";
import { BoneObject } from "./meshes/boneObject";
import { BufferObject } from "./meshes/bufferObject";
import type { Plugin } from "./plugin/plugin";

it.each<[type: string, name: string, object: Plugin, byDefault: Plugin]>([
  ["BONE", "Bone", new BoneObject("Name", "id", undefined, "instance"), new BoneObject()],
  ["BUFFER_OBJECT", "Buffer Object", new BufferObject(null, "id", "instance"), new BufferObject()],
  ["EMPTY_OBJECT", "Group", new EmptyObject("Name", "id", undefined, "instance"), new EmptyObject()],
  ["OBJECT_SWITCHER", "Variants", new ObjectSwitcher("Name", "id", "instance"), new ObjectSwitcher()],
])("objects of type %s are made with a name and ids, or with new ones", (type, name, object, byDefault) => {
  const givenName = type === "BUFFER_OBJECT" ? name : "Name";
  expect([object.getName(), object.databaseId, object.instanceId]).toEqual([givenName, "id", "instance"]);
  expect([byDefault.getName(), byDefault.getType()]).toEqual([name, type]);
  const clone = object.clone();
  expect([clone.constructor, clone.getName(), clone.getType()]).toEqual([
    object.constructor,
    givenName,
    type,
  ]);
  expect(clone.databaseId).not.toBe("id");
});
