/*
 * Drives the embedded viewer from a page of another origin, first through a frame and then through
 * the custom element, and checks what the client's methods answer. One site serves both runs; each
 * run opens its own page, imports the packed shop scene and works through the cases on that single
 * viewer. Calls with plain data go through the remote client, while listeners, pixel buffers and
 * blobs stay in functions evaluated inside the page. State carries over between cases, such as
 * Chair's finish and the texture on Print, so a case may fail when run alone or moved.
 */
import { readFileSync } from "node:fs";
import { unzipSync } from "fflate";
import type { Page } from "playwright";
import { PNG } from "pngjs";
import { afterAll, beforeAll, describe, expect, it } from "vitest";
import { ApiEvents } from "../../engine/embed/apiMessages";
import type { QeltModel } from "../../engine/embed/host/qeltModel";
import { QeltModelApi } from "../../engine/embed/host/qeltModelApi";
import { toEuler, toVector } from "../../engine/embed/json/values";
import {
  closePage,
  ELEMENT,
  FRAME,
  type HostGlobals,
  type HostSite,
  LAMP,
  remoteClient,
  startHostSite,
} from "./hostSite";
import { ShopScene } from "./shopScene";

/**
 * These three names exist in the page and not in the test process, so they can be used just inside
 * functions handed to `page.evaluate`. `loadClient` sets `viewer`; `beforeAll` sets the other two.
 */
declare const viewer: HostGlobals["viewer"];
declare const called: Set<string>;
declare const heard: Record<string, unknown[]>;

const xyz = (x: number, y: number, z: number) => ({ x, y, z });
/**
 * Matches to two decimals, a difference below 0.005, and takes -0 for 0, which `toEqual` with
 * plain numbers would not.
 */
const near = (x: number, y: number, z: number) => ({
  x: expect.closeTo(x),
  y: expect.closeTo(y),
  z: expect.closeTo(z),
});
const names = (items: readonly ({ name: string } | null)[] | null) => items?.map((item) => item?.name);
/**
 * The path is relative to the working directory, so the tests have to start from the root of the
 * repository.
 */
const DOCUMENTATION = readFileSync("docs/embedding.md", "utf8");

/**
 * Three corners of three 4-byte floats make the 36 bytes that FAN states as its `byteLength`;
 * another corner would also change `count`, and perhaps `min` and `max`.
 */
const CORNERS = Buffer.from(Float32Array.of(0, 0, 0, 0.1, 0, 0, 0, 0.1, 0).buffer).toString("base64");
/** A turned model of one part, in metres with Y up. */
const FAN = JSON.stringify({
  asset: { version: "2.0" },
  scenes: [{ nodes: [0] }],
  nodes: [
    { name: "Fan", children: [1], translation: [1, 2, 3], rotation: [0, 0.6, 0, 0.8] },
    { name: "Blade", mesh: 0, translation: [0, 0.1, 0] },
  ],
  meshes: [{ primitives: [{ attributes: { POSITION: 0 } }] }],
  accessors: [
    { bufferView: 0, componentType: 5126, count: 3, type: "VEC3", min: [0, 0, 0], max: [0.1, 0.1, 0] },
  ],
  bufferViews: [{ buffer: 0, byteLength: 36 }],
  buffers: [{ byteLength: 36, uri: `data:application/octet-stream;base64,${CORNERS}` }],
});

/**
 * Looks along +Y with Z up from 500 units away, so that Red at x = -80 appears on the left and
 * Green at x = 80 on the right. Pixel positions and rays in the cases rely on this view.
 */
const FRONT = { position: xyz(0, -500, 0), target: xyz(0, 0, 0), upVector: xyz(0, 0, 1) };
/**
 * Taken from the prototype, so a method added to the client joins the list by itself and fails the
 * last case until some case calls it. The excluded names are never wrapped or counted.
 */
const METHODS = Object.getOwnPropertyNames(QeltModelApi.prototype).filter(
  (name) => !["constructor", "projectInfo", "send", "setShopify", "setWebflowEcommerce"].includes(name),
);

let site: HostSite;
let archiveUrl: string;
beforeAll(async () => {
  site = await startHostSite();
  // The archive lies on the host site, so the viewer has to fetch it from an origin other than the
  // platform's.
  archiveUrl = site.serve("shop.qelt3", await new ShopScene().withEverything().pack());
});
afterAll(() => site.close());

