/** Follows one project with every kind of node, trigger, condition and action from its save to the app, and through it. */

import { readFileSync } from "node:fs";
import { join } from "node:path";
import { strFromU8, unzipSync } from "fflate";
import { PNG } from "pngjs";
import { PLYLoader } from "three/examples/jsm/loaders/PLYLoader.js";
import { afterAll, beforeAll, beforeEach, describe, expect, it } from "vitest";
import { NodeCategory } from "../engine/api/enums";
import { Export3DFormats } from "../engine/export/exportSettings";
import {
  actionObjectDefaults,
  conditionObjectDefaults,
  interactionTriggerDefaults,
} from "../engine/interactions/model/interactionDefaults";
import { TEXTURE_FORMATS } from "../engine/serialization/assets/textureFormats";
import { NodeSerializerMap } from "../engine/serialization/nodeSerializerMap";
import { WORKSPACES } from "../localPlatform/sample/workspaces";
import { uuidToShortId } from "../shared/shortId";
import type { DesktopApp } from "./desktopApp";
import { emulateHeadset, refuseWebGL2 } from "./everything/devices";
import { COLUMNS, SPLAT_COUNT, STAGE_SIZE, WALL_SIZE } from "./everything/grid";
import { SceneDriver, type Stage } from "./everything/sceneDriver";
import { openWorkshop, type Workshop } from "./everything/workshop";
import type { publishProject } from "./everything/workshopPage";
import { shot, signIn, TestEnvironment } from "./testEnvironment";
import { ViewerDriver } from "./viewerDriver";

/**
 * The project is published to the first folder of the first sample workspace, and the app later
 * looks for it in that same folder.
 */
const [workspace] = WORKSPACES;
const [folder] = workspace.folders;
const NAME = "Everything";
/** For a change of the whole scene, whose shaders are compiled in software on a busy machine. */
const PATIENCE = { timeout: 120_000 };

/**
 * The setup fills these except for `scene`, which the offline test sets and the WebGL 1 test
 * replaces. The tests share them and run in order, so a later test picked out alone lacks its
 * scene.
 */
let env: TestEnvironment;
let workshop: Workshop;
let app: DesktopApp;
let viewer: ViewerDriver;
let scene: SceneDriver;
let saved: Awaited<ReturnType<typeof publishProject>>;

beforeAll(async () => {
  env = await TestEnvironment.open();
  [workshop, app] = await Promise.all([openWorkshop(env), env.startApp()]);
  [saved] = await Promise.all([
    workshop.call("publishProject", workspace.id, folder.id),
    signIn(app.page, "ada"),
  ]);
  expect(saved.problems).toEqual([]);
  await app.page.getByText(workspace.name).waitFor();
  viewer = await ViewerDriver.attach(app.page);
  app.page.setDefaultTimeout(PATIENCE.timeout);
});
// The errors are checked last, because a failed expectation throws and would leave the workshop
// and the environment open.
afterAll(async () => {
  await workshop.close();
  await env.close();
  expect(workshop.errors).toEqual([]);
});

/**
 * Keeps the names that `some` lacks, in their order: A, B and C without B gives A and C. An empty
 * result therefore proves that `some` covers everything in `all`, while extra entries in `some` go
 * unnoticed.
 */
const without = (all: Iterable<string>, some: readonly unknown[]) =>
  [...all].filter((name) => !some.includes(name));

/** Waits for the whole wall to look as it should, and otherwise names the exhibits that don't. */
async function expectWall(image: string): Promise<void> {
  // Turns a pixel into a column or a row. The width serves both axes, which holds as long as the
  // cells are square: with 10 columns on 1000 pixels, 250 falls into column 2.
  const cellOf = (pixels: number) => Math.floor((pixels * COLUMNS) / WALL_SIZE.width);
  // Differing points become the names of their cells, counted row by row from the top left as
  // `buildProject` fills them. The set merges several points in one cell, and a point in an empty
  // cell adds undefined, which fails the comparison too.
  const findChanged = async () =>
    new Set((await scene.compare(image)).map(({ x, y }) => saved.cells[cellOf(y) * COLUMNS + cellOf(x)]));
  await scene.resize(WALL_SIZE);
  await expect.poll(findChanged, PATIENCE).toEqual(new Set());
}

