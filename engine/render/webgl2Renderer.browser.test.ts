/*
 * Draws small scenes on a real WebGL context and compares pixels, GPU object counts and renderer
 * state with expected values. Most tests share one renderer, created before all of them, and
 * describe their scene through a TestStage, whose render returns an image and whose draw only runs
 * the frame. Because the renderer is shared, a test that overrides one of its fields has to put
 * the value back for those after it. Tests that count GPU objects or lose the context create a
 * renderer on a context of their own.
 */
import { afterAll, beforeAll, describe, expect, it, vi } from "vitest";
import { Matrix3, Matrix4, Vector3 } from "../core/math";
import { hasSampleFiles } from "../core/testing/sampleFiles";
import { BackgroundType } from "../materials/environment/bgOptions";
import { MaterialFlatColor } from "../materials/materialFlatColor";
import { DirectionalLight } from "../scene/lights/directionalLight";
import { PointLight } from "../scene/lights/pointLight";
import { RectangleLight } from "../scene/lights/rectangleLight";
import { SpotLight } from "../scene/lights/spotLight";
import { getFramebuffer, readTargetPixels } from "./gl/framebuffers";
import { RenderLog } from "./gl/renderLog";
import { RenderTarget2D } from "./gl/renderTargets";
import type { Frame, FramePass } from "./pipeline/frame";
import { FRAME_PASSES } from "./pipeline/framePasses";
import { RecoveringRenderer } from "./recoveringRenderer";
import { GLRecorder } from "./testing/glRecorder";
import { createTestGL, throwOnGLError } from "./testing/testContext";
import { box, glowing, pbr, pixelTexture, sphere, square } from "./testing/testModels";
import {
  createEnvironment,
  createTestRenderer,
  loadSampleEnvironment,
  SHOT_SCALE,
  TestImage,
  TestStage,
} from "./testing/testRenderer";
import { toByte } from "./testing/unlitScenes";
import { WebGL2Renderer } from "./webgl2Renderer";

const RED = [255, 0, 0, 255];
const GREEN = [0, 255, 0, 255];
/**
 * What an empty scene with default settings shows, so a pixel of this colour means that nothing
 * covers the background there.
 */
const GREY = [239, 239, 239, 255];

let renderer: WebGL2Renderer;
beforeAll(async () => {
  renderer = createTestRenderer();
  // Tests start only once this promise has settled, so what it loads cannot arrive in the middle
  // of one.
  await renderer.ltcLoadPromise;
});
afterAll(() => renderer.dispose());

/**
 * Replaces each component within the tolerance by its expected value, so a failure prints only the
 * real deviations. The result is cut to the length of the expectation: [188, 1, 0, 255] matches
 * [187, 0, 0], and alpha goes unchecked.
 */
function expectNear(actual: number[], expected: number[], tolerance = 1): void {
  const snapped = actual.map((value, i) =>
    Math.abs(value - expected[i]) <= tolerance ? expected[i] : value,
  );
  expect(snapped.slice(0, expected.length)).toEqual(expected);
}

/**
 * Builds the settings key from the name, so "ssr" switches on ssrSettings. Nothing is switched
 * off, and effects add up over several calls.
 */
function enable(stage: TestStage, ...effects: ("pcss" | "ssao" | "ssr" | "msaa")[]): void {
  for (const name of effects) stage.settings.twoRendererSettings[`${name}Settings`].enabled = true;
}

