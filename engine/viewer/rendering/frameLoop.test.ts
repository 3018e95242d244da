import { afterEach, expect, it, vi } from "vitest";
import { DEFAULT_RENDER_REQUESTS, FrameLoop, STATIC_FRAME_COUNT } from "./frameLoop";

afterEach(() => vi.unstubAllGlobals());

it("draws at once when it starts, then once in each later display frame, and rests", () => {
  const callbacks: FrameRequestCallback[] = [];
  vi.stubGlobal("requestAnimationFrame", (callback: FrameRequestCallback) => callbacks.push(callback));
  vi.stubGlobal("cancelAnimationFrame", () => callbacks.pop());
  let displayFrame = 0;
  const drawnIn: number[] = [];
  const draw = () => drawnIn.push(displayFrame);
  const loop = new FrameLoop({ beginFrame() {}, drawRequestedFrame: draw, drawStaticFrame: draw });

  loop.start();
  expect(drawnIn).toEqual([0]);
  for (; !loop.isAtRest; displayFrame++) callbacks.shift()?.(performance.now());
  expect(drawnIn).toEqual(Array.from({ length: DEFAULT_RENDER_REQUESTS + STATIC_FRAME_COUNT }, (_, i) => i));
});
