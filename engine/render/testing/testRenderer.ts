import { commands } from "vitest/browser";
import { createHDRZip } from "../../core/files/zip";
import { Matrix4, OrthographicCamera, PerspectiveCamera, Vector3 } from "../../core/math";
import { AppContext } from "../../core/settings/appContext";
import { readSampleFile } from "../../core/testing/sampleFiles";
import type { Geometry } from "../../geometry/geometry";
import { RendererSettings } from "../../library/settings/rendererSettings";
import { HDRImage } from "../../materials/environment/hdrImage";
import type { MaterialInterface } from "../../materials/materialInterface";
import { beginMeshTask, type MeshTask } from "../../scene/meshTask";
import type { Plugin } from "../../scene/plugin/plugin";
import { saveHDR } from "../../textures/hdr/radiance";
import { encodeRGBEImage } from "../../textures/hdr/rgbe";
import type { SceneView } from "../frame/renderInfo";
import type { RenderRequest } from "../frame/renderRequest";
import { RenderViewport } from "../frame/renderViewport";
import { RenderLog } from "../gl/renderLog";
import type { RendererBase } from "../rendererBase";
import { RenderScene } from "../scene/renderScene";
import { WebGL2Renderer } from "../webgl2Renderer";
import { createTestGL, type TestContextOptions, throwOnGLError } from "./testContext";

export type Point = readonly [x: number, y: number, z: number];

interface Lens {
  readonly fov?: number;
  readonly halfHeight?: number;
  readonly near?: number;
  readonly far?: number;
}

/** Multiplies the sides of the images in `e2e/shots/`. Set `VITE_SHOT_SCALE` to 2 or more to judge them by eye. */
export const SHOT_SCALE = Number(import.meta.env.VITE_SHOT_SCALE ?? 1);

/** RGBA bytes, bottom row first. */
export class TestImage {
  constructor(
    readonly data: Uint8Array,
    readonly width: number,
    readonly height: number,
  ) {}

  /** From the bottom left; the middle by default. */
  at(x = this.width >> 1, y = this.height >> 1): number[] {
    const start = 4 * (y * this.width + x);
    return [...this.data.subarray(start, start + 4)];
  }

  /** With another image of the same size to its right. */
  beside(right: TestImage): TestImage {
    const row = 4 * this.width;
    const data = new Uint8Array(2 * this.data.length);
    for (let y = 0; y < this.height; y++) {
      data.set(this.data.subarray(y * row, (y + 1) * row), 2 * y * row);
      data.set(right.data.subarray(y * row, (y + 1) * row), (2 * y + 1) * row);
    }
    return new TestImage(data, 2 * this.width, this.height);
  }

  /** Writes `e2e/shots/<name>.png`, to be looked at. */
  async save(name: string): Promise<void> {
    const { width, height } = this;
    const image = new ImageData(width, height);
    for (let y = 0; y < height; y++) {
      image.data.set(this.data.subarray(4 * width * y, 4 * width * (y + 1)), 4 * width * (height - 1 - y));
    }
    const canvas = Object.assign(document.createElement("canvas"), { width, height });
    canvas.getContext("2d")!.putImageData(image, 0, 0);
    await commands.writeFile(`e2e/shots/${name}.png`, canvas.toDataURL().split(",")[1], "base64");
  }
}

/** Creates a renderer whose assets load and whose log fails the test on any error. */
export function createTestRenderer(options: TestContextOptions = {}): WebGL2Renderer {
  new AppContext({ origin: "", assetsPath: "/zintara/assets" });
  const gl = createTestGL(options) as WebGL2RenderingContext;
  new RenderLog(false);
  const renderer = new WebGL2Renderer(gl, () => {});
  new RenderLog();
  return renderer;
}

/**
 * A scene for tests: add things, aim the camera, render. FXAA is off. Stages are cheap and renderers are not, so the
 * tests of a file share one renderer.
 */
export class TestStage {
  readonly settings = new RendererSettings();
  readonly viewport = new RenderViewport();
  readonly renderScene = new RenderScene();
  private readonly producers: ((scene: RenderScene) => void)[] = [];
  private meshCount = 0;

  /** Looks straight down on the origin from a height of 500. */
  constructor(
    readonly renderer: RendererBase,
    width = 64,
    height = width,
  ) {
    this.settings.twoRendererSettings.renderSettings.FXAA = false;
    this.resize(width, height);
    this.lookAt([0, 0, 500]);
  }

  /** Aim the camera afterwards, if the aspect changes. */
  resize(width: number, height: number): void {
    const { canvasSize, resolution, internalResolution } = this.viewport;
    for (const size of [canvasSize, resolution, internalResolution]) size.set(width, height);
  }