/** Has something for every pass of the frame but splats. */
function createBusyStage(target: WebGL2Renderer, width = 48, height = width): TestStage {
  const stage = new TestStage(target, width, height).lookAt([250, -350, 250]);
  const textured = pbr({ roughness: 0.2 });
  textured.colorConfig.texture = pixelTexture(8, 8, (x, y) => [255, (x + y) % 2 ? 255 : 90, 90, 255]);
  const light = new SpotLight();
  light.settings.shadow.casting = true;
  stage.add(light).addMesh(square(600), textured, [0, 0, -50]);
  stage.addMesh(sphere(50, 8), pbr({ subsurface: 1 }), [-110, 0, 0]);
  // The instance id ties this box to the clipping plane below, which names "cut" and so leaves the
  // other meshes whole.
  stage.addMesh(box(90), pbr({ color: [0, 0, 1] }), [110, 0, 0], { geometryInstanceId: "cut" });
  stage.addMesh(sphere(50, 8), pbr({ refract: 1, roughness: 0.1 }));
  stage.addMesh(sphere(40, 8), pbr({ opacity: 0.5, subsurface: 1 }), [0, -110, 0]);
  stage.add((scene) => {
    scene.addClippingPlane(new Matrix4(), null, ["cut"]);
    scene.addVisibilityTest(new Vector3(0, 0, 100), () => {});
  });
  // Multisampling is left out, so that callers can draw the stage without it first and then enable
  // it.
  enable(stage, "pcss", "ssao", "ssr");
  stage.settings.twoRendererSettings.renderSettings.shadowMapSize = 64;
  stage.settings.postprocessOptions.bloom.enabled = true;
  Object.assign(stage.viewport, { dofEnabled: true, dofOffset: 500, dofSize: 20 });
  return stage;
}

