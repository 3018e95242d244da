/*
 * Drives the gizmo with pointer input in a browser and checks the objects, the handles and some
 * pixels afterwards. GizmoStage supplies the app, the camera and the pointer: a test adds objects,
 * aims the camera, selects, and then drags a named handle to a point that a callback computes from
 * its grip. Several tests share openWithChild, whose parent is shifted, turned and scaled, so that
 * a mix-up of world and local space shows as a wrong number. Tolerances are wide where the
 * pointer's pixel decides the result and tight where snapping does.
 */
import { describe, expect, test, vi } from "vitest";
import { Euler, Quaternion, Vector3 } from "../core/math";
import { toDeg, toRad } from "../core/math/mathHelpers";
import { PrimitiveBox } from "../objects/primitives/primitiveBox";
import { PrimitiveCone } from "../objects/primitives/primitiveCone";
import { PrimitiveCylinder } from "../objects/primitives/primitiveCylinder";
import type { PrimitivePluginBaseClass } from "../objects/primitives/primitivePluginBaseClass";
import { PrimitivePolyhedron } from "../objects/primitives/primitivePolyhedron";
import { PrimitiveSphere } from "../objects/primitives/primitiveSphere";
import { PrimitiveSquarePlane } from "../objects/primitives/primitiveSquarePlane";
import { PrimitiveTorus } from "../objects/primitives/primitiveTorus";
import { PrimitiveTube } from "../objects/primitives/primitiveTube";
import { box, glowing } from "../render/testing/testModels";
import { EmptyObject } from "../scene/groups/emptyObject";
import { BufferObject } from "../scene/meshes/bufferObject";
import type { Plugin } from "../scene/plugin/plugin";
import { expectNear, GizmoStage, type Point, vector, worldPosition } from "./testing/gizmoStage";

vi.setConfig({ testTimeout: 120_000 });

const FAR: Point = [3000, 5000, -800];
/**
 * These are shared by the tests, so clone one before calling a method that changes it.
 */
const [X, Y, Z] = [0, 1, 2].map((axis) => new Vector3().setComponent(axis, 1));
/** The pointer is only as exact as a pixel, which covers about one unit here. */
const PIXELS = 2.5;

function painted<Kind extends Plugin>(object: Kind): Kind {
  object.setActiveMaterial(null, glowing([0.55, 0.5, 0.42]));
  return object;
}

const cube = (size = 40) => painted(new BufferObject(box(size)));
const by = (offset: Point) => (grip: Vector3) => grip.add(vector(offset));
const zAxisOf = (object: Plugin) => Z.clone().transformDirection(object.getMatrix());

/** Far from the origin, turned a quarter about Z and scaled by 2. */
function addParent(stage: GizmoStage): Plugin {
  // A world offset (x, y, z) reads as (y / 2, -x / 2, z / 2) in a child's local space, so 30 along
  // world x is -15 along local y. The expected local positions below rest on this.
  const parent = stage.add(new EmptyObject(), FAR);
  parent.setEuler(new Euler(0, 0, Math.PI / 2));
  parent.setScale(new Vector3(2, 2, 2));
  return parent;
}

async function openWithChild() {
  const stage = await GizmoStage.open();
  const child = stage.add(cube(20), [0, 0, 0], addParent(stage));
  await stage.look(FAR);
  await stage.select(child);
  // The pivot is subtracted first because the rotation is about the origin, and added back
  // afterwards.
  const turn = (axis: Vector3, degrees: number) => (grip: Vector3) =>
    grip.sub(stage.pivot).applyAxisAngle(axis, toRad(degrees)).add(stage.pivot);
  // A factor above 1 goes past the grip: 1.5 ends at one and a half times the grip's distance from
  // the pivot.
  const stretch = (factor: number) => (grip: Vector3) => stage.pivot.lerp(grip, factor);
  return { stage, child, controller: stage.controller, turn, stretch };
}