  /** With a half height, the camera is orthographic. */
  lookAt(eye: Point, target: Point = [0, 0, 0], lens: Lens = {}): this {
    const { viewport } = this;
    const { fov = 45, halfHeight: half, near = 1, far = 20000 } = lens;
    const aspect = viewport.resolution.x / viewport.resolution.y || 1;
    const camera = half
      ? new OrthographicCamera(-half * aspect, half * aspect, half, -half, near, far)
      : new PerspectiveCamera(fov, aspect, near, far);
    if (eye[0] !== target[0] || eye[1] !== target[1]) camera.up.set(0, 0, 1);
    camera.position.set(...eye);
    camera.lookAt(...target);
    camera.updateMatrixWorld();
    Object.assign(viewport, { clipNear: near, clipFar: far });
    viewport.viewMatrix.copy(camera.matrixWorldInverse);
    viewport.projMatrix.copy(camera.projectionMatrix);
    return this;
  }

  /** A scene object, or a function that files tasks. */
  add(producer: Plugin | ((scene: RenderScene) => void)): this {
    const isObject = typeof producer !== "function";
    this.producers.push(
      isObject ? (scene) => producer.collectRenderTasks(scene, new Matrix4(), null) : producer,
    );
    return this;
  }

  addMesh(
    geometry: Geometry,
    facesMaterial: MaterialInterface | null,
    at: Point | Matrix4 = [0, 0, 0],
    more: Partial<MeshTask> = {},
  ) {
    const matrix = at instanceof Matrix4 ? at : new Matrix4().setPosition(new Vector3(...at));
    const id = `mesh${this.meshCount++}`;
    const fields = { facesMaterial, geometryInstanceId: id, objectID: id, ssr: true, ...more };
    return this.add((scene) => scene.addMeshTask(Object.assign(beginMeshTask(matrix, geometry), fields)));
  }

  /** Lights the scene with an image at full intensity, without its shadow, and waits until that is ready. */
  async setEnvironment(image: HDRImage): Promise<void> {
    Object.assign(this.settings.background.hdrOptions, {
      hdrImage: image,
      intensity: 1,
      shadowIntensitySingle: 0,
    });
    await this.renderer.cacheCubemap(image);
  }

  collect(): SceneView {
    const { renderScene, viewport, settings } = this;
    renderScene.init({ renderModeActive: true });
    for (const produce of this.producers) produce(renderScene);
    renderScene.glScene.process();
    return { scene: renderScene.glScene, viewport, settings };
  }

  /** One frame; without an output unless the request names one. */
  draw(request: Partial<RenderRequest> = {}): void {
    this.renderer.render({ ...this.collect(), ...request });
  }

  /** One frame, read back. Throws on any WebGL error. */
  render(request: Partial<RenderRequest> = {}): TestImage {
    const { x: width, y: height } = this.viewport.internalResolution;
    this.draw({ toReadback: true, ...request });
    const data = this.renderer.readImageData(request.thumbnail ?? false, { x: 0, y: 0, width, height });
    throwOnGLError(this.renderer.webGL.gl);
    return new TestImage(data, width, height);
  }

  /** The mean of jittered still frames, after some that let the history and the transparent layers settle. */
  async renderStill(frames = 20, warmUpFrames = 2): Promise<TestImage> {
    if (warmUpFrames === 0) this.draw(); // starts the sum anew
    for (let i = 0; i < warmUpFrames; i++) await this.nextFrame();
    for (let i = 1; i < frames; i++) this.draw({ staticScene: true, accumulate: true });
    return this.render({ staticScene: true, accumulate: true });
  }

  /** Renders, and lets the results of the frame's queries arrive. */
  async nextFrame(): Promise<TestImage> {
    const image = this.render({ staticScene: true });
    await new Promise((resolve) => setTimeout(resolve, 20));
    return image;
  }
}

/** An environment from a function of the image position, where v = 0 is the zenith. */
export async function createEnvironment(
  shade: (u: number, v: number) => Point,
  width = 64,
): Promise<HDRImage> {
  const height = width / 2;
  const data = new Float32Array(4 * width * height);
  for (let i = 0; i < width * height; i++) {
    data.set(shade(((i % width) + 0.5) / width, (Math.floor(i / width) + 0.5) / height), 4 * i);
  }
  const file = new Blob([saveHDR(encodeRGBEImage({ data, width, height }))]);
  return new HDRImage(await createHDRZip({ file, name: "environment", extension: "hdr" }));
}

/** One of the sample files, scaled down to a width that software rendering filters quickly. */
export async function loadSampleEnvironment(name: string, width = 128 * SHOT_SCALE): Promise<HDRImage> {
  const file = await readSampleFile(`environments/${name}.hdr`);
  return new HDRImage(await createHDRZip({ file, name, extension: "hdr" }), name, null, width);
}
