/*
 * Drives the viewer in a real browser with mouse, pen, wheel, touch and keyboard, and checks what
 * reaches the camera and the interactions. A test opens a `TestApp` on a `TestScene`, sends input
 * at canvas positions, waits for `settle`, and then reads the orbit, an object or a pixel. Reading
 * before `settle` could show the state from before the input. Positions from `locate` hold only
 * until the object or the camera moves, so the tests ask for them again.
 */
import { describe, expect, it } from "vitest";
import { userEvent } from "vitest/browser";
import { Vector3 } from "../../core/math";
import { toDeg } from "../../core/math/mathHelpers";
import { Animation } from "../../interactions/animation/animation";
import { InteractionAction } from "../../interactions/model/interactionAction";
import { ref, timing } from "../../interactions/testing/testParts";
import { TransformationState } from "../../interactions/transitions/transformationState";
import { Hotspot } from "../../objects/hotspot/hotspot";
import { TestApp } from "../testing/testApp";
import { enableTouch } from "../testing/testInput";
import { colorName, TestScene } from "../testing/testScene";

/**
 * Must lie on no object that an interaction uses, because drags from here are meant for the camera
 * and hovering here has to end a hover.
 */
const SKY = { x: 80, y: 15 };
const CENTER = { x: 80, y: 60 };
const azimuth = ({ app }: TestApp) => toDeg(app.orbitControls.orbit.cumulativeViewCoords.azimuthalAngle);
const distance = ({ app }: TestApp) => app.orbitControls.orbit.distance;

/** A click on "Red" toggles "Green", and "Green" can be dragged. */
function createPlayground(): TestScene {
  const scene = new TestScene();
  const green = ref("PLUGIN", scene.green);
  const pointer = new TransformationState("Follow");
  pointer.setTarget("Pointer");
  scene.library.transformationStates.add(pointer);
  const follow = {
    ...timing(0),
    transformation: ref("TRANSFORMATION_STATE", pointer),
    pointerPivotKeepOffset: true,
  };
  scene.on("ON_CLICK", ref("PLUGIN", scene.red), new InteractionAction("VISIBILITY_TOGGLE", green));
  scene.on("WHILE_DRAGGING", green, new InteractionAction("TRANSFORMATION_STATE", green, follow));
  return scene;
}

describe.each(["mouse", "pen"] as const)("a %s", (pointerType) => {
  it("orbits, clicks, and drags what an interaction claims", async () => {
    const viewer = await TestApp.open(createPlayground());
    const { input } = viewer;
    await viewer.settle();
    const start = viewer.locate("Green");
    // Only the mouse hovers first; the pen has to start its drag without any earlier move over the
    // object.
    if (pointerType === "mouse") await input.hover(start);
    await input.drag(start, { x: start.x, y: start.y + 30 }, { pointerType });
    await viewer.settle();
    expect(viewer.locate("Green").y).toBeGreaterThan(start.y + 12);
    // The drag was vertical, so an angle of 0 shows that the camera did not tilt along with the
    // object.
    expect(viewer.app.orbitControls.orbit.cumulativeViewCoords.polarAngle).toBe(0);

    await input.click(viewer.locate("Red"), { pointerType });
    await viewer.settle();
    // "Green" is hidden by the click, so the pixel at its place shows blue instead.
    expect(colorName(viewer.pixel(viewer.locate("Green")))).toBe("blue");

    await input.hover(SKY, { pointerType });
    await input.drag(SKY, { x: 96, y: 15 }, { pointerType });
    await viewer.settle();
    expect(azimuth(viewer)).toBeCloseTo(0.1 * 1.4 * 360, 0);
    // A cover left behind after the drag would keep taking the pointer from the whole page.
    expect(document.querySelector("[data-qelt-mouse-event-breaker]")).toBeNull();
  });
});

it("measures drags and places markers by what the user sees when the page scales the viewer", async () => {
  const scene = new TestScene();
  scene.add(new Hotspot(), "Marker").setPosition(scene.red.getPosition());
  const viewer = await TestApp.open(scene, { width: 320, height: 240, useVisualBounds: true });
  viewer.host.style.transform = "scale(0.5)";
  // A CSS transform changes no layout size, so nothing tells the viewer to draw again; the test
  // asks for a frame itself.
  viewer.app.renderer.requestRender();
  await viewer.settle();
  const canvas = viewer.app.renderer.canvas.getBoundingClientRect();
  const marker = viewer.host.shadowRoot
    ?.querySelector("[aria-label=Marker]")
    ?.getBoundingClientRect() as DOMRect;
  const red = viewer.locate("Red");
  expect(canvas.width).toBe(160);
  // The marker's rectangle is in page coordinates and `locate` counts from the canvas, so the
  // canvas's corner is subtracted before the centres are compared.
  expect(Math.abs(marker.x + marker.width / 2 - canvas.x - red.x)).toBeLessThan(2);
  expect(Math.abs(marker.y + marker.height / 2 - canvas.y - red.y)).toBeLessThan(2);

  await viewer.input.hover(SKY);
  await viewer.input.drag(SKY, { x: 96, y: 15 });
  await viewer.settle();
  // The drag covers 16 of the 160 visible pixels, hence the 0.1, which gives 50.4 degrees.
  // Measured against the unscaled width of 320, the share would be 0.05 and the turn half as
  // large.
  expect(azimuth(viewer)).toBeCloseTo(0.1 * 1.4 * 360, 0);
});