test("clicks select only while the gizmo is on, and the gizmo follows its objects", async () => {
  const stage = await GizmoStage.open();
  const { app, controller, viewer } = stage;
  const group = stage.add(new EmptyObject(), [0, 0, 150]);
  const inner = stage.add(new EmptyObject(), [0, 0, 0], group);
  const leaf = stage.add(cube(), [0, 0, -200], inner);
  await stage.look([0, 0, 0], [100, -600, 100]);
  // The leaf's height in the world is 150 + 0 - 200 = -50.
  const at = stage.locate([0, 0, -50]);
  const selected = () => [...app.selection.getObjects()];

  controller.setEnabled(false);
  await viewer.input.click(at);
  expect(selected()).toEqual([]);
  controller.setEnabled(true);
  // The clicks from here reach deeper step by step: a plain one takes the outermost group, a
  // double one the group inside it, and one with Ctrl the leaf itself.
  await viewer.input.click(at);
  expect(selected()[0]).toBe(group);
  await viewer.input.click(at, {}, 2);
  expect(selected()[0]).toBe(inner);
  await viewer.input.click(at, { ctrlKey: true });
  expect(selected()[0]).toBe(leaf);

  await stage.draw();
  // This click lands on a handle, so it must leave the selection alone.
  await viewer.input.click(stage.locate(stage.grip("X")));
  expect(selected()[0]).toBe(leaf);
  // Only the ancestor moves, yet the pivot has to follow by the same 10 after the next draw.
  group.setPosition(new Vector3(10, 0, 150));
  await stage.draw();
  expectNear(stage.pivot, [10, 0, -50]);

  await viewer.input.click({ x: 20, y: 320 });
  expect(controller.gizmo.gizmoSets).toEqual([]);
  await stage.select(leaf);
  // Removing an ancestor of the selected leaf must take the gizmo away too, just as the click on
  // empty space did.
  app.library.remove(group);
  await stage.draw();
  expect(controller.gizmo.gizmoSets).toEqual([]);
});

