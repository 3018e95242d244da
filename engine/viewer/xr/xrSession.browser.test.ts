/*
 * Runs the viewer against an emulated XR device and checks VR and AR sessions by their pixels,
 * object positions and session state. `open` creates the device, a scene with a red and a green
 * cube, and the app; the `press` function it returns enters or leaves a session. The tests then
 * move controllers, hands, fingers or the head and render frames before they compare, since input
 * is picked up while frames run. The device and the gesture clock are shared by the whole module,
 * so `open` has to come before the other helpers, and `stepBack` before a test advances `now`.
 */
import { afterEach, beforeAll, expect, it, onTestFinished, vi } from "vitest";
import { commands, page } from "vitest/browser";
import { resourceViewToOldView } from "../../api/records/shareView";
import { Matrix4, Quaternion, Vector2, Vector3 } from "../../core/math";
import type { ApiContext } from "../../embed/apiContext";
import { viewOperations } from "../../embed/operations/viewOperations";
import { InteractionAction } from "../../interactions/model/interactionAction";
import { ref, timing } from "../../interactions/testing/testParts";
import { TransformationState } from "../../interactions/transitions/transformationState";
import { BackgroundType } from "../../materials/environment/bgOptions";
import { Hotspot } from "../../objects/hotspot/hotspot";
import { pbr } from "../../render/testing/testModels";
import { RadialGradientTexture } from "../../textures/gradients/radialGradientTexture";
import { TestApp } from "../testing/testApp";
import { colorName, TestScene } from "../testing/testScene";
import { EYE_HEIGHT, TestHeadset } from "./testing/testHeadset";
import type { WebXRManager } from "./webXRManager";

/**
 * Replaced by each `open`. The helpers below read it, so they work on the device of the running
 * test.
 */
let headset: TestHeadset;
/** The clock of the gestures, which tests move by hand. */
let now = 0;

beforeAll(() => page.viewport(256, 128));
// Also gives back the real `Date.now`, which `stepBack` replaces.
afterEach(() => vi.restoreAllMocks());

/** A click on the red cube toggles the green one, which follows drags. */
async function open(
  options?: ConstructorParameters<typeof TestHeadset>[0],
  extend?: (scene: TestScene) => void,
) {
  headset = new TestHeadset(options);
  const scene = new TestScene();
  const green = ref("PLUGIN", scene.green);
  scene.on("ON_CLICK", ref("PLUGIN", scene.red), new InteractionAction("VISIBILITY_TOGGLE", green));
  const pointer = new TransformationState("Follow");
  pointer.setTarget("Pointer");
  scene.library.transformationStates.add(pointer);
  const follow = {
    ...timing(0),
    transformation: ref("TRANSFORMATION_STATE", pointer),
    pointerPivotKeepOffset: true,
  };
  scene.on("WHILE_DRAGGING", green, new InteractionAction("TRANSFORMATION_STATE", green, follow));
  // A factor of 200 shows the scene at twice its size, so 80 units span 16 cm of the room. The
  // distances that the tests expect build on this.
  Object.assign(scene.library.zintaraSettings.webxrSettings, {
    enabled: true,
    scaleAllowed: true,
    scaleFactor: 200,
  });
  // Runs before the app opens the scene, so additions are there from the start.
  extend?.(scene);
  const viewer = await TestApp.open(scene, { width: 96, height: 72 });
  await viewer.settle();
  // `press` skips the click silently if there is no button, so the element has to be in the page
  // first.
  await expect.poll(() => viewer.app.ui.webxrUI.getElement()?.isConnected).toBe(true);
  const xr = viewer.app.xr as WebXRManager;
  const press = async (isActive: boolean) => {
    viewer.app.ui.webxrUI.element().querySelector("button")?.click();
    // With false this passes at once if no session is running, so it doesn't prove that a click
    // has been dealt with.
    await expect.poll(() => xr.hasActiveSession()).toBe(isActive);
  };
  return { viewer, app: viewer.app, xr, press };
}