describe("a frame", () => {
  it("shows the background of an empty scene, or nothing", () => {
    const stage = new TestStage(renderer);
    expect(stage.render().at(0, 0)).toEqual(GREY);
    stage.settings.background.type = BackgroundType.NONE;
    // Every byte has to be 0, alpha included, so the image is fully transparent and not merely
    // black.
    expect(new Set(stage.render().data)).toEqual(new Set([0]));
  });

  it("lights a floor by the form factor of a rectangle light", () => {
    const stage = new TestStage(renderer).lookAt([0, 0, 50], [0, 0, 0], { halfHeight: 10 });
    const light = new RectangleLight();
    light.settings.size = light.settings.size.setScalar(200);
    // The product 200 * 200 is the area of the light, so the intensity has to change along with
    // the size set above.
    light.settings.intensity = (Math.PI * 200 * 200) / 1e6;
    light.changePosition(new Vector3(0, 0, 100));
    stage.settings.twoRendererSettings.renderSettings.fresnelIntensity = 0;
    stage.add(light).addMesh(square(1000), pbr());
    // The visible spot lies 100 below the centre of a 200 x 200 square. Each quarter of the square
    // contributes a form factor of about 0.1385, together about 0.554, which comes out near 195
    // once encoded for display.
    expectNear(stage.render().at(), [195, 195, 195, 255]);
  });

  it("reaches the canvas directly and through the read-back image", () => {
    const stage = new TestStage(renderer).addMesh(square(100), glowing([1, 0, 0]), [0, 100, 0]);
    const { gl } = renderer.webGL;
    for (const request of [{}, { toReadback: true }, { accumulate: true }]) {
      // Overwrites the canvas with an empty scene, so that red left by the previous request cannot
      // make this one pass.
      new TestStage(renderer).draw({ toScreen: true });
      stage.draw({ toScreen: true, ...request });
      const pixel = new Uint8Array(4);
      // WebGL counts rows from the bottom, so row 47 lies above the centre. The square spans y
      // from 50 to 150, and an image that arrived upside down would show it below the centre
      // instead.
      gl.readPixels(32, 47, 1, 1, gl.RGBA, gl.UNSIGNED_BYTE, pixel);
      expect([...pixel]).toEqual(RED);
    }
  });

  it("shows a frame that was read back on the canvas later", () => {
    // Gives the canvas a known content without red, since the next stage only renders for
    // read-back and must not be what fills it.
    new TestStage(renderer).draw({ toScreen: true });
    new TestStage(renderer, 32, 16).addMesh(square(100), glowing([1, 0, 0])).render();
    expect(renderer.getResolutionRT()).toEqual([32, 16]);
    // Stretches the 32 x 16 result over 64 x 32 pixels, whose centre is the pixel at (32, 16) read
    // below.
    renderer.renderResultToScreen(64, 32);
    const { gl } = renderer.webGL;
    const pixel = new Uint8Array(4);
    gl.readPixels(32, 16, 1, 1, gl.RGBA, gl.UNSIGNED_BYTE, pixel);
    expect([...pixel]).toEqual(RED);
  });

  it("averages twenty jittered frames, half of which fall on each side of an edge", async () => {
    const stage = new TestStage(renderer).lookAt([0, 0, 100], [0, 0, 0], { halfHeight: 32 });
    stage.settings.background.setColorFromString("#000");
    // One pixel spans one unit here. The square is 40 wide and centred on 20.5, so its left edge
    // lies at 0.5, through the middle of column 32.
    stage.addMesh(square(40), new MaterialFlatColor(new Vector3(1, 1, 1)), [20.5, 0, 0]);
    const image = await stage.renderStill();
    // Ten of twenty frames cover column 32, and 255 x 10 / 20 = 127.5. The tolerance of 0.5 admits
    // both bytes next to it, 127 and 128, while the neighbouring columns have to be pure.
    expectNear(
      [31, 32, 33].map((x) => image.at(x, 32)[0]),
      [0, 127.5, 255],
      0.5,
    );
  });

  it("smooths edges with multisampling, unless the device failed the test", () => {
    const stage = new TestStage(renderer).addMesh(
      square(200),
      glowing([1, 0, 0]),
      new Matrix4().makeRotationZ(0.3),
    );
    // Counts distinct byte values over all channels, not distinct colours. Blended edge pixels add
    // values of their own.
    const countShades = () => new Set(stage.render().data).size;
    enable(stage, "msaa");
    expect(countShades()).toBeGreaterThan(4);
    // The frame above asked for multisampling, which is what made the renderer run its test and
    // fill in msaaAvailable.
    expect([renderer.msaaAvailable, renderer.queryAvailable]).toEqual([true, true]);
    // The renderer tests only while the field is undefined, so this false stands until it is set
    // back below.
    renderer.msaaAvailable = false;
    // Hard edges leave three values: 255 and 0 from the red and the alpha, and 239 from the
    // background.
    expect(countShades()).toBe(3);
    expect(renderer.fbTexturesMain.msaaColorRT.renderbuffer).toBeNull();
    renderer.msaaAvailable = true;
  });

  it("morphs only the second of two meshes that share a material", () => {
    const stage = new TestStage(renderer).lookAt([0, 0, 500], [0, 0, 0], { halfHeight: 100 });
    const [material, morphed] = [glowing([1, 0, 0]), square(40)];
    // Every third number, starting with the second, is a y coordinate, so the target moves the
    // mesh up by 50. That is 16 rows, as 64 rows show 200 units.
    morphed.morphTargets = [{ positions: morphed.vertices.map((_, i) => (i % 3 === 1 ? 50 : 0)) }];
    stage
      .addMesh(square(40), material, [-50, 0, 0])
      .addMesh(morphed, material, [50, 0, 0], { morphWeights: [1] });
    const image = stage.render();
    // The left mesh stays at row 32 and the right one appears at row 48 only. Morph state that
    // leaked between the two through their material would move the left one as well.
    expect([image.at(16, 32), image.at(16, 48), image.at(48, 32), image.at(48, 48)]).toEqual([
      RED,
      GREY,
      GREY,
      RED,
    ]);
  });

  it.each([
    ["single-sampled", [], {}],
    ["multisampled", ["msaa"], {}],
    ["reflecting", ["ssr"], {}],
    ["subsurface", [], { subsurface: 0.01 }],
    ["multisampled subsurface", ["msaa"], { subsurface: 0.01 }],
  ] as const)("caps a cut solid and nothing else: %s", (_, effects, look) => {
    const stage = new TestStage(renderer).addMesh(sphere(120, 16), glowing([1, 0, 0]));
    // A subsurface of 0.01 makes the cap a subsurface material, yet hardly changes its colour,
    // which stays within the tolerance of 3.
    const cap = glowing([0, 1, 0], look);
    // The plane passes through the middle of the sphere and removes the half towards the camera.
    // The null applies it to all meshes, unlike a list of instance ids.
    stage.add((scene) => scene.addClippingPlane(new Matrix4(), cap, null));
    enable(stage, ...effects);
    const image = stage.render();
    expectNear(image.at(), GREEN, 3);
    // The corner lies outside the sphere's outline, so a cap that filled the whole plane would be
    // caught here.
    expect(image.at(2, 2)).toEqual(GREY);
  });

  // Half a turn about x shows the camera the back of the square. A back face with no front face
  // before it looks like the inside of a cut solid, but an open mesh has no inside to cap.
  it("caps nothing where a plane passes in front of an open mesh that is seen from behind", () => {
    const turned = new Matrix4().makeRotationX(Math.PI).setPosition(0, 0, -50);
    const stage = new TestStage(renderer).addMesh(square(120), glowing([1, 0, 0]), turned);
    stage.add((scene) => scene.addClippingPlane(new Matrix4(), glowing([0, 1, 0]), null));
    expect(stage.render().at()).toEqual(GREY);
  });

  it("reports points behind opaque surfaces and outside the view as hidden", async () => {
    const stage = new TestStage(renderer).addMesh(square(200), pbr());
    // The repeated point shows that equal tests each get an answer. A point exactly on the
    // surface, at z = 0, counts as seen; the last one is far outside the view.
    const points = [
      [0, 0, 10],
      [0, 0, 10],
      [0, 0, 0],
      [0, 0, -10],
      [5000, 0, 0],
    ];
    const results: boolean[] = [];
    stage.add((scene) => {
      for (const point of points)
        scene.addVisibilityTest(new Vector3(...point), (seen) => results.push(seen));
    });
    // Answers arrive some frames after the question, so frames are drawn until there are some.
    // Later rounds may report again, hence the slice to the first five.
    while (results.length === 0) await stage.nextFrame();
    expect(results.slice(0, 5)).toEqual([true, true, true, false, false]);
  });

  it("gives each shadow its layers, and each soft shadow one", async () => {
    const stage = new TestStage(renderer, 16).addMesh(box(50), pbr());
    await stage.setEnvironment(await createEnvironment(() => [1, 1, 1], 16));
    stage.settings.background.hdrOptions.shadowIntensitySingle = 0.5;
    stage.settings.twoRendererSettings.renderSettings.shadowMapSize = 32;
    for (const light of [new PointLight(), new DirectionalLight()]) {
      light.settings.shadow.casting = true;
      stage.add(light);
    }
    enable(stage, "pcss");
    stage.render();
    // Three shadows are cast: by the environment, the point light and the directional light.
    // Together they take 8 layers of the shadow maps, while the soft shadows take one layer each,
    // hence 3.
    expect([renderer.shadowMaps.target.layers, renderer.fbTexturesMain.softShadowsRT.layers]).toEqual([8, 3]);
    expect(renderer.getShadowResolution()).toBe(32);
  });
});

