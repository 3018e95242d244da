/*
 * Checks that `runExclusively` queues its steps behind a busy saving status and behind each other.
 */
import { expect, it } from "vitest";
import { isWorking, runExclusively, setSavingStatus, useAppStore } from "./appStore";

it("runs the steps that have waited one after another, in their order, and goes on after a failure", async () => {
  const log: string[] = [];
  const run = (name: string, failure?: Error) =>
    runExclusively(async () => {
      log.push(`${name} begins`);
      // A turn of the event loop, in which another step could begin if nothing held it back.
      await new Promise((resolve) => setTimeout(resolve));
      log.push(`${name} ends`);
      if (failure) throw failure;
    });
  setSavingStatus("IN_PROGRESS");
  const steps = [run("Rename"), run("Share", new Error("offline")), run("Upload")];
  // Wakes all three waiters; the first one sets `isProcessing`, and the others find it set and
  // wait again.
  setSavingStatus("INITIAL");
  expect((await Promise.allSettled(steps)).map(({ status }) => status)).toEqual([
    "fulfilled",
    "rejected",
    "fulfilled",
  ]);
  expect(log).toEqual(["Rename", "Share", "Upload"].flatMap((name) => [`${name} begins`, `${name} ends`]));
  expect(isWorking(useAppStore.getState())).toBe(false);
});