async function look(viewer: TestApp, name: string) {
  const image = await headset.capture(viewer.app);
  // A data URL holds its base64 payload after the comma.
  await commands.writeFile(`e2e/shots/${name}.png`, image.canvas.toDataURL().split(",")[1], "base64");
  return image;
}

/** The mean x of a colour in each half of the image, from the half's left edge. */
function findInEyes(image: CanvasRenderingContext2D, color: string): number[] {
  const { width, height } = image.canvas;
  // The left half of the image belongs to the left eye, the right half to the right eye.
  return [0, width / 2].map((left) => {
    const { data } = image.getImageData(left, 0, width / 2, height);
    const pixels = Array.from({ length: data.length / 4 }, (_, i) => i);
    // Pixels take four bytes, of which the alpha is left out of the comparison.
    const hits = pixels.filter((i) => colorName([...data.subarray(4 * i, 4 * i + 3)]) === color);
    // The remainder is the pixel's column within its half. Without a single hit this is 0 / 0, so
    // NaN means that the colour isn't visible to that eye.
    return hits.reduce((sum, i) => sum + (i % (width / 2)), 0) / hits.length;
  });
}

/** Each step holds the positions of all fingers. */
async function gesture(target: HTMLElement, ...steps: (readonly [x: number, y: number])[][]): Promise<void> {
  const send = (type: string, fingers: (typeof steps)[number]) => {
    // The index within a step serves as the identifier, so a finger must keep its place in the
    // list from step to step.
    const touches = fingers.map(
      ([clientX, clientY], identifier) => new Touch({ identifier, target, clientX, clientY }),
    );
    target.dispatchEvent(
      new TouchEvent(type, { bubbles: true, changedTouches: touches, targetTouches: touches }),
    );
  };
  // The first step is sent without a frame of its own. A gesture with just one step is therefore a
  // touch and a release with no movement between them, which makes it a tap.
  send("touchstart", steps[0]);
  for (const fingers of steps.slice(1)) {
    send("touchmove", fingers);
    await headset.frames();
  }
  // The release repeats the last positions, so lifting the fingers adds no movement.
  send("touchend", steps[steps.length - 1]);
  await headset.frames();
}

/** The client position of a point of the room. */
function onScreen({ view }: WebXRManager, overlay: HTMLElement, ...point: number[]): [x: number, y: number] {
  const { left, top, width, height } = overlay.getBoundingClientRect();
  const { x, y } = new Vector3(...point).applyMatrix4(view.viewMatrix).applyMatrix4(view.projectionMatrix);
  // Projected coordinates run from -1 to 1 with y up, whereas client coordinates run down from the
  // top: (0, 0) lands in the middle of the overlay and y = 1 on its top edge.
  return [left + (width * (1 + x)) / 2, top + (height * (1 - y)) / 2];
}

function getHands() {
  const { left, right } = headset.device.hands;
  if (!left || !right) throw new Error("The device has no hands");
  return { left, right };
}

/** Half a metre before the scene, whose cubes are 16 cm to either side. */
async function stepBack(): Promise<void> {
  headset.device.position.z = 0.5;
  await headset.frames();
  // Read before the mock is in place, so the clock goes on from the real time. The mock looks
  // `now` up at each call, which is why a plain `now += 300` is enough to let time pass.
  now = Date.now();
  vi.spyOn(Date, "now").mockImplementation(() => now);
}

