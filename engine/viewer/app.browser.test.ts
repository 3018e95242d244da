/*
 * Runs the whole viewer in a real browser, from opening an archive to releasing everything it
 * held. The tests build a scene, open it in a test app, wait for it to come to rest, and then
 * judge it by the colour of single pixels, by counts of frames and calls, or by what is left in
 * memory. Two last tests look at links opened by a project and at the undo history of an editor.
 * Several replace browser functions by spies, and the moment at which a spy is installed, cleared
 * or restored is part of what is tested.
 */
import { describe, expect, it, onTestFinished, vi } from "vitest";
import { sleep } from "../../shared/sleep";
import { resourceViewToOldView } from "../api/records/shareView";
import { Color, Vector3 } from "../core/math";
import { QeltTime } from "../core/qeltTime";
import { UndoRedo } from "../core/undoRedo";
import { Variable } from "../expressions/variable";
import { Interaction } from "../interactions/model/interaction";
import { InteractionAction } from "../interactions/model/interactionAction";
import { InteractionTrigger } from "../interactions/model/interactionTrigger";
import { ref, timing } from "../interactions/testing/testParts";
import { RenderImageOptions } from "../library/settings/renderImageOptions";
import { buildEveryKind } from "../loading/testing/everyKind";
import { TestProject } from "../loading/testing/testProject";
import { BackgroundType } from "../materials/environment/bgOptions";
import { HDRImage } from "../materials/environment/hdrImage";
import type { MaterialPBR } from "../materials/materialPbr";
import { LinearCloner } from "../modifiers/cloners/linearCloner";
import { cubeAt, wrap } from "../modifiers/testing/testModifiers";
import { GaussianSplatObject } from "../objects/splats/gaussianSplatObject";
import { allocateSplats } from "../objects/splats/splatData";
import { glowing } from "../render/testing/testModels";
import { createEnvironment } from "../render/testing/testRenderer";
import { ObjectSwitcher } from "../scene/groups/objectSwitcher";
import { Sound } from "../textures/sound";
import { Customizer } from "../ui/model/widgets/customizer";
import { nextFrame, TestApp, toArchive } from "./testing/testApp";
import { sendCommand } from "./testing/testInput";
import { colorName, TestScene } from "./testing/testScene";

/**
 * A point near the top of the canvas, where the scene shows its background. The canvas is 160
 * pixels wide.
 */
const SKY = { x: 80, y: 10 };
/**
 * Looks up the positions at the time of the call, so it also works after the camera or the size
 * has changed.
 */
const colors = (viewer: TestApp) =>
  [viewer.locate("Red"), viewer.locate("Green"), SKY].map((at) => colorName(viewer.pixel(at)));
/**
 * The scene as it should look: the red object, the green one and the blue background, in the order
 * of `colors`.
 */
const DRAWN = ["red", "green", "blue"];

/** 8-bit mono. */
function createSilentWave(seconds = 1): Blob {
  // One byte per sample, so the length in bytes equals the number of samples: 8000 for one second.
  const rate = 8000;
  const length = seconds * rate;
  // These arrays fill the 16 bytes announced for the format: PCM and one channel, then samples and
  // bytes per second, which are equal here, then bytes and bits per sample. They are split by
  // width because one typed array can't mix 16 and 32 bits.
  const format = [new Uint16Array([1, 1]), new Uint32Array([rate, rate]), new Uint16Array([1, 8])];
  // Sizes are 32-bit fields. The first one is 36 + length, as it counts what follows it: 4 bytes
  // of "WAVE", 24 of the format chunk, 8 of the data header, and the samples.
  const size = (bytes: number) => new Uint32Array([bytes]);
  return new Blob([
    "RIFF",
    size(36 + length),
    "WAVEfmt ",
    size(16),
    ...format,
    "data",
    size(length),
    new Uint8Array(length).fill(128),
  ]);
}

