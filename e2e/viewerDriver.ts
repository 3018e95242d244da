import type { FrameLocator, Locator, Page } from "playwright";
import { PNG } from "pngjs";

/** Small, since WebGL runs in software; wide enough for the layout with a sidebar. */
const WINDOW = { width: 1030, height: 340 };

/** Hides the panels and controls that lie over the scene, in shadow trees and frames too. */
const CANVAS_ONLY = `
  * { visibility: hidden !important; transition: none !important }
  iframe, #mainCanvas { visibility: visible !important }`;
/** More than the gradient of a sample's background spans in any channel. */
const MIN_CONTRAST = 32;

/** Opens projects and looks at them, as a user does. */
export class ViewerDriver {
  private constructor(readonly page: Page) {}

  static async attach(page: Page): Promise<ViewerDriver> {
    await page.setViewportSize(WINDOW);
    return new ViewerDriver(page);
  }

  button = (name: string): Locator => this.page.getByRole("button", { name, exact: true });

  /** The engine's shadow host, once its first frame shows. */
  get scene(): Locator {
    return this.page.locator("[data-scene-shown=true]");
  }

  async goTo(path: string): Promise<void> {
    await this.page.evaluate((hash) => Object.assign(location, { hash }) && null, path);
  }

  async openDownload(name: string): Promise<void> {
    await this.goTo("/downloads");
    await this.page.getByRole("listitem").filter({ hasText: name }).getByRole("button").first().click();
  }

  async back(): Promise<void> {
    await this.button("Go back").click();
    await this.page.locator("[data-qelt-viewer-root]").waitFor({ state: "detached" });
  }

  /** The share of the canvas's pixels that stand out from its background, and their horizontal centre from 0 to 1. */
  async measure(): Promise<{ coverage: number; centre: number }> {
    const clip = (await this.page.getByRole("main").boundingBox()) ?? undefined;
    const { data, width, height } = PNG.sync.read(await this.page.screenshot({ clip, style: CANVAS_ONLY }));
    const corner = 4 * (2 * width + 2);
    let [count, sum] = [0, 0];
    for (let pixel = 0; pixel < width * height; pixel++) {
      if (
        [0, 1, 2].every(
          (channel) => Math.abs(data[4 * pixel + channel] - data[corner + channel]) < MIN_CONTRAST,
        )
      )
        continue;
      count++;
      sum += pixel % width;
    }
    return { coverage: count / (width * height), centre: sum / count / width };
  }

  async drag(by: number, button: "left" | "right"): Promise<void> {
    const { mouse } = this.page;
    await mouse.move(500, 200);
    await mouse.down({ button });
    await this.page.waitForTimeout(100); // a shorter press is a click
    await mouse.move(500 + by, 200, { steps: 4 });
    await mouse.up({ button });
  }

  loseContext(root: Page | FrameLocator = this.page): Promise<void> {
    return root
      .locator("#mainCanvas")
      .evaluate((canvas: HTMLCanvasElement) =>
        canvas.getContext("webgl2")?.getExtension("WEBGL_lose_context")?.loseContext(),
      );
  }

  /** What the page holds after garbage collection. */
  async weigh(): Promise<{ bytes: number; contexts: number; listeners: number }> {
    const session = await this.page.context().newCDPSession(this.page);
    for (let i = 0; i < 3; i++) await session.send("HeapProfiler.collectGarbage");
    const { usedSize, backingStorageSize = 0 } = await session.send("Runtime.getHeapUsage");
    const { jsEventListeners } = await session.send("Memory.getDOMCounters");
    const { result } = await session.send("Runtime.evaluate", {
      expression: "WebGL2RenderingContext.prototype",
    });
    const { objects } = await session.send("Runtime.queryObjects", {
      prototypeObjectId: result.objectId ?? "",
    });
    await session.detach();
    const contexts = Number(/\d+/.exec(objects.description ?? ""));
    return { bytes: usedSize + backingStorageSize, contexts, listeners: jsEventListeners };
  }
}
