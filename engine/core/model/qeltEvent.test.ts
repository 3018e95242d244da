/*
 * Checks that each `trigger` emits a change of its own, while the flag behind `wasTriggered` is
 * set by the first and stays set.
 */
import { expect, it } from "vitest";
import { QeltEvent } from "./qeltEvent";

it("reports every trigger, and remembers the first", () => {
  const event = new QeltEvent();
  const changes: string[] = [];
  event.sigChange.connect(({ type }) => changes.push(type));
  expect(event.wasTriggered()).toBe(false);
  event.trigger();
  event.trigger();
  expect(event.wasTriggered()).toBe(true);
  expect(changes).toEqual(["TRIGGERED_EVENT", "TRIGGERED_EVENT"]);
});
