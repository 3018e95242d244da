/*
 * Draws the same grid of objects with this engine's renderer and with three, and turns timings and
 * recorded GL calls into pairs of name and value. Both sides take positions, looks, geometries and
 * the camera from the same helpers, so that the renderers are what differs. createOurs and
 * createTheirs both offer a move and a draw, which race calls in turns. The exported functions
 * build their own contexts and report ratios, in which a value below 1 means that ours is faster.
 */
import * as three from "three";
import { Matrix4, Vector3 } from "../../engine/core/math";
import { AppContext } from "../../engine/core/settings/appContext";
import { UV_TYPE } from "../../engine/geometry/geometry";
import { RendererSettings } from "../../engine/library/settings/rendererSettings";
import { RenderViewport } from "../../engine/render/frame/renderViewport";
import { RenderLog } from "../../engine/render/gl/renderLog";
import { FRAME_PASSES } from "../../engine/render/pipeline/framePasses";
import { RenderScene } from "../../engine/render/scene/renderScene";
import { GLRecorder } from "../../engine/render/testing/glRecorder";
import { box, pbr, type RGB, sphere } from "../../engine/render/testing/testModels";
import { WebGL2Renderer } from "../../engine/render/webgl2Renderer";
import { DirectionalLight } from "../../engine/scene/lights/directionalLight";
import { PointLight } from "../../engine/scene/lights/pointLight";
import { BufferObject } from "../../engine/scene/meshes/bufferObject";
import { median } from "../support/median";

// The same scene in our renderer and in three's, in one page: a grid of objects that are all in view.

interface Setup {
  readonly objects: number;
  /** Of the square canvas. */
  readonly size: number;
  /**
   * Called once for each of the geometries of a contender, so they have separate arrays although
   * their shapes are equal.
   */
  readonly createGeometry: () => ReturnType<typeof box>;
}

interface Contender {
  readonly gl: WebGL2RenderingContext;
  move(time: number): void;
  draw(): void;
}

/**
 * Objects pick both by remainder: with 5,000 objects, each material serves 100 of them and each
 * geometry 50.
 */
const MATERIAL_COUNT = 50;
const GEOMETRY_COUNT = 100;
const SPACING = 100;

/**
 * Material 10, for example, gets the colour (0.2, 0.5, 0.8), roughness 0.2 + 3 / 10 = 0.5 and
 * metalness 0. Roughness stays between 0.2 and 0.8.
 */
const getLook = (i: number) => ({
  color: [i / MATERIAL_COUNT, 0.5, 1 - i / MATERIAL_COUNT] as RGB,
  roughness: 0.2 + (i % 7) / 10,
  metalness: i % 2,
});

function getPosition({ objects }: Setup, i: number, time: number, target = new Vector3()): Vector3 {
  // Rounded up so that the square has room for all: 200 objects give a side of 15, with columns
  // from -7 to 7, and object 0 stands at x = y = -700. The last rows may stay empty.
  const side = Math.ceil(Math.sqrt(objects));
  const [x, y] = [(i % side) - (side - 1) / 2, Math.floor(i / side) - (side - 1) / 2];
  return target.set(x * SPACING, y * SPACING, 20 * Math.sin(i + time));
}

function createCamera({ objects }: Setup): three.PerspectiveCamera {
  const camera = new three.PerspectiveCamera(45, 1, 1, 20000);
  // The distance grows with the side of the grid. For 200 objects it is about 1,838, where a 45°
  // camera sees about 761 to each side of the centre, while the outermost centres lie at 700.
  camera.position.z = 1.3 * SPACING * Math.sqrt(objects);
  // This also fills matrixWorldInverse, which createOurs hands to its viewport. Three's renderer
  // would update it by itself, but ours never passes through that.
  camera.updateMatrixWorld();
  return camera;
}

function createContext({ size }: Setup): WebGL2RenderingContext {
  const canvas = Object.assign(document.createElement("canvas"), { width: size, height: size });
  // The first call fixes the attributes of a canvas. Both contenders get their context here, so
  // neither draws to a multisampled canvas.
  return canvas.getContext("webgl2", { antialias: false })!;
}

