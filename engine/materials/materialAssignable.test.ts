/*
 * Drives a list of materials through its edits and compares the outcome as text such as `[A] B C /
 * T`. A table of edits checks that text and the callback count, both after the edit and after
 * undoing it. Later tests cover rejected edits, temporary materials and walking the list. The
 * list, the recorder and the mock are shared variables that are reset before each test, so no test
 * depends on another.
 */
import { beforeEach, expect, test, vi } from "vitest";
import { UndoRedo } from "../core/undoRedo";
import { MaterialAssignable } from "./materialAssignable";
import { MaterialFlatColor } from "./materialFlatColor";

const A = new MaterialFlatColor();
const B = new MaterialFlatColor();
const C = new MaterialFlatColor();
const T = new MaterialFlatColor();
const NAMES = new Map<unknown, string>([
  [A, "A"],
  [B, "B"],
  [C, "C"],
  [T, "T"],
]);

const changed = vi.fn();
let list: MaterialAssignable;
let recorder: UndoRedo;

/** The list with its own active material in brackets, and a temporary one behind it. */
function show(): string {
  // False leaves out the temporary material, so the brackets stay on A while T is shown.
  const active = list.getActiveMaterial(false);
  const names = list
    .getMaterialList()
    .map((material) => (material === active ? `[${NAMES.get(material)}]` : NAMES.get(material)));
  const shown = list.getActiveMaterial();
  return [...names, ...(shown === active ? [] : ["/", NAMES.get(shown)])].join(" ");
}

beforeEach(() => {
  list = new MaterialAssignable(changed);
  // With null as the recorder the edits run unrecorded, so undoing can't reach the setup.
  for (const material of [A, B, C]) list.addMaterialToList(null, material);
  list.setActiveMaterial(null, A);
  // B is in both lists. Activating it moves the brackets, because the list proper is looked up
  // first, while T can only be shown temporarily.
  list.setTemporaryMaterialList([T, B]);
  recorder = new UndoRedo();
  changed.mockClear();
});

// The edits are functions because `list` is assigned only after this table is built. A move is a
// removal plus an insertion, hence two steps: taking out A makes B active, and inserting A before
// C gives `[B] A C`.
test.each<[string, (recorder: UndoRedo) => void, done: string, undone: string, steps: number]>([
  ["activates", (r) => list.setActiveMaterial(r, B), "A [B] C", "[A] B C", 1],
  ["shows a temporary material", (r) => list.setActiveMaterial(r, T), "[A] B C / T", "[A] B C", 1],
  ["removes the active material", (r) => list.removeMaterialFromList(r, A), "[B] C", "[A] B C", 1],
  ["removes from the middle", (r) => list.removeMaterialFromList(r, B), "[A] C", "[A] B C", 1],
  ["removes the last one", (r) => list.removeMaterialFromList(r, C), "[A] B", "[A] B C", 1],
  ["adds at the end", (r) => list.addMaterialToList(r, T), "[A] B C T", "[A] B C", 1],
  ["inserts", (r) => list.addMaterialToList(r, T, B), "[A] T B C", "[A] B C", 1],
  ["replaces", (r) => list.replaceMaterialInList(r, T, A), "[T] B C", "[A] B C", 1],
  ["moves to the front", (r) => list.reorderMaterialList(r, C, A), "C [A] B", "[A] B C", 2],
  ["moves the active material", (r) => list.reorderMaterialList(r, A, C), "[B] A C", "[A] B C", 2],
])("%s, and undoes it", (_, edit, done, undone, steps) => {
  edit(recorder);
  recorder.endBlock();
  // Ending the block adds one entry to the commands, hence `steps + 1`.
  expect([show(), changed.mock.calls.length, recorder.commands.length]).toEqual([done, steps, steps + 1]);
  recorder.undo();
  expect([show(), changed.mock.calls.length]).toEqual([undone, 2 * steps]);
});

test("leaves edits alone that make no sense", () => {
  const other = new MaterialFlatColor();
  list.setActiveMaterial(recorder, A);
  list.setActiveMaterial(recorder, other);
  list.setActiveMaterial(recorder, null);
  list.addMaterialToList(recorder, B);
  list.addMaterialToList(recorder, T, other);
  list.removeMaterialFromList(recorder, T);
  list.replaceMaterialInList(recorder, T, other);
  list.replaceMaterialInList(recorder, A, A);
  list.reorderMaterialList(recorder, A, A);
  // Null is never a listed material, so here it doesn't mean the end, as it does when adding.
  list.reorderMaterialList(recorder, A, null);
  expect([show(), changed.mock.calls.length, recorder.commands]).toEqual(["[A] B C", 0, []]);

  for (const material of [C, B, A]) list.removeMaterialFromList(null, material);
  expect(show()).toBe("[A]");
});

test("shows temporary materials until something ends that", () => {
  list.setActiveMaterial(recorder, T);
  list.setActiveMaterial(recorder, A);
  expect(show()).toBe("[A] B C");
  // Undoes down to and including the second command, whose reverse shows T again.
  recorder.undo(recorder.commands[1]);
  expect(show()).toBe("[A] B C / T");

  changed.mockClear();
  list.addTemporaryMaterialsToList([null, C, C, T]);
  expect(list.getTemporaryMaterialList()).toEqual([T, B, C]);
  list.setTemporaryMaterialList([T]);
  expect(show()).toBe("[A] B C / T");
  list.setTemporaryMaterialList();
  expect([show(), changed.mock.calls.length]).toEqual(["[A] B C", 0]);
});

test("walks the list in circles", () => {
  // An unlisted material has index -1, so the next index is 0, which is A.
  expect([A, C, T, null].map((material) => list.getNextMaterialInList(material))).toEqual([B, A, A, A]);
  const empty = new MaterialAssignable();
  expect([empty.getNextMaterialInList(null), empty.getActiveMaterial()]).toEqual([null, null]);
  empty.addMaterialToList(null, A);
  expect([empty.getActiveMaterial(), empty.getMaterialList()]).toEqual([null, [A]]);
});