describe("frames", () => {
  it("draws an archive, refines the image and then does nothing at all", async () => {
    const viewer = await TestApp.open(new TestScene());
    const { renderer, library } = viewer.app;
    await viewer.rest();
    expect(colors(viewer)).toEqual(DRAWN);
    // Well left of the middle, 80, which shows that the image isn't mirrored or collapsed to its
    // centre.
    expect(viewer.locate("Red").x).toBeLessThan(60);

    // Spied on only after the viewer has come to rest, so a single call during the next 300 ms
    // means that something still runs.
    const requestFrame = vi.spyOn(window, "requestAnimationFrame");
    await sleep(300);
    expect(requestFrame).not.toHaveBeenCalled();
    requestFrame.mockRestore();

    // The counts below are exact, so the performance check is held at one answer instead of
    // depending on the speed of the machine.
    renderer.resolution.checkPerformance = () => false;
    // A plain request leads to 4 frames more than `requestRender(0)`, 24 against 20. Changing a
    // setting must have the same effect as a plain request, without anyone asking for a frame.
    for (const [request, frames] of [
      [() => renderer.requestRender(), 24],
      [() => renderer.requestRender(0), 20],
      [() => Object.assign(library.rendererSettings.background, { backgroundColor: new Color(1, 0, 0) }), 24],
      [() => Object.assign(library.rendererSettings.postprocessOptions.vignette, { radius: 0.5 }), 24],
    ] as const) {
      // Reset before the request, so that no frame of the request is missed.
      viewer.frames = 0;
      request();
      await viewer.rest();
      expect(viewer.frames).toBe(frames);
    }
  });

  it("surrounds a scene with another environment's pixels when its own can't be read", async () => {
    const viewer = await TestApp.open(new TestScene());
    const { background } = viewer.app.library.rendererSettings;
    // Eight zero bytes hold no image, which makes this the environment that can't be read.
    const unreadable = new HDRImage(new Uint8Array(8));
    background.hdrOptions.hdrImage = unreadable;
    background.type = BackgroundType.HDR_ENVIRONMENT;
    await viewer.rest();
    // Rules out that the sky was green from the start, which would make the last check worthless.
    expect(colorName(viewer.pixel(SKY))).not.toBe("green");
    const other = await createEnvironment(() => [0, 8, 0]);
    await other.load();
    // The project's own image object stays in place and takes over the pixels, so the settings
    // needn't be changed again.
    unreadable.borrowPixels(other);
    await expect.poll(() => colorName(viewer.pixel(SKY))).toBe("green");
  });

  it("keeps the clock and on-update interactions running, once per display frame, only while there are any", async () => {
    const scene = new TestScene();
    // An interaction on every update is the reason for this otherwise still scene to keep its loop
    // running.
    scene.on("ON_UPDATE", null, new InteractionAction("VISIBILITY_TOGGLE", ref("PLUGIN", scene.red)));
    const { app } = await TestApp.open(scene);
    const update = vi.spyOn(app.interactionsController, "applyInteractionsOnUpdate");
    await nextFrame();
    // Counting starts just after a frame, so that five awaited frames mean exactly five calls.
    update.mockClear();
    for (let i = 0; i < 5; i++) await nextFrame();
    expect(update).toHaveBeenCalledTimes(5);
    // The clock must move, and even a slow frame may not report more than a quarter of a second.
    expect(QeltTime.deltaTime).toBeGreaterThan(0.001);
    expect(QeltTime.deltaTime).toBeLessThanOrEqual(0.25);
    // This was the only interaction on updates. Once it is disabled the loop has no more reason to
    // run.
    app.library.interactions.getAll()[0].setStateField("disable", true);
    await expect.poll(() => app.renderer.loop.isAtRest).toBe(true);
  });

  it("follows its host's size and keeps the framed width in view", async () => {
    const viewer = await TestApp.open(new TestScene());
    await viewer.settle();
    // The position as a share of the width, so that it can be compared between canvases of 160 and
    // 81 pixels.
    const share = viewer.locate("Red").x / 160;
    // A fractional width shows the rounding: 80.5 has to become 81.
    viewer.host.style.width = "80.5px";
    await expect.poll(() => viewer.app.renderer.canvas.width).toBe(81);
    // One digit of precision allows a difference below 0.05 of the width, about 4 pixels.
    expect(viewer.locate("Red").x / 81).toBeCloseTo(share, 1);
  });

  it("stays sharp when its window moves to a screen of another pixel ratio, and then does nothing again", async () => {
    // Has to be installed before the viewer opens, since the test later needs the media queries
    // that the viewer itself created.
    const matchMedia = vi.spyOn(window, "matchMedia");
    const viewer = await TestApp.open(new TestScene());
    const { canvas, loop } = viewer.app.renderer;
    await viewer.rest();
    // The emulated screen belongs to the browser, not to the viewer, and would affect the tests
    // that follow.
    onTestFinished(async () => {
      matchMedia.mockRestore();
      await sendCommand("Emulation.clearDeviceMetricsOverride");
    });
    for (const deviceScaleFactor of [2, 3]) {
      // Zero for width and height leaves the real size as it is, so that only the pixel ratio
      // changes.
      const metrics = { width: 0, height: 0, deviceScaleFactor, mobile: false };
      await sendCommand("Emulation.setDeviceMetricsOverride", metrics);
      expect(devicePixelRatio).toBe(deviceScaleFactor);
      // Takes the latest query, as the one from before the previous change may no longer be in use
      // in the second round.
      matchMedia.mock.results.at(-1)?.value.dispatchEvent(new Event("change")); // missing for an emulated screen
      // 160 CSS pixels make 320 and then 480 device pixels.
      await expect.poll(() => canvas.width).toBe(160 * deviceScaleFactor);
      // A listener that kept asking for frames would show up here.
      await expect.poll(() => loop.isAtRest).toBe(true);
    }
  });

  it("draws for a surface of the host, which gives it its size and shows its cursor", async () => {
    const viewer = await TestApp.open(new TestScene());
    const { renderer } = viewer.app;
    // Half as high as wide, and of another size than the canvas had, so that the numbers below can
    // only come from the surface.
    const surface = renderer.getCanvasContainer().appendChild(document.createElement("div"));
    surface.style.cssText = "position: absolute; width: 100px; height: 50px";
    const presented: number[] = [];
    // Set before the surface is known, so the surface must take over a cursor that is already
    // active.
    renderer.setCursor("grabbing");
    renderer.setSharedSurfaceInputElement(surface);
    // A `function`, not an arrow, because the presenter reads the renderer from `this`.
    renderer.setSharedSurfacePresenter(function () {
      presented.push(this.getWebGL().drawingBufferWidth);
    });
    renderer.render();
    // The second frame has to notice the foreign size and restore 100; a renderer that trusted its
    // remembered size would present 7.
    renderer.canvas.width = 7; // as a host that draws with the same context may
    renderer.render();
    expect(presented).toEqual([100, 100]);
    const { gl } = renderer;
    // Changes the state behind the renderer's back, as other code on the same context may. Asking
    // for the texture cache has to reset it, or the next upload would be upside down.
    gl.pixelStorei(gl.UNPACK_FLIP_Y_WEBGL, true);
    renderer.getTextureCache(); // for uploads between frames
    expect(gl.getParameter(gl.UNPACK_FLIP_Y_WEBGL)).toBe(false);
    // 100 by 50 gives an aspect of 2.
    expect([renderer.getCanvasRect().height, renderer.getCameraAspectFromMainViewport()]).toEqual([50, 2]);
    expect([renderer.getSharedSurfaceInputElement()?.className, renderer.canvas.className]).toEqual([
      "grabbing",
      "active",
    ]);
  });

  it("hibernates while the page is hidden, and goes on with the frames it owes", async () => {
    const viewer = await TestApp.open(new TestScene(), { hibernationPolicy: "auto" });
    const { renderer } = viewer.app;
    await viewer.settle();
    // Measured after settling, when the render targets are allocated, to have something to compare
    // with.
    const memory = renderer.glRenderer?.getRenderTargetMemory() ?? 0;
    dispatchEvent(new Event("pagehide"));
    // Asked for while hidden: the request must be remembered but not carried out.
    renderer.requestRender();
    viewer.frames = 0;
    await sleep(150);
    // No frame was drawn and the loop is at rest, yet the 4 requested renders are still owed.
    expect([viewer.frames, renderer.loop.isAtRest, renderer.getNumRequestedRenders()]).toEqual([0, true, 4]);
    expect(renderer.glRenderer?.getRenderTargetMemory()).toBeLessThan(memory);
    dispatchEvent(new Event("pageshow"));
    await viewer.settle();
    // The released targets have to be made anew before this image can be right.
    expect(colors(viewer)).toEqual(DRAWN);
  });

  it("draws with WebGL 1 where the canvas gives no other context", async () => {
    // Keeps the real function, since calling the prototype's from inside the mock would call the
    // mock again.
    const { getContext } = HTMLCanvasElement.prototype;
    const spy = vi.spyOn(HTMLCanvasElement.prototype, "getContext").mockImplementation(function (
      this: HTMLCanvasElement,
      ...request
    ) {
      // Null is what a browser returns for a context type it doesn't offer; other types go through
      // to the real function.
      return request[0] === "webgl2" ? null : getContext.apply(this, request);
    });
    // Restored whether or not opening succeeds, or later tests would get no WebGL 2 either.
    const viewer = await TestApp.open(new TestScene()).finally(() => spy.mockRestore());
    expect([viewer.app.renderer.gl instanceof WebGLRenderingContext, ...colors(viewer)]).toEqual([
      true,
      ...DRAWN,
    ]);
  });

  it("survives the loss of its context", async () => {
    const viewer = await TestApp.open(new TestScene());
    const { renderer } = viewer.app;
    const reports: boolean[] = [];
    // Connected before the loss, so that both reports are caught.
    renderer.sigContextLost.connect((isLost) => reports.push(isLost));
    const context = renderer.gl.getExtension("WEBGL_lose_context");
    context?.loseContext();
    // Input while there is no context must not throw, and the viewer must still come to rest.
    await viewer.input.click(SKY);
    await viewer.rest();
    context?.restoreContext();
    // One report for the loss and one for the return, in that order and without repeats.
    await expect.poll(() => reports).toEqual([true, false]);
    await viewer.settle();
    expect(colors(viewer)).toEqual(DRAWN);
    await viewer.input.click(viewer.locate("Red"));
    // Picking has to work again too, not just drawing.
    expect(viewer.app.highlightedSet.getLastAddedObject()?.getName()).toBe("Red");
  });

  it("renders still images, top row first, also of glass and splats that no frame has shown", async () => {
    const scene = new TestScene();
    // Raised by 90, to appear in the upper half of the image. The splat below goes to -90.
    scene.red.setPosition(new Vector3(0, 0, 90));
    const viewer = await TestApp.open(scene);
    const { app } = viewer;
    await viewer.rest(); // the renderer has learned that nothing is transparent
    // Makes the object slightly transparent after the renderer has found none that is, so the
    // still image has to find that out for itself.
    (viewer.get("Red").getActiveMaterial() as MaterialPBR).opacityExp.cachedValue = 0.95;
    const splats = allocateSplats(1);
    splats.positions.set([0, 0, -90]);
    // Splat scales are stored as logarithms, so this stands for a size of 20.
    splats.scales.fill(Math.log(20));
    splats.rotations.set([1, 0, 0, 0]);
    splats.colors.set([0, 255, 0, 255]);
    const cloud = new GaussianSplatObject("Moss");
    cloud.setSplatData(splats);
    app.library.add(cloud);
    // A copy, so that changing the aspect leaves the viewer's own camera alone.
    const camera = app.orbitControls.getCamera().cloneWithParent();
    camera.setAspect(1.5);
    // 40 pixels of height at an aspect of 1.5 give the width of 60 checked below.
    const { blob, canvas } = app.renderer.renderToImage({ options: new RenderImageOptions(camera, 40) });
    // Column 30 is the middle. Rows 7 and 33 lie on either side of the centre, so an image stored
    // bottom row first would swap red and green.
    const at = (y: number) => colorName([...(canvas.getContext("2d")?.getImageData(30, y, 1, 1).data ?? [])]);
    expect([blob.type, (await createImageBitmap(blob)).width, at(7), at(33)]).toEqual([
      "image/png",
      60,
      "red",
      "green",
    ]);
  });
});