async function createOurs(setup: Setup, gl = createContext(setup)) {
  new AppContext({ origin: "", assetsPath: "/assets" });
  new RenderLog(false);
  const renderer = new WebGL2Renderer(gl, () => {});
  // Awaited so that this loading can't fall into the measured frames.
  await renderer.ltcLoadPromise;
  const materials = Array.from({ length: MATERIAL_COUNT }, (_, i) => pbr(getLook(i)));
  const geometries = Array.from({ length: GEOMETRY_COUNT }, setup.createGeometry);
  const meshes = Array.from({ length: setup.objects }, (_, i) => {
    const mesh = new BufferObject(geometries[i % GEOMETRY_COUNT]);
    mesh.addMaterialToList(null, materials[i % MATERIAL_COUNT], true);
    mesh.setActiveMaterial(null, materials[i % MATERIAL_COUNT]);
    return mesh;
  });
  const objects = [...meshes, new DirectionalLight(), new PointLight()];

  const [settings, viewport, camera] = [new RendererSettings(), new RenderViewport(), createCamera(setup)];
  // Three's side draws without such a pass, so ours leaves it out too.
  settings.twoRendererSettings.renderSettings.FXAA = false;
  for (const size of [viewport.canvasSize, viewport.resolution, viewport.internalResolution])
    size.setScalar(setup.size);
  viewport.viewMatrix = camera.matrixWorldInverse;
  viewport.projMatrix = camera.projectionMatrix;
  const [scene, identity, position] = [new RenderScene(), new Matrix4(), new Vector3()];
  return {
    gl,
    renderer,
    move(time: number) {
      // One vector is overwritten for each object, which spares an allocation per object in a loop
      // that is itself timed.
      for (let i = 0; i < meshes.length; i++) meshes[i].changePosition(getPosition(setup, i, time, position));
    },
    draw() {
      // The tasks are collected anew for each frame: init comes first, then each object adds its
      // tasks, then process runs on the result, and only then is it rendered. All four steps count
      // as script time.
      scene.init({ renderModeActive: true });
      for (const object of objects) object.collectRenderTasks(scene, identity, null);
      scene.glScene.process();
      renderer.render({ scene: scene.glScene, viewport, settings, toScreen: true });
    },
  };
}

function createTheirs(setup: Setup): Contender {
  const gl = createContext(setup);
  const renderer = new three.WebGLRenderer({ canvas: gl.canvas, context: gl });
  const materials = Array.from({ length: MATERIAL_COUNT }, (_, i) => {
    const { color, ...look } = getLook(i);
    return new three.MeshStandardMaterial({ color: new three.Color(...color), ...look });
  });
  const geometries = Array.from({ length: GEOMETRY_COUNT }, () => {
    const { vertices, normals, uvs } = setup.createGeometry();
    return new three.BufferGeometry()
      .setAttribute("position", new three.BufferAttribute(vertices, 3))
      .setAttribute("normal", new three.BufferAttribute(normals!, 3))
      .setAttribute("uv", new three.BufferAttribute(uvs.get(UV_TYPE.TEXCOORD0)!, 2));
  });
  const meshes = Array.from(
    { length: setup.objects },
    (_, i) => new three.Mesh(geometries[i % GEOMETRY_COUNT], materials[i % MATERIAL_COUNT]),
  );
  const scene = new three.Scene().add(...meshes, new three.DirectionalLight(), new three.PointLight());
  scene.background = new three.Color(0xefefef);
  const camera = createCamera(setup);
  return {
    gl,
    move(time) {
      // Writes straight into the position of the mesh; three rebuilds the matrices from it during
      // render.
      for (let i = 0; i < meshes.length; i++) getPosition(setup, i, time, meshes[i].position);
    },
    draw: () => renderer.render(scene, camera),
  };
}

/** Reading a pixel waits for all that was drawn; `finish` doesn't. */
function waitForGPU(gl: WebGL2RenderingContext): void {
  // A renderer may remember what it bound last and skip binding it again, so the binding found
  // here is put back after the read from the canvas.
  const bound = gl.getParameter(gl.READ_FRAMEBUFFER_BINDING);
  gl.bindFramebuffer(gl.READ_FRAMEBUFFER, null);
  gl.readPixels(0, 0, 1, 1, gl.RGBA, gl.UNSIGNED_BYTE, new Uint8Array(4));
  gl.bindFramebuffer(gl.READ_FRAMEBUFFER, bound);
}