describe("around a frame", () => {
  it("draws an XR view with its own camera into its own rectangle, and gizmos over it", () => {
    // Serves only as a source of view and projection matrices. The stages drawn below keep their
    // default camera, so meshes at x = 1000 land in the middle of the rectangle only if the XR
    // matrices are used.
    const eye = new TestStage(renderer, 32).lookAt([1000, 0, 500], [1000, 0, 0]).viewport;
    const target = new RenderTarget2D(renderer.webGL, renderer.webGL.gl2!.RGBA8);
    target.resize(64, 32);
    const xrView = {
      framebuffer: getFramebuffer(target),
      viewport: { x: 32, y: 0, width: 32, height: 32 },
      viewMatrix: eye.viewMatrix,
      projectionMatrix: eye.projMatrix,
      cubemap: null,
      cubemapRotation: new Matrix3(),
    };
    new TestStage(renderer, 32)
      .addMesh(square(200), glowing([1, 0, 0]), [1000, 0, 0])
      .draw({ toScreen: true, xrView });
    const gizmos = new TestStage(renderer, 32).addMesh(
      square(50),
      new MaterialFlatColor(new Vector3(0, 1, 0)),
      [1000, 0, 0],
    );
    renderer.renderOverlay({ ...gizmos.collect(), xrView });
    const image = new TestImage(readTargetPixels(target, { x: 0, y: 0, width: 64, height: 32 }), 64, 32);
    // Column 16 lies in the other half of the target and must stay untouched. Columns 34, 43 and
    // 48 run from the rectangle's edge to its centre: background, then the large square, then the
    // gizmo on top.
    expect([16, 34, 43, 48].map((x) => image.at(x))).toEqual([[0, 0, 0, 0], GREY, RED, GREEN]);
    target.dispose();
  });

  it("precompiles the very program that a material needs later", () => {
    const stage = new TestStage(renderer, 8);
    const material = pbr({ clearcoat: 1, opacity: 0.5 });
    stage.draw();
    renderer.precompileShaders([material], stage.collect());
    // Draws a similar box with another material first, so that programs needed for any such box
    // exist already and cannot be blamed on the material under test.
    stage.addMesh(box(10), pbr({ opacity: 0.5 }), [0, 0, 0], { ssr: false }).draw();
    // Spies only from here on, after precompiling, so a single new program during the next draw
    // fails the test.
    const createProgram = vi.spyOn(renderer.webGL.gl, "createProgram");
    stage.addMesh(box(10), material, [0, 0, 0], { ssr: false }).draw();
    expect(createProgram).not.toHaveBeenCalled();
    createProgram.mockRestore();
  });
});