describe("loading", () => {
  it("runs on-load interactions once, and flies to the cameras of actions and variants", async () => {
    const scene = new TestScene();
    const side = scene.addCamera("Side", new Vector3(400, 0, 0));
    const views = scene.add(new ObjectSwitcher(), "Views");
    for (const [name, x] of [
      ["Left", -300],
      ["Right", 200],
    ] as const) {
      scene.library.move(scene.addCamera(name, new Vector3(x, 0, 0)), null, null, views);
    }
    // The other variant is active at first, so choosing "Left" later is a real change.
    views.setActiveChildId(scene.get("Right").databaseId);
    const fly = new InteractionAction("CAMERAS", ref("CAMERA", side), timing(0.2));
    scene.on("ON_LOAD", null, new InteractionAction("VISIBILITY_TOGGLE", ref("PLUGIN", scene.red)), fly);
    const viewer = await TestApp.open(scene);
    // Reads where the camera is headed according to its view data. The three cameras differ in x,
    // so this one number tells them apart.
    const eye = () => viewer.app.renderer.viewport.camera.getTargetViewData().position.x;
    await viewer.settle();
    // A toggle shows how often it ran: after a second run the object would be visible again. 400
    // is the camera of the action, not the 200 of the active variant.
    expect([viewer.get("Red").isVisible(), Math.round(eye())]).toEqual([false, 400]);
    viewer.app.api.setConfigurationState({ state: [{ variant: "Views", active_object: "Left" }] });
    await viewer.settle();
    expect(eye()).toBeCloseTo(-300);
  });

  it("keeps the materials that only interactions use, and renders swatches under the project's environment", async () => {
    const scene = new TestScene();
    // No object wears this material. Only the action below refers to it, so a loader that dropped
    // unused materials would break the click.
    const spare = glowing([0, 1, 0]);
    scene.library.materials.add(spare, null, true);
    // A dim grey environment, so that green in the swatch has to come from the material.
    scene.library.rendererSettings.background.hdrOptions.hdrImage = await createEnvironment(() => [
      0.1, 0.1, 0.1,
    ]);
    const red = ref("PLUGIN", scene.red);
    scene.on(
      "ON_CLICK",
      red,
      new InteractionAction("MATERIAL_SWITCHER_SPECIFIED", red, { material: ref("MATERIAL", spare) }),
    );
    const viewer = await TestApp.open(scene);
    await viewer.settle();
    await viewer.input.click(viewer.locate("Red"));
    await viewer.settle();
    // The first object has changed from red to green, while the others are as before.
    expect(colors(viewer)).toEqual(["green", "green", "blue"]);
    const { canvas } = await viewer.app.materialThumbnailer.createRender(spare);
    expect(colorName([...(canvas.getContext("2d")?.getImageData(40, 40, 1, 1).data ?? [])])).toBe("green");
  });

  it("frames a dropped model, and rejects a broken archive without breaking", async () => {
    const viewer = new TestApp();
    const { app } = viewer;
    // The app opens an initial project first. The broken file comes next, and the drop afterwards
    // shows that the failure left the app usable.
    await app.loadProject();
    await expect(app.loadExternalProject({ files: new File(["junk"], "a.qelt3") })).rejects.toThrow(
      "something wrong with your file",
    );
    const dataTransfer = new DataTransfer();
    // A single triangle around x = 1000, far from the origin, which would be out of view if the
    // camera didn't move to it.
    dataTransfer.items.add(new File(["v 900 0 0\nv 1100 0 0\nv 1000 200 0\nf 1 2 3\n"], "triangle.obj"));
    // Dispatched on the canvas and bubbling, as a real drop would be, so it reaches listeners on
    // the elements around it.
    app.renderer.canvas.dispatchEvent(new DragEvent("drop", { dataTransfer, bubbles: true }));
    await expect.poll(() => app.library.objects.length).toBe(1);
    await viewer.settle();
    const { x, y } = viewer.locate(app.library.objects[0].getName());
    // 80, 60 is the centre of the canvas, and the model may miss it by less than 2 pixels.
    expect(Math.hypot(x - 80, y - 60)).toBeLessThan(2);
  });

  it("refuses a small project of endless clones, and stays usable", { timeout: 60_000 }, async () => {
    vi.spyOn(console, "error").mockImplementation(() => {});
    onTestFinished(() => void vi.restoreAllMocks());
    const project = new TestProject();
    // 40 rows of 100,000 clones make 4 million meshes from a tiny file, so the limit must work on
    // the count, not on the size of the archive.
    for (let i = 0; i < 40; i++) project.add(wrap(new LinearCloner(), cubeAt(2), { count: 1e5 }), `Row ${i}`);
    const viewer = new TestApp();
    await viewer.app.loadProject();
    const loading = viewer.app.loadExternalProject({ files: await toArchive(project) });
    await expect(loading).rejects.toThrow("The scene has more than 500,000 meshes");
    // Nothing of the refused project may remain, not even the rows that were still below the
    // limit.
    expect(viewer.app.library.objects).toEqual([]);
    await viewer.settle();
  });
});

