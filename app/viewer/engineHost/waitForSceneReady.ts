import type { App } from "../../../engine/viewer/index";
import { sleep } from "../../../shared/sleep";

export const TEXTURE_TIMEOUT_MS = 8000;
const POLL_INTERVAL_MS = 32;
const GPU_POLL_INTERVAL_MS = 4;
/** A hidden page gets no display frames, and its start-up must end all the same. */
const FRAME_TIMEOUT_MS = 250;

export const nextFrame = () => Promise.race([new Promise(requestAnimationFrame), sleep(FRAME_TIMEOUT_MS)]);

async function warnOnFailure(message: string, step: () => unknown): Promise<void> {
  try {
    await step();
  } catch (error) {
    console.warn(`[zintara] ${message}`, error);
  }
}

async function waitForTextures({ library: { textures } }: App, signal: AbortSignal): Promise<void> {
  const deadline = performance.now() + TEXTURE_TIMEOUT_MS;
  let isLoading = true;
  void warnOnFailure("awaitTextureLoad failed", () => textures.awaitTextureLoad()).then(() => {
    isLoading = false;
  });
  const findPending = () => textures.getAll().filter((texture) => !texture.isReady());
  // A texture that isn't ready once loading has ended never will be.
  while (isLoading && findPending().length > 0 && performance.now() < deadline) {
    await sleep(POLL_INTERVAL_MS);
    signal.throwIfAborted();
  }
  const names = findPending().map((texture) => texture.getName() || "unnamed");
  if (names.length === 0) return;
  console.warn("[zintara] revealing scene with textures still loading", { count: names.length, names });
}

/** The page is done with a frame long before a slow GPU is. Frames that nobody sees would only keep it busy longer. */
async function waitForGpu(app: App, signal: AbortSignal): Promise<void> {
  const { renderer } = app;
  const { isRunning } = renderer.loop;
  renderer.loop.stop();
  try {
    await waitForCommands(renderer.gl, signal);
  } finally {
    if (isRunning && !app.destroyed) renderer.startRenderLoop();
  }
}

async function waitForCommands(gl: App["renderer"]["gl"], signal: AbortSignal): Promise<void> {
  if (!("fenceSync" in gl)) return;
  const fence = gl.fenceSync(gl.SYNC_GPU_COMMANDS_COMPLETE, 0); // null while the context is lost
  gl.flush();
  while (fence && gl.clientWaitSync(fence, 0, 0) === gl.TIMEOUT_EXPIRED) {
    await sleep(GPU_POLL_INTERVAL_MS);
    signal.throwIfAborted();
  }
  gl.deleteSync(fence);
}

/** Resolves when a complete first frame is on the screen. Rejects only when aborted. */
export async function waitForSceneReady(app: App, signal: AbortSignal): Promise<void> {
  await waitForTextures(app, signal);
  await warnOnFailure("caching project cubemap failed", () => app.sceneManager.cacheBackground());
  signal.throwIfAborted();
  await nextFrame();
  await waitForGpu(app, signal);
  signal.throwIfAborted();
}
