/*
 * Checks that duplicating and then removing a group leaves no connections behind on the originals.
 * It counts the listeners of a mesh's geometry and of a box's settings before, between and after
 * the two operations.
 */
import { expect, it } from "vitest";
import { group, mesh, TestScene } from "../../library/testing/testScene";
import { PrimitiveBox } from "../../objects/primitives/primitiveBox";
import { Selection } from "../../scene/selection/selection";
import type { ApiContext } from "../apiContext";
import { objectOperations } from "./objectOperations";

it("lets go of removed copies, which share the settings and meshes of their originals", () => {
  const chair = mesh("Chair");
  const box = new PrimitiveBox(undefined, "Box");
  const library = new TestScene(group("Set", chair, box));
  const context = {
    app: { library, selection: new Selection(), renderer: { requestRender: () => {} } },
  } as unknown as ApiContext;
  const countFollowers = () => [chair.geometry.sigChange.connNo(), box.settings.sigChange.connNo()];
  const before = countFollowers();

  const [copy] = objectOperations.duplicateObjects(context, { objectNamesOrIds: "Set" });
  // The copy adds one listener to each of the two shared signals.
  expect(countFollowers()).toEqual(before.map((count) => count + 1));
  // Removal goes by id because duplicates keep their name by default, and "Set" would then fit the
  // original too.
  objectOperations.removeObjects(context, { objectNamesOrIds: copy.id });
  expect(library.outline()).toBe("Set(Chair Box)");
  expect(countFollowers()).toEqual(before);
});