describe("transparency", () => {
  /** Half-transparent red planes over black, added in an order that is neither near to far nor far to near. */
  function stackPlanes(count: number, peel: boolean): TestStage {
    const stage = new TestStage(renderer, 32);
    const material = glowing([1, 0, 0], { opacity: 0.5 });
    stage.settings.background.setColorFromString("#000");
    stage.settings.twoRendererSettings.renderSettings.orderIndependentTransparencyForOpacity = peel;
    // The factor 5 shuffles the depths without repeating one for up to seven planes: six planes
    // get z = 0, 100, 60, 20, 120 and 80.
    for (let i = 0; i < count; i++) stage.addMesh(square(200), material, [0, 0, 20 * ((i * 5) % 7)]);
    return stage;
  }

  // The renderer adapts its layer count over several frames. This waits at most 100 frames for the
  // expected count, then draws eight more to show that it stays there.
  async function settle(stage: TestStage, count: number): Promise<void> {
    for (let i = 0; i < 100 && renderer.getTransparentLayerCount() !== count; i++) await stage.nextFrame();
    for (let i = 0; i < 8; i++) await stage.nextFrame();
    expect(renderer.getTransparentLayerCount()).toBe(count);
  }

  it("blends sorted items from back to front", () => {
    const stage = stackPlanes(0, false);
    stage.addMesh(square(200), glowing([1, 0, 0], { opacity: 0.5 }), [0, 0, 50]);
    stage.addMesh(square(200), glowing([0, 1, 0], { opacity: 0.5, subsurface: 1 }));
    // Red lies nearer and covers half: 0.5 red, and 0.5 x 0.5 = 0.25 of the green behind it. Red
    // was added first, so blending in the order of adding would leave green at 0.5 instead.
    expectNear(stage.render().at(), [toByte(0.5), toByte(0.25), 0]);
  });

  it.each([
    ["queries", true],
    ["depth images", false],
  ])("peels as many layers as there are, up to four, counted with %s", async (_, useQueries) => {
    renderer.queryAvailable = useQueries;
    // The rows depend on their order, as the count carries over on the shared renderer. With no
    // planes it stays at the 4 of the row before, and a single plane then brings it down to 1.
    for (const [planes, layers] of [
      [3, 3],
      [6, 4],
      [0, 4],
      [1, 1],
    ]) {
      const stage = stackPlanes(planes, true);
      await settle(stage, layers);
      // Each layer lets half of what is behind it through. Three layers give 1 - 0.125 = 0.875;
      // six planes are cut to four layers and give 0.9375.
      expectNear(stage.render().at(), [toByte(1 - 0.5 ** Math.min(planes, 4)), 0, 0]);
    }
    renderer.queryAvailable = true;
  });

  it("refracts a farther layer in multisampled glass that lies beside a subsurface layer", async () => {
    const stage = stackPlanes(0, true).addMesh(square(900), glowing([1, 0, 0], { opacity: 0.5 }));
    // The glass is in front of the large red layer and the subsurface square stands beside it at
    // the same depth, so no pixel has more than two layers.
    stage.addMesh(square(100), pbr({ refract: 1, roughness: 0, thicknessValue: 1 }), [0, 0, 50]);
    stage.addMesh(square(50), glowing([0, 1, 0], { opacity: 0.5, subsurface: 1 }), [120, 0, 50]);
    await settle(stage, 2);
    const plain = stage.render().at();
    enable(stage, "msaa");
    // The glass itself adds no red light, so a strong red proves that the layer behind was drawn
    // before being refracted. Without this check, two equally wrong images would pass the
    // comparison below.
    expect(plain[0]).toBeGreaterThan(150);
    expectNear(stage.render().at(), plain, 2);
  });

  it.each(["msaa", "depth of field"])("keeps what lies behind a subsurface layer with %s", async (mode) => {
    const stage = stackPlanes(0, true).addMesh(square(900), glowing([0, 1, 0]), [0, 0, -5]);
    stage.addMesh(square(200), glowing([1, 0, 0], { opacity: 0.5, subsurface: 0.01 }));
    if (mode === "msaa") enable(stage, "msaa");
    else Object.assign(stage.viewport, { dofEnabled: true, dofOffset: 500, dofSize: 1 });
    await settle(stage, 1);
    // Half of the opaque green has to remain under the half-transparent red. If the layer replaced
    // its background, green would drop towards 0.
    expectNear(stage.render().at(), [toByte(0.5), toByte(0.5), 0], 3);
  });
});

