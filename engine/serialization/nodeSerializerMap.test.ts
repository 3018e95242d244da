/*
 * Checks the serializer tables from two sides: that the type vocabularies are covered, and that
 * new objects of the kinds picked below survive being written, read and written again. The kinds
 * come from the shared map, so a newly added row is tested without a change here.
 */
import { expect, it } from "vitest";
import { sceneObjects } from "../core/model/sceneObjects";
import { MaterialPBR } from "../materials/materialPbr";
import { Plugin } from "../scene/plugin/plugin";
import { userInterfaceObjects } from "../ui/model/vocabulary";
import { ExtinctSceneObjects, NodeSerializerMap } from "./nodeSerializerMap";
import { getBytes, readNode, writeNode } from "./testing/testNodes";

/**
 * `in` looks at keys, which works because each key of `ExtinctSceneObjects` equals its value.
 */
const CURRENT_KINDS = [...NodeSerializerMap.getInstance().map].filter(
  ([type]) => !(type in ExtinctSceneObjects) && type !== "IMAGE_PLANE",
);

it("has a serializer for every kind, and for the retired types that are still read", () => {
  const { map, baseSerializerMap } = NodeSerializerMap.getInstance();
  const types = [sceneObjects, userInterfaceObjects, ExtinctSceneObjects].flatMap(Object.values);
  const unread = ["TITLE", "WHEELS", "HDR_LIGHT", "TUBE_LIGHT", "HEMISPHERE_LIGHT"];
  // The order counts too: `types` follows the vocabularies, with the extinct ones last.
  expect(types.filter((type) => !map.has(type))).toEqual(unread);
  // The same instances, or the hooks that a loader sets would miss some.
  expect([...baseSerializerMap].filter(([type, serializer]) => map.get(type) !== serializer)).toEqual([]);
});

it.each(CURRENT_KINDS)("saves a new %s the same after loading it", async (type, serializer) => {
  const object = serializer.makeInstance("id", serializer.makeSettingsInstance("settings"), "instance");
  const material = new MaterialPBR("material");
  object.setInstanceId("instance");
  if (object instanceof Plugin) {
    object.setExpanded(false); // as every loaded object is
    if (object.canHaveMaterial()) object.setActiveMaterial(null, material);
  }
  const saved = writeNode(object);
  const binaries = await getBytes(saved);
  const again = writeNode(readNode(saved.node, { binaries, dependencies: [material], references: [] }));
  expect([saved.node.type, object.getDatabaseId()]).toEqual([type, "id"]);
  // Comparing text makes a changed key order fail as well, while a key set to undefined counts as
  // absent.
  expect(JSON.stringify(again.node, null, 1)).toBe(JSON.stringify(saved.node, null, 1));
  expect(await getBytes(again)).toEqual(binaries);
});
