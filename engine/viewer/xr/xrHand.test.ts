/*
 * Drives an XRHand through scripted frames and compares the order of its signals with a string,
 * then checks how fitLaser divides a laser. Only the index fingertip is moved, along x, so its
 * coordinate is the pinch gap. Time stands still unless a step advances it.
 */
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { Matrix4 } from "../../core/math";
import { XRHand } from "./xrHand";
import { fitLaser } from "./xrItems";
import { Joint } from "./xrRecords";

// The hand measures the length of a pinch with Date.now, so faking Date is enough.
beforeEach(() => void vi.useFakeTimers({ toFake: ["Date"] }));
afterEach(() => void vi.useRealTimers());

/** A number is a frame with that gap between thumb and index finger, in centimetres. */
type Step = number | "wait" | "block" | "mask" | "vanish";

it.each<[string, Step[], string]>([
  ["starts under 2 cm and holds up to 4 cm", [3, 1, 3, 4.1], "PinchStart PinchMove PinchEnd Click"],
  [
    "becomes a drag with time",
    [1, "wait", 1, 1, 5],
    "PinchStart PinchMove DragStart PinchMove Drag PinchEnd DragEnd",
  ],
  ["is neither when blocked", [1, "block", "wait", 1, 5], "PinchStart PinchMove PinchEnd"],
  ["ends when it is masked", [1, "mask", 1], "PinchStart PinchEnd Click"],
  ["clicks nothing when tracking is lost", [1, "vanish"], "PinchStart PinchEnd"],
  [
    "ends its drag when tracking is lost",
    [1, "wait", 1, "vanish"],
    "PinchStart PinchMove DragStart PinchEnd DragEnd",
  ],
])("a pinch %s", (_case, steps, expected) => {
  const hand = new XRHand();
  const events: string[] = [];
  for (const name of [
    "PinchStart",
    "PinchMove",
    "PinchEnd",
    "Click",
    "DragStart",
    "Drag",
    "DragEnd",
  ] as const)
    hand[`sig${name}`].connect(() => events.push(name));
  for (const step of steps) {
    // 250 ms is past the 200 ms after which a held pinch turns into a drag. The hand notices at
    // its next update.
    if (step === "wait") vi.advanceTimersByTime(250);
    else if (step === "block") hand.pinchDragBlocked = true;
    else if (step === "mask") hand.setPressMask(false);
    else {
      // Losing the hand leaves the joints at their last values.
      hand.activeHand = step !== "vanish";
      if (step !== "vanish") hand.joints[Joint.INDEX_TIP].position.x = step / 100;
      hand.update(new Matrix4());
    }
  }
  expect(events.join(" ")).toBe(expected);
});

// In the second row, 0.1 m of the 0.5 m stays free at the ends, and 0.4 m is divided.
it.each([
  [0.15, [0.025, 0, 0.025]],
  [0.5, [0.1, 0.2, 0.1]],
  [undefined, [0.1, 0.4, 0.9]],
])("fits the laser to a hit at %s m", (distance, lengths) => {
  expect(fitLaser(distance)).toEqual(lengths.map((length) => expect.closeTo(length)));
});
