/*
 * Checks a camera through its operations: its defaults, the changes it emits, how settings are
 * copied and compared, and where it stands and looks. Before each test a new camera gets a
 * recorder of its changes, so no state passes from one test to the next. Reading the recorded
 * changes also empties the record, so a test can read twice and see only what came in between.
 */
import { beforeEach, describe, expect, it } from "vitest";
import { Box3, Euler, Matrix4, Quaternion, Vector2, Vector3 } from "../../core/math";
import { recordChanges, TestObject } from "../testing/testObjects";
import { Camera } from "./camera";
import { CameraType } from "./cameraSettings";

const TOLERANCE_DIGITS = 5;

let camera: Camera;
let takeChanges: () => unknown[];

beforeEach(() => {
  camera = new Camera();
  takeChanges = recordChanges(camera);
});

/**
 * Compares by distance, so one number covers all three components and 0 matches -0, which toEqual
 * would tell apart.
 */
function expectVector(actual: Vector3, x: number, y: number, z: number): void {
  expect(actual.distanceTo(new Vector3(x, y, z))).toBeCloseTo(0, TOLERANCE_DIGITS);
}

it("starts with its defaults", () => {
  const named = new Camera("id", "instance");
  expect([named.databaseId, named.instanceId, named.getName(), named.getType()]).toEqual([
    "id",
    "instance",
    "Camera",
    "CAMERA",
  ]);
  expect([camera.getCameraType(), camera.getTargetDistance()]).toEqual([CameraType.PERSPECTIVE, 100]);
  expect(camera.getTargetPoint().getType()).toBe("CAMERA");
  expect(camera.getExpressions().map(({ input }) => input)).toEqual(["35", "35"]);
  expect(camera.getBBox(new Box3()).isEmpty()).toBe(true);
  // Only index 0 has a handle. For index 1 the method returns null, which the optional call turns
  // into undefined.
  expect([0, 1].map((index) => camera.getSelectableByIndex(index)?.isCameraHandle())).toEqual([
    true,
    undefined,
  ]);
  // toEqual tells -0 from 0, so lookAtVector is written with the signs that negating (0, 0, 1)
  // gives.
  expect(camera.getTargetViewData()).toEqual({
    position: new Vector3(),
    target: new Vector3(0, 0, -100),
    rightVector: new Vector3(1, 0, 0),
    upVector: new Vector3(0, 1, 0),
    directionVector: new Vector3(0, 0, 1),
    lookAtVector: new Vector3(-0, -0, -1),
    distance: 100,
  });
});

describe("what a camera emits", () => {
  // Clipping planes give two changes because near and far are assigned one after the other. An
  // equal safe frame still emits, since its setter replaces the group without comparing.
  it.each<[string, (camera: Camera) => void, unknown[]]>([
    ["its kind", (c) => c.setCameraType(CameraType.ORTHOGRAPHIC), ["SETTINGS"]],
    ["the aspect ratio", (c) => c.setAspect(2), ["SETTINGS"]],
    ["a field of view", (c) => c.setPerspectiveFOV(50), ["SETTINGS"]],
    ["a typed field of view", (c) => c.setPerspectiveFOVInput("50"), ["SETTINGS"]],
    ["clipping planes", (c) => c.setClipPlanes(2, 100), ["SETTINGS", "SETTINGS"]],
    ["an orthographic size", (c) => c.setOrthographicSize(20), ["SETTINGS"]],
    ["a target distance", (c) => c.setTargetDistance(20), ["TRANSFORM"]],
    ["a scale", (c) => c.setScale(new Vector3(2, 2, 2)), []],
    ["an equal safe frame", (c) => c.setSafeFrameSettings(c.getSafeFrameSettings()), ["CAMERA_SAFE_FRAME"]],
  ])("%s", (_, change, changes) => {
    change(camera);
    expect(takeChanges()).toEqual(changes);
  });

  it("is nothing for a view that controls set, but marked transforms", () => {
    camera.setView(new Vector3(0, -100, 0), new Vector3(), new Vector3(0, 0, 1));
    const changes = takeChanges();
    // Without this check the loop below would pass on an empty list.
    expect(changes.length).toBeGreaterThan(0);
    for (const change of changes) expect(change).toEqual(["TRANSFORM", "freeze"]);
  });
});

