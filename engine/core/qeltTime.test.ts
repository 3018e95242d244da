/*
 * Checks that the static clock clamps a frame's length at both ends and adds the clamped lengths,
 * not the given ones.
 */
import { expect, it, onTestFinished } from "vitest";
import { QeltTime } from "./qeltTime";

it("counts a stalled frame as a quarter of a second, and never runs backwards", () => {
  QeltTime.reset();
  onTestFinished(QeltTime.reset);
  const lengths = [125, 1000, -5].map((milliseconds) => {
    QeltTime.advanceFrame(milliseconds);
    return QeltTime.deltaTime;
  });
  expect([lengths, QeltTime.elapsedTime]).toEqual([[0.125, 0.25, 0], 0.375]);
});
