/*
 * Runs the wait for the first frame against a real frame loop and a faked GPU fence, counting the
 * frames drawn at each poll.
 */
import { expect, it, vi } from "vitest";
import type { App } from "../../../engine/viewer/index";
import { FrameLoop } from "../../../engine/viewer/rendering/frameLoop";
import { waitForSceneReady } from "./waitForSceneReady";

it("resolves once the GPU has drawn the first frame, and gives it no others meanwhile", async () => {
  // Frames come from `setImmediate`, as the test has no display to supply them.
  vi.stubGlobal("requestAnimationFrame", (callback: FrameRequestCallback) =>
    setImmediate(() => callback(performance.now())),
  );
  vi.stubGlobal("cancelAnimationFrame", clearImmediate);
  const draw = vi.fn();
  const loop = new FrameLoop({ beginFrame() {}, drawRequestedFrame: draw, drawStaticFrame: draw });
  const TIMEOUT_EXPIRED = 1;
  // Two polls report the GPU as busy, and the third, with 2, ends the wait.
  const results = [TIMEOUT_EXPIRED, TIMEOUT_EXPIRED, 2];
  const drawnBefore: number[] = [];
  const clientWaitSync = () => {
    drawnBefore.push(draw.mock.calls.length);
    return results.shift();
  };
  const app = {
    library: { textures: { awaitTextureLoad() {}, getAll: () => [] } },
    sceneManager: { cacheBackground() {} },
    renderer: {
      gl: { TIMEOUT_EXPIRED, clientWaitSync, fenceSync: () => ({}), flush() {}, deleteSync() {} },
      loop,
      startRenderLoop: () => loop.start(),
    },
  } as unknown as App;
  loop.start();
  await waitForSceneReady(app, new AbortController().signal);
  expect(results).toEqual([]);
  // One distinct count over all three polls means that nothing was drawn between them.
  expect(new Set(drawnBefore).size).toBe(1);
  // The loop ran before the wait, so it must be running again afterwards.
  expect(loop.isRunning).toBe(true);
  loop.stop();
});