describe("far from the origin, under a turned and scaled parent", () => {
  test("moves in world and local space, on the grid and off it", async () => {
    const { stage, child, controller } = await openWithChild();
    // Compared at the end of the test, to show that dragging handles did not move the camera as
    // well.
    const view = stage.app.orbitControls.getCamera().getPosition();
    controller.setLocalSpace(false);
    // The 27 snaps to 30 in the world, which is -15 on the child's own y axis.
    await stage.drag("X", by([27, 0, 0]));
    expectNear(worldPosition(child).sub(vector(FAR)), [30, 0, 0]);
    expectNear(child.getPosition(), [0, -15, 0]);

    controller.setLocalSpace(true);
    controller.setGridResolution(25);
    // In local space the x handle points along world y. The -46 ends at -50 there, which is -25 in
    // the parent's units.
    await stage.drag("X", by([0, -46, 0]));
    expectNear(child.getPosition(), [-25, -15, 0]);

    controller.setGridSnapEnabled(false);
    // Off the grid the -14 stays as it is and halves to -7 in local units, so the tolerance is
    // halved too.
    await stage.drag("Z", by([0, 0, -14]));
    expectNear(child.getPosition(), [-25, -15, -7], PIXELS / 2);

    child.setPosition(new Vector3());
    controller.setGridSnapEnabled(true);
    controller.setAdvancedMode(true);
    controller.setLocalSpace(false);
    // A plane handle snaps both of its axes, in world steps of 25: -28 goes to -25 and 47 to 50.
    await stage.drag("TZX", by([-28, 0, 47]));
    expectNear(worldPosition(child).sub(vector(FAR)), [-25, 0, 50]);
    expectNear(stage.app.orbitControls.getCamera().getPosition(), view);
  });

  test("turns freely, by the angle step and with Shift", async () => {
    const { stage, child, controller, turn } = await openWithChild();
    controller.setLocalSpace(false);
    await stage.drag("RY", turn(Y, -38));
    // World y is the child's x axis, hence the x angle. A precision of -0.6 allows a difference of
    // 10 ** 0.6 / 2, about 2 degrees.
    expect(toDeg(child.getEuler().x)).toBeCloseTo(-38, -0.6);

    child.setEuler(new Euler(0, 0, toRad(170)));
    // Shift turns the 33 degrees into 30. The angle has to read 200, beyond the half turn, and not
    // -160.
    await stage.drag("RZ", turn(Z, 33), { shiftKey: true });
    expect(toDeg(child.getEuler().z)).toBeCloseTo(200, 3);

    child.setEuler(new Euler());
    controller.setLocalSpace(true);
    controller.setAngleSnapEnabled(true);
    // The 55 degrees dragged below are nearer to 45 than to 90, so one step is expected.
    controller.setAngleSnapParam(45);
    await stage.drag("RX", turn(Y, 55)); // its x axis is the world's y axis
    expect(child.getQuaternion().angleTo(new Quaternion().setFromAxisAngle(X, Math.PI / 4))).toBeLessThan(
      1e-4,
    );
    expectNear(worldPosition(child), FAR);
  });

  test("scales uniformly, along one axis and in a plane", async () => {
    const { stage, child, controller, stretch } = await openWithChild();
    // Without Shift, the handle of one axis scales all three.
    await stage.drag("SZ", stretch(1.5));
    expectNear(child.getScale(), [1.5, 1.5, 1.5], 0.07);

    child.setScale(new Vector3(1, 1, 1));
    controller.setLocalSpace(false);
    // With Shift only x grows. The scale handles keep to the object's own axes even in world
    // space; a stretch along world x would have changed the child's y.
    await stage.drag("SX", stretch(2), { shiftKey: true });
    expectNear(child.getScale(), [2, 1, 1], 0.07);

    child.setScale(new Vector3(1, 1, 1));
    controller.setAdvancedMode(true);
    await stage.drag("SZX", stretch(1.5));
    expectNear(child.getScale(), [1.5, 1, 1.5], 0.07);
    expectNear(worldPosition(child), FAR);
  });

  test("the right button places a pivot, which the object then turns about", async () => {
    const { stage, child, controller, turn } = await openWithChild();
    controller.setLocalSpace(false);
    // With the right button the object stays where it is and only the pivot moves, here by -41
    // snapped to -40.
    await stage.drag("X", by([-41, 0, 0]), { button: "right" });
    expectNear(worldPosition(child), FAR);
    await stage.drag("RY", turn(Y, -90), { shiftKey: true });
    // The object lies 40 along +x from the pivot, and a turn of -90 degrees about y carries it to
    // 40 along +z.
    expectNear(worldPosition(child).sub(vector(FAR)), [-40, 0, 40], 1e-3);
    expectNear(stage.pivot.sub(vector(FAR)), [-40, 0, 0], 1e-3);
    // Selecting again drops the placed pivot and returns it to the object.
    await stage.select(child);
    expectNear(stage.pivot, worldPosition(child));
  });

  test("the centre handle snaps to faces, ends, middles, edges and the grid", async () => {
    const { stage, child, controller } = await openWithChild();
    const far = (offset: Point) => vector(FAR).add(vector(offset));
    // Relative to FAR, this cube spans -130 to -50 in x and -40 to 40 in y and z. The snap results
    // below are its face, edge, edge middle and corner.
    stage.add(cube(80), far([-90, 0, 0]).toArray());
    const dropAt = async (offset: Point) => {
      // Local -20 along y is world +40 along x, so each drop starts beside the cube and not from
      // the last result.
      child.setPosition(new Vector3(0, -20, 0));
      await stage.drag("Center", () => far(offset));
      return worldPosition(child).sub(vector(FAR));
    };
    controller.setLocalSpace(false);

    const onFace = await dropAt([-80, -40, 10]);
    expectNear(onFace, [-80, -40, 10], PIXELS);
    expect(onFace.y).toBeCloseTo(-40, 2);
    // The object's z axis turns to the outward normal of the face it was dropped on, while the
    // handles stay on the world axes.
    expectNear(zAxisOf(child), [0, -1, 0]);
    expectNear(stage.handle("Z").axes[0], Z);
    expect(stage.handle("Z").isVisible()).toBe(true);

    controller.setSnapToFace(false);
    controller.setSnapToEdge(true);
    // The drop aims 3 above the edge at y = -40 and z = 40. It is pulled onto that edge but keeps
    // its place along x.
    const onEdge = await dropAt([-70, -40, 43]);
    expectNear(onEdge, [onEdge.x, -40, 40], 0.01);
    expect(Math.abs(onEdge.x + 70)).toBeLessThan(5);
    controller.setSnapToMid(true);
    // The edge runs from -130 to -50, so its middle is at -90, 20 away from the point aimed at.
    expectNear(await dropAt([-70, -40, 43]), [-90, -40, 40], 0.01);
    controller.setSnapToEnd(true);
    // The corner is 3 and 2 units away, and it wins although edges and middles still snap as well.
    expectNear(await dropAt([-53, -40, 38]), [-50, -40, 40], 0.01);

    controller.setSnapEnabled(false);
    const look = stage.app.orbitControls.getCamera().getTargetViewData().lookAtVector;
    const free = await dropAt([-53, -40, 38]);
    // Without snapping the object moves in the plane through its start that faces the camera, so
    // its offset from x = 40 has no part along the view direction.
    expect(free.sub(new Vector3(40, 0, 0)).dot(look)).toBeCloseTo(0, 2);
  });
});

