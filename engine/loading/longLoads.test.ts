/*
 * Tests that a long load lets the page run without showing it a half-built scene, and that
 * overlapping loads wait for each other. Projects are built in a source project of their own,
 * packed, read back and then loaded into the project under test. Its outline and its signal for
 * added materials show how far a load has come.
 */
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { yieldWhenBusy } from "../core/async/yieldToPage";
import { EmptyObject } from "../scene/groups/emptyObject";
import { UUIDProcessing } from "./archive/processProjectUUIDs";
import { readProjectArchive } from "./archive/readProjectArchive";
import { QeltImportType } from "./load/importType";
import { makeMaterial, makeMesh } from "./testing/everyKind";
import { TestProject } from "./testing/testProject";

const { WITH_ADDING_TO_LIBRARY } = QeltImportType;

/** Reads a project of a group with three meshes, and returns the function that loads it. */
async function prepare({ loader }: TestProject, name: string) {
  const source = new TestProject();
  const group = source.add(new EmptyObject(), name);
  for (const part of ["A", "B", "C"]) source.add(makeMesh(makeMaterial(name + part)), part, group);
  // The archive is read here, before the returned function is called, so that the calls overlap in
  // nothing but the loading.
  const graph = await readProjectArchive(await source.pack(), UUIDProcessing.RECREATE_IMPORT);
  return (signal?: AbortSignal) =>
    loader.synchronousLoad(WITH_ADDING_TO_LIBRARY, graph.rootNodes[0], graph, { signal });
}

// Every step seems to have taken long.
beforeEach(() => void vi.spyOn(performance, "now").mockReturnValue(Number.NaN));
afterEach(async () => {
  vi.restoreAllMocks();
  await yieldWhenBusy(); // puts its clock right
});

it("gives the page turns, in which it sees none of the project's objects or all", async () => {
  const project = new TestProject();
  const load = await prepare(project, "Group");
  const seen = new Set<string>();
  let isDone = false;
  const loading = load().finally(() => {
    isDone = true;
  });
  // Each count is taken one turn after its signal. More than one distinct count therefore proves
  // that the page had a turn between two materials.
  const materialCounts = new Set<number>();
  project.library.materials.sigMaterialAdded.connect(() =>
    setImmediate(() => materialCounts.add(project.library.materials.getAll().length)),
  );
  while (!isDone) {
    seen.add(project.outline());
    await new Promise(setImmediate);
  }
  await loading;
  // A set keeps the order of insertion, so a state in between, such as a group with one mesh,
  // would show up here as an extra entry.
  expect([...seen.add(project.outline())]).toEqual(["", "Group(A, B, C)"]);
  expect(materialCounts.size).toBeGreaterThan(1);
});

it("runs overlapping loads one after the other, also after one was aborted", async () => {
  const project = new TestProject();
  const [aborted, first, second] = [
    await prepare(project, "Aborted"),
    await prepare(project, "First"),
    await prepare(project, "Second"),
  ];
  const controller = new AbortController();
  const added: string[] = [];
  // The first material of any load aborts the first load. The later calls of `abort` change
  // nothing, since the other loads have no signal.
  project.library.materials.sigMaterialAdded.connect((material) => {
    added.push(material.getName());
    controller.abort();
  });
  const results = await Promise.allSettled([aborted(controller.signal), first(), second()]);
  expect(results.map(({ status }) => status)).toEqual(["rejected", "fulfilled", "fulfilled"]);
  expect(added.join(" ")).toBe("AbortedA FirstA FirstB FirstC SecondA SecondB SecondC");
  expect(project.outline()).toBe("Second(A, B, C)");
});
