/*
 * Edits a rich scene at random and checks that undo, redo, saving and reopening bring back the
 * expected state. Each seed is one test: it picks a share of the recorded operations, runs them in
 * steps with some frequent edits, and keeps a description of the scene after every recorded step.
 * Those descriptions are what undo and redo are measured against, first step by step and then
 * through the whole history. At the end, the reopened project and one opened from a full pack must
 * agree. All random choices derive from the seed, so a failing run can be repeated.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { MersenneTwister } from "../core/math/mersenneTwister";
import { TestProject } from "../loading/testing/testProject";
import { LEFT_OUT, NothingToPick, runAtRandom } from "./testing/editing/editArguments";
import {
  describeKeys,
  describeNodes,
  type EditedProject,
  listDifferences,
  type SceneDescription,
} from "./testing/editing/editedProject";
import { listRecordedOperations } from "./testing/editing/recordedOperations";
import { editRichScene } from "./testing/editing/richScene";

/** `VITE_EDIT_RUNS=1000` makes the long run, and `VITE_EDIT_SEED` names its first seed. */
const { VITE_EDIT_RUNS = 6, VITE_EDIT_SEED = 0 } = import.meta.env;
const OPERATIONS_PER_RUN = 28;
/** What an editor does most. Some steps do this too. */
const FREQUENT = ["changeProperty", "changeSettings", "rename", "paste"];

/**
 * Draws one key per item before sorting, so the number of draws depends only on the length of the
 * list.
 */
function shuffle<T>(items: readonly T[], random: MersenneTwister): T[] {
  const places = items.map((item) => [random.random(), item] as const);
  return places.sort(([a], [b]) => a - b).map(([, item]) => item);
}

/** Successive seeds go through all operations, again and again in another order. */
function pickOperations(project: EditedProject, seed: number): string[] {
  const all = [...listRecordedOperations(project.library).keys()].filter((name) => !(name in LEFT_OUT));
  // With 60 operations a round takes 3 runs. Seed 4 then belongs to round 1 and takes places 28 to
  // 55 of its order; seed 5 takes the last 4.
  const runsPerRound = Math.ceil(all.length / OPERATIONS_PER_RUN);
  const start = (seed % runsPerRound) * OPERATIONS_PER_RUN;
  const round = new MersenneTwister(Math.floor(seed / runsPerRound));
  return shuffle(all, round).slice(start, start + OPERATIONS_PER_RUN);
}

/** The indices of other nodes follow from the first differences. */
function expectSame(expected: object, actual: object): void {
  const differences = listDifferences(expected, actual);
  // Differences in indices are set aside only while there are others to show. On their own they
  // still fail the test.
  const causes = differences.filter((text) => !/Id[xs]|Indices|nodeDependencies/.test(text));
  expect((causes.length > 0 ? causes : differences).slice(0, 5)).toEqual([]);
}

async function expectScene(
  project: EditedProject,
  expected: SceneDescription,
  isSaved = true,
): Promise<void> {
  const scene = await project.describe();
  expectSame(expected, scene);
  if (!isSaved) return;
  await project.store();
  const stored = describeNodes(project.nodes.values());
  // Looks up just the nodes of the current scene, so further stored nodes don't matter, while one
  // that wasn't stored shows up as a difference.
  expectSame(scene.nodes, Object.fromEntries(Object.keys(scene.nodes).map((name) => [name, stored[name]])));
}

/** Runs operations as one step of the history. Returns whether anything was recorded. */
async function runStep(
  project: EditedProject,
  names: readonly string[],
  random: MersenneTwister,
): Promise<boolean> {
  const { history } = project;
  const { currentIndex } = history;
  let hasRun = false;
  for (const name of names) {
    // Looked up anew for each name, as the operations before it have worked on the same library.
    // One that is no longer offered is skipped.
    const operation = listRecordedOperations(project.library).get(name);
    if (!operation) continue;
    try {
      await runAtRandom(operation, project, random);
      hasRun = true;
    } catch (error) {
      // Having nothing to work on is no failure; any other error ends the run.
      if (!(error instanceof NothingToPick)) throw error;
    }
  }
  // Closes the block after the last operation, so that a single undo takes back the whole step.
  if (hasRun) history.endBlock();
  return history.currentIndex !== currentIndex;
}

beforeEach(() => {
  for (const method of ["warn", "error", "log"] as const)
    vi.spyOn(console, method).mockImplementation(() => {});
});
// Gives Math.random back as well, which each test replaces.
afterEach(() => vi.restoreAllMocks());

test.for(Array.from({ length: Number(VITE_EDIT_RUNS) }, (_, i) => Number(VITE_EDIT_SEED) + i))(
  "seed %i: every edit can be undone, redone and saved",
  { timeout: 60_000 },
  async (seed) => {
    const random = new MersenneTwister(seed);
    // A generator of its own for Math.random: however often the code under test draws from it, the
    // choices made by the test stay the same.
    const names = new MersenneTwister(seed);
    vi.spyOn(Math, "random").mockImplementation(() => names.random());
    const project = await editRichScene();
    const { history } = project;
    const scenes: SceneDescription[] = [await project.describe()];
    const done: string[] = [];
    try {
      for (const name of pickOperations(project, seed)) {
        const frequent = shuffle(FREQUENT, random).slice(0, random.randomUInt(3));
        const step = shuffle([name, ...frequent], random);
        // Noted before the step runs, so that the error message names the step that failed.
        done.push(step.join(" + "));
        if (!(await runStep(project, step, random))) {
          // A step that recorded nothing must have changed nothing. It adds no description either,
          // which keeps the list in line with the history.
          await expectScene(project, scenes[scenes.length - 1], false);
          continue;
        }
        let after = await project.describe();
        history.undo();
        await expectScene(project, scenes[scenes.length - 1], random.random() < 0.5);
        // Sometimes a new edit follows the undo and takes the place of the undone step. The redo
        // below then has nothing to bring back, so the scene after this edit is the one to expect.
        if (random.random() < 0.2 && (await runStep(project, ["changeProperty"], random))) {
          done.push("changeProperty instead");
          after = await project.describe(); // which a redo doesn't change
        }
        history.redo();
        await expectScene(project, after, random.random() < 0.5);
        // The description at index i belongs to the scene after i recorded steps; the loops below
        // count their undos and redos by it.
        scenes.push(after);
      }
      done.push("undo all");
      for (const _ of scenes.slice(1)) history.undo();
      await expectScene(project, scenes[0]);
      done.push("redo all");
      for (const _ of scenes.slice(1)) history.redo();
      await expectScene(project, scenes[scenes.length - 1]);
      done.push("reopen");
      // One project comes from the nodes that were stored along the way, the other from a pack of
      // everything. Both must open without problems and save the same content.
      const [incremental, whole] = [await project.reopen(), await TestProject.open(await project.pack())];
      expect([incremental.problems, whole.problems]).toEqual([[], []]);
      expectSame(describeNodes((await whole.save()).nodes), describeNodes((await incremental.save()).nodes));
      expectSame(describeKeys(whole.library), describeKeys(incremental.library));
    } catch (cause) {
      throw new Error(`Seed ${seed} fails at step ${done.length}: ${done.slice(-4).join(", ")}`, { cause });
    }
  },
);