it("pans with the right button, dollies with the middle one, and follows a drag out of the canvas", async () => {
  const viewer = await TestApp.open(new TestScene());
  // Holds on to the orbit's own point, so the check after the drag relies on panning to change
  // that object in place.
  const { orbitPoint } = viewer.app.orbitControls.orbit;
  await viewer.input.drag(SKY, { x: 240, y: 15 }, { button: "right" });
  await viewer.settle();
  expect(orbitPoint.x).toBeCloseTo(-500, 0);
  // The button is released outside the canvas, and this must end the pan all the same.
  expect(viewer.app.orbitControls.getState()).toBe("NONE");
  await viewer.input.drag(CENTER, { x: 80, y: 54 }, { button: "middle" });
  await viewer.settle();
  expect(distance(viewer)).toBeGreaterThan(610);
});

it("zooms towards the pointer by wheel, and gently by trackpad", async () => {
  const viewer = await TestApp.open(new TestScene());
  await viewer.settle();
  // A point away from the centre, since zooming towards the centre would leave the middle in place
  // and prove nothing about the pointer.
  const corner = new Vector3(110, 0, 90);
  const at = viewer.locate(corner);
  for (let i = 0; i < 4; i++) {
    await viewer.input.wheel(at, -120);
    await viewer.settle();
  }
  // Each notch takes 5 percent off the distance: 500 × 0.95⁴ is about 407.
  expect(distance(viewer)).toBeCloseTo(500 * 0.95 ** 4, 0);
  const { x, y } = viewer.locate(corner);
  expect(Math.hypot(x - at.x, y - at.y)).toBeLessThan(1.5);

  // By the count of `WheelSteps`, the first event of a burst is a whole notch and the rest count
  // by size. Scrolling gives 1 + 39 × 5/50 = 4.9 notches, and at 5 percent each a factor of 1 +
  // 0.245. The pinch gives 1 + 39 × 1/5 = 8.8 notches, so 1 − 0.44 = 0.56.
  for (const [event, factor] of [
    [{ deltaY: 5 }, 1.245],
    [{ deltaY: -1, ctrlKey: true }, 0.56],
  ] as const) {
    const before = distance(viewer);
    // Sent without waiting in between, so that the events follow closely enough to count as one
    // gesture.
    for (let i = 0; i < 40; i++) viewer.app.renderer.canvas.dispatchEvent(new WheelEvent("wheel", event));
    await viewer.settle();
    expect(distance(viewer) / before).toBeCloseTo(factor, 1);
  }
});

it("leaves the wheel to the page around it until the user has dragged, or when the API says so", async () => {
  const viewer = await TestApp.open(new TestScene(), { fullPage: false });
  // `dispatchEvent` returns false when a listener called `preventDefault`, which works only on a
  // cancelable event. The negation thus means that the viewer kept the event from the page.
  const takesWheel = (ctrlKey = false) =>
    !viewer.app.renderer.canvas.dispatchEvent(
      new WheelEvent("wheel", { deltaY: 100, ctrlKey, cancelable: true }),
    );
  // The entries are evaluated from left to right, so `isMoving` is read after both wheel events.
  expect([takesWheel(), takesWheel(true), viewer.app.orbitControls.orbit.isMoving()]).toEqual([
    false,
    true,
    false,
  ]);
  await viewer.input.drag(SKY, CENTER);
  expect(takesWheel()).toBe(true);
  // The signal must win even though the drag above has already given the wheel to the viewer.
  viewer.app.orbitControls.sigZoomWheelEnabled.emit(false);
  expect(takesWheel()).toBe(false);
});