it("appears in the app, which downloads a node of every kind", async () => {
  await viewer.goTo(`/workspace/${workspace.id}/folder/${folder.id}`);
  await app.page
    .getByRole("listitem")
    .filter({ hasText: NAME })
    .getByRole("button", { name: /download/i })
    .click();
  await expect.poll(() => env.registry.length).toBe(1);

  // The pattern asks for at least one character after the slash, so an entry for the folder itself
  // is left out; it has no JSON to parse.
  const entries = unzipSync(readFileSync(env.archives[0]), { filter: ({ name }) => /^nodes\/./.test(name) });
  const nodes = Object.values(entries).map((bytes) => JSON.parse(strFromU8(bytes)));
  const kinds = [
    ...NodeSerializerMap.getInstance().map.keys(),
    ...Object.keys(TEXTURE_FORMATS),
    ...Object.values(NodeCategory),
  ];
  expect(
    without(
      kinds,
      nodes.flatMap(({ category, data }) => [category, data.type]),
    ),
  ).toEqual([]);
});

it("opens offline, and is drawn in WebGL 2", async () => {
  // Offline before opening, so that the scene can come only from the download. The platform stays
  // unreachable until the AR test turns it on again.
  env.platform.setOnline(false);
  await emulateHeadset(app.page);
  scene = await SceneDriver.open(viewer, NAME);
  await expectWall("everything-webgl2");
  await shot(app.page, "everything");
  expect(await app.page.getByText("could not be loaded").count()).toBe(0);
});

describe("is exported", () => {
  // Waits for the event before requesting the export, as a download that starts earlier would be
  // missed. The file lands in the workshop's folder, and the returned name is what both export
  // tests find it by.
  async function download(exportFormat: Export3DFormats, fbx?: "ASCII" | "Binary"): Promise<string> {
    const [file] = await Promise.all([
      app.page.waitForEvent("download"),
      scene.engine.evaluate(({ api }, request) => api.exportFile(request), {
        exportFormat,
        options: { fbx },
      }),
    ]);
    await file.saveAs(join(workshop.folder, file.suggestedFilename()));
    return file.suggestedFilename();
  }
  const meshFormats = without(Object.values(Export3DFormats), ["SPLAT", "PLY"]) as Export3DFormats[];

  it.for([...meshFormats.map((format) => [format] as const), ["FBX", "Binary"] as const])(
    "as %s, with all that was saved",
    async ([format, fbx]) => {
      const model = await workshop.call("readExport", await download(format, fbx));
      // The triangles must agree exactly, while `closeTo` with 0 digits accepts bounds that are
      // off by less than 0.5.
      expect(model).toEqual({
        faults: [],
        triangles: saved.model.triangles,
        bounds: saved.model.bounds.map((value) => expect.closeTo(value, 0)),
      });
    },
  );

  it("as splats", async () => {
    // Copying gives a buffer of exactly the file's length, whereas the `buffer` of a Node Buffer
    // may be a larger pool that it shares with others.
    const read = async (format: Export3DFormats) =>
      Uint8Array.from(readFileSync(join(workshop.folder, await download(format)))).buffer;
    const points = new PLYLoader().parse(await read("PLY")).getAttribute("position");
    const { byteLength } = await read("SPLAT");
    expect([points.count, byteLength / 32]).toEqual([SPLAT_COUNT, SPLAT_COUNT]);
  });
});