describe("settings", () => {
  // Each change is made to a second camera, and the list is what the first one emits when it takes
  // over that camera's settings. Groups with equal values must stay silent.
  it.each<[string, (camera: Camera) => void, unknown[]]>([
    ["nothing", () => {}, []],
    ["the safe frame", (c) => (c.settingsSafeFrame.width = 50), ["CAMERA_SAFE_FRAME"]],
    ["the kind", (c) => c.setCameraType(CameraType.ORTHOGRAPHIC), ["SETTINGS"]],
    ["the turntable", (c) => (c.settingsPreviewTurntable.enabled = true), ["SETTINGS"]],
    ["the blur", (c) => (c.settingsDepthOfField.size = 20), ["SETTINGS"]],
    // The group emits for its reinterpreted expression and for its copy.
    ["the field of view", (c) => c.setPerspectiveFOV(50), ["SETTINGS", "SETTINGS"]],
  ])("emit what differs: %s", (_, change, changes) => {
    const other = new Camera();
    change(other);
    const settings = other.getSettings();
    camera.setSettings(settings);
    expect(takeChanges()).toEqual(changes);
    expect(camera.getSettings().equals(settings)).toBe(true);
    camera.setSettings(settings);
    expect(takeChanges()).toEqual([]);
  });

  it("are copies, also when the record is changed and applied again", () => {
    const settings = camera.getSettings();
    settings.safeFrame.width = 50;
    camera.setSettings(settings);
    // The camera's setter for the safe frame keeps the object it gets, so setSettings has to clone
    // it. Otherwise 60 would show up in the camera here, and the second setSettings would compare
    // the group with itself and emit nothing.
    settings.safeFrame.width = 60;
    expect(camera.getSafeFrameSettings().width).toBe(50);
    takeChanges();
    camera.setSettings(settings);
    expect(takeChanges()).toEqual(["CAMERA_SAFE_FRAME"]);
    camera.getCommonSettings().clipNear = 7;
    expect(camera.getCommonSettings().clipNear).toBe(1);
  });
});

it("copies all that a view needs, and keeps its own offset", () => {
  const other = new Camera();
  other.setName("Front");
  other.setPosition(new Vector3(1, 2, 3));
  other.setCameraType(CameraType.ORTHOGRAPHIC);
  other.setClipPlanes(2, 300);
  other.setTargetDistance(20);
  other.settingsSafeFrame.width = 50;
  other.dofSampleIndex = 4;
  other.mixedProjectionMatrix = new Matrix4().makeScale(2, 3, 4);
  other.setAAOffset(new Vector2(9, 9));
  camera.setAAOffset(new Vector2(1, 1));
  camera.copy(other);
  // Groups and the safe frame can emit while they are copied; DEFAULT has to come last, when all
  // values are in place.
  expect(takeChanges().at(-1)).toBe("DEFAULT");
  expect(camera).toMatchObject({
    name: "Front",
    dofSampleIndex: 4,
    aaOffset: new Vector2(1, 1),
    mixedProjectionMatrix: other.mixedProjectionMatrix,
  });
  expect([camera.getTargetDistance(), camera.getSafeFrameSettings().width]).toEqual([20, 50]);
  // This comparison leaves out the target distance and the safe frame, so only the line above
  // checks those.
  expect(camera.equalsInViewSettings(other)).toBe(true);
  expect(camera.mixedProjectionMatrix).not.toBe(other.mixedProjectionMatrix);
  other.settingsSafeFrame.width = 60;
  expect(camera.getSafeFrameSettings().width).toBe(50);
});

