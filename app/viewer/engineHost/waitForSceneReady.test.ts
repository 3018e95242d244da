import { expect, it, vi } from "vitest";
import type { App } from "../../../engine/viewer/index";
import { waitForSceneReady } from "./waitForSceneReady";

it("resolves once the GPU has drawn the first frame", async () => {
  vi.stubGlobal("requestAnimationFrame", setImmediate);
  const TIMEOUT_EXPIRED = 1;
  const clientWaitSync = vi.fn(() => TIMEOUT_EXPIRED);
  const app = {
    library: { textures: { awaitTextureLoad() {}, getAll: () => [] } },
    sceneManager: { cacheBackground() {} },
    renderer: { gl: { TIMEOUT_EXPIRED, clientWaitSync, fenceSync: () => ({}), flush() {}, deleteSync() {} } },
  } as unknown as App;
  const onReady = vi.fn();
  const ready = waitForSceneReady(app, new AbortController().signal).then(onReady);
  await vi.waitUntil(() => clientWaitSync.mock.calls.length > 2);
  expect(onReady).not.toHaveBeenCalled();
  clientWaitSync.mockReturnValue(2);
  await ready;
});