describe("the list of passes", () => {
  /** The names of the targets that a pass draws into, apart from its depth and stencil attachments. */
  function watch(pass: FramePass, drawnInto: Map<FramePass, Set<string>>): FramePass {
    const draw = (frame: Frame) => {
      // The same pass may run in both draws of the test, so names are added to those found
      // earlier.
      const names = drawnInto.get(pass) ?? new Set();
      const targets = Object.entries({ ...frame.targets, shadowMapsRT: frame.shadowMapsRT });
      const { state } = frame.webGL;
      // The mock replaces drawArrays, so nothing is drawn; each call only notes which targets
      // belong to the framebuffer bound at that moment.
      const spy = vi.spyOn(frame.webGL.gl, "drawArrays").mockImplementation(() => {
        for (const [name, target] of targets) {
          if (typeof target !== "object" || !("framebuffers" in target)) continue;
          const bound = target.framebuffers.find(({ framebuffer }) => framebuffer === state.framebuffer);
          // A target attached as depth beside a colour image is ignored. If there is no colour
          // image, depth is the actual output, as in a shadow map, and counts.
          if (bound && (bound.depth !== target || bound.color0 === null)) names.add(name);
        }
      });
      pass.draw(frame);
      spy.mockRestore();
      // Stored even when the set is empty, so that having an entry means the pass ran and lacking
      // one means it was skipped.
      drawnInto.set(pass, names);
    };
    return { ...pass, draw };
  }

  it("draws only into what each pass declares", () => {
    const drawnInto = new Map<FramePass, Set<string>>();
    const stage = createBusyStage(renderer);
    renderer.framePasses = FRAME_PASSES.map((pass) => watch(pass, drawnInto));
    stage.draw({ accumulate: true, toReadback: true, toScreen: true });
    // A second draw with multisampling and without depth of field reaches passes that the first
    // combination leaves out.
    enable(stage, "msaa");
    stage.viewport.dofEnabled = false;
    stage.draw();
    renderer.framePasses = FRAME_PASSES;
    const skipped = FRAME_PASSES.filter((pass) => !drawnInto.has(pass)).map(({ name }) => name);
    // Guards the test itself: a pass that never runs would satisfy the check below without having
    // been watched.
    expect(skipped).toEqual(["gaussian splats", "sorted transparency"]);
    for (const [{ name, reads, writes, scratch = [] }, names] of drawnInto) {
      // The visibility tests draw while a target they only read is bound, so for them the declared
      // reads are allowed too.
      const declared: string[] = [...writes, ...scratch, ...(name === "visibility tests" ? reads : [])];
      expect(
        [...names].filter((target) => !declared.includes(target)),
        name,
      ).toEqual([]);
    }
  });
});