it("draws both eyes in VR, follows controllers, and gives the viewer back in the middle of a drag", async () => {
  const { viewer, app, xr, press } = await open();
  // Taken outside the session, to compare with the same pixel after the viewer has been given
  // back.
  const before = viewer.pixel(viewer.locate("Red"));
  await press(true);
  // Waits for the models, so that the screenshot doesn't depend on how fast they load.
  await xr.models.loadXRModels();
  await stepBack();
  const { left, right } = headset.device.controllers;
  if (!left || !right) throw new Error("The device has no controllers");
  left.position.set(-0.16, EYE_HEIGHT - 0.04, 0.3);
  right.position.set(0.16, EYE_HEIGHT - 0.04, 0.3);
  const [leftEye, rightEye] = findInEyes(await look(viewer, "xr-controllers"), "green");
  // The left eye sees a near object further to the right than the right eye does. The margin of
  // two pixels rules out two equal images and a mere rounding difference.
  expect(leftEye).toBeGreaterThan(rightEye + 2);

  // Time passes once per frame, not once per eye.
  const deltas: number[] = [];
  app.renderer.sigPreRender.connect(({ deltaTime }) => deltas.push(deltaTime));
  await headset.frames(3);
  // Two checks are needed: the first counts the frames in which time passed, the second rules out
  // extra renders with a delta of zero, such as one for the second eye.
  expect(deltas.filter((delta) => delta > 0)).toHaveLength(3);
  expect(deltas).toHaveLength(3);

  const pull = async (controller: typeof left, value: number) => {
    controller.updateButtonValue("trigger", value);
    await headset.frames();
  };
  // Pulling and releasing the left trigger is one click on the red cube, so the first round hides
  // the green cube and the second shows it again.
  for (const isVisible of [false, true]) {
    await pull(left, 1);
    await pull(left, 0);
    expect(viewer.get("Green").isVisible()).toBe(isVisible);
  }

  await pull(right, 1);
  now += 300;
  await headset.frames();
  right.position.y += 0.1;
  await headset.frames(3);
  // The controller rose 0.1 m, or 100 mm. At twice the size that is 50 units along the scene's z
  // axis, which points up in the room.
  expect(viewer.get("Green").getPosition().z).toBeCloseTo(50, 0);

  // The right trigger is still held here, so the session ends during the drag. The real clock
  // returns first.
  vi.restoreAllMocks();
  await press(false);
  await viewer.settle();
  // The canvas is back at its 96 CSS pixels, and the pinch is gone although the trigger was not
  // released.
  expect([app.renderer.canvas.width, xr.xrHandRight.isPinching]).toEqual([96 * devicePixelRatio, false]);
  expect(viewer.pixel(viewer.locate("Red"))).toEqual(before);
});

it("stands a background image around the viewer in VR, and asks nobody to place the scene", async () => {
  const { viewer, app, press } = await open(undefined, ({ library }) => {
    // A blue disc on yellow. The colour changes between 0.53 and 0.531, so the edge is sharp and
    // the mean position of the blue pixels marks the centre of the image.
    const image = new RadialGradientTexture([
      { color: new Vector3(0, 0, 1), position: new Vector2(0.5, 0.5) },
      { color: new Vector3(0, 0, 1), position: new Vector2(0.53, 0.5) },
      { color: new Vector3(1, 1, 0), position: new Vector2(0.531, 0.5) },
    ]);
    library.textures.add(image);
    Object.assign(library.rendererSettings.background, { type: BackgroundType.IMAGE });
    library.rendererSettings.background.imageOptions.image = image;
  });
  const { xrUIMessage, xrUIMessageTapToPlace } = app.ui.webxrUI;
  // The messages must stay hidden on re-entry too. The second session is left open for the
  // screenshots that follow.
  for (const session of ["first", "second"]) {
    await press(true);
    await headset.frames();
    expect([xrUIMessage.isVisible(), xrUIMessageTapToPlace.isVisible()], session).toEqual([false, false]);
    if (session === "first") await press(false);
  }
  headset.device.position.z = 20; // both cubes are specks
  await headset.frames();
  const straight = await look(viewer, "xr-background");
  // Each eye has half of the canvas, so its centre is at a quarter of the full width. Columns
  // count from zero, hence the half pixel: with a canvas of 400, columns 0 to 199 have a mean of
  // 99.5.
  const middle = straight.canvas.width / 4 - 0.5;
  expect(findInEyes(straight, "blue")).toEqual([middle, middle]);
  // Turns the head 0.2 radians to the left, which moves the background to the right in the image.
  const { x, y, z, w } = new Quaternion().setFromAxisAngle(new Vector3(0, 1, 0), 0.2);
  headset.device.quaternion.set(x, y, z, w);
  await headset.frames();
  const [leftEye, rightEye] = findInEyes(await look(viewer, "xr-background-turned"), "blue");
  // Equal positions in both eyes mean no parallax: the background appears infinitely far away.
  expect(leftEye).toBe(rightEye);
  // The formula takes half the field of view to be 45 degrees, whose tangent is 1. A middle of
  // 99.5 then moves to about 99.5 * 1.203 = 119.7.
  expect(Math.abs(leftEye - middle * (1 + Math.tan(0.2)))).toBeLessThan(2);
});

