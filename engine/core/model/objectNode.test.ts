/*
 * Covers the ids of library objects and the walks over a tree of nodes. Each node's database id is
 * a letter, so joining the visited ids spells out the order.
 */
import { expect, it } from "vitest";
import { LibraryObject } from "./libraryObject";
import { ObjectNode, RecursionType } from "./objectNode";

/** The tree A(B(D), C). */
function tree(): ObjectNode {
  const node = (id: string, ...children: ObjectNode[]) => {
    const made = new ObjectNode(id);
    // Both directions are set by hand because `setParent` doesn't touch `children`: walks down
    // read `children`, while `forEachParent` reads `parent`.
    made.children = children;
    for (const child of children) child.setParent(made);
    return made;
  };
  return node("A", node("B", node("D")), node("C"));
}

it("keeps a null instance id and makes the ids it is not given", () => {
  expect(new LibraryObject("x", null).getInstanceId()).toBeNull();
  // Empty strings count as not given, unlike a null instance id, so each getter makes its own UUID
  // of 36 characters.
  const made = new LibraryObject("", "");
  expect(made.getDatabaseId()).toHaveLength(36);
  expect(made.getInstanceId()).toHaveLength(36);
  expect(made.getInstanceId()).not.toBe(made.getDatabaseId());
});

it("walks in either order and stops below refused nodes", () => {
  const order = (type: RecursionType, canContinue?: (node: ObjectNode) => boolean) => {
    const ids: string[] = [];
    tree().forEachChildAndThis((node) => ids.push(node.getDatabaseId()), canContinue, type);
    return ids.join("");
  };
  expect(order(RecursionType.PRE_ORDER)).toBe("ABDC");
  expect(order(RecursionType.POST_ORDER)).toBe("DBCA");
  // Refusing `B` skips only its child `D`; `B` itself is still reported.
  expect(order(RecursionType.POST_ORDER, (node) => node.getDatabaseId() !== "B")).toBe("BCA");
});

it("finds children, descendants and parents", () => {
  const root = tree();
  expect(root.getChildById("B")?.getDatabaseId()).toBe("B");
  // `D` is a grandchild, and `getChildById` looks at direct children only.
  expect(root.getChildById("D")).toBeUndefined();
  const leaf = root.findChildAndThis((node) => node.getDatabaseId() === "D");
  const parents: string[] = [];
  leaf?.forEachParent((node) => parents.push(node.getDatabaseId()));
  expect(parents).toEqual(["B", "A"]);
  expect(root.findChildAndThis(() => false)).toBeNull();
});