/** The median milliseconds of each contender, which take turns. The first third of the frames warms up. */
function race(
  contenders: readonly Contender[],
  frames: number,
  options: { moving?: boolean; withGPU?: boolean },
) {
  const times = contenders.map((): number[] => []);
  // Places the objects even if they don't move later; without it they would all lie at the origin.
  for (const contender of contenders) contender.move(0);
  for (let frame = 0; frame < frames; frame++) {
    for (const [i, contender] of contenders.entries()) {
      const start = performance.now();
      if (options.moving) contender.move(frame);
      contender.draw();
      if (options.withGPU) waitForGPU(contender.gl);
      times[i].push(performance.now() - start);
      // Outside the measured span: it drains the queue, so that the GPU work of one contender
      // doesn't run into the time of the other.
      waitForGPU(contender.gl);
    }
  }
  // Of 90 frames the first 30 are dropped and the median is taken of 60; of 30 frames, 20 are
  // left.
  return times.map((all) => median(all.slice(frames / 3)));
}

/**
 * For 12 ms and 10 ms this gives "1.20 (12.0 ms against 10.0 ms)".
 */
const describe = ([ours, theirs]: number[]) =>
  `${(ours / theirs).toFixed(2)} (${ours.toFixed(1)} ms against ${theirs.toFixed(1)} ms)`;

export async function measureScriptTime(): Promise<string[][]> {
  // The tiny canvas keeps the pixel work low, since only the script is of interest here.
  const setup = { objects: 5000, size: 64, createGeometry: () => box(60) };
  const contenders = [await createOurs(setup), createTheirs(setup)];
  // Both races use the same contenders; the second begins by putting them back to time 0.
  return [false, true].map((moving) => [
    `script time with 5,000 objects against three, ${moving ? "moving" : "still"}`,
    describe(race(contenders, 90, { moving })),
  ]);
}

const FRAME_SETUP = { objects: 200, size: 768, createGeometry: () => sphere(45) };

export async function measureFrameTime(): Promise<string[][]> {
  const ours = await createOurs(FRAME_SETUP);
  const ratio = describe(race([ours, createTheirs(FRAME_SETUP)], 30, { withGPU: true }));

  const costs = new Map<string, number[]>();
  // Installed after the race, because the wait after each pass would slow the frames down. Calling
  // draw on the original pass keeps its own this. As each pass is drained separately, the costs
  // need not add up to the frame time above.
  ours.renderer.framePasses = FRAME_PASSES.map((pass) => ({
    ...pass,
    draw(frame) {
      const start = performance.now();
      pass.draw(frame);
      waitForGPU(ours.gl);
      costs.set(pass.name, [...(costs.get(pass.name) ?? []), performance.now() - start]);
    },
  }));
  // No frames are dropped here; the median keeps a few slow first ones from counting.
  for (let frame = 0; frame < 15; frame++) ours.draw();
  // A Map keeps the order of insertion, so the passes are listed in the order in which they first
  // drew.
  const passes = [...costs].map(([name, times]) => [`  of which ${name}`, `${median(times).toFixed(1)} ms`]);
  return [["frame time with 200 objects against three", ratio], ...passes];
}

export async function measureWaste(): Promise<string[][]> {
  const gl = createContext(FRAME_SETUP);
  // Made before the renderer receives the context, so that it is in place while the renderer sets
  // itself up.
  const recorder = new GLRecorder(gl);
  const ours = await createOurs(FRAME_SETUP, gl);
  ours.move(0);
  ours.draw();
  // The first draw bears the cost of what is built and uploaded once. Counting starts over after
  // it, and nothing moves in between, so the second draw shows what an unchanged frame still
  // sends.
  recorder.resetCounts();
  ours.draw();
  return [
    ["calls that repeat the current state", `${recorder.repeatedCalls.length}`],
    ["bytes uploaded in an unchanged frame", `${recorder.uploadedBytes}`],
  ];
}