it("taps, drags, orbits, pinches and pans with fingers, within the camera's limits", async () => {
  await enableTouch();
  const scene = createPlayground();
  scene.attachedCamera = scene.addCamera("Front", new Vector3(0, -500, 0));
  scene.attachedCamera.settingsPreviewControls.enabled = true;
  // Lets the distance shrink by a fifth, from 500 to about 400, which the pinch below runs into.
  scene.attachedCamera.settingsPreviewControls.dollyLimits.inLimit = 0.2;
  const viewer = await TestApp.open(scene);
  const { input } = viewer;
  await viewer.settle();

  const start = viewer.locate("Green");
  await input.touch([start, { x: start.x, y: start.y - 50 }]);
  await viewer.settle();
  expect(viewer.locate("Green").y).toBeLessThan(start.y - 15);
  await input.touch([viewer.locate("Red")]);
  await viewer.settle();
  expect(viewer.get("Green").isVisible()).toBe(false); // once, although two scenes have loaded

  await input.touch([
    { x: 20, y: 110 },
    { x: 150, y: 110 },
  ]);
  await viewer.settle();
  // The finger crosses 130 pixels, but the turn ends at 30 degrees, held back by the camera's
  // limits.
  expect(azimuth(viewer)).toBeCloseTo(30, 0);
  // The fingers move from 20 to 140 pixels apart. Without the limit, spreading them sevenfold
  // would bring the camera much closer than 400.
  await input.touch(
    [
      { x: 70, y: 60 },
      { x: 10, y: 60 },
    ],
    [
      { x: 90, y: 60 },
      { x: 150, y: 60 },
    ],
  );
  await viewer.settle();
  expect(distance(viewer)).toBeCloseTo(400.2, 0);
  // Both fingers go down by 60 pixels and stay 80 apart, so this is a pan without any pinch, and
  // it raises the orbit point.
  await input.touch(
    [
      { x: 40, y: 30 },
      { x: 40, y: 90 },
    ],
    [
      { x: 120, y: 30 },
      { x: 120, y: 90 },
    ],
  );
  await viewer.settle();
  expect(viewer.app.orbitControls.orbit.orbitPoint.z).toBeGreaterThan(100);
});

it("runs hover interactions and animations, and reports input to the API", async () => {
  const scene = new TestScene();
  const rise = new Animation("Rise");
  // Two keys, at height 0 and, after 0.3 seconds, at 0.3 × 200 = 60.
  for (const time of [0, 0.3])
    rise.setKeyframe(null, { plugin: scene.green, path: "position_z", time, value: time * 200 });
  Object.assign(rise, { end: 0.3 });
  scene.library.animations.add(rise);
  scene.on(
    "WHILE_HOVERING",
    ref("PLUGIN", scene.red),
    new InteractionAction("VISIBILITY_HIDE", ref("PLUGIN", scene.green)),
  );
  scene.on(
    "ON_CLICK",
    ref("PLUGIN", scene.green),
    new InteractionAction("ANIMATION_PLAY", ref("ANIMATION", rise)),
  );
  const viewer = await TestApp.open(scene);
  const { input, app } = viewer;
  const events: unknown[] = [];
  for (const eventType of ["hovered_object", "mouse_click", "key_down"]) {
    app.api.addEventListener({
      eventType,
      // Reduces each event to one value. `??` passes over null and undefined only, so button 0 of
      // a left click is kept, and a hover that ends stays null.
      callback: (data: { key?: string; button?: number } | null) =>
        events.push(data?.key ?? data?.button ?? data),
    });
  }
  await viewer.settle();

  const frames = viewer.frames;
  await input.hover(SKY);
  expect(viewer.frames).toBe(frames); // moving the pointer draws nothing
  await input.hover(viewer.locate("Red"));
  await viewer.settle();
  expect(viewer.get("Green").isVisible()).toBe(false);
  await input.hover(SKY);
  await viewer.settle();
  expect(viewer.get("Green").isVisible()).toBe(true);

  await input.click(viewer.locate("Green"));
  // Polls because the animation needs time; 30 is half of its final height.
  await expect.poll(() => viewer.get("Green").getPosition().z).toBeGreaterThan(30);
  await userEvent.keyboard("a");
  // The first hover over the sky adds no entry, since no object was hovered before it.
  expect(events).toEqual(["Red", null, 0, "a"]);
  const isConsumed = (ctrlKey: boolean) =>
    !app.renderer.canvas.dispatchEvent(
      new KeyboardEvent("keydown", { key: "+", ctrlKey, bubbles: true, cancelable: true }),
    );
  // "+" is kept from the browser only together with Ctrl; a plain "+" stays available to the page.
  expect([isConsumed(true), isConsumed(false)]).toEqual([true, false]);
});

it("ends the hover of an object when the pointer leaves it and clicks elsewhere within one frame", async () => {
  const scene = new TestScene();
  const hide = new InteractionAction("VISIBILITY_HIDE", ref("PLUGIN", scene.green));
  scene.on("WHILE_HOVERING", ref("PLUGIN", scene.red), hide);
  const viewer = await TestApp.open(scene);
  const { canvas } = viewer.app.renderer;
  await viewer.settle();
  await viewer.input.hover(viewer.locate("Red"));
  await viewer.settle();
  expect(viewer.get("Green").isVisible()).toBe(false);

  const { left, top } = canvas.getBoundingClientRect();
  // The pointer type has to be set, because `MouseController` passes over events that are not from
  // a mouse, or from a pen treated as one.
  const at = { pointerType: "mouse", clientX: left + SKY.x, clientY: top + SKY.y };
  // Dispatched in one go without waiting, so no frame can run between leaving "Red" and the click.
  // The hover must end even though no frame saw the pointer move away by itself.
  for (const type of ["pointermove", "pointerdown", "pointerup"])
    canvas.dispatchEvent(new PointerEvent(type, at));
  await viewer.settle();
  expect(viewer.get("Green").isVisible()).toBe(true);
});