// The cases share one viewer and run in order.
describe.each([
  ["a frame", FRAME],
  ["the element", ELEMENT],
])("a page of another origin with %s", (_, markup) => {
  let page: Page;
  // Takes a function because `page` has no value until `beforeAll` has run; the client asks for it
  // at each call.
  const api = remoteClient(() => page);
  // Checks the whole message, including the method's name in its prefix. The remote client has
  // already turned the page's failure into a plain Error with the same text.
  const expectFailure = (call: Promise<unknown>, method: string, reason: string) =>
    expect(call).rejects.toEqual(new Error(`Error processing event "${method}": ${reason}`));

  beforeAll(async () => {
    // Without a margin the viewer starts at the page's corner, so mouse positions on the page are
    // also positions within its 96 by 72 pixels.
    page = await site.open(`<body style="margin: 0">${markup}`);
    // Shadows the client's methods with versions that note their name first. This has to precede
    // `init`, which is counted too. `called.add` returns the set, which is truthy, so the `&&`
    // goes on to the real method and hands back its result.
    await page.evaluate((methods) => {
      Object.assign(window, { called: new Set(), heard: {} });
      for (const name of methods) {
        const method = Reflect.get(viewer, name);
        Reflect.set(viewer, name, (...values: unknown[]) => called.add(name) && method.apply(viewer, values));
      }
    }, METHODS);
    await api.init();
    await api.importFiles(archiveUrl);
    await api.setViewState(FRONT);
  });
  afterAll(() => closePage(page));

  it("learns what the viewer shows", async () => {
    const info = { projectName: LAMP.name, modelId: LAMP.id, modelIdBase62: LAMP.shortId };
    // Read by a function in the page, since the remote client can call methods but not read a
    // property.
    expect(await page.evaluate(() => viewer.projectInfo)).toMatchObject(info);
    expect(await api.isReady()).toMatchObject({ ...info, workspaceId: expect.any(String) });
    expect(await api.getProjectUUID(LAMP.folderId, LAMP.name)).toBe(LAMP.shortId);
    // The third argument picks the form of the answer: the short id by default, the full one with
    // false. A name that the folder lacks gives undefined, not an error.
    expect(await api.getProjectUUID(LAMP.folderId, LAMP.name, false)).toBe(LAMP.id);
    expect(await api.getProjectUUID(LAMP.folderId, "Nothing")).toBeUndefined();
    // Nothing here shows an effect of this call; it has to succeed, and it counts as used in the
    // last case.
    await api.setExternalUuid("visitor");
  });

  it("hears every event, and feeds the scene's upload action", async () => {
    const types = [...Object.values(ApiEvents), "labels"];
    // Listeners are functions and could not pass through the remote client, so they are added
    // inside the page and leave their payloads in `heard`.
    await page.evaluate(async (types) => {
      for (const type of types) {
        heard[type] = [];
        await viewer.addEventListener(type, (payload) => heard[type].push(payload));
      }
      // Would put "removed" among the labels at the next release of the mouse. The final check
      // allows just "Hello" there, which proves that the listener is gone.
      const removed = () => heard.labels.push("removed");
      await viewer.addEventListener("mouse_up", removed);
      await viewer.removeEventListener("mouse_up", removed);
      const canvas = new OffscreenCanvas(2, 2);
      canvas.getContext("2d");
      viewer.setUploadImageHandler(async (material) => {
        heard.uploads = [...(heard.uploads ?? []), material];
        return { blob: await canvas.convertToBlob(), name: "logo.png" };
      });
    }, types);
    const getHeard = () => page.evaluate(() => heard);
    // Moves the mouse until the viewer reports the wanted object. The position alternates between
    // x and x + 1, so that each attempt is a real movement; the first one lands exactly on x,
    // which the later check for a move at 48, 4 relies on.
    const hover = async (x: number, y: number, name: string | null) => {
      let step = 0;
      await expect
        .poll(async () => {
          await page.mouse.move(x + (step++ % 2), y);
          return (await getHeard()).hovered_object.at(-1);
        })
        .toBe(name);
    };

    // Pixel 66 is 18 right of the middle. With 36 pixels for the 157.6 units that half of a 35
    // degree view spans at distance 500, that is about 79 units, close to Green's centre at 80.
    await hover(66, 36, "Green");
    expect(names(await api.getHoveredObjects())).toEqual(["Green"]);
    expect(await api.raycastAll()).toMatchObject({ name: "Green" });
    // The host still hears this click, but the scene's own reaction has to stay away: `uploads`
    // holds a single "Print" in the end, from the second click.
    await api.disableInteractions(["ON_CLICK"]);
    await page.mouse.click(66, 36);
    await expect
      .poll(async () => (await getHeard()).mouse_click)
      .toEqual([{ clientX: 66, clientY: 36, button: 0 }]);
    await api.enableInteractions(["ON_CLICK"]);
    expect(await api.getUploadableMaterials()).toEqual(["Print"]);
    await page.mouse.click(66, 36);
    // The click on Green fills the material of Red, as the scene's action names that material. The
    // texture is called after the file "logo.png" without its ending.
    await expect
      .poll(async () => (await api.getActiveMaterial("Red"))?.baseColor.textureConfig?.name)
      .toBe("logo");
    await page.evaluate(() => viewer.clearUploadImageHandler());

    // Between the cubes and 32 pixels above the middle, about 140 units up, there is nothing to
    // hit, as the cubes reach 30.
    await hover(48, 4, null);
    expect(await api.getHoveredObjects()).toEqual([]);
    // Keeps the wheel and the drag below from moving the camera, which the view state confirms
    // afterwards. The events themselves must still reach the host.
    await api.setControlsEnabled(false);
    await page.keyboard.press("Shift+KeyK");
    await page.mouse.wheel(0, 10);
    await page.mouse.down();
    await expect
      .poll(async () => {
        // A random x between 10 and 80 makes the attempts differ while staying inside the viewer
        // and above the cubes, so no further hover change is recorded.
        await page.mouse.move(10 + 70 * Math.random(), 6);
        return (await getHeard()).mouse_drag.length;
      })
      .toBeGreaterThan(0);
    await page.mouse.up();
    expect(await api.getViewState()).toMatchObject({ position: near(0, -500, 0) });
    await api.setControlsEnabled(true);
    await api.enableZoomWheel(true);
    await api.dispatchEvent("label", "Hello");
    await api.setConfigurationState([{ object: "Chair", active_material: "Ash" }]);

    // Arrays have to agree in length and order here, so surplus events fail as well. The three
    // presses are the two clicks and the drag.
    await expect.poll(getHeard).toMatchObject({
      uploads: ["Print"],
      labels: ["Hello"],
      hovered_object: ["Green", null],
      mouse_move: expect.arrayContaining([{ clientX: 48, clientY: 4 }]),
      mouse_down: { length: 3 },
      mouse_up: { length: 3 },
      mouse_wheel: [{ deltaY: 10 }],
      key_down: expect.arrayContaining([expect.objectContaining({ code: "KeyK", shiftKey: true })]),
      configurator_state_change: [
        expect.arrayContaining([expect.objectContaining({ active_material: "Ash" })]),
      ],
    });
  });

  it("reads and restores configurations", async () => {
    const getVariant = async () => (await api.getConfigurationState()).find((record) => "variant" in record);
    expect(await api.getConfigurationOptions()).toContainEqual({
      type: "object_switcher",
      variant: "Model",
      objects: ["Chair", "Stool"],
    });
    // Takes the state with Stool active and switches back to Chair before loading it, since
    // otherwise a load without effect would pass.
    await api.setConfigurationState([{ variant: "Model", active_object: "Stool" }]);
    const stool = await api.getProjectState();
    await api.setConfigurationState([{ variant: "Model", active_object: "Chair" }]);
    await api.loadProjectState(stool);
    expect(await getVariant()).toMatchObject({ active_object: "Stool" });
    // `open` got no domains, so the project's whitelist is empty. Through the frame both calls are
    // refused with the host's origin in the reason; through the element they succeed, and the id
    // of a saved state loads just like the state itself.
    if (markup === ELEMENT) {
      expect(await api.getCurrentUser()).toBeUndefined();
      const stateId = await api.saveProjectState();
      await api.setConfigurationState([{ variant: "Model", active_object: "Chair" }]);
      await api.loadProjectState(stateId);
      expect(await getVariant()).toMatchObject({ active_object: "Stool" });
    } else {
      const reason = `${site.url} is not among the project's whitelisted domains.`;
      await expectFailure(api.getCurrentUser(), "getCurrentUser", reason);
      await expectFailure(api.saveProjectState(), "saveProjectState", reason);
    }
  });

  it("casts rays, and compares hits in world space", async () => {
    expect(await api.getRayFromCoordinate(0.5, 0.5)).toEqual({
      start: near(0, -500, 0),
      direction: near(0, 1, 0),
    });
    // Coordinates outside 0 to 1 are brought back to the nearest edge, so 2, -1 means the upper
    // right corner. There the ray climbs by the tangent of half the vertical angle: 35 / 360 * PI
    // is 17.5 degrees in radians.
    const corner = await api.getRayFromCoordinate(2, -1);
    expect(corner).toEqual(await api.getRayFromCoordinate(1, 0));
    expect(corner.direction.z / corner.direction.y).toBeCloseTo(Math.tan((35 / 360) * Math.PI));

    // The direction is 7 long on purpose of the check below: it need not be a unit vector. The
    // hit's position is relative to the object, so x is 0 although the ray runs at -80.
    const ray = { start: xyz(-80, -500, 10), direction: xyz(0, 7, 0) };
    // Scaled by 50, the wall's centre is 5500 / 50 = 110 of its own units from the start, less
    // than the 470 to Red. Comparing distances in local units would therefore pick the wall,
    // though it stands far behind.
    await api.createBox({ name: "Wall", position: xyz(0, 5000, -100), scale: xyz(50, 50, 50) });
    expect(await api.raycastAll(true, ray)).toMatchObject({
      name: "Red",
      position: near(0, -30, 10),
      normal: near(0, -1, 0),
    });
    expect(await api.raycastObject("Wall", ray)).toMatchObject({ name: "Wall" });
    await api.removeObjects("Wall");
    // A missing object gives null here, whereas `getObjects` fails for an unknown name.
    expect(await api.raycastObject("Wall", ray)).toBeNull();

    // Aims at the objects 5000 units up. Casting at the group names the child that was hit, while
    // `raycastAll` with false names the group at the top of the scene.
    const high = { start: xyz(1, -500, 5010), direction: xyz(0, 1, 0) };
    expect(await api.raycastObject("Stool", high)).toMatchObject({ name: "Stool" });
    expect(await api.raycastObject("Model", high)).toMatchObject({
      name: expect.stringMatching(/Chair|Stool/),
    });
    expect(await api.raycastAll(false, high)).toMatchObject({ name: "Model" });
  });

  it("moves a part of a model to where a ray hits, as the documentation does", async () => {
    await api.importFiles(site.serve("fan.gltf", Buffer.from(FAN)));
    await api.createBox({ name: "Wall", rotation: xyz(20, 30, 40), scale: xyz(3, 4, 5) });
    const ray = { start: xyz(30, -900, 15), direction: xyz(0, 1, 0) };
    const hit = await api.raycastObject("Wall", ray);
    // Runs the example as printed in the documentation. Should the block vanish or no longer begin
    // with `getMatrix`, `movePart` is undefined and the case fails.
    const [, code] = /```js\n(async function getMatrix.*?)```/s.exec(DOCUMENTATION) ?? [];
    await page.evaluate(`(async () => { ${code}; await movePart("Blade", ${JSON.stringify(ray)}) })()`);
    await api.moveObjects("Blade", undefined, undefined, true); // to the top of the scene, where it stands
    // Turns the hit from the wall's own space into the scene's: scale first, then rotation. No
    // position is added because the wall stands at the origin. The ray runs along Y, so x and z
    // have to come out as its 30 and 15.
    const { x, y, z } = toVector(hit?.position ?? xyz(0, 0, 0))
      .multiply(xyz(3, 4, 5))
      .applyEuler(toEuler(xyz(20, 30, 40)));
    expect([x, z]).toEqual([expect.closeTo(30), expect.closeTo(15)]);
    expect(await api.getPosition("Blade")).toEqual(near(x, y, z));
    // Blade is listed separately, as it has left Fan for the top of the scene. Later cases expect
    // none of the three.
    await api.removeObjects(["Wall", "Blade", "Fan"]);
  });

  it("selects, copies, moves and removes objects", async () => {
    const [model] = await api.getObjects("Model");
    expect(names(await api.getObjects())).toContain("Model");
    expect(model.children).toMatchObject([
      { name: "Chair", parentId: model.id, type: "PRIMITIVE_BOX" },
      { name: "Stool" },
    ]);
    await api.selectObjects("Green");
    // True adds to the selection instead of replacing it. Without arguments, `deselectObjects`
    // empties it.
    expect(names(await api.selectObjects(["Red", "Sign"], true))).toEqual(["Green", "Red", "Sign"]);
    await api.deselectObjects("Red");
    expect(names(await api.getSelectedObjects())).toEqual(["Green", "Sign"]);
    await api.deselectObjects();

    // A plain duplicate keeps its name, so there are now two objects called "Red" and the twin has
    // to be addressed by id. The copy of Chair stays in Model under a longer name.
    const [twin] = await api.duplicateObjects("Red");
    const [copy] = await api.duplicateObjects("Chair", false, true);
    expect([twin.name, twin.parentId, copy.parentId]).toEqual(["Red", undefined, model.id]);
    expect(copy.name).toMatch(/^Chair.+/);
    // True keeps the place in the scene: Model stands at z = 5000, so the twin's own z becomes 0 -
    // 5000. Moving it back without the flag keeps those numbers instead, and the twin ends up
    // elsewhere.
    await api.moveObjects(twin.id, model.id, undefined, true);
    expect(await api.getPosition(twin.id)).toEqual(near(-80, 0, -5000));
    await api.moveObjects(twin.id);
    expect(await api.getPosition(twin.id)).toEqual(near(-80, 0, -5000));

    await api.setPosition(twin.id, xyz(1, 2, 3));
    await api.setScale(twin.id, xyz(2, 3, 4));
    await api.setRotation(twin.id, { ...xyz(90, 0, 30), order: "XYZ" });
    expect(await api.getRotation(twin.id)).toEqual({ ...near(90, 0, 30), order: "XYZ" });
    // Angles come back in the order XYZ. A turn of 90 about X followed by 30 about the scene's Z
    // is the same as 90 about X with 30 about the object's own Y, hence 90, 30, 0.
    await api.setRotation(twin.id, { ...xyz(90, 0, 30), order: "ZYX" });
    expect(await api.getRotation(twin.id)).toEqual({ ...near(90, 30, 0), order: "XYZ" });
    expect(await api.getScale(twin.id)).toEqual(xyz(2, 3, 4));
    // The first call flips the twin to hidden, the second sets it hidden. Were the second a flip
    // too, the removed object would be visible.
    await api.toggleVisibility([twin.id]);
    await api.toggleVisibility([twin.id], false);
    await api.selectObjects(twin.id);
    const [removed] = await api.removeObjects([twin.id, copy.id]);
    expect(removed).toMatchObject({ visible: false, position: xyz(1, 2, 3) });
    expect(removed).not.toHaveProperty("materials");
    expect(await api.getSelectedObjects()).toEqual([]);
  });

  it("creates and edits primitives, texts and booleans", async () => {
    const options = { name: "New", position: xyz(0, 0, 9000), rotation: xyz(0, 45, 0) };
    const kinds = ["Sphere", "Cone", "Cylinder", "Torus", "Tube", "Polyhedron", "Plane"] as const;
    for (const kind of kinds) {
      const type = kind === "Plane" ? "SQUARE_PLANE" : `PRIMITIVE_${kind.toUpperCase()}`;
      expect(await api[`create${kind}`](options)).toMatchObject({
        name: "New",
        type,
        rotation: near(0, 45, 0),
      });
    }
    const box = await api.createBox({ ...options, primitiveSettings: { boxDimensions: { x: 7 } } });
    // Settings that are left out stay: the width of 7 and the single segments along x and z
    // survive. The values of `boxDimensions` are read back as strings.
    await api.setPrimitives(box.id, { boxSegments: { y: 3 } });
    expect(box.primitive).not.toMatchObject({ boxDimensions: { x: "7" } });
    expect(await api.getPrimitives(box.id)).toMatchObject({
      boxDimensions: { x: "7" },
      boxSegments: xyz(1, 3, 1),
    });
    // Removes all objects of that name: seven kinds from the loop and the box.
    expect(await api.removeObjects("New")).toHaveLength(8);
    // A name without an object gives null, while an object of the wrong kind is an error, as a
    // later case shows for Red.
    expect([await api.getPrimitives("New"), await api.getText3d("New")]).toEqual([null, null]);

    expect(await api.setText3d("Sign", { fontFamily: "Unknown" })).toMatchObject({ fontFamily: "Inter" });
    // The size stays at 50 and the font at Inter, the replacement for the unknown one, as neither
    // is mentioned here.
    const text = await api.setText3d("Sign", { text: "Ho", textHeight: "UPPERCASE", amount: 3 });
    expect(text).toMatchObject({
      text: "Ho",
      textHeight: "UPPERCASE",
      amount: 3,
      fontFamily: "Inter",
      fontSize: 50,
    });
    expect(await api.getObjects("Sign")).toMatchObject([{ text3d: text, primitive: text }]);

    await api.setBooleanChildOperation("Cut", "Tool", "Union");
    expect(await api.getBooleanChildOperation("Cut", "Tool")).toBe("UNION");
    expect(await api.getBooleanChildOperation("Cut", "Red")).toBeNull();
    await api.setBooleanEnabled("Cut", false);
    expect(await api.getBooleanEnabled("Cut")).toBe(false);
  });

  it("edits materials and composes textures", async () => {
    const { id, colors, kept } = await page.evaluate(async () => {
      const fill = (side: number, color: number[]) => ({
        image: Uint8Array.from({ length: 4 * side * side }, (_, i) => color[i % 4]).buffer,
        width: side,
        height: side,
      });
      const colors: string[] = [];
      // Writes a letter per pixel: the first byte of 255 from the pixel's start tells its channel.
      // Green, 0 255 0 255, is found at offset 1 and gives "g".
      const look = async (id: string) => {
        const bytes = new Uint8Array((await viewer.getTextureData(id)).image);
        colors.push(
          Array.from({ length: bytes.length / 4 }, (_, i) => "rgb"[bytes.indexOf(255, 4 * i) % 4]).join(""),
        );
      };
      const id = await viewer.addTexture(fill(2, [0, 0, 0, 255]));
      const top = await viewer.addTexture(fill(4, [0, 255, 0, 255]));
      const red = fill(2, [255, 0, 0, 255]);
      await viewer.setTextureData(id, red);
      await viewer.mapTextures(id, top, { width: 1 });
      await look(id);
      // The result is "rrrg", without the green pixel of the mapping before. A mapping thus starts
      // from the base as last set, not from the previous result.
      await viewer.mapTextures(id, top, { height: 1, left: 1, top: 1 });
      await look(id);
      const [blue, options] = [
        { x: 0, y: 0, z: 255 },
        { resolution: 2, width: 1, left: 1 },
      ];
      // "none" is no texture's id, so the picture goes to a texture whose id is returned. With an
      // existing id, as in the next call, that texture is overwritten.
      await look(await viewer.mapTextureToColor(blue, "none", top, options));
      await viewer.mapTextureToColor(blue, id, top, options);
      await look(id);
      // Still 2 * 2 * 4 = 16 bytes: a buffer that had been transferred to the viewer would have
      // length 0 here.
      return { id, colors, kept: red.image.byteLength };
    });
    expect([colors, kept]).toEqual([["grrr", "rrrg", "bgbb", "bgbb"], 16]);

    const mapping = { repeatX: 2, repeatY: 3, offsetX: 0.5, offsetY: 0, rotation: 90 };
    const changes = {
      baseColor: { color: xyz(300, 128, 0), textureConfig: { id, mapping, filters: { invert: true } } },
      roughness: { value: 0.25 },
      subsurface: { radius: 0 },
    };
    // False adds the material without making it active, so Chair keeps Ash from the earlier cases.
    // Out of range values are corrected: red 300 becomes 255 and the radius 0 becomes 10.
    const paint = await api.addOrEditMaterial("Chair", { name: "Paint", ...changes }, false);
    const baseColor = { ...changes.baseColor, color: xyz(255, 128, 0) };
    expect(paint).toMatchObject({ ...changes, baseColor, subsurface: { radius: 10 } });
    expect((await api.getActiveMaterial("Chair"))?.name).toBe("Ash");
    const copy = await api.addOrEditMaterial("Chair", { ...paint, id: undefined, name: "Copy" });
    expect(await api.getActiveMaterial("Chair")).toEqual({ ...paint, id: copy?.id, name: "Copy" });
    // Without an object the material is found by its id alone; null takes the texture away,
    // whereas leaving the field out would not ask for that.
    const edited = await api.addOrEditMaterial(undefined, {
      id: copy?.id,
      baseColor: { textureConfig: null },
    });
    expect(edited?.baseColor.textureConfig).not.toHaveProperty("id");

    await api.setActiveMaterial("Chair", "Oak");
    await api.removeMaterial("Chair", "Copy");
    expect(names(await api.getMaterials("Chair"))).toEqual(["Paint", "Oak/Matte", "Ash/Matte", "Oak", "Ash"]);
    expect(names(await api.getAllMaterials())).toContain("Paint");
    expect([await api.getMaterials("Nobody"), await api.getActiveMaterial("Nobody")]).toEqual([null, null]);
  });

  it.runIf(markup === ELEMENT)("fills an upload target through the viewer's own API", async () => {
    const targets = await page.evaluate(async () => {
      const own = document.querySelector<QeltModel>("qelt-model")?.getApi();
      const targets = own?.getUploadImageTargets() ?? [];
      const image = await new OffscreenCanvas(2, 2).getContext("2d")?.canvas.convertToBlob();
      // The second target is the emission. The base colour keeps the logo from the click, so the
      // two slots must end with different textures.
      await own?.applyUploadImageTarget({ targetId: targets[1].id, image: image as Blob });
      return targets;
    });
    const print = await api.getActiveMaterial("Red");
    expect(targets).toEqual([
      { id: `${print?.id}:color`, materialName: "Print", slotKey: "color", slotName: "Base color" },
      { id: `${print?.id}:emission`, materialName: "Print", slotKey: "emission", slotName: "Emission" },
    ]);
    expect(print?.emission.textureConfig?.name).toMatch(/^upload.image$/);
    expect(print?.baseColor.textureConfig?.id).not.toBe(print?.emission.textureConfig?.id);
  });

  it("runs animations", async () => {
    const getX = async () => (await api.getPosition("Sign")).x;
    expect(await api.getAnimations()).toEqual(["Lift"]);
    // The keyframes lead from x = 0 to x = 40, so half of the way is 20 and 100 percent is 40.
    await api.setAnimationPlayhead("Lift", 50);
    expect(await getX()).toBeCloseTo(20);
    await api.playAnimation("Lift");
    await expect.poll(getX).not.toBeCloseTo(20);
    // Playback has to stop before the playhead is set, or the position could change again before
    // it is read.
    await api.stopAnimation("Lift");
    await api.setAnimationPlayhead("Lift", 100);
    expect(await getX()).toBeCloseTo(40);
    await api.removeAnimations(["Lift"]);
    expect(await api.getAnimations()).toEqual([]);
  });

  it("changes the view, and takes a screenshot of it", async () => {
    await api.setBackgroundSettings({ backgroundColor: "#ff00ff", background: true });
    expect(await api.getBackgroundSettings()).toEqual({
      groundPlane: false,
      background: true,
      backgroundColor: expect.stringMatching(/ff00ff/),
    });
    await api.setFov(50);
    await api.fitToView("Green");
    expect(await api.getViewState()).toMatchObject({ target: near(80, 0, 0) });
    await api.setViewState({ ...FRONT, position: xyz(80, -300, 0), target: xyz(80, 0, 0) });
    // Waits until the camera has really arrived, since the screenshot depends on it.
    await expect
      .poll(async () => (await api.getRayFromCoordinate(0.5, 0.5)).start)
      .toEqual(near(80, -300, 0));
    // The height of 30 gives a width of 40, as the viewer is 96 by 72. The image data follows the
    // comma of the data URL.
    const { width, height, data } = PNG.sync.read(
      Buffer.from((await api.takeScreenshot(30)).split(",")[1], "base64"),
    );
    // Tells for red, green and blue whether the channel exceeds 160, which leaves room for
    // shading. The middle shows Green, the corner the magenta background.
    const isBright = (x: number, y: number) =>
      [0, 1, 2].map((channel) => data[4 * (y * width + x) + channel] > 160);
    expect([width, height, isBright(20, 15), isBright(38, 1)]).toEqual([
      40,
      30,
      [false, true, false],
      [true, false, true],
    ]);
    await api.setExposure(1.5);
    expect([await api.getFov(), await api.getExposure()]).toEqual([50, 1.5]);

    const gizmo = await api.configureGizmo({
      localSpace: false,
      handles: { scale: { y: false } },
      snap: { angleParam: 5 },
    });
    expect(gizmo).toMatchObject({
      enabled: false,
      localSpace: false,
      handles: { scale: { x: true, y: false } },
      snap: { angleParam: 5 },
    });
    // An empty change returns the full settings, so this also proves that the partial change above
    // was kept.
    expect(await api.configureGizmo({})).toEqual(gizmo);
    await api.setXRMode("AR");
  });

  it("saves exports as downloads", async () => {
    const save = async (format: "GLB" | "OBJ") => {
      // Waiting starts together with the export, so that a quick download is not missed.
      const [download] = await Promise.all([page.waitForEvent("download"), api.exportFile(format)]);
      return readFileSync(await download.path());
    };
    await api.exportFile("PLY");
    expect((await save("GLB")).toString("latin1", 0, 4)).toBe("glTF");
    expect(Object.keys(unzipSync(await save("OBJ"))).join()).toMatch(/Solveig.*\.obj,.*\.mtl/);
  });

  it("gets errors that change nothing", async () => {
    const before = await api.getObjects();
    // Arguments first, expected reason last. Some entries also fix the order of checks: 101
    // percent is refused before the unknown animation "Spin" is noticed.
    const failures: { [Method in keyof QeltModelApi]?: [...unknown[], reason: string] } = {
      getObjects: ["Nobody", "Object Nobody not found."],
      selectObjects: [["Red", "Nobody"], "Object Nobody not found."],
      getBooleanEnabled: ["Red", "Object is not a boolean operator."],
      getPrimitives: ["Red", "Is not possible to get a primitive from a non primitive object."],
      setPrimitives: ["Red", {}, "Is not possible to set a primitive from a non primitive object."],
      getText3d: ["Red", "Is not possible to get a text 3d values from a non text 3d object."],
      setText3d: ["Red", {}, "Is not possible to set a text 3d values from a non text 3d object."],
      setActiveMaterial: ["Red", "Gold", "The material with id Gold wasn't found."],
      removeMaterial: ["Red", "Gold", "The material Gold wasn't found in the object Red."],
      addOrEditMaterial: ["Red", { normal: { textureConfig: { id: "t" } } }, "Texture with id t not found"],
      getTextureData: ["t", 'Texture with id "t" not found'],
      mapTextures: ["b", "t", 'Base texture with id "b" not found'],
      mapTextureToColor: [xyz(0, 0, 0), "b", "t", 'Top texture with id "t" not found'],
      playAnimation: ["Spin", "No animations with name Spin was found."],
      setAnimationPlayhead: ["Spin", 101, "The percentage must be between 0 and 100."],
      setEnvironmentMap: ["Moon", "Environment not found"],
      dispatchEvent: ["mouse_click", 'Not possible to dispatch internal Orbiden event "mouse_click".'],
      toggleVisibility: ["Red", "Invalid request: data.objectNamesOrIds must be an array."],
      setPosition: [
        "Red",
        xyz(1, 2, Number.NaN),
        "Invalid request: data.position.z must be a finite number.",
      ],
      createBox: [
        { primitiveSettings: { boxSegments: 2 } },
        "Invalid request: primitiveSettings.boxSegments must be an object.",
      ],
      loadProjectState: [
        { projectStates: [null] },
        "Invalid request: data.stateIdOrState.projectStates[0] must be an object.",
      ],
    };
    for (const [method, values] of Object.entries(failures))
      await expectFailure(Reflect.get(api, method)(...values.slice(0, -1)), method, values.at(-1) as string);
    expect(await api.getObjects()).toEqual(before);
  });

  it("clears the scene, imports a project and an environment, and has used every method by then", async () => {
    await api.clearScene();
    expect(await api.getObjects()).toEqual([]);
    await api.rotateEnvironmentMap(90);
    await Promise.all([page.waitForResponse(/cloudfront/), api.setEnvironmentMap("Studio")]);
    // Lifts the empty project that `open` answers with, so that the import gets the platform's own
    // sample, whose contents are checked next.
    await page.unroute("**/shared_project/*");
    await api.importProject(LAMP.id);
    expect(await api.getObjects()).toMatchObject([{ children: expect.arrayContaining([expect.anything()]) }]);
    await api.terminate();
    // Lists the methods that were not called, so a failure names them. It depends on all earlier
    // cases of the same run.
    expect(await page.evaluate((methods) => methods.filter((name) => !called.has(name)), METHODS)).toEqual(
      [],
    );
  });
});