describe("the place of a camera", () => {
  const makeParent = (): TestObject => {
    const parent = new TestObject();
    parent.setPosition(new Vector3(5, 0, 0));
    parent.setScale(new Vector3(2, 2, 2));
    return parent;
  };

  it("is never scaled, not by its parents either", () => {
    makeParent().setChild(camera);
    camera.setStateField("scale_z", 5);
    camera.setScaleComponentFromCache(3, "x");
    const scaled = makeParent();
    scaled.setQuaternion(camera.getQuaternion());
    camera.copyTransformation(scaled);
    expectVector(camera.getScale(), 1, 1, 1);
    // The second copy is taken from an object whose transformation is hidden; showing the camera's
    // own again must not bring a scale back either.
    scaled.setTransformationHidden(true);
    camera.copyTransformation(scaled);
    camera.setTransformationHidden(false);
    expectVector(camera.getScale(), 1, 1, 1);
    camera.setPosition(new Vector3(0, 0, 10));
    const { position, distance } = camera.getTargetViewData();
    expectVector(position, 5, 0, 10);
    expect(distance).toBeCloseTo(100);
  });

  it("can be taken over with its parent, which doesn't gain a child", () => {
    const parent = makeParent();
    parent.setChild(camera);
    // The clone gets its parent through setParent alone, so it has the same world matrix while the
    // parent's list of children still holds just the first camera.
    const clone = camera.cloneWithParent();
    expect(clone.getMatrix()).toEqual(camera.getMatrix());
    expect(parent.getChildren()).toEqual([camera]);
  });

  it("follows a view", () => {
    camera.setView(new Vector3(0, -100, 0), new Vector3(), new Vector3(0, 0, 1));
    const view = camera.getTargetViewData();
    expectVector(view.position, 0, -100, 0);
    expectVector(view.lookAtVector, 0, 1, 0);
    expectVector(view.upVector, 0, 0, 1);
    // The right vector is the viewing direction crossed with up: (0, 1, 0) x (0, 0, 1) = (1, 0,
    // 0).
    expectVector(view.rightVector, 1, 0, 0);
    expect(view.distance).toBeCloseTo(100);
    // Position and target coincide, which leaves no direction to look in; the distance becomes 1
    // and not 0.
    camera.setView(new Vector3(1, 1, 1), new Vector3(1, 1, 1), new Vector3(0, 0, 1));
    expect(camera.getTargetDistance()).toBe(1);
  });

  // The tolerance for positions lies between 1e-6 and 1e-4. Clipping planes don't count, as only
  // kind, position and orientation are compared.
  it.each<[string, (camera: Camera) => void, boolean]>([
    ["1e-6 away", (c) => c.setPosition(new Vector3(1e-6, 0, 0)), true],
    ["1e-4 away", (c) => c.setPosition(new Vector3(1e-4, 0, 0)), false],
    ["turned", (c) => c.setOrientation(new Quaternion().setFromEuler(new Euler(0, 0.1, 0))), false],
    ["of another kind", (c) => c.setCameraType(CameraType.ORTHOGRAPHIC), false],
    ["with other clipping planes", (c) => c.setClipPlanes(5, 10), true],
  ])("is compared with that of a camera %s", (_, change, expected) => {
    const other = new Camera();
    change(other);
    expect(camera.equalsInView(other)).toBe(expected);
  });
});

it("hands out copies of its settings, and takes their values back", () => {
  const [common, depthOfField] = [camera.getCommonSettings(), camera.getDepthOfFieldSettings()];
  common.clipFar = 500;
  depthOfField.enabled = true;
  const read = () => [camera.getCommonSettings().clipFar, camera.getDepthOfFieldSettings().enabled];
  expect(read()).toEqual([20000, false]);
  camera.setCommonSettings(common);
  camera.setDepthOfFieldSettings(depthOfField);
  expect(read()).toEqual([500, true]);
});
