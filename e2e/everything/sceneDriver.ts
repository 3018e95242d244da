import { mkdirSync, readFileSync, writeFileSync } from "node:fs";
import { join, resolve } from "node:path";
import type { JSHandle, Page } from "playwright";
import { PNG } from "pngjs";
import { expect } from "vitest";
import type { MaterialPBR } from "../../engine/materials/materialPbr";
import type { Text3D } from "../../engine/objects/text/text3D";
import type { ObjectSwitcher } from "../../engine/scene/groups/objectSwitcher";
import type { Plugin } from "../../engine/scene/plugin/plugin";
import type { App } from "../../engine/viewer/app";
import type { ViewerDriver } from "../viewerDriver";

interface Size {
  readonly width: number;
  readonly height: number;
}

/** The part of React's tree that leads to the viewer's refs. */
interface Fiber {
  readonly return: Fiber;
  readonly memoizedState: Hook | null;
}
interface Hook {
  readonly next?: Hook | null;
  readonly memoizedState?: { readonly current?: App } | null;
}

/** Images are compared in squares of this many pixels, so that the way edges are smoothed doesn't count. */
const BLOCK = 4;
const MAX_DIFFERENCE = 16;

/** The corners of the blocks whose mean colours differ. */
function findDifferences(a: PNG, b: PNG): { x: number; y: number }[] {
  const blocks = [];
  for (let y = 0; y < a.height; y += BLOCK) {
    for (let x = 0; x < a.width; x += BLOCK) {
      const sums = [0, 0, 0];
      for (let i = 0; i < BLOCK * BLOCK; i++) {
        const offset = 4 * ((y + Math.floor(i / BLOCK)) * a.width + x + (i % BLOCK));
        for (const channel of [0, 1, 2]) sums[channel] += a.data[offset + channel] - b.data[offset + channel];
      }
      if (!sums.every((sum) => Math.abs(sum) <= MAX_DIFFERENCE * BLOCK * BLOCK)) blocks.push({ x, y });
    }
  }
  return blocks;
}

export type Stage = Awaited<ReturnType<SceneDriver["readStage"]>>;

/** Presses the buttons of the open project, and looks at its lamps, its canvas and its engine. */
export class SceneDriver {
  private constructor(
    private readonly page: Page,
    readonly engine: JSHandle<App>,
  ) {}

  static async open(viewer: ViewerDriver, name: string): Promise<SceneDriver> {
    await viewer.openDownload(name);
    const engine = await viewer.scene.evaluateHandle((host) => {
      let fiber: Fiber = Object.entries(host).find(([key]) => key.startsWith("__reactFiber"))?.[1];
      for (; ; fiber = fiber.return)
        for (let hook: Hook | null | undefined = fiber.memoizedState; hook; hook = hook.next)
          if (hook.memoizedState?.current?.library) return hook.memoizedState.current;
    });
    await viewer.scene.getByText("ON_LOAD").waitFor();
    return new SceneDriver(viewer.page, engine);
  }

  /** Resizes the window so that the canvas gets this size. */
  async resize(size: Size): Promise<void> {
    await expect
      .poll(async () => {
        const [{ width, height }, window] = [await this.getCanvasBox(), this.page.viewportSize() as Size];
        await this.page.setViewportSize({
          width: window.width + size.width - width,
          height: window.height + size.height - height,
        });
        return { width, height };
      })
      .toEqual(size);
  }

  /** Without the frames that Playwright's own click waits for. */
  async press(label: string): Promise<void> {
    const box = await this.page.getByText(label, { exact: true }).boundingBox();
    if (!box) throw new Error(`"${label}" is hidden`);
    await this.page.mouse.click(box.x + box.width / 2, box.y + box.height / 2);
  }

  /** The names of the lamps that are on, sorted. */
  async readLamps(): Promise<string[]> {
    const lines = await this.page.getByText("• ").filter({ visible: true }).allTextContents();
    return lines.map((line) => line.slice(2)).sort();
  }

  /** What the interactions have done to the objects of the stage. */
  readStage() {
    return this.engine.evaluate(({ library }) => {
      const get = (name: string) => library.getByName(name) as Plugin;
      const getPaint = (name: string) => get(name).getActiveMaterial() as MaterialPBR;
      return {
        shape: (get("Switcher") as ObjectSwitcher).getActiveChild()?.getName(),
        paint: getPaint("Chameleon").getName(),
        runnerHeight: Math.round(get("Runner").getPosition().z),
        hopperHeight: Math.round(get("Hopper").getPosition().z),
        barScale: get("Bar").getScale().z,
        isBarRed: getPaint("Bar").baseColor.x > getPaint("Bar").baseColor.z,
        word: (get("Word") as Text3D).settings.text,
        easel: getPaint("Easel").colorConfig.texture?.getName(),
      };
    });
  }

  /** Where the origin of an object is in the window. */
  async locate(name: string): Promise<{ x: number; y: number }> {
    const box = await this.getCanvasBox();
    const { x, y } = await this.engine.evaluate(({ library, renderer }, name) => {
      const object = library.getByName(name);
      if (!object) throw new Error(`The scene has no object "${name}"`);
      const { x, y } = renderer.viewport.getCanvasCSSCoordinatesFromWorldPosition(
        object.getPosition().setFromMatrixPosition(object.getMatrix()),
      );
      return { x, y };
    }, name);
    return { x: box.x + x, y: box.y + y };
  }

  /**
   * Where the canvas differs from `images/<name>.png`. What it shows is saved to `e2e/shots/`: after a change
   * that is meant, look at it and copy it over the expected image.
   */
  async compare(name: string) {
    const shot = await this.page.screenshot({ clip: await this.getCanvasBox() });
    mkdirSync("e2e/shots", { recursive: true });
    writeFileSync(resolve("e2e/shots", `${name}.png`), shot);
    const expected = join(import.meta.dirname, "images", `${name}.png`);
    return findDifferences(PNG.sync.read(shot), PNG.sync.read(readFileSync(expected)));
  }

  private async getCanvasBox() {
    const box = await this.page.locator("#mainCanvas").boundingBox();
    if (!box) throw new Error("The canvas is hidden");
    return box;
  }
}