it("swaps the XR and AR buttons when the API sets the mode, or the project is shared with the other", async () => {
  const { app } = await open();
  const { webxrUI, arUI } = app.ui;
  // The AR interface can be visible without its button, so an offer of AR needs both.
  const getOffer = () => ({
    xr: webxrUI.isVisible(),
    ar: arUI.isVisible() && arUI.getArButton().isVisible(),
  });
  // Ends with AR after none, so a mode must also come back once both buttons have been hidden.
  for (const mode of ["AR", "XR", "none", "AR"]) {
    viewOperations.setXRMode({ app } as ApiContext, { mode });
    await expect.poll(getOffer).toEqual({ xr: mode === "XR", ar: mode === "AR" });
  }
  for (const enableXr of [true, false]) {
    const ar = { enabled: true, enabledVisible: true, button: { enableXr, width: 40 } };
    app.setLink(resourceViewToOldView({ ar }, "m"));
    await expect.poll(getOffer).toEqual({ xr: enableXr, ar: !enableXr });
    // Asks for the opposite of what the shared project has just set, so the API has to win over
    // the project.
    viewOperations.setXRMode({ app } as ApiContext, { mode: enableXr ? "AR" : "XR" });
    await expect.poll(getOffer).toEqual({ xr: !enableXr, ar: enableXr });
  }
});

it("lets hands click, and scale and turn the scene together", async () => {
  const { viewer, xr, press } = await open();
  headset.device.primaryInputMode = "hand";
  await press(true);
  await xr.models.loadXRModels();
  await stepBack();
  const { left, right } = getHands();
  // Sets all given hands before the frame is rendered, so two pinches begin or end in the same
  // frame.
  const pinch = async (value: number, ...hands: (typeof left)[]) => {
    for (const hand of hands) hand.updatePinchValue(value);
    await headset.frames();
  };
  left.position.set(-0.14, EYE_HEIGHT - 0.04, 0.17);
  right.position.set(0.14, EYE_HEIGHT - 0.04, 0.17);
  await look(viewer, "xr-hands");
  await pinch(1, left);
  await pinch(0, left);
  expect(viewer.get("Green").isVisible()).toBe(false);

  await pinch(1, left, right);
  // The distance between the two pinch points, which at this moment lie side by side along x.
  const span = xr.xrHandRight.buttons[0].position.x - xr.xrHandLeft.buttons[0].position.x;
  // The line between the hands goes from (span, 0) to (span, span) in x and z. It becomes longer
  // by the square root of 2 and turns by 45 degrees, which are the scale and rotation expected
  // below.
  right.position.z += span; // clockwise from above
  await headset.frames();
  await pinch(0, left, right);
  expect(xr.placement.userScale).toBeCloseTo(Math.SQRT2, 2);
  expect(xr.placement.userRotation).toBeCloseTo(Math.PI / 4, 2);
  expect(viewer.get("Green").isVisible()).toBe(false); // and clicks nothing
});

