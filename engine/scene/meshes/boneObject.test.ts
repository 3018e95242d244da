/*
 * Checks that a bone has no mesh or extent of its own, yet passes its placement, its visibility
 * and its place in the baked tree on to its children.
 */
import { expect, it } from "vitest";
import { Box3, type Matrix4, Vector3 } from "../../core/math";
import { makeSquare } from "../../geometry/testing/testGeometries";
import { collectTasks } from "../testing/testRenderScene";
import { BoneObject } from "./boneObject";
import { BufferObject } from "./bufferObject";

it("is a point that places what is below it", () => {
  const bone = new BoneObject();
  bone.setPosition(new Vector3(0, 2, 0));
  const getPoint = (matrix?: Matrix4) => bone.getBBox(new Box3(), matrix);
  expect(getPoint(bone.getLocalMatrix())).toEqual(new Box3(new Vector3(0, 2, 0), new Vector3(0, 2, 0)));
  // Without a matrix the point is the bone's own origin, so its position of 2 in y does not show.
  expect(getPoint()).toEqual(new Box3(new Vector3(), new Vector3()));

  const meshes = [new BufferObject(makeSquare()), new BufferObject(makeSquare())];
  for (const mesh of meshes) bone.setChild(mesh);
  expect(collectTasks(bone).map((task) => task.worldMatrix)).toEqual([bone.getMatrix(), bone.getMatrix()]);
  const ids = new Set<string>();
  bone.collectGeometryInstanceIds(ids);
  expect(ids.size).toBe(0);

  const [node] = bone.getBakedGeometries({});
  // A node without a mesh still needs an id, here the bone's database id twice over.
  expect([node.vGeometry, node.getGeometryInstanceId()]).toEqual([null, bone.databaseId + bone.databaseId]);
  expect(node.children.map(({ originalLo, parent }) => [originalLo, parent])).toEqual(
    meshes.map((m) => [m, node]),
  );
  // Hiding the bone also takes both meshes out of drawing and baking, though they are visible
  // themselves.
  bone.setVisible(false);
  expect([collectTasks(bone), bone.getBakedGeometries({})]).toEqual([[], []]);
});
