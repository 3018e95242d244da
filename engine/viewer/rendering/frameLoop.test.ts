/*
 * Drives `FrameLoop` by hand, without a browser: `createLoop` replaces the animation frame
 * functions with a queue, and `showFrame` plays one display frame from it. Both kinds of drawing
 * note the number of the current display frame, so `drawnIn` shows when something was drawn and
 * whether a frame was drawn twice.
 */
import { afterEach, expect, it, vi } from "vitest";
import { DEFAULT_RENDER_REQUESTS, FrameLoop, type FrameSteps, STATIC_FRAME_COUNT } from "./frameLoop";

afterEach(() => vi.unstubAllGlobals());

function createLoop() {
  const callbacks: FrameRequestCallback[] = [];
  vi.stubGlobal("requestAnimationFrame", (callback: FrameRequestCallback) => callbacks.push(callback));
  // Ignores the handle and drops the newest callback, which is enough because the loop has at most
  // one request pending.
  vi.stubGlobal("cancelAnimationFrame", () => callbacks.pop());
  const state = { displayFrame: 0, drawnIn: [] as number[] };
  const draw = () => void state.drawnIn.push(state.displayFrame);
  const steps: FrameSteps = { beginFrame() {}, drawRequestedFrame: draw, drawStaticFrame: draw };
  const loop = new FrameLoop(steps);
  const showFrame = () => {
    // Takes the callback out before it runs, so a request made inside it waits for the next
    // `showFrame`.
    callbacks.shift()?.(performance.now());
    state.displayFrame++;
  };
  return { loop, steps, state, showFrame };
}

it("draws at once when it starts, then once in each later display frame, and rests", () => {
  const { loop, state, showFrame } = createLoop();
  loop.start();
  expect(state.drawnIn).toEqual([0]);
  while (!loop.isAtRest) showFrame();
  // 4 requested and 20 static frames, numbered 0 to 23. Frame 0 appears once, because its own
  // callback finds the state "ahead" and draws nothing.
  expect(state.drawnIn).toEqual(
    Array.from({ length: DEFAULT_RENDER_REQUESTS + STATIC_FRAME_COUNT }, (_, i) => i),
  );
});

it("is starting until its first picture is on the screen, or none will come", () => {
  const { loop, state, showFrame } = createLoop();
  // The second round begins with the budget spent to 0, so its four drawings are static ones.
  for (const _ of [1, 2]) {
    expect(loop.isStarting).toBe(true);
    loop.start();
    while (loop.isStarting) showFrame();
    expect([state.drawnIn.length, loop.isAtRest]).toEqual([DEFAULT_RENDER_REQUESTS, false]);
    loop.stop();
    state.drawnIn = [];
  }
  loop.suspend(true);
  loop.start();
  expect(loop.isStarting).toBe(false);
});

it("draws the first display frame again when something has changed since it started", () => {
  const { loop, state, showFrame } = createLoop();
  loop.start();
  // The budget is still 3 and stays so; what matters is that "ahead" turns into "due".
  loop.requestRender(1);
  showFrame();
  expect(state.drawnIn).toEqual([0, 0]);
});

it("asks for one more display frame when it is woken during the last one", () => {
  const { loop, steps, state, showFrame } = createLoop();
  loop.start();
  while (!loop.isAtRest) showFrame();
  const drawn = state.drawnIn.length;
  // The budget is used up, so the woken frames run their first step but draw nothing.
  const beginFrame = vi.spyOn(steps, "beginFrame").mockImplementationOnce(() => loop.wake());
  loop.wake();
  while (!loop.isAtRest) showFrame();
  expect([beginFrame.mock.calls.length, state.drawnIn.length]).toEqual([2, drawn]);
});

it("keeps its budget while it is suspended, and rests once it has been stopped", () => {
  const { loop, state, showFrame } = createLoop();
  loop.suspend(true);
  loop.start();
  loop.requestRender(9);
  expect([loop.isRunning, loop.isAtRest, state.drawnIn]).toEqual([true, true, []]);
  loop.suspend(false);
  showFrame();
  expect([loop.rendersRequested, state.drawnIn]).toEqual([8, [0]]);
  // Listeners run before the drawing, so stopping here prevents this frame's picture.
  loop.sigFrame.connect(() => loop.stop());
  showFrame();
  loop.requestRender(1);
  expect([loop.isRunning, loop.isAtRest, state.drawnIn]).toEqual([false, true, [0]]);
});

it("takes no pause for a slow frame, even one that begins within a frame", () => {
  const { loop, steps, showFrame } = createLoop();
  loop.start();
  showFrame();
  const draw = vi.spyOn(steps, "drawRequestedFrame");
  // Suspending forgets the previous time, but this frame has already been judged continuous and is
  // still drawn.
  vi.spyOn(steps, "beginFrame").mockImplementationOnce(() => loop.suspend(true));
  showFrame();
  loop.suspend(false);
  showFrame();
  showFrame();
  expect(draw.mock.calls).toEqual([[true], [false], [true]]);
});