it("tries again after a refusal, and places the scene in AR where a tap finds the floor", async () => {
  const { viewer, app, xr, press } = await open({ ar: true });
  const warn = vi.spyOn(console, "warn").mockImplementation(() => {});
  const refuse = vi.spyOn(navigator.xr as XRSystem, "requestSession");
  // Just the first request is refused. Later calls reach the emulator's own method.
  refuse.mockRejectedValueOnce(new DOMException("No", "NotAllowedError"));
  await press(false);
  // No session was active before the click either, so the warning is the sign that the refusal has
  // arrived.
  await expect.poll(() => warn.mock.calls.at(-1)?.[0]).toBe("The XR session could not be started");
  await press(true);
  await xr.models.loadXRModels();
  const { xrUIMessage, xrUIMessageTapToPlace, webxrOverlay: target } = app.ui.webxrUI;
  const getMessages = () => [xrUIMessage.isVisible(), xrUIMessageTapToPlace.isVisible()];
  await headset.frames();
  // The device looks straight ahead and finds no floor, so the user is asked to aim first.
  expect(getMessages()).toEqual([true, false]);

  // Looks down by 45 degrees from half a metre above the floor, so the middle of the view meets
  // the floor half a metre ahead.
  const { x, y, z, w } = new Quaternion().setFromAxisAngle(new Vector3(1, 0, 0), -Math.PI / 4);
  headset.device.quaternion.set(x, y, z, w);
  headset.device.position.y = 0.5;
  await headset.frames();
  expect(getMessages()).toEqual([false, true]);
  // NaN for both eyes: the red cube stays hidden until the scene has been placed.
  expect(findInEyes(await look(viewer, "xr-reticle"), "red")).toEqual([Number.NaN, Number.NaN]);

  await gesture(target, [[60, 80]]);
  expect(getMessages()).toEqual([false, false]);
  // The origin of this space is at eye height, so the floor lies at -EYE_HEIGHT.
  expect(
    new Vector3().setFromMatrixPosition(xr.placement.pose).distanceTo({ x: 0, y: -EYE_HEIGHT, z: -0.5 }),
  ).toBeLessThan(1e-3);
  const image = await look(viewer, "xr-placed");
  expect(findInEyes(image, "red").every(Number.isFinite)).toBe(true);
  expect(image.getImageData(2, 2, 1, 1).data[3]).toBe(0); // the room shows through

  // Ends the session from the device's side, without the viewer's button. The placement and the
  // overlay must be reset all the same.
  await headset.device.activeSession?.end();
  await expect.poll(() => xr.hasActiveSession()).toBe(false);
  expect([xr.isScenePlaced(), target.checkVisibility()]).toEqual([false, false]);
});

it("lets fingers click, scale and turn on a phone, under the light of the room", async () => {
  const { viewer, app, xr, press } = await open({ ar: true, stereo: false });
  const estimate = {
    primaryLightIntensity: { x: 4, y: 2, z: 1 },
    primaryLightDirection: { x: 0, y: 1, z: 0 },
  };
  // Set before the session starts, because the light probe is requested for a new session.
  Object.assign(XRSession.prototype, { requestLightProbe: async () => new EventTarget() });
  Object.assign(XRFrame.prototype, { getLightEstimate: () => estimate });
  await press(true);
  // Skips aiming and tapping, which this test isn't about.
  xr.placement.isPlaced = true;
  await stepBack();
  const light = xr.lightEstimation?.directionalLight;
  expect(light?.getColor().toArray()).toEqual([1, 0.5, 0.25]);
  // Light from straight above in the room comes from +z in the scene, so it has to shine along -z
  // there.
  expect(new Vector3(0, 0, -1).applyQuaternion(light?.getQuaternion() ?? new Quaternion()).z).toBeCloseTo(-1);

  const target = app.ui.webxrUI.webxrOverlay;
  await gesture(target, [onScreen(xr, target, -0.16, 0, 0.06)]);
  expect(viewer.get("Green").isVisible()).toBe(false);

  // Two fingers start 20 pixels apart, side by side, and end 40 pixels apart, one below the other.
  // That doubles the scale and makes a quarter turn clockwise, since y runs down on the screen.
  await gesture(
    target,
    [
      [40, 60],
      [60, 60],
    ],
    [
      [40, 60],
      [40, 100],
    ],
  );
  expect([xr.placement.userScale, xr.placement.userRotation]).toEqual([2, expect.closeTo(Math.PI / 2)]);

  // Holding trigger and squeeze on all controllers must end the session, with no click on the
  // button.
  for (const controller of Object.values(headset.device.controllers)) {
    controller.connected = true;
    for (const button of ["trigger", "squeeze"]) controller.updateButtonValue(button, 1);
  }
  await expect.poll(() => xr.hasActiveSession()).toBe(false);
});

