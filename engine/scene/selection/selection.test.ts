/*
 * Checks how a `Selection` holds parts of a mesh, handles, splat points, whole objects and
 * elements of the user interface, and how selections are combined and copied. The mesh, the
 * objects and the handle are shared by the tests and only referred to, while `beforeEach` makes a
 * new selection and listens to it. Each change event is noted as the text of the selection at that
 * moment, so `emitted` shows both how often it reported and what it held. `selectParts` provides
 * the usual start, which reads "2v, 1e, 1f, 1so, 0o, 2sp".
 */
import { beforeEach, describe, expect, it } from "vitest";
import type { Edge } from "../../geometry/polygonMesh/edge";
import type { Face } from "../../geometry/polygonMesh/face";
import type { Vertex } from "../../geometry/polygonMesh/vertex";
import { makeGrid } from "../../geometry/testing/testMeshes";
import type { UserInterface } from "../../ui/model/userInterface";
import { EmptyObject } from "../groups/emptyObject";
import { Selectable } from "../handles/selectable";
import { Selection } from "./selection";
import { SelectionMask } from "./selectionMask";

/** Two quads side by side. */
const mesh = makeGrid(2, 1);
const [a, b, c] = [...mesh.verticesSet] as Vertex[];
const [edge] = [...mesh.edgesSet] as Edge[];
const [left, right] = [...mesh.facesSet] as Face[];
const [group, child] = [new EmptyObject("Group"), new EmptyObject("Child")];
group.setChild(child);
const handle = new Selectable();
/**
 * Only its identity matters here, so an empty object will do.
 */
const element = {} as UserInterface;

let selection: Selection;
/** What the selection held at each change. */
let emitted: string[];

beforeEach(() => {
  selection = new Selection();
  emitted = [];
  // Cuts off the fixed start of the text, which leaves the counts.
  selection.sigChange.connect((self) => emitted.push(`${self}`.slice("Selection has: ".length)));
});

/** A selection with parts of an object. */
function selectParts(into = new Selection()): Selection {
  into.object = group;
  into.addVertices([a, b]);
  into.addEdge(edge);
  into.addFace(left);
  into.addSubObject(handle);
  into.addSplatPoints([0, 5]);
  return into;
}

