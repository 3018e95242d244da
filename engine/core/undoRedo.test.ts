/*
 * Drives an undo history through short texts of steps and compares the list of applied names with
 * what should be left. `record` turns a text into commands on the shared `steps`, and the recorder
 * then undoes and redoes them. Both are replaced before each test. Marks in the names make single
 * steps fail, which shows how the history recovers.
 */
import { beforeEach, describe, expect, it } from "vitest";
import { Command, UndoRedo } from "./undoRedo";

/** A list whose additions are recorded; "!" in a name makes the step fail to revert, "?" to apply again. */
class Steps {
  readonly applied: string[] = [];
  /**
   * Keeps names after their removal, so a "?" step succeeds the first time and fails only when
   * redone.
   */
  private readonly seen = new Set<string>();

  add(name: string): void {
    if (name.includes("?") && this.seen.has(name)) throw new Error(`cannot apply ${name}`);
    this.seen.add(name);
    this.applied.push(name);
  }

  remove(name: string): void {
    if (name.includes("!")) throw new Error(`cannot revert ${name}`);
    // Also checks the order: a step can only be reverted while it is the last one applied.
    expect(this.applied.pop()).toBe(name);
  }
}

let steps: Steps;
let recorder: UndoRedo;

/** Does the steps of a text such as "a b | c", where "|" closes a block and "F" inserts the flag. */
function record(text: string): void {
  for (const name of text.split(" ")) {
    if (name === "|") recorder.endBlock();
    else if (name === "F") recorder.insertFlag();
    else recorder.do(new Command(steps, steps.add, [name], steps.remove, [name]));
  }
}

const applied = () => steps.applied.join(" ");

beforeEach(() => {
  steps = new Steps();
  recorder = new UndoRedo();
});

describe("blocks", () => {
  it("moves by whole blocks", () => {
    record("a1 a2 | b1 b2 |");
    expect([recorder.undo(), applied()]).toEqual([recorder, "a1 a2"]);
    expect([recorder.undo(), applied()]).toEqual([recorder, ""]);
    // The first undo and the last redo have nothing left to move and must do nothing.
    recorder.undo().redo().redo().redo();
    expect(applied()).toBe("a1 a2 b1 b2");
  });

  it("forgets undone steps when an open block is undone or a new step is done", () => {
    record("a | b");
    // Undoing the open block drops `b` from the history, so the redo finds nothing. The closed
    // block of `a` stays redoable until `c` is recorded.
    recorder.undo().redo();
    expect(applied()).toBe("a");
    recorder.undo();
    record("c |");
    recorder.redo();
    expect(applied()).toBe("c");
  });

  it("closes a block once and keeps the newest fifty", () => {
    recorder.endBlock().endBlock();
    expect(recorder.commands).toHaveLength(1);
    recorder.clear();
    for (let i = 0; i < 51; i++) record(`x${i} y${i} |`);
    for (let i = 0; i < 60; i++) recorder.undo();
    // Closing the 51st block dropped the oldest from the history, so its steps stay applied
    // however often undo is called.
    expect(applied()).toBe("x0 y0");
    for (let i = 0; i < 60; i++) recorder.redo();
    expect(steps.applied).toHaveLength(102);
    recorder.setMaxBlocks(2);
    // Two blocks of two steps and an end each make 6 commands, the last at index 5.
    expect([recorder.commands.length, recorder.currentIndex]).toEqual([6, 5]);
  });

  it("applies without recording while frozen", () => {
    recorder.freeze();
    record("a");
    recorder.undo();
    expect([applied(), recorder.commands.length]).toEqual(["a", 0]);
  });
});

describe("failures", () => {
  it.each([
    ["closed", "a! b c |"],
    ["open", "a! b c"],
  ])("applies again what a failed undo of a %s block had reverted", (_kind, text) => {
    record(text);
    const position = recorder.currentIndex;
    expect(() => recorder.undo()).toThrow("cannot revert a!");
    // `c` and `b` were already reverted when `a!` threw, and are applied again up to the old
    // position. The open block isn't dropped, because the failure comes before that step.
    expect([applied(), recorder.currentIndex, recorder.isRecording]).toEqual(["a! b c", position, true]);
  });

  it("drops a step that can't be applied again, and what follows it", () => {
    record("a b? c | d |");
    recorder.undo().undo();
    expect(() => recorder.redo()).toThrow("cannot apply b?");
    // Only `a` is left in the history, as the failure dropped `b?`, `c` and the whole block of
    // `d`; this redo does nothing.
    recorder.redo();
    expect([applied(), recorder.commands.length, recorder.isRecording]).toEqual(["a", 1, true]);
  });
});

it("returns to its flag, across blocks when asked", () => {
  record("p | F q | r |");
  recorder.undoToFlag();
  expect(applied()).toBe("p q");
  // The first call stopped at the end of the block before `r`. This one reverts `q` and the flag
  // itself, leaving index 1, the end of the block of `p`.
  recorder.undoToFlag();
  expect([applied(), recorder.currentIndex]).toEqual(["p", 1]);
  recorder.redo().redo().undoToFlag(true);
  expect([applied(), recorder.currentIndex]).toEqual(["p", 1]);
});

it("records what follows from an edit behind it, and replays it without letting it follow again", () => {
  const follow = () => recorder.followUp((own) => own && record("follower"));
  // `own` is the recorder while a recorded edit runs and null outside one, where nothing is
  // recorded.
  const edit = new Command(
    steps,
    (name) => {
      steps.add(name);
      follow();
    },
    ["edit"],
    steps.remove,
    ["edit"],
  );
  recorder.do(edit).endBlock();
  expect(applied()).toBe("edit follower");
  // The follower was recorded while the edit still ran, yet is stored after it, so it is reverted
  // first, as `remove` demands.
  recorder.undo();
  expect(applied()).toBe("");
  // The follower returns as its own step; the edit's reaction is skipped during a replay, or it
  // would be added twice.
  recorder.redo();
  expect(applied()).toBe("edit follower");
  follow(); // from no recorded edit
  expect(recorder.commands).toHaveLength(3);
});