describe("is clicked through", () => {
  // `lamps` holds what should be lit now and shrinks again, while `everOn` only grows. The last
  // test reads `everOn` and `pressed` to find what was never used.
  const lamps = new Set(["ON_LOAD"]);
  const everOn = new Set(lamps);
  const pressed = ["EXIT_XR"]; // by the session itself

  // Each step builds on those before it, and would only wait in vain after a failure.
  beforeEach(({ task, skip }) =>
    skip(Boolean(task.suite?.tasks.some(({ result }) => result?.state === "fail"))),
  );

  /** Takes the lamps that go on and off, such as "+SOUND_PAUSED -SOUND_PLAYING"; all others have to stay as they are. */
  async function expectChange(changes: string, stage: Partial<Stage> = {}): Promise<void> {
    // A name runs over letters, digits and underscores, so line breaks between the changes are
    // fine but a name can't contain spaces. The sets carry over from step to step, so each step
    // states only what differs.
    for (const [, sign, name] of changes.matchAll(/([+-])(\w+)/g)) {
      lamps[sign === "+" ? "add" : "delete"](name);
      everOn.add(name);
    }
    const read = async () => ({ lamps: await scene.readLamps(), ...(await scene.readStage()) });
    // Arrays are matched as a whole and in order, so one lamp too many fails, and the sorting here
    // presumes sorted names from `readLamps`. Stage values that a step doesn't name are ignored.
    await expect
      .poll(read, { message: `after ${pressed.at(-1)}`, timeout: 60_000 })
      .toMatchObject({ lamps: [...lamps].sort(), ...stage });
  }

  async function press(label: string, changes = "", stage?: Partial<Stage>): Promise<void> {
    pressed.push(label);
    await scene.press(label);
    await expectChange(changes, stage);
  }

  it("to hide and show, and to change the camera", async () => {
    await scene.resize(STAGE_SIZE);
    // The first step lists far more than its own effect: `lamps` starts with ON_LOAD alone, so the
    // idle states of the other objects must be added here.
    await press(
      "VISIBILITY_HIDE",
      `+ON_UPDATE +VISIBILITY_HIDDEN +ANIMATION_STOPPED +TEXTURE_ANIMATION_STOPPED +SOUND_STOPPED
      +TRANSFORMATION_STATE_INACTIVE +LOOKAT_INACTIVE +OBJECT_SWITCHER_INACTIVE +MATERIAL_SWITCHER_INACTIVE
      +CAMERA_INACTIVE +HIGHLIGHT_INACTIVE +INTERACTION_ENABLED +BREAKPOINT_WIDTH +BREAKPOINT_HEIGHT
      +XR_AVAILABLE +AR_UNAVAILABLE`,
    );
    await press("VISIBILITY_SHOW", "+VISIBILITY_SHOWN -VISIBILITY_HIDDEN");
    await press("VISIBILITY_TOGGLE", "+VISIBILITY_HIDDEN -VISIBILITY_SHOWN");
    await press("CAMERAS", "+CAMERA_ACTIVE -CAMERA_INACTIVE");
  });

  it("to play, pause and stop", async () => {
    // The runner's track reaches 40 almost at once and holds it until FOREVER, so the height is
    // stable and the animation still plays when it is read, even on a slow machine.
    await press("ANIMATION_PLAY", "+ANIMATION_PLAYING +ANIMATION_FINISHED -ANIMATION_STOPPED", {
      runnerHeight: 40,
    });
    await press("ANIMATION_PAUSE", "+ANIMATION_PAUSED -ANIMATION_PLAYING", { runnerHeight: 40 });
    await press("ANIMATION_STOP", "+ANIMATION_STOPPED -ANIMATION_PAUSED", { runnerHeight: 0 });
    await press("SOUND_PLAY", "+SOUND_PLAYING +SOUND_FINISHED -SOUND_STOPPED");
    await press("SOUND_PAUSE", "+SOUND_PAUSED -SOUND_PLAYING");
    await press("SOUND_STOP", "+SOUND_STOPPED -SOUND_PAUSED");
    await press(
      "TEXTURE_ANIMATION_PLAY",
      "+TEXTURE_ANIMATION_PLAYING +TEXTURE_ANIMATION_FINISHED -TEXTURE_ANIMATION_STOPPED",
    );
    await press("TEXTURE_ANIMATION_PAUSE", "+TEXTURE_ANIMATION_PAUSED -TEXTURE_ANIMATION_PLAYING");
    await press(
      "TEXTURE_ANIMATION_STOP",
      "+TEXTURE_ANIMATION_STOPPED -TEXTURE_ANIMATION_PAUSED -TEXTURE_ANIMATION_FINISHED",
    );
  });

  it("to move and turn", async () => {
    await press("Move slowly", "+TRANSFORMATION_STATE_PLAYING +LOOKAT_PLAYING");
    await press(
      "TRANSFORMATION_STATE",
      "+TRANSFORMATION_STATE_ACTIVE +TRANSFORMATION_STATE_FINISHED -TRANSFORMATION_STATE_INACTIVE -TRANSFORMATION_STATE_PLAYING",
      { hopperHeight: 50 },
    );
    await press("LOOK_AT", "+LOOKAT_ACTIVE +LOOKAT_FINISHED -LOOKAT_INACTIVE -LOOKAT_PLAYING");
  });

  it.for([
    ["OBJECT_SWITCHER", "shape", ["Cube", "Ball", "Spike"]],
    ["MATERIAL_SWITCHER", "paint", ["Red", "Green", "Navy"]],
  ] as const)("to work the %s", async ([kind, key, [first, second, third]]) => {
    // Only the second item lights the active lamp. For the shapes the course is Cube, Ball, Spike,
    // Ball, Cube, which ends at the start again; the widget test relies on that when it expects
    // its choice to light the lamps.
    const [toSecond, away] = [`+${kind}_ACTIVE -${kind}_INACTIVE`, `+${kind}_INACTIVE -${kind}_ACTIVE`];
    await press(`${kind}_NEXT`, toSecond, { [key]: second });
    await press(`${kind}_SPECIFIED`, away, { [key]: third });
    await press(`${kind}_PREVIOUSLY_USED`, toSecond, { [key]: second });
    await press(`${kind}_PREVIOUS`, away, { [key]: first });
  });

  it("to highlight, and to run other interactions", async () => {
    await press("HIGHLIGHT_ACTIVATE", "+HIGHLIGHT_ACTIVE -HIGHLIGHT_INACTIVE");
    await press("HIGHLIGHT_DEACTIVATE", "+HIGHLIGHT_INACTIVE -HIGHLIGHT_ACTIVE");
    await press("HIGHLIGHT_TOGGLE", "+HIGHLIGHT_ACTIVE -HIGHLIGHT_INACTIVE");
    await press("INTERACTION_DISABLE", "+INTERACTION_DISABLED -INTERACTION_ENABLED");
    // Nothing may light while the other interaction is disabled; the same press lights "Called"
    // once it is enabled. A lamp that lights late would fail the next step.
    await press("INTERACTION_TRIGGER");
    await press("SEND_EVENT", "+ON_EVENT +EVENT_LISTENER");
    await press("INTERACTION_ENABLE", "+INTERACTION_ENABLED -INTERACTION_DISABLED");
    await press("INTERACTION_TRIGGER", "+Called");
    await press("INTERACTION_TOGGLE", "+INTERACTION_DISABLED -INTERACTION_ENABLED");
    // The bar's scale is the formula `height / 60` and starts at 1, so 80 / 60 shows that the
    // variable has become 80.
    await press("SET_VARIABLE", "+EXPRESSION", { barScale: 80 / 60, isBarRed: false });
  });

  it("to reach outside the viewer", async () => {
    const { page } = app;
    await press("OPEN_LINK");
    await expect.poll(() => app.opened).toEqual(["https://shop.test/open"]);

    // The message must be awaited from before the press, and the pasting must come after it, or
    // the text box would receive the old clipboard.
    const copied = page.waitForEvent("console", (message) => message.text().startsWith("link copied"));
    await Promise.all([copied, press("COPY_LINK")]);
    await page.getByRole("textbox").first().press("Control+a");
    await page.keyboard.press("Control+v");
    expect(await page.getByRole("textbox").first().inputValue()).toBe("https://shop.test/copy");

    const [file] = await Promise.all([page.waitForEvent("download"), press("TAKE_SCREENSHOT")]);
    const { width, height, data } = PNG.sync.read(readFileSync(await file.path()));
    // A picture of one flat colour has at most four different byte values, so more than 50 prove
    // that something was drawn.
    expect([width, height, new Set(data).size > 50]).toEqual([48, 48, true]);

    const [chooser] = await Promise.all([page.waitForEvent("filechooser"), press("UPLOAD_IMAGE")]);
    await chooser.setFiles(join(import.meta.dirname, "../engine/textures/testing/files/quadrants.jpg"));
    await expectChange("", { easel: "quadrants" });
  });

  it("with the pointer on an object", async () => {
    const { mouse } = app.page;
    const { x, y } = await scene.locate("Target");
    await mouse.move(x, y);
    await expectChange("+ON_MOUSE_ENTER +WHILE_HOVERING");
    await mouse.click(x, y);
    await expectChange("+ON_CLICK +Old_interaction");
    await mouse.move(x, y - 60);
    await expectChange("+ON_MOUSE_EXIT -WHILE_HOVERING");

    await mouse.move(x, y);
    await expectChange("+WHILE_HOVERING");
    await mouse.down();
    await app.page.waitForTimeout(100); // a shorter press is a click
    await mouse.move(x, y + 60, { steps: 3 });
    await expectChange("+WHILE_DRAGGING");
    // With -1 digits, `closeTo` accepts a difference of less than 5 pixels.
    await expect
      .poll(() => scene.locate("Target"))
      .toEqual({ x: expect.closeTo(x, -1), y: expect.closeTo(y + 60, -1) });
    await mouse.up();
    await expectChange("-WHILE_DRAGGING"); // the pointer is still on the object
    await mouse.move(x, y - 60);
    await expectChange("-WHILE_HOVERING");
  });

  it("with the widgets, and shows the outcome", async () => {
    const { page } = app;
    await page.locator(".qelt-select_button").click();
    await page.getByText("Ball", { exact: true }).click();
    await page.getByTitle("Green").click();
    await page.locator(".qelt-color-picker_hue-slider").click({ position: { x: 1, y: 5 } });
    await page.getByRole("textbox").first().fill("Z");
    await page.keyboard.press("Enter");
    await page.locator(".qelt-slider").click({ position: { x: 1, y: 8 } });
    await expectChange(
      "+OBJECT_SWITCHER_ACTIVE -OBJECT_SWITCHER_INACTIVE +MATERIAL_SWITCHER_ACTIVE -MATERIAL_SWITCHER_INACTIVE -EXPRESSION",
      { word: "Z", isBarRed: true, barScale: 20 / 60 },
    );
    await page.getByText("Embedded").waitFor();
    await expect.poll(() => scene.compare("everything-played")).toEqual([]);
    await shot(page, "everything-panel");
  });

  it("into a headset and out again", () => press("ENTER_XR", "+ON_XR_SESSION_CHANGE"));

  it("and is drawn in WebGL 1, which has no XR", async () => {
    // The scene is closed first, because refusing WebGL 2 affects only contexts requested later.
    // The reopened one starts afresh, so its lamps are read directly and not through
    // `expectChange`.
    await viewer.back();
    await app.page.evaluate(refuseWebGL2);
    scene = await SceneDriver.open(viewer, NAME);
    await expectWall("everything-webgl1");
    await scene.press("VISIBILITY_HIDE");
    await expect.poll(() => scene.readLamps(), PATIENCE).toContain("XR_UNAVAILABLE");
    expect((await scene.readLamps()).join()).not.toMatch(/BREAKPOINT|XR_AVAILABLE/);
    everOn.add("XR_UNAVAILABLE");
    await viewer.back();
  });

  it("into AR, which only its page on the platform offers", async () => {
    env.platform.setOnline(true);
    const page = await workshop.context.newPage();
    await page.setViewportSize({ width: 1000, height: 320 });
    await page.addInitScript(refuseWebGL2);
    await page.goto(`/p/${uuidToShortId(saved.projectId)}`);
    await page.getByText("VISIBILITY_HIDE", { exact: true }).click();
    await page.getByText("• AR_AVAILABLE").waitFor();
    // Listening starts before the click and is awaited after the text, so the message counts
    // whichever comes first.
    const isReady = page.waitForEvent("console", (message) => message.text() === "AR file is ready");
    await page.getByText("ENTER_AR").click();
    await page.getByText("Point your camera at the QR code").waitFor();
    await isReady;
    everOn.add("AR_AVAILABLE");
    pressed.push("ENTER_AR");
    await page.close();
  });

  // Works only after the tests above, which fill both collections. A trigger, condition or action
  // added to the engine's defaults fails here until a step uses it.
  it("with no trigger, condition or action left out", () => {
    expect(
      without(Object.keys({ ...interactionTriggerDefaults, ...conditionObjectDefaults }), [...everOn]),
    ).toEqual([]);
    expect(without(Object.keys(actionObjectDefaults), pressed)).toEqual([]);
  });
});