test("over nothing, the centre handle steps along the grid; a plane becomes a decal where it is dropped", async () => {
  const stage = await GizmoStage.open();
  const target = stage.add(cube(80), [-80, 0, 0]);
  const plane = stage.add(painted(new PrimitiveSquarePlane()), [40, 0, 0]);
  Object.assign(plane.settings, { width: 50, depth: 50 });
  await stage.look([0, 0, 0], [0, -500, 0]);
  await stage.select(plane);
  // Nothing lies under this point, so the grid decides: 62 goes to 60 and -48 to -50.
  await stage.drag("Center", () => [62, 0, -48]);
  expectNear(plane.getPosition(), [60, 0, -50]);

  await stage.drag("Center", () => [-80, -40, 0]);
  // Polled, because the decal may appear some time after the drop.
  await expect.poll(() => plane.decal?.object === target).toBe(true);
  const first = plane.decal;
  await stage.drag("SX", (grip) => stage.pivot.lerp(grip, 0.7));
  // A new size calls for a new decal on the same target, so the test compares identity as well as
  // the target.
  await expect.poll(() => plane.decal !== first && plane.decal?.object === target).toBe(true);
  // Moving the plane with an arrow ends its life as a decal.
  await stage.drag("X", by([20, 0, 0]));
  expect(plane.decal).toBeNull();
});

type Edit = [handle: string, distance: number, setting: string, expected: number];
const ROUNDNESS: Edit = ["R", -12, "roundnessRadius", 16];
/**
 * The edits run in order on one primitive and are not undone in between. A size should change by
 * the distance dragged, as in 100 + 12 = 112 for the box. The cylinder's last edit would give 100
 * - 130 = -30, and the height stops at 0.1 instead.
 */
const PRIMITIVES: [name: string, create: () => PrimitivePluginBaseClass, edits: Edit[]][] = [
  [
    "box",
    () => new PrimitiveBox(),
    [["X", 12, "x", 112], ["Y", -20, "y", 80], ["Z", 15, "z", 115], ROUNDNESS],
  ],
  ["sphere", () => new PrimitiveSphere(), [["Z", 10, "sphereRadius", 60]]],
  ["polyhedron", () => new PrimitivePolyhedron(), [["Z", -10, "polyhedronRadius", 40]]],
  [
    "cone",
    () => new PrimitiveCone(),
    [["X", 10, "coneRadiusBottom", 60], ["Z", 20, "coneHeight", 120], ROUNDNESS],
  ],
  [
    "cylinder",
    () => new PrimitiveCylinder(),
    [["X", 10, "cylinderRadius", 60], ROUNDNESS, ["Z", -130, "cylinderHeight", 0.1]],
  ],
  [
    "tube",
    () => new PrimitiveTube(),
    [
      ["X2", -10, "tubeRadiusIn", 15],
      ["X", 10, "tubeRadiusOut", 60],
      ["Z", 10, "tubeHeight", 110],
      ROUNDNESS,
    ],
  ],
  [
    "torus",
    () => new PrimitiveTorus(),
    [
      ["X", 15, "torusRingRadius", 65],
      ["Z", -8, "torusTubeRadius", 12],
    ],
  ],
  ["plane", () => new PrimitiveSquarePlane(), [["X", 20, "width", 120], ["Y", -20, "depth", 80], ROUNDNESS]],
];