describe("release", () => {
  /** The names of the objects that survive a garbage collection. */
  const areCollected = (references: Record<string, WeakRef<object>>) => async () => {
    // Collects again at each poll, since some objects become unreachable only after pending work
    // has ended.
    await sendCommand("HeapProfiler.collectGarbage");
    // Returns names instead of objects, so a failure tells what survived and the check itself
    // holds no reference.
    return Object.keys(references).filter((name) => references[name].deref());
  };

  it("leaves nothing behind", async () => {
    // The scene's binaries are no real images. A spy, like the console, would keep the errors and so their callers.
    const { warn } = console;
    console.error = console.warn = () => {};
    onTestFinished(() => void Object.assign(console, { warn }));
    const page = () => [document.body.childElementCount, document.head.childElementCount];
    // Built before the page is counted, so that whatever building adds to the page isn't blamed on
    // the viewer.
    const archive = await toArchive(buildEveryKind());
    const before = page();
    // A function of its own, so that its local variables are gone when the collection runs. It
    // hands out weak references only.
    const use = async () => {
      const viewer = new TestApp({ hibernationPolicy: "auto" });
      const { app } = viewer;
      await app.loadProject();
      await app.loadExternalProject({ files: archive });
      // Input makes the viewer set up its gesture handling, which could hold on to it as well.
      await viewer.input.drag(SKY, { x: 100, y: 40 });
      await viewer.input.wheel(SKY, 100);
      const held = {
        app,
        library: app.library,
        renderer: app.renderer,
        ui: app.ui,
        object: viewer.get("Chair"),
      };
      app.destroy();
      // A second call has to be harmless, as a host may destroy the app twice.
      app.destroy();
      expect(app.renderer.gl.isContextLost()).toBe(true);
      return Object.fromEntries(Object.entries(held).map(([name, value]) => [name, new WeakRef(value)]));
    };
    await expect.poll(areCollected(await use())).toEqual([]);
    // The elements that the viewer added to the body and the head must be gone too.
    expect(page()).toEqual(before);
  });

  it("decodes the short sounds of a scene before they are played", async () => {
    // Calls through to the real decoder and counts the sounds that are decoded.
    const decode = vi.spyOn(OfflineAudioContext.prototype, "decodeAudioData");
    onTestFinished(() => decode.mockRestore());
    const scene = new TestScene();
    // One sound is too long to be decoded in advance, the other short enough.
    for (const seconds of [90, 1]) {
      const sound = new Sound(`${seconds} s`, createSilentWave(seconds));
      scene.library.soundLibrary.add(sound);
      scene.on("ON_CLICK", null, new InteractionAction("SOUND_PLAY", ref("SOUND", sound)));
    }
    const { soundLibrary } = (await TestApp.open(scene)).app.library;
    // One call before anything is played: that of the short sound.
    await expect.poll(() => decode.mock.calls.length).toBe(1);
    // The counts are running totals, so the order matters: playing the short sound adds nothing to
    // the 1, and the long one then makes it 2.
    for (const [name, decoded] of [
      ["1 s", 1],
      ["90 s", 2],
    ] as const) {
      const sound = soundLibrary.getAll().find((other) => other.getName() === name) as Sound;
      await soundLibrary.playSound(sound);
      expect(decode).toHaveBeenCalledTimes(decoded);
    }
  });

  it.each(["decoded", "playing"])("silences a sound that is being %s", async (stage) => {
    const scene = new TestScene();
    const sound = new Sound("Hum", createSilentWave());
    scene.library.soundLibrary.add(sound);
    // Repeated, because a sound of one second could otherwise end by itself and hide a missing
    // stop.
    scene.on("ON_LOAD", null, new InteractionAction("SOUND_PLAY", ref("SOUND", sound), { repeat: true }));
    const { app } = await TestApp.open(scene);
    const [loaded] = app.library.soundLibrary.getAll();
    // The other case goes on at once, so that the app is destroyed while the sound is still being
    // prepared.
    if (stage === "playing") await expect.poll(() => loaded.isPlaying()).toBe(true);
    app.destroy();
    // Gives a decoding that was under way the time to finish and, if the app failed to prevent it,
    // to start the sound.
    await sleep(200);
    expect([loaded.isPlaying(), loaded.hasAudioSources()]).toEqual([false, false]);
  });

  // The delays make the end fall into different stages of loading, from the very first step on.
  it.each([0, 5, 30, 100])("ends a load that has run for %i ms", async (delay) => {
    const archive = await toArchive(new TestScene());
    const viewer = new TestApp();
    const { app } = viewer;
    const load = async () => {
      await app.loadProject();
      // Loads without end, so that some load is under way whatever the delay. Only a rejection
      // leaves the loop.
      for (;;) await app.loadExternalProject({ files: archive });
    };
    // The handler is attached before the wait, or the rejection would count as unhandled.
    const outcome = load().catch((error) => error.name);
    await sleep(delay);
    app.destroy();
    expect(await outcome).toBe("AbortError");
    viewer.frames = 0;
    await sleep(100);
    // Nothing may be drawn or added after the end, even by steps that were already waiting.
    expect([viewer.frames, app.library.objects.length, app.renderer.loop.isAtRest]).toEqual([0, 0, true]);
  });
});

