import { afterEach } from "vitest";
import { commands } from "vitest/browser";
import { Box3, type Vector2Like, Vector3 } from "../../core/math";
import type { TestProject } from "../../loading/testing/testProject";
import type { Plugin } from "../../scene/plugin/plugin";
import { App, type AppOptions } from "../app";
import { bindAll } from "../wiring/bindAll";
import { TestInput } from "./testInput";

export interface TestAppOptions extends AppOptions {
  readonly width?: number;
  readonly height?: number;
  /** Of the host element. */
  readonly attributes?: Readonly<Record<string, string>>;
}

/** Weakly, so that tests can see a viewer being collected. */
const openApps: WeakRef<App>[] = [];
afterEach(() => {
  for (const app of openApps.splice(0)) app.deref()?.destroy();
});

/** A real viewer in a small host element, set up as the app does it. It is destroyed when the test ends. */
export class TestApp {
  readonly host = document.createElement("div");
  readonly app: App;
  readonly input: TestInput;
  /** The views drawn so far. */
  frames = 0;

  constructor({ width = 160, height = 120, attributes = {}, ...options }: TestAppOptions = {}) {
    const { host } = this;
    // Away from the page's corner, where a forgotten offset would go unnoticed.
    host.style.cssText = `position: fixed; left: 30px; top: 50px; width: ${width}px; height: ${height}px; touch-action: none`;
    for (const [name, value] of Object.entries(attributes)) host.setAttribute(name, value);
    document.body.append(host);
    const defaults = {
      skipIdentity: true,
      deferLoad: true,
      fullPage: true,
      penAsMouse: true,
      hibernationPolicy: "manual",
    };
    this.app = new App(host.attachShadow({ mode: "open" }), host, undefined, { ...defaults, ...options });
    bindAll(this.app);
    // Offline, and without the requests that would fail.
    this.app.envLoader.fetchDefaultEnvironment = () => new Promise(() => {});
    this.app.renderer.sigPreRender.connect(() => this.frames++);
    this.input = new TestInput(this.app.renderer.canvas);
    openApps.push(new WeakRef(this.app));
  }

  /** Opens a project from its archive. */
  static async open(project: TestProject | Blob, options?: TestAppOptions): Promise<TestApp> {
    const file = await toArchive(project);
    const viewer = new TestApp(options);
    await viewer.app.loadProject();
    await viewer.app.loadExternalProject({ files: file });
    return viewer;
  }

  get<Kind extends Plugin = Plugin>(name: string): Kind {
    const object = this.app.library.getByName(name);
    if (!object) throw new Error(`The scene has no object "${name}"`);
    return object as Kind;
  }

  /** Where a point, or the middle of an object, is on the canvas, in CSS pixels. */
  locate(target: string | Vector3): Vector2Like {
    const object = typeof target === "string" ? this.get(target) : null;
    const point =
      object?.getBBox(new Box3(), object.getMatrix()).getCenter(new Vector3()) ?? (target as Vector3);
    return this.app.renderer.viewport.getCanvasCSSCoordinatesFromWorldPosition(point);
  }

  /** Waits until nothing moves any more, and skips the static frames, which are slow in software. */
  async settle(): Promise<void> {
    const { loop } = this.app.renderer;
    do await nextFrame();
    while (loop.rendersRequested > 0);
    loop.rendersRequested = Number.NEGATIVE_INFINITY;
  }

  /** Waits until the frame loop has stopped by itself. */
  async rest(): Promise<void> {
    do await nextFrame();
    while (!this.app.renderer.loop.isAtRest);
  }

  /** Draws a frame and returns its colour at a canvas position. */
  pixel({ x, y }: Vector2Like): number[] {
    const context = this.capture().getContext("2d") as CanvasRenderingContext2D;
    return [...context.getImageData(x * devicePixelRatio, y * devicePixelRatio, 1, 1).data];
  }

  /** Writes the canvas to `e2e/shots/<name>.png`, to be looked at. */
  async save(name: string): Promise<void> {
    await commands.writeFile(`e2e/shots/${name}.png`, this.capture().toDataURL().split(",")[1], "base64");
  }

  private capture(): HTMLCanvasElement {
    const { renderer } = this.app;
    renderer.render(); // the canvas can only be read in the task that draws it
    const { width, height } = renderer.canvas;
    const copy = Object.assign(document.createElement("canvas"), { width, height });
    copy.getContext("2d")?.drawImage(renderer.canvas, 0, 0);
    return copy;
  }
}

export function nextFrame(): Promise<number> {
  return new Promise(requestAnimationFrame);
}

export async function toArchive(project: TestProject | Blob): Promise<File> {
  return new File([project instanceof Blob ? project : await project.pack()], "project.qelt3");
}