describe("selecting", () => {
  it("makes what is selected again the last", () => {
    for (const vertex of [a, b, a]) selection.addVertex(vertex);
    expect([...selection.getVertices()]).toEqual([b, a]);
    expect([selection.getFirstAddedVertex(), selection.getLastAddedVertex()]).toEqual([b, a]);
    // Selecting `a` again counts as a change too, hence revision 3 for two vertices.
    expect([selection.getRevision(), selection.getFirstAddedFace()]).toEqual([3, null]);
  });

  it("knows the last part of each kind", () => {
    selectParts(selection).addFace(right);
    expect(selection.getLastAddedEdge()).toBe(edge);
    expect(selection.getLastAddedFace()).toBe(right);
    expect(selection.getLastAddedSubObject()).toBe(handle);
  });

  it("holds elements of the user interface in order", () => {
    const other = {} as UserInterface;
    selection.addUserInterfaces([element, other]);
    expect(selection.getFirstAddedUserInterface()).toBe(element);
    expect(selection.getLastAddedUserInterface()).toBe(other);
    // The second removal finds nothing and says so by returning false.
    expect([element, element].map((removed) => selection.removeUserInterface(removed))).toEqual([
      true,
      false,
    ]);
    expect(selection.getFirstAddedUserInterface()).toBe(other);
    selection.clearUserInterfaces();
    expect(selection.getLastAddedUserInterface()).toBeNull();
  });

  // The last column holds the counts at each event. Selecting an object or an element of the user
  // interface drops the parts and reports twice, both times with the final counts. Some calls
  // report although the counts stay the same, such as adding an empty list of handles; an empty
  // list of splat points or a null vertex causes no event.
  it.each<[string, () => void, emitted: string[]]>([
    ["no vertex", () => selection.addVertex(null), []],
    ["no vertices", () => selection.addVertices([null, null]), []],
    ["no handles", () => selection.addSubObjects([]), ["2v, 1e, 1f, 1so, 0o, 2sp"]],
    ["a selected splat point", () => selection.addSplatPoint(0), ["2v, 1e, 1f, 1so, 0o, 2sp"]],
    ["no splat points", () => selection.addSplatPoints([]), []],
    ["an object", () => selection.addObject(group), ["0v, 0e, 0f, 0so, 1o, 0sp", "0v, 0e, 0f, 0so, 1o, 0sp"]],
    ["no object", () => selection.addObject(undefined), []],
    ["no objects", () => selection.addObjects([null]), ["2v, 1e, 1f, 1so, 0o, 2sp"]],
    [
      "an element of the user interface",
      () => selection.addUserInterfaces([element]),
      ["0v, 0e, 0f, 0so, 0o, 0sp", "0v, 0e, 0f, 0so, 0o, 0sp"],
    ],
    ["the end of a face", () => selection.removeFace(left), ["2v, 1e, 0f, 1so, 0o, 2sp"]],
    ["the end of a face that isn't selected", () => selection.removeFace(right), []],
    ["the end of a handle", () => selection.removeSubObject(handle), ["2v, 1e, 1f, 0so, 0o, 2sp"]],
    ["the end of all handles", () => selection.clearSubObjects(), ["2v, 1e, 1f, 0so, 0o, 2sp"]],
    ["the end of a splat point", () => selection.removeSplatPoint(5), ["2v, 1e, 1f, 1so, 0o, 1sp"]],
    ["the end of all splat points", () => selection.clearSplatPoints(), ["2v, 1e, 1f, 1so, 0o, 0sp"]],
    ["the end of all objects", () => selection.clearObjects(), ["2v, 1e, 1f, 1so, 0o, 2sp"]],
    ["the end of everything", () => selection.clear(), ["0v, 0e, 0f, 0so, 0o, 0sp"]],
  ])("emits %s after a selection of parts", (_, change, changes) => {
    selectParts(selection);
    const revision = selection.getRevision();
    // Forgets the events of the preparation; the revision can't be reset, so the test compares it
    // with its value from before.
    emitted = [];
    change();
    expect(emitted).toEqual(changes);
    expect(selection.getRevision() - revision).toBe(changes.length);
    // The owner stays as long as the parts do. Where the first event no longer shows the two
    // vertices, the parts are gone and the owner with them.
    expect(selection.object).toBe(changes.length === 0 || changes[0].includes("2v") ? group : null);
  });

  it("keeps the place of objects, unless one is selected by itself", () => {
    selection.addObjects([group, child]);
    // Adding a list leaves objects that are already selected in their places, while adding a
    // single one moves it to the end.
    selection.addObjects([child, group]);
    expect([...selection.getObjects()]).toEqual([group, child]);
    selection.addObject(group);
    expect([...selection.getObjects()]).toEqual([child, group]);
    expect([selection.removeObject(group), selection.removeObject(group)]).toEqual([true, false]);
  });

  it("reports what is selected", () => {
    selectParts(selection);
    expect([a, edge, left, handle].every((part) => selection.isInSelection(part))).toBe(true);
    // The splat point 0 is selected, yet it isn't found: splat points are plain numbers, and this
    // question doesn't cover them.
    expect([c, 0].some((part) => selection.isInSelection(part))).toBe(false);
    expect([selection.isEmpty(), selection.isGeometryEmpty(), selection.isUIEmpty()]).toEqual([
      false,
      false,
      true,
    ]);
    selection.clear();
    selection.addUserInterfaces([element]);
    // An element of the user interface doesn't count for `isEmpty`, although `isInSelection` finds
    // it.
    expect([selection.isEmpty(), selection.isUIEmpty(), selection.isInSelection(element)]).toEqual([
      true,
      false,
      true,
    ]);
  });
});

it("finds the elements that others imply", () => {
  const { vertices } = left;
  // A face is implied only by all of its corners, an edge by both of its ends: three corners in a
  // row give two edges and no face.
  selection.addVertices(vertices.slice(0, 3));
  expect([selection.getFacesFromVertices().size, selection.getEdgesFromVertices().size]).toEqual([0, 2]);
  selection.addVertex(vertices[3]);
  expect([...selection.getFacesFromVertices()]).toEqual([left]);
  // One edge of the right quad isn't enough to imply that face.
  expect([...Selection.getFacesFromEdges(new Set([...left.edges, right.edges[1]]))]).toEqual([left]);
  selection.addFace(right);
  // The quads have two vertices and one edge in common: 4 + 4 - 2 = 6 vertices and 4 + 4 - 1 = 7
  // edges. The left face is only implied by its vertices and comes after the selected one.
  expect([selection.getAllVertices().size, selection.getAllEdges().size]).toEqual([6, 7]);
  expect([...selection.getAllFaces()]).toEqual([right, left]);
  expect([...Selection.getVerticesFromEdges([edge])]).toEqual([edge.start, edge.end]);
  expect(selection.getVerticesPositions()[0].toArray()).toEqual(vertices[0].toArray());
});