describe("sizes", () => {
  it.each([
    [1, 1],
    [0, 0],
    [3, 2],
    [8192, 2],
    [33, 257],
  ])("draws every effect at %i x %i", (width, height) => {
    const stage = createBusyStage(renderer, width, height);
    stage.render();
    enable(stage, "msaa");
    stage.viewport.dofEnabled = false;
    const image = stage.render({ accumulate: true });
    // Checks each fourth byte, the alpha, which has to be opaque everywhere whatever the effects
    // did to the colours.
    expect(image.data.every((byte, i) => i % 4 < 3 || byte === 255)).toBe(true);
  });

  it("keeps the view's targets for small thumbnails only", () => {
    const view = new TestStage(renderer);
    view.draw();
    new TestStage(renderer, 128).draw({ thumbnail: true });
    expect(renderer.fbTexturesMain.hdr1RT.texture).not.toBeNull();
    // 129 x 64 has fewer pixels than 128 x 128, yet it frees the view's targets: the longer side
    // decides, not the area.
    new TestStage(renderer, 129, 64).draw({ thumbnail: true });
    expect(renderer.fbTexturesMain.hdr1RT.texture).toBeNull();
    view.draw();
    // Drawing the view again frees the targets of the large thumbnail in turn.
    expect(renderer.fbTexturesThumbnail.hdr1RT.texture).toBeNull();
  });
});

describe("the context", () => {
  function createOn(gl: WebGLRenderingContext, requestRender = () => {}): WebGL2Renderer {
    // Both logs are constructed for their effect alone, since neither is kept: the renderer is
    // created under the first, and the second restores the default.
    new RenderLog(false);
    const created = new WebGL2Renderer(gl as WebGL2RenderingContext, requestRender);
    new RenderLog();
    return created;
  }

  it("gets no needless call or upload, and keeps nothing of closed scenes or of the renderer", async () => {
    const gl = createTestGL();
    // Has to wrap the context before the renderer exists, or objects made by its constructor would
    // be missing from the count.
    const recorder = new GLRecorder(gl);
    const own = createOn(gl);
    const stage = createBusyStage(own);
    await stage.setEnvironment(await createEnvironment((u) => [u, 1, 1], 16));
    await own.ltcLoadPromise;
    // The first render uploads and compiles. Only the second, counted after the reset, has to do
    // without uploads and repeated calls.
    stage.render();
    recorder.resetCounts();
    stage.render();
    expect([recorder.repeatedCalls, recorder.uploadedBytes]).toEqual([[], 0]);

    const empty = new TestStage(own, 4);
    const countSceneObjects = () =>
      [...recorder.liveObjects.values()].filter((kind) => /Buffer|Array|Texture/.test(kind)).length;
    // Draws fifty frames of an empty scene, which gives the renderer time to let go of resources
    // that no frame uses any more.
    const age = () => Array.from({ length: 50 }, () => empty.draw());
    age();
    const baseline = countSceneObjects();
    // Each round makes a new texture, material and morphed geometry. Had any of them been kept, a
    // hundred rounds would lift the count well above the baseline.
    for (let i = 0; i < 100; i++) {
      const [material, geometry] = [pbr(), box(100)];
      material.roughnessConfig.texture = pixelTexture(2, 2, () => [i, i, i, 255]);
      geometry.morphTargets = [{ positions: geometry.vertices }];
      new TestStage(own, 4).addMesh(geometry, material).draw();
    }
    age();
    expect([countSceneObjects(), own.getTextureMemory()]).toEqual([baseline, 8]);

    // Fills the renderer with the busy stage's resources again, so that dispose has something to
    // release.
    stage.render();
    own.dispose();
    expect([[...recorder.liveObjects.values()], own.getRenderTargetMemory()]).toEqual([[], 0]);
    throwOnGLError(gl);
  });

  it("gives the same image after hibernation and after other code has used it", () => {
    const stage = new TestStage(renderer).addMesh(sphere(100), pbr());
    const light = new DirectionalLight();
    light.settings.shadow.casting = true;
    const before = stage.add(light).render();
    const memory = renderer.getRenderTargetMemory();
    renderer.releaseGPUResources();
    expect(renderer.getRenderTargetMemory()).toBeLessThan(memory / 4);

    const { gl } = renderer.webGL;
    // Leaves the state as foreign code might: clipped to one pixel, red and blue masked off, and
    // no program or texture bound.
    gl.enable(gl.SCISSOR_TEST);
    gl.scissor(0, 0, 1, 1);
    gl.colorMask(false, true, false, true);
    gl.bindTexture(gl.TEXTURE_2D, null);
    gl.viewport(0, 0, 5, 5);
    gl.useProgram(null);
    // The renderer tracks GL state on its own side, and the direct calls above bypass that record.
    // Without the reset it could skip calls it takes for redundant.
    renderer.resetSharedContextState();
    expect(stage.render().data).toEqual(before.data);
  });

  it("comes back after it was lost", async () => {
    const gl = createTestGL();
    const requestRender = vi.fn();
    const recovering = new RecoveringRenderer(gl.canvas, () => createOn(gl, requestRender));
    const material = glowing([1, 1, 1]);
    material.emissionConfig.texture = pixelTexture(2, 2, () => RED);
    const geometry = square(200);
    // Builds a new stage on the current renderer but reuses the geometry and the textured
    // material, so both have to be uploaded afresh to the restored context.
    const createStage = () => new TestStage(recovering.current!).addMesh(geometry, material);
    expect(createStage().render().at()).toEqual(RED);

    const extension = gl.getExtension("WEBGL_lose_context")!;
    extension.loseContext();
    createBusyStage(recovering.current!).draw({ toScreen: true }); // the event comes later than the loss
    await expect.poll(() => recovering.current).toBeNull();
    // Forgets earlier calls, so that the expectation below can only be met by a request made after
    // this point.
    requestRender.mockClear();
    extension.restoreContext();
    await expect.poll(() => recovering.current).not.toBeNull();
    expect(requestRender).toHaveBeenCalled();
    expect(createStage().render().at()).toEqual(RED);
    recovering.dispose();
  });
});