it("lets a finger drag an object or move the scene, keeps markers on it, and leaves the controls alone", async () => {
  const { viewer, app, xr, press } = await open({ ar: true, stereo: false }, (scene) =>
    scene.add(new Hotspot(), "Spot").setPosition(new Vector3(-80, 0, 60)),
  );
  await press(true);
  const target = app.ui.webxrUI.webxrOverlay;
  // A touch on a control inside the interface must not be taken for a wish to place the scene.
  await gesture(app.ui.webxrUI.element().querySelector("button") as HTMLElement, [[60, 60]]);
  expect(xr.placement.isRequested).toBe(false);
  xr.placement.isPlaced = true;
  xr.sigRequestUIVisibility.emit(true);
  await stepBack();

  // Each height becomes one step of a single finger. The points are projected when `path` is
  // called, before the gesture begins.
  const path = (x: number, ...heights: number[]) => heights.map((y) => [onScreen(xr, target, x, y, 0.06)]);
  await gesture(target, ...path(0.16, -0.04, 0.04, 0.24));
  // The last step alone climbs 0.2 m, which is 100 units with the scene at twice its size, hence a
  // bound of 90.
  expect(viewer.get("Green").getPosition().z).toBeGreaterThan(90);
  expect(xr.placement.isRequested).toBe(false);

  // Freezes `performance.now` one second ahead, so that the next gesture starts well after the
  // previous one by that clock.
  vi.spyOn(performance, "now").mockReturnValue(performance.now() + 1000);
  // The room point that the device reports under the finger. The scene has to end up exactly
  // there.
  headset.touchHit = new Vector3(0.1, -0.2, -0.3);
  // Starts at x = 0, in the gap between the cubes, so the finger takes hold of the scene and not
  // of an object.
  await gesture(target, ...path(0, -0.3, -0.2, -0.1));
  expect(new Vector3().setFromMatrixPosition(xr.placement.pose)).toEqual(headset.touchHit);

  const marker = target.querySelector(".hotspots") as HTMLElement;
  // The marker sits at (-80, 0, 60) in the scene. At twice the size, and with z turned up, that is
  // 0.16 m to the left of the scene's new place and 0.12 m above it.
  const { x, y } = new Vector3(0.1 - 0.16, -0.2 + 0.12, -0.3)
    .applyMatrix4(xr.view.viewMatrix)
    .applyMatrix4(xr.view.projectionMatrix);
  const [box, overlay] = [marker.getBoundingClientRect(), target.getBoundingClientRect()];
  // A precision of -0.5 allows a difference of 10 ** 0.5 / 2, about 1.6 pixels.
  expect(box.x + box.width / 2 - overlay.x).toBeCloseTo((innerWidth * (1 + x)) / 2, -0.5);
  expect(box.y + box.height / 2 - overlay.y).toBeCloseTo((innerHeight * (1 - y)) / 2, -0.5);
});

