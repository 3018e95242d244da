/*
 * Pins down what listeners may rely on when they connect, disconnect or freeze a signal, including
 * from inside a running emission. The tests observe a signal through the results of `emit`,
 * through the calls its callbacks log and through the counts given to its hooks. Debouncing is
 * checked on its own, against fake timers.
 */
import { expect, it, vi } from "vitest";
import { debounce } from "./async/debounce";
import { Signal } from "./signal";

it("calls every slot in connection order, on its receiver, and returns the results", () => {
  const signal = new Signal<number>();
  const receiver = { factor: 3 };
  // Must not be an arrow function, since it reads the receiver from `this`; without one the factor
  // is 1.
  const times = function (this: { factor: number } | undefined, value: number) {
    return value * (this?.factor ?? 1);
  };
  expect(signal.emit(2)).toEqual([]);
  signal.connect(times);
  signal.connect(times, receiver);
  signal.connect(times);
  expect(signal.emit(2)).toEqual([2, 6, 2]);
  signal.disconnect(times, receiver);
  expect(signal.emit(2)).toEqual([2, 2]);
  signal.connect(times, receiver);
  // Without a receiver this removes the bound slot too, so none of the three is left.
  signal.disconnect(times);
  expect(signal.connNo()).toBe(0);
});

it("keeps a running emission to the slots it began with", () => {
  const signal = new Signal();
  const calls: string[] = [];
  const late = () => calls.push("late");
  const second = () => calls.push("second");
  const first = () => {
    calls.push("first");
    signal.connect(late);
    signal.disconnect(second);
  };
  signal.connect(first);
  signal.connect(second);
  signal.emit();
  // With two slots connected, `late` is pushed onto the very array being looped over, but the
  // loop's count was fixed at 2. Disconnecting `second` builds a new array, so the running loop
  // still reaches it.
  expect(calls).toEqual(["first", "second"]);
  signal.disconnect(first);
  signal.emit();
  expect(calls).toEqual(["first", "second", "late"]);
});

it("drops what is emitted while frozen, however often it was frozen", () => {
  const signal = new Signal<string>();
  const callback = vi.fn();
  signal.connect(callback);
  signal.freeze();
  signal.freeze();
  expect(signal.emit("lost")).toEqual([]);
  // Freezing is a switch, not a counter: one call undoes both.
  signal.unfreeze();
  signal.emit("heard");
  expect(callback.mock.calls).toEqual([["heard"]]);
});

it("passes the number of slots to its hooks, also when a disconnection removed nothing", () => {
  const signal = new Signal();
  const counts: string[] = [];
  signal.onConnect((count) => counts.push(`+${count}`));
  signal.onDisconnect((count) => counts.push(`-${count}`));
  const callback = () => {};
  signal.connect(callback);
  signal.connect(undefined as never);
  signal.disconnect(() => {});
  signal.connect(callback);
  signal.disconnectAll();
  // The undefined callback is refused before the hook runs and leaves no entry, while the unknown
  // one still reports "-1".
  expect(counts).toEqual(["+1", "-1", "+2", "-0"]);
});

it("lets a visitor disconnect the slots it visits", () => {
  const signal = new Signal();
  const slots = [() => "a", () => "b", () => "c"];
  for (const slot of slots) signal.connect(slot);
  signal.forEachSlot((slot, index) => {
    if (index >= 1) signal.disconnect(slot.callback, slot.object);
  });
  expect(signal.emit()).toEqual(["a"]);
});

it("debounces a burst to its last call", () => {
  vi.useFakeTimers();
  const listener = vi.fn();
  const call = debounce(listener);
  for (const value of [1, 2, 3]) {
    call(value);
    vi.advanceTimersByTime(10);
  }
  // The calls came at 0, 10 and 20 ms and the clock is at 30. The listener stays silent at 44 and
  // runs at 45, which is 25 ms after the last call.
  vi.advanceTimersByTime(14);
  expect(listener).not.toHaveBeenCalled();
  vi.advanceTimersByTime(1);
  expect(listener.mock.calls).toEqual([[3]]);
  vi.useRealTimers();
});