it.skipIf(!hasSampleFiles)("draws a still life", async () => {
  const stage = new TestStage(renderer, 240 * SHOT_SCALE, 150 * SHOT_SCALE).lookAt(
    [260, -480, 210],
    [0, 0, 30],
    { fov: 35 },
  );
  await stage.setEnvironment(await loadSampleEnvironment("venice_sunset_1k"));
  stage.settings.background.type = BackgroundType.HDR_ENVIRONMENT;
  stage.settings.background.hdrOptions.shadowIntensitySingle = 0.5;
  const light = new DirectionalLight();
  light.settings.shadow.casting = true;
  light.settings.intensity = 2;
  // The axis has length 1, as 0.64 + 0.36 = 1, which setFromAxisAngle requires.
  light.setQuaternion(light.getQuaternion().setFromAxisAngle(new Vector3(0.8, -0.6, 0), 0.7));
  stage.add(light).addMesh(square(520), pbr({ color: [0.7, 0.7, 0.7], roughness: 0.25 }));
  stage.addMesh(
    sphere(60, 32 * SHOT_SCALE),
    pbr({ color: [1, 0.85, 0.5], metalness: 1, roughness: 0.15 }),
    [-140, 0, 60],
  );
  stage.addMesh(sphere(60, 32 * SHOT_SCALE), pbr({ color: [0.8, 0.15, 0.1] }), [0, 60, 60], {
    geometryInstanceId: "cut",
  });
  stage.addMesh(
    sphere(45, 32 * SHOT_SCALE),
    pbr({ refract: 1, roughness: 0.05, thicknessValue: 60 }),
    [50, -110, 45],
  );
  stage.addMesh(box(90), pbr({ color: [0.2, 0.4, 0.8], clearcoat: 1 }), [150, 40, 45]);
  stage.add((scene) =>
    scene.addClippingPlane(new Matrix4().makeRotationX(0.6).setPosition(0, 60, 90), null, ["cut"]),
  );
  // Saved before the effects are enabled, so the two pictures show the same scene without and with
  // them.
  await (await stage.renderStill(1, 2 * SHOT_SCALE)).save("render-first-light");
  enable(stage, "pcss", "ssao", "ssr", "msaa");
  const image = await stage.renderStill(2 * SHOT_SCALE);
  await image.save("render-still-life");
  // Keeps one entry for each pixel whose red, green and blue add up to 0, looking only at the
  // first byte of every four.
  const blackPixels = image.data.filter(
    (_, i, data) => i % 4 === 0 && data[i] + data[i + 1] + data[i + 2] === 0,
  );
  expect(blackPixels).toHaveLength(0);
});