it("mirrors the room's reflections, the right way up", async () => {
  const { viewer, app, xr, press } = await open({ ar: true, stereo: false }, ({ red }) => {
    // A white, fully metallic cube without roughness acts as a mirror. At the origin it fills the
    // middle of the view.
    red.setActiveMaterial(null, pbr({ color: [1, 1, 1], metalness: 1, roughness: 0 }));
    red.setPosition(new Vector3());
  });
  const gl = app.renderer.gl as WebGL2RenderingContext;
  const probe = new EventTarget();
  // Green behind the viewer, red above and blue elsewhere; a new scene takes a tenth of its environment.
  const getReflectionCubeMap = () => {
    const texture = gl.createTexture();
    gl.bindTexture(gl.TEXTURE_CUBE_MAP, texture);
    // WebGL orders the faces +x, -x, +y, -y, +z, -z, so face 2 is above and face 4 is behind a
    // viewer who looks along -z.
    for (let face = 0; face < 6; face++) {
      const texel = Float32Array.of(+(face === 2), +(face === 4), +(face !== 2 && face !== 4), 1).map(
        (value) => 10 * value,
      );
      gl.texImage2D(gl.TEXTURE_CUBE_MAP_POSITIVE_X + face, 0, gl.RGBA16F, 1, 1, 0, gl.RGBA, gl.FLOAT, texel);
    }
    return texture;
  };
  // A main light of zero intensity adds nothing, so the colour in the middle comes from the
  // reflections.
  const dark = { primaryLightIntensity: { x: 0, y: 0, z: 0 }, primaryLightDirection: { x: 0, y: 1, z: 0 } };
  Object.assign(XRSession.prototype, { requestLightProbe: async () => probe });
  Object.assign(XRFrame.prototype, { getLightEstimate: () => dark });
  vi.stubGlobal(
    "XRWebGLBinding",
    class {
      getReflectionCubeMap = getReflectionCubeMap;
    },
  );
  // Stubbed globals aren't undone by `restoreAllMocks`, so this test removes its own.
  onTestFinished(() => void vi.unstubAllGlobals());
  await press(true);
  xr.placement.isPlaced = true;
  await stepBack();
  // The event just marks the reflections as new. The frame rendered in `getMiddle` fetches them.
  probe.dispatchEvent(new Event("reflectionchange"));
  const getMiddle = async () => {
    await headset.frames();
    const image = await look(viewer, "xr-reflections");
    return colorName([...image.getImageData(image.canvas.width / 2, image.canvas.height / 2, 1, 1).data]);
  };
  expect(await getMiddle()).toBe("green");
  // Now the viewer is above the cube and looks straight down, so its top face mirrors what is
  // overhead. Reflections that were upside down would show the blue of the lower face instead.
  headset.device.position.set(0, EYE_HEIGHT + 0.5, 0);
  headset.device.quaternion.set(-Math.SQRT1_2, 0, 0, Math.SQRT1_2);
  expect(await getMiddle()).toBe("red");
});

