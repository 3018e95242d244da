import { afterEach, expect, it, vi } from "vitest";
import { DEFAULT_RENDER_REQUESTS, FrameLoop, STATIC_FRAME_COUNT } from "./frameLoop";

afterEach(() => vi.unstubAllGlobals());

function createLoop() {
  const callbacks: FrameRequestCallback[] = [];
  vi.stubGlobal("requestAnimationFrame", (callback: FrameRequestCallback) => callbacks.push(callback));
  vi.stubGlobal("cancelAnimationFrame", () => callbacks.pop());
  const state = { displayFrame: 0, drawnIn: [] as number[] };
  const draw = () => state.drawnIn.push(state.displayFrame);
  const loop = new FrameLoop({ beginFrame() {}, drawRequestedFrame: draw, drawStaticFrame: draw });
  const showFrame = () => {
    callbacks.shift()?.(performance.now());
    state.displayFrame++;
  };
  return { loop, state, showFrame };
}

it("draws at once when it starts, then once in each later display frame, and rests", () => {
  const { loop, state, showFrame } = createLoop();
  loop.start();
  expect(state.drawnIn).toEqual([0]);
  while (!loop.isAtRest) showFrame();
  expect(state.drawnIn).toEqual(
    Array.from({ length: DEFAULT_RENDER_REQUESTS + STATIC_FRAME_COUNT }, (_, i) => i),
  );
});

it("draws the first display frame again when something has changed since it started", () => {
  const { loop, state, showFrame } = createLoop();
  loop.start();
  loop.requestRender(1);
  showFrame();
  expect(state.drawnIn).toEqual([0, 0]);
});
