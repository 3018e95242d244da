import { afterEach, beforeAll, expect, it, vi } from "vitest";
import { commands, page } from "vitest/browser";
import { Quaternion, Vector3 } from "../../core/math";
import type { ApiContext } from "../../embed/apiContext";
import { viewOperations } from "../../embed/operations/viewOperations";
import { InteractionAction } from "../../interactions/model/interactionAction";
import { ref, timing } from "../../interactions/testing/testParts";
import { TransformationState } from "../../interactions/transitions/transformationState";
import { TestApp } from "../testing/testApp";
import { colorName, TestScene } from "../testing/testScene";
import { EYE_HEIGHT, TestHeadset } from "./testing/testHeadset";
import type { WebXRManager } from "./webXRManager";

const WAIT = { timeout: 20_000 };
let headset: TestHeadset;
/** The clock of the gestures, which tests move by hand. */
let now = 0;

beforeAll(() => page.viewport(256, 128));
afterEach(() => vi.restoreAllMocks());

/** A click on the red cube toggles the green one, which follows drags. */
async function open(options?: ConstructorParameters<typeof TestHeadset>[0]) {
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
  Object.assign(scene.library.zintaraSettings.webxrSettings, {
    enabled: true,
    scaleAllowed: true,
    scaleFactor: 200,
  });
  const viewer = await TestApp.open(scene, { width: 96, height: 72 });
  await viewer.settle();
  await expect.poll(() => viewer.app.ui.webxrUI.getElement()?.isConnected, WAIT).toBe(true);
  const xr = viewer.app.xr as WebXRManager;
  const press = async (isActive: boolean) => {
    viewer.app.ui.webxrUI.element().querySelector("button")?.click();
    await expect.poll(() => xr.hasActiveSession(), WAIT).toBe(isActive);
  };
  return { viewer, app: viewer.app, xr, press };
}

async function look(viewer: TestApp, name: string) {
  const image = await headset.capture(viewer.app);
  await commands.writeFile(`e2e/shots/${name}.png`, image.canvas.toDataURL().split(",")[1], "base64");
  return image;
}

/** The mean x of a colour in each half of the image, from the half's left edge. */
function findInEyes(image: CanvasRenderingContext2D, color: string): number[] {
  const { width, height } = image.canvas;
  return [0, width / 2].map((left) => {
    const { data } = image.getImageData(left, 0, width / 2, height);
    const pixels = Array.from({ length: data.length / 4 }, (_, i) => i);
    const hits = pixels.filter((i) => colorName([...data.subarray(4 * i, 4 * i + 3)]) === color);
    return hits.reduce((sum, i) => sum + (i % (width / 2)), 0) / hits.length;
  });
}

/** Each step holds the positions of all fingers. */
async function gesture(target: HTMLElement, ...steps: (readonly [x: number, y: number])[][]): Promise<void> {
  const send = (type: string, fingers: (typeof steps)[number]) => {
    const touches = fingers.map(
      ([clientX, clientY], identifier) => new Touch({ identifier, target, clientX, clientY }),
    );
    target.dispatchEvent(new TouchEvent(type, { changedTouches: touches, targetTouches: touches }));
  };
  for (const [i, fingers] of steps.entries()) send(i === 0 ? "touchstart" : "touchmove", fingers);
  send("touchend", steps[steps.length - 1]);
  await headset.frames();
}

/** Half a metre before the scene, whose cubes are 16 cm to either side. */
async function stepBack(): Promise<void> {
  headset.device.position.z = 0.5;
  await headset.frames();
  now = Date.now();
  vi.spyOn(Date, "now").mockImplementation(() => now);
}

it("draws both eyes in VR, follows controllers, and gives the viewer back in the middle of a drag", async () => {
  const { viewer, app, xr, press } = await open();
  const before = viewer.pixel(viewer.locate("Red"));
  await press(true);
  await xr.models.loadModels();
  await stepBack();
  const { left, right } = headset.device.controllers;
  if (!left || !right) throw new Error("The device has no controllers");
  left.position.set(-0.16, EYE_HEIGHT - 0.04, 0.3);
  right.position.set(0.16, EYE_HEIGHT - 0.04, 0.3);
  const [leftEye, rightEye] = findInEyes(await look(viewer, "xr-controllers"), "green");
  expect(leftEye).toBeGreaterThan(rightEye + 2);

  // Time passes once per frame, not once per eye.
  const deltas: number[] = [];
  app.renderer.sigPreRender.connect(({ deltaTime }) => deltas.push(deltaTime));
  await headset.frames(3);
  expect(deltas.filter((delta) => delta > 0)).toHaveLength(3);
  expect(deltas).toHaveLength(3);

  const pull = async (controller: typeof left, value: number) => {
    controller.updateButtonValue("trigger", value);
    await headset.frames();
  };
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
  expect(viewer.get("Green").getPosition().z).toBeCloseTo(50, 0);

  vi.restoreAllMocks();
  await press(false);
  await viewer.settle();
  expect([app.renderer.canvas.width, xr.xrHandRight.isPinching]).toEqual([96 * devicePixelRatio, false]);
  expect(viewer.pixel(viewer.locate("Red"))).toEqual(before);
}, 60_000);