describe("combining", () => {
  it("merges, and keeps the owner when the other one has none", () => {
    selectParts(selection);
    const other = new Selection();
    // Selecting `child` drops these two vertices again, so the other selection ends up with
    // `child` and the `a` that is added last. That is why the merge brings no `c`, and why `a`
    // moves behind `b`.
    other.addVertices([a, c]);
    other.addObject(child);
    other.addVertex(a);
    emitted = [];
    expect(selection.mergeWith(other)).toBe(selection);
    expect([[...selection.getVertices()], selection.object, emitted.length]).toEqual([[b, a], group, 1]);
    expect([...selection.getObjects()]).toEqual([child]);
    // A selection without an owner takes over that of the other one.
    expect(new Selection().mergeWith(selection).object).toBe(group);
  });

  it("intersects parts in the order of the other one", () => {
    selectParts(selection);
    const other = new Selection();
    other.object = group;
    other.addVertices([c, b, a]);
    other.addSubObject(handle);
    selection.intersectWith(other);
    expect([[...selection.getVertices()], selection.object]).toEqual([[b, a], group]);
    expect(`${selection}`).toBe("Selection has: 2v, 0e, 0f, 1so, 0o, 0sp");
    // With different owners the handle and the owner go, but the vertices stay.
    other.object = child;
    expect(`${selection.intersectWith(other)}`).toBe("Selection has: 2v, 0e, 0f, 0so, 0o, 0sp");
    expect(selection.object).toBeNull();
  });

  it("intersects a group and what is in it in the latter", () => {
    const other = new Selection();
    other.addObject(child);
    // Both orders are tried, since the result must be the child even if the selection that is
    // changed held only the group.
    for (const [first, second] of [
      [group, child],
      [child, group],
    ]) {
      const [one, two] = [new Selection(), new Selection()];
      one.addObject(first);
      two.addObject(second);
      expect(`${one.intersectWith(two)}`).toBe("Selection has: 0v, 0e, 0f, 0so, 1o, 0sp");
      expect([...one.getObjects()]).toEqual([child]);
    }
  });

  it("subtracts, and drops what a mask forbids", () => {
    selectParts(selection);
    emitted = [];
    const other = new Selection();
    other.addVertex(a);
    // The second subtraction finds `a` already gone.
    selection.subtract(other).subtract(other);
    selection.filterAllowed(new SelectionMask(true, true, true, true, false, false, true));
    selection.filterAllowed(new SelectionMask(true, false, false));
    // The first and the last event belong to the subtraction of `a` and to the second mask. The
    // one between repeats the counts, as neither the second subtraction nor the first mask takes
    // anything away. The second mask leaves the vertex and the handle, but no edge, face or splat
    // point.
    expect(emitted).toEqual([
      "1v, 1e, 1f, 1so, 0o, 2sp",
      "1v, 1e, 1f, 1so, 0o, 2sp",
      "1v, 0e, 0f, 1so, 0o, 0sp",
    ]);
    expect(selection.object).toBe(group);
  });
});

describe("copying", () => {
  it("makes an equal selection, and says so unless it was equal", () => {
    const source = selectParts();
    // Only the first of these copies changes anything; copying an equal selection or null causes
    // no event.
    selection.copy(source);
    selection.copy(source);
    selection.copy(null);
    expect([selection.equals(source), source.clone().equals(source), emitted.length]).toEqual([
      true,
      true,
      1,
    ]);
    // Moves `a` behind `b` and changes nothing else: the selections still contain the same parts,
    // but equality also asks for the order.
    source.addVertex(a);
    expect([selection.equals(source), selection.containsSelection(source)]).toEqual([false, true]);
    // False keeps the copy from emitting, yet the revision still goes up, from 1 to 2.
    selection.copy(source, false);
    expect([selection.equals(source), emitted.length, selection.getRevision()]).toEqual([true, 1, 2]);
  });

  it("leaves whole objects out of a selection of parts", () => {
    const source = selectParts();
    const objects = new Selection();
    objects.addObject(child);
    // Merging is a way to hold parts and whole objects side by side, which neither kind of copy
    // below keeps up.
    source.mergeWith(objects);
    selection.copy(source);
    expect(`${selection}`).toBe("Selection has: 2v, 1e, 1f, 1so, 0o, 2sp");
    // A clone decides the other way round from `copy`: the object stays, and the vertices, edges
    // and faces are left out.
    expect(`${source.clone()}`).toBe("Selection has: 0v, 0e, 0f, 1so, 1o, 2sp");
  });
});
