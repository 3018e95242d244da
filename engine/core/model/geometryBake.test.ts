/*
 * Exercises bake trees through flattening, copying, converting and grouping. The helpers build
 * small trees whose node names tell which nodes were visited and in what order, and whose matrices
 * are simple enough to multiply by hand. Geometry is a stub that has only a name and a `clone`, so
 * sharing and copying can be told apart.
 */
import { expect, it } from "vitest";
import type { QeltBufferGeometry } from "../../geometry/triangleArrays/bufferGeometry";
import { Matrix4 } from "../math";
import { isValidUuid4 } from "../uuid";
import { type BakedGroup, FlattenedGeometryBake, GeometryBake, groupGeometryBake } from "./geometryBake";
import { LibraryObject } from "./libraryObject";

/**
 * Holds just the getters that a bake and `groupGeometryBake` call, hence the cast. The fixed
 * database id becomes the start of each geometry instance id.
 */
const object = Object.assign(new LibraryObject("id", null), {
  getName: () => "Group",
  getLocalMatrix: () => new Matrix4().makeTranslation(9, 0, 0),
  getHiddenLocalMatrix: () => null,
  getActiveMaterial: () => "active",
  getMaterialList: () => ["active"],
}) as unknown as BakedGroup;

const geometry = (name: string) =>
  ({ name, clone: () => geometry(`copy of ${name}`) }) as unknown as QeltBufferGeometry;

/** A node moved by `x`, scaled by two, whose geometry is called like it; in lower case it has none. */
function bake(name: string, x: number, ...children: GeometryBake[]): GeometryBake {
  // `setPosition` replaces only the translation, so a node's own scale leaves its `x` alone; the
  // scales of its ancestors do multiply it.
  const matrix = new Matrix4().makeScale(2, 2, 2).setPosition(x, 0, 0);
  const own = name === name.toLowerCase() ? null : geometry(name);
  return new GeometryBake(object, name, own, `-${name}`, matrix, null, object, ["joint"]).adopt(children);
}

const names = (nodes: readonly GeometryBake[]) => {
  const found: string[] = [];
  for (const root of nodes) root.forEachChildAndThis((node) => found.push(node.name));
  return found.join("");
};

it("flattens trees to their leaves with geometry, placed as in the world", () => {
  const trees = [bake("A", 1, bake("b", 2, bake("C", 3), bake("d", 4)), bake("E", 5)), bake("F", 6)];
  const leaves = GeometryBake.flatten(trees);
  // `A` has geometry but also children, so it is no leaf; `d` is a leaf without geometry. `F` is
  // root and leaf at once.
  expect(leaves.map(({ original }) => original.name)).toEqual(["C", "E", "F"]);
  // The two sides multiply in different orders, down from the root and up from the leaf. Small
  // integers keep both products exact, so strict equality holds.
  for (const { original, matrix } of leaves) expect(matrix).toEqual(original.getMatrixWorld());
  // `C` sits at 3 in `b`, which sits at 2 in `A`: 1 + 2 * (2 + 2 * 3) = 17.
  expect(leaves[0].matrix.elements[12]).toBe(1 + 2 * 2 + 4 * 3);
  expect(FlattenedGeometryBake.getOrigTree([...leaves].reverse()).map(({ name }) => name)).toEqual([
    "F",
    "A",
  ]);
});

it("copies trees with shared, copied or converted geometry and without joints", () => {
  const tree = bake("A", 1, bake("b", 2), bake("C", 3));
  const shared = tree.clone();
  expect([names([shared]), shared.vGeometry === tree.vGeometry, shared.jointIDs]).toEqual([
    "AbC",
    true,
    null,
  ]);
  expect([shared.children[1].parent, shared.matrix === tree.matrix]).toEqual([shared, false]);
  expect(tree.clone(true).children[1].vGeometry).toMatchObject({ name: "copy of C" });

  const seen: unknown[] = [];
  // The callback also receives null, for `b`, and sees a parent before its children.
  GeometryBake.convert([tree, bake("D", 1)], (own) => {
    seen.push(own && "name" in own ? own.name : own);
    return null;
  });
  expect(seen).toEqual(["A", null, "C", "D"]);
});

it("groups trees under one root of an object", () => {
  const trees = [bake("A", 1), bake("B", 2)];
  const [root, ...others] = groupGeometryBake(trees, object);
  expect([others, root.name, root.getMaterial(), names([root])]).toEqual([[], "Group", "active", "GroupAB"]);
  // Grouping links the given trees themselves to the new root, not copies of them.
  expect(trees[1].getRootParent()).toBe(root);
  // The root's extension is a new UUID, so what follows the object's id must be one.
  expect(isValidUuid4(root.getGeometryInstanceId().slice("id".length))).toBe(true);
});
