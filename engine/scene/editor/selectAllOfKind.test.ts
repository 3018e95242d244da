/*
 * Runs the selection of similar things on objects, on handles and on the elements of a mesh. The
 * mask decides which of these applies, and the selection's owner supplies the handles or the mesh.
 * The results are new selections, so a test can feed one back in to widen it further.
 */
import { beforeEach, expect, it } from "vitest";
import { UV_TYPE } from "../../geometry/geometry";
import { makeSquare } from "../../geometry/testing/testGeometries";
import { makeGrid } from "../../geometry/testing/testMeshes";
import { EmptyObject } from "../groups/emptyObject";
import { Selectable } from "../handles/selectable";
import { BufferObject } from "../meshes/bufferObject";
import { Selection } from "../selection/selection";
import { SelectionMask } from "../selection/selectionMask";
import { selectAllOfKind } from "./selectAllOfKind";

/**
 * Without objects and handles in the mask, the search goes to the owner's mesh.
 */
const ELEMENTS = new SelectionMask(true, true, true, false, false);

let selection: Selection;

beforeEach(() => {
  selection = new Selection();
});

it("selects the visible siblings of the selected objects", () => {
  const [first, second] = [new EmptyObject(), new EmptyObject()];
  const [a, b, c, hidden] = [1, 2, 3, 4].map(() => new EmptyObject());
  hidden.setVisible(false);
  for (const child of [a, b, hidden]) first.setChild(child);
  second.setChild(c);
  const candidates = [c, a, first, hidden, b, second];
  const getSelected = () => [...selectAllOfKind(candidates, selection).getObjects()];
  // With nothing selected, the top of the tree is searched. Later the result follows the parents
  // of the selected objects, so `c` comes last although it is the first candidate.
  expect(getSelected()).toEqual([first, second]);
  selection.addObjects([a, c]);
  expect(getSelected()).toEqual([a, b, c]);
});

it("selects the handles of the owner, but not those of the gizmo", () => {
  const handles = [false, true, false].map((isGizmo) =>
    Object.assign(new Selectable(), { isGizmo: () => isGizmo }),
  );
  selection.object = Object.assign(new EmptyObject(), {
    // The null after the last index ends the search for handles; the gizmo's handle in the middle
    // is left out without ending it.
    getSelectableByIndex: (i: number) => handles[i] ?? null,
  });
  const selected = selectAllOfKind([], selection, new SelectionMask(true, true, true, true, false));
  expect([...selected.getSubObjects()]).toEqual([handles[0], handles[2]]);
  expect(selected.object).toBe(selection.object);
});

it("selects the rest of a piece of a mesh, and then the whole mesh", () => {
  const mesh = makeGrid(5, 1, [2]); // two pieces of two quads
  const owner = new BufferObject(mesh);
  selection.object = owner;
  // An empty selection can't grow, so the whole mesh is taken at once: two pieces with 6 vertices,
  // 7 edges and 2 faces each.
  expect(`${selectAllOfKind([], selection, ELEMENTS)}`).toBe("Selection has: 12v, 14e, 4f, 0so, 0o, 0sp");
  selection.addFace([...mesh.facesSet][1]);
  const piece = selectAllOfKind([], selection, ELEMENTS);
  expect([`${piece}`, piece.object]).toEqual(["Selection has: 0v, 0e, 2f, 0so, 0o, 0sp", owner]);
  // The piece is already complete and doesn't grow, which is the sign to take the whole mesh.
  const whole = selectAllOfKind([], piece, ELEMENTS);
  expect([...whole.getFaces()]).toEqual([...mesh.facesSet]);
  const uvs = selectAllOfKind([], piece, new SelectionMask(true, false, false, false, false), true);
  expect([...uvs.getVertices()]).toEqual([
    ...(mesh.getTextureGeometry(UV_TYPE.TEXCOORD0)?.verticesSet ?? []),
  ]);

  // The selection still holds a face of the former mesh, but the new geometry isn't structured, so
  // just the owner is carried over.
  owner.setGeometry(makeSquare());
  const none = selectAllOfKind([], selection, ELEMENTS);
  expect([none.isEmpty(), none.object]).toEqual([true, owner]);
});