test("every primitive's handles set its sizes, far from the origin and under a turned, scaled parent", async () => {
  const stage = await GizmoStage.open();
  const parent = addParent(stage);
  parent.setScale(new Vector3(1.2, 1.2, 1.2));
  await stage.look(vector(FAR).add(new Vector3(0, 0, 55)));
  // With the other handles hidden, a drag can't catch one of them in place of a size handle.
  stage.controller.setHandleVisibility({ translate: false, rotate: false, scale: false, center: false });
  for (const [name, create, edits] of PRIMITIVES) {
    const primitive = stage.add(painted(create()), [0, 0, 0], parent);
    await stage.select(primitive);
    for (const [handle, distance, setting, expected] of edits) {
      await stage.resize(handle, distance);
      const { settings } = primitive;
      // The box keeps its sides in boxDimensions. The fallback is read only when the direct
      // setting is null or undefined, so a setting of 0 still counts as found.
      const value =
        Reflect.get(settings, setting) ?? Reflect.get(Reflect.get(settings, "boxDimensions"), setting);
      expect(Math.abs(value - expected), `${name} ${handle} gave ${value}`).toBeLessThan(PIXELS);
    }
    // The next primitive is added at the same place, so this one has to go first.
    stage.app.library.remove(primitive);
  }
});

test("draws smooth handles in their colours, lights them under the pointer, and hides them when turned off", async () => {
  const stage = await GizmoStage.open({ size: 420, drawsScene: true });
  const { viewer, controller } = stage;
  const primitive = stage.add(painted(new PrimitiveBox()));
  primitive.settings.roundnessRadius = 20;
  await stage.look([0, 0, 40], [270, 170, 170]);
  await stage.select(primitive);
  const tip = stage.locate(stage.grip("X"));
  // Reads the pixel afresh on each call. Red must lead green by more than 80, which a grey or
  // white pixel can't do.
  const isRed = () => viewer.pixel(tip)[0] - viewer.pixel(tip)[1] > 80;
  expect(isRed()).toBe(true);
  await viewer.save("gizmo-simple");

  controller.setAdvancedMode(true);
  const shots = [
    ["arrow", stage.handle("Y"), stage.grip("Y")],
    ["ring", stage.handle("RZ"), stage.grip("RZ")],
    ["center", stage.handle("Center"), stage.pivot],
    ["roundness", stage.handle("R", "size"), stage.handle("R", "size").getPosition()],
    ["plane", stage.handle("TYZ"), stage.grip("TYZ")],
  ] as const;
  for (const [name, handle, point] of shots) {
    // Clears the previous highlight before the pointer moves on to the next handle.
    controller.updateHandleHighlight(null);
    await stage.hover(handle, point);
    await expect.poll(() => handle.isHighlighted()).toBe(true);
    await viewer.save(`gizmo-${name}`);
  }
  // The pointer was last on TYZ, which lights the arrows of its two axes and leaves X alone.
  expect(["X", "Y", "Z"].map((name) => stage.handle(name).isHighlighted())).toEqual([false, true, true]);

  controller.setHandleVisibility({ translate: false, rotate: false, scale: false });
  primitive.setVisible(false);
  for (const [name, create] of PRIMITIVES.slice(1)) {
    const other = stage.add(painted(create()));
    if ("roundnessRadius" in other.settings) other.settings.roundnessRadius = 12;
    await stage.select(other);
    // Lights the whole set directly, without the pointer, so that one picture shows all size
    // handles highlighted. For the plane the set is found through X, as its sizes lie along x and
    // y.
    for (const handle of stage.handle(name === "plane" ? "X" : "Z", "size").parentGizmoSet?.handles ?? [])
      handle.onHighlighted(true);
    await viewer.save(`gizmo-${name}-sizes`);
    stage.app.library.remove(other);
  }

  // The arrows must be back on before the gizmo is turned off; otherwise the pixel would lack red
  // for another reason and the check below would prove nothing.
  controller.setHandleVisibility({ translate: true });
  await stage.select(primitive);
  controller.setEnabled(false);
  expect(isRed()).toBe(false);
  expect(stage.app.renderer.renderScene.renderSelectionTasks).toHaveLength(0);
});