it("leaves the page around it to the user, whatever the project opens on loading", async () => {
  // Keeps the test page from opening windows; null is also what a browser returns for a blocked
  // one.
  const open = vi.spyOn(window, "open").mockReturnValue(null);
  // Presents the browser as a phone, which the AR action needs for opening its viewer through
  // `window.open`.
  vi.spyOn(navigator, "userAgent", "get").mockReturnValue("Android");
  vi.spyOn(console, "warn").mockImplementation(() => {});
  const load = async (fullPage: boolean) => {
    const { app } = await TestApp.open(new TestScene(), { fullPage });
    const ar = { enabled: true, enabledVisible: true } as const;
    Object.assign(app.parameters, { model: "m", published: "p", link: resourceViewToOldView({ ar }, "m") });
    const { interactions } = app.library;
    const link = { link: "https://a.test/", newTab: false };
    const actions = [new InteractionAction("OPEN_LINK", null, link), new InteractionAction("ENTER_AR")];
    // The same actions hang on both triggers, so the two ways of starting them can be compared.
    const triggers = [new InteractionTrigger("ON_LOAD"), new InteractionTrigger("ON_CLICK")];
    interactions.add(new Interaction("Leave", { triggers, actions }));
    // Called by hand, as the interaction was added after the project had been loaded.
    app.interactionsController.applyInteractionsOnLoad();
    interactions.applyPendingActions(0);
    return { app, interactions };
  };
  await load(true);
  // On a page of its own the project may do both on loading: open the link and enter AR.
  await expect.poll(() => open.mock.calls.length).toBe(2);
  open.mockClear();

  // The same project embedded in a page: loading must open nothing, whereas a click, as the user's
  // own act, may open both.
  const { app, interactions } = await load(false);
  // Leaves a frame for a call that comes late, since checking for its absence at once would prove
  // little.
  await nextFrame();
  expect(open.mock.calls).toEqual([]);
  app.interactionsController.applyInteractionsOnClick();
  interactions.applyPendingActions(0);
  await expect.poll(() => open.mock.calls.length).toBe(2);
});