it("swaps the XR and AR buttons when the API sets the mode", async () => {
  const { app } = await open();
  const { webxrUI, arUI } = app.ui;
  const getOffer = () => ({
    xr: webxrUI.isVisible(),
    ar: arUI.isVisible() && arUI.getArButton().isVisible(),
  });
  for (const mode of ["AR", "XR", "none", "AR"]) {
    viewOperations.setXRMode({ app } as ApiContext, { mode });
    await expect.poll(getOffer, WAIT).toEqual({ xr: mode === "XR", ar: mode === "AR" });
  }
});

it("lets hands click, and scale and turn the scene together", async () => {
  const { viewer, xr, press } = await open();
  headset.device.primaryInputMode = "hand";
  await press(true);
  await xr.models.loadModels();
  await stepBack();
  const { left, right } = headset.device.hands;
  if (!left || !right) throw new Error("The device has no hands");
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
  const span = xr.xrHandRight.buttons[0].position.x - xr.xrHandLeft.buttons[0].position.x;
  right.position.z += span; // clockwise from above
  await headset.frames();
  await pinch(0, left, right);
  expect(xr.placement.userScale).toBeCloseTo(Math.SQRT2, 2);
  expect(xr.placement.userRotation).toBeCloseTo(Math.PI / 4, 2);
  expect(viewer.get("Green").isVisible()).toBe(false); // and clicks nothing
}, 60_000);

it("tries again after a refusal, and places the scene in AR where a tap finds the floor", async () => {
  const { viewer, app, xr, press } = await open({ ar: true });
  const warn = vi.spyOn(console, "warn").mockImplementation(() => {});
  const refuse = vi.spyOn(navigator.xr as XRSystem, "requestSession");
  refuse.mockRejectedValueOnce(new DOMException("No", "NotAllowedError"));
  await press(false);
  await expect.poll(() => warn.mock.calls.at(-1)?.[0], WAIT).toBe("The XR session could not be started");
  await press(true);
  await xr.models.loadModels();
  const { xrUIMessage, xrUIMessageTapToPlace, webxrOverlay: target } = app.ui.webxrUI;
  const getMessages = () => [xrUIMessage.isVisible(), xrUIMessageTapToPlace.isVisible()];
  await headset.frames();
  expect(getMessages()).toEqual([true, false]);

  const { x, y, z, w } = new Quaternion().setFromAxisAngle(new Vector3(1, 0, 0), -Math.PI / 4);
  headset.device.quaternion.set(x, y, z, w);
  headset.device.position.y = 0.5;
  await headset.frames();
  expect(getMessages()).toEqual([false, true]);
  expect(findInEyes(await look(viewer, "xr-reticle"), "red")).toEqual([Number.NaN, Number.NaN]);

  await gesture(target, [[60, 80]]);
  expect(getMessages()).toEqual([false, false]);
  expect(
    new Vector3().setFromMatrixPosition(xr.placement.pose).distanceTo({ x: 0, y: -EYE_HEIGHT, z: -0.5 }),
  ).toBeLessThan(1e-3);
  const image = await look(viewer, "xr-placed");
  expect(findInEyes(image, "red").every(Number.isFinite)).toBe(true);
  expect(image.getImageData(2, 2, 1, 1).data[3]).toBe(0); // the room shows through

  await headset.device.activeSession?.end();
  await expect.poll(() => xr.hasActiveSession(), WAIT).toBe(false);
  expect([xr.isScenePlaced(), target.checkVisibility()]).toEqual([false, false]);
}, 60_000);

it("lets fingers click, scale and turn on a phone, under the light of the room", async () => {
  const { viewer, app, xr, press } = await open({ ar: true, stereo: false });
  const estimate = {
    primaryLightIntensity: { x: 4, y: 2, z: 1 },
    primaryLightDirection: { x: 0, y: 1, z: 0 },
  };
  Object.assign(XRSession.prototype, { requestLightProbe: async () => new EventTarget() });
  Object.assign(XRFrame.prototype, { getLightEstimate: () => estimate });
  await press(true);
  xr.placement.isPlaced = true;
  await stepBack();
  const light = xr.lightEstimation?.directionalLight;
  expect(light?.getColor().toArray()).toEqual([1, 0.5, 0.25]);
  expect(new Vector3(0, 0, -1).applyQuaternion(light?.getQuaternion() ?? new Quaternion()).z).toBeCloseTo(-1);

  const target = app.ui.webxrUI.webxrOverlay;
  const { left, top, width, height } = target.getBoundingClientRect();
  const { viewMatrix, projectionMatrix } = xr.view;
  const { x, y } = new Vector3(-0.16, 0, 0.06).applyMatrix4(viewMatrix).applyMatrix4(projectionMatrix);
  await gesture(target, [[left + (width * (1 + x)) / 2, top + (height * (1 - y)) / 2]]);
  expect(viewer.get("Green").isVisible()).toBe(false);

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

  for (const controller of Object.values(headset.device.controllers))
    for (const button of ["trigger", "squeeze"]) controller.updateButtonValue(button, 1);
  await expect.poll(() => xr.hasActiveSession(), WAIT).toBe(false);
}, 60_000);
