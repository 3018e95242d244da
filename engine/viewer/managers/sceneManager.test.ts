/*
 * Runs SceneManager's initializeScene on a stub app whose environment filtering rejects, and
 * checks that the render loop starts all the same and that the failure is logged as a warning.
 */
import { expect, it, vi } from "vitest";
import { TestScene } from "../../library/testing/testScene";
import { HDRImage } from "../../materials/environment/hdrImage";
import type { App } from "../app";
import { SceneManager } from "./sceneManager";

it("shows a scene without an environment that fails to load", async () => {
  const warn = vi.spyOn(console, "warn").mockImplementation(() => {});
  const library = new TestScene();
  // Without an image cacheBackground would skip the filtering. The blob may be empty, since the
  // stub never reads it.
  library.rendererSettings.background.hdrOptions.hdrImage = new HDRImage(new Blob());
  const renderer = {
    cacheCubemap: () => Promise.reject(new Error("The EXR image is damaged or not supported.")),
    autoResize() {},
    startRenderLoop: vi.fn(),
    requestRender() {},
  };
  const customizersController = { init() {}, renderUIsOfType: () => [] };
  // Passes the work through, as for a viewer that stays alive throughout.
  const whileAlive = <T>(work: Promise<T>) => work;
  await new SceneManager({
    library,
    renderer,
    customizersController,
    whileAlive,
  } as unknown as App).initializeScene();
  expect(renderer.startRenderLoop).toHaveBeenCalled();
  expect(warn).toHaveBeenCalledWith("The environment did not load:", expect.any(Error));
  warn.mockRestore();
});
