import { expect, it, vi } from "vitest";
import type { App } from "../../../engine/viewer/index";
import { waitForSceneReady } from "./waitForSceneReady";

it("resolves once the GPU has drawn the first frame", async () => {
  vi.stubGlobal("requestAnimationFrame", setImmediate);
  const TIMEOUT_EXPIRED = 1;
  const results = [TIMEOUT_EXPIRED, TIMEOUT_EXPIRED, 2];
  const clientWaitSync = () => results.shift();
  const app = {
    library: { textures: { awaitTextureLoad() {}, getAll: () => [] } },
    sceneManager: { cacheBackground() {} },
    renderer: { gl: { TIMEOUT_EXPIRED, clientWaitSync, fenceSync: () => ({}), flush() {}, deleteSync() {} } },
  } as unknown as App;
  await waitForSceneReady(app, new AbortController().signal);
  expect(results).toEqual([]);
});