it("prefers what a fingertip touches, puts the scene on an open palm, and leaves with two fists", async () => {
  const { viewer, xr, press } = await open();
  headset.device.primaryInputMode = "hand";
  await press(true);
  await stepBack();
  const { left, right } = getHands();
  right.quaternion.set(Math.SQRT1_2, 0, 0, Math.SQRT1_2); // its ray goes to the ceiling
  // The rounds bring the fingertip to the cube, pinch, and let go, which together make one click.
  for (const value of [0, 1, 0]) {
    right.updatePinchValue(value);
    await headset.frames();
    // Shifts the hand by the distance that the index tip, joint 9, still has to go. This is
    // repeated in each round, so the tip is back in place if the pinch has moved it.
    const tip = new Vector3(-0.08, 0, 0).sub(xr.xrHandRight.joints[9].position).add(right.position);
    right.position.set(tip.x, tip.y, tip.z);
    await headset.frames();
    if (value === 1) expect(xr.xrHandEvents.right.touchingObject?.getName()).toBe("Red");
  }
  // The ray hits nothing, yet the green cube was toggled, so the click came from the touch.
  expect([xr.xrHandRight.pointerWorldPosition, viewer.get("Green").isVisible()]).toEqual([null, false]);

  // The emulator knows neither pose: straight fingers under a turned wrist, or tips that point backwards.
  let pose: "palm" | "fist" = "palm";
  const frame = XRFrame.prototype as unknown as { fillPoses(...args: unknown[]): boolean };
  const turn = new Matrix4();
  vi.spyOn(frame, "fillPoses").mockImplementation((_joints, _space, poses) => {
    // The poses form one flat array with 16 numbers per joint. Joints 4, 9, 14, 19 and 24 are the
    // fingertips, which is what the remainder of 4 picks out for the fist.
    for (let joint = 0; joint < 25; joint++) {
      if (pose === "palm") turn.makeRotationZ(Math.PI);
      else turn.makeRotationX(joint % 5 === 4 ? Math.PI : 0);
      // The thumb tip is put 0.7 m to the side of the other joints, so that neither pose passes
      // for a pinch.
      turn.setPosition(joint === 4 ? 1 : 0.3, -0.2, -0.02 * joint).toArray(poses as number[], 16 * joint);
    }
    return true;
  });
  // Both hands would get the same mocked pose. With the left one gone, the right palm alone
  // decides, and later there is just one fist.
  left.connected = false;
  const getPlace = async (ms: number) => {
    now += ms;
    await headset.frames();
    return new Vector3().setFromMatrixPosition(xr.placement.pose).toArray().map(Math.fround);
  };
  // The calls run in order on one clock: after 1900 ms the palm hasn't moved the scene yet, after
  // 2100 ms it has. The place is that of joint 11, the base of the middle finger, whose z is -0.02
  // * 11 = -0.22.
  expect([await getPlace(0), await getPlace(1900), await getPlace(200)]).toEqual([
    [0, 0, 0],
    [0, 0, 0],
    [0.3, -0.2, -0.22].map(Math.fround),
  ]);

  pose = "fist";
  await headset.frames();
  // A single fist is recognised but must not end the session. The second one appears when the left
  // hand reconnects.
  expect([xr.xrHandRight.fist, xr.hasActiveSession()]).toEqual([true, true]);
  left.connected = true;
  await expect.poll(() => xr.hasActiveSession()).toBe(false);
});

it("drags what the eyes look at on a headset that points by gaze", async () => {
  // Five touch points together with a desktop user agent are how this test presents itself as a
  // headset that points by gaze.
  vi.spyOn(navigator, "maxTouchPoints", "get").mockReturnValue(5);
  const { viewer, xr, press } = await open({ userAgent: "Mozilla/5.0 (Macintosh; Intel Mac OS X 10_15_7)" });
  headset.device.primaryInputMode = "hand";
  await press(true);
  await stepBack();
  const { right } = getHands();
  // The head is in front of the green cube while the hand stays well to the side, so it is the
  // gaze that picks the object.
  headset.device.position.x = 0.16;
  right.position.set(0.6, EYE_HEIGHT - 0.3, 0.3);
  right.updatePinchValue(1);
  await headset.frames();
  expect(xr.xrHandRight.isPinching).toBe(false); // the system has seen no pinch

  const session = headset.device.activeSession as unknown as XRSession;
  const targetRaySpace = await session.requestReferenceSpace("viewer");
  // This input source belongs to neither hand, and its ray starts from the viewer, so it points
  // wherever the head does.
  const gaze = { handedness: "none", targetRayMode: "transient-pointer", targetRaySpace };
  // The spread still reads the real sources, as the spy passes calls through until its return
  // value is set. From then on the list is fixed.
  vi.spyOn(session, "inputSources", "get").mockReturnValue([...session.inputSources, gaze] as never);
  await headset.frames();
  now += 300;
  await headset.frames();
  right.position.y += 0.1;
  await headset.frames(3);
  // The gaze chose the cube, but the hand moves it: 0.1 m up is again 50 units.
  expect(viewer.get("Green").getPosition().z).toBeCloseTo(50, 0);
});