it("records for an editor what follows from its edits", () => {
  const history = new UndoRedo();
  const { library } = new TestApp({ undoredo: history }).app;
  // The panel is used by an action and the variable by a formula, so removing either one has
  // consequences elsewhere.
  const [panel, width, box] = [new Customizer(), new Variable({ name: "width", input: "7" }), cubeAt(1)];
  const action = new InteractionAction("VISIBILITY_HIDE", ref("UI", panel));
  library.uiLibrary.add(panel);
  library.variableLibrary.add(width);
  library.add(box);
  library.interactions.add(new Interaction("Hide", { actions: [action] }));
  box.position.x.input = "width * 2";
  // Reads both places anew at each call, to compare them before and after the undo.
  const read = () => [action.object.data, box.position.x.input];

  library.uiLibrary.remove(panel, history);
  library.variableLibrary.remove(width, history);
  // Closes the block with both removals and what followed from them, so that a single undo takes
  // back all of it.
  history.endBlock();
  // The reference to the panel is cleared. The variable is replaced by its input, 7, so the
  // position still comes to 14.
  expect(read()).toEqual([null, "7 * 2"]);
  history.undo();
  // The undo has to restore the links as well as the items: the same panel object and the original
  // formula.
  expect(read()).toEqual([panel, "width * 2"]);
});
