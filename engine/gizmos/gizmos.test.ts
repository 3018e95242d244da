/*
 * Drives the gizmo controller, its handles and the undo history without a GPU, and checks what
 * reaches the objects, the history and the list of drawn handles. setUp builds a fresh viewport,
 * selection and controller; its helpers turn world points into pointer positions, feed them to the
 * controller as start, moves and end, and read back the names of the drawn handles. The positions
 * go through the camera, so a drag's result depends on the eye as well as on the points. Some
 * tests skip the controller and call snapping, geometry bounds, label parsing or a single handle
 * directly.
 */
import { describe, expect, test } from "vitest";
import { Box3, Vector3 } from "../core/math";
import { toDeg, toRad } from "../core/math/mathHelpers";
import { Signal } from "../core/signal";
import { UndoRedo } from "../core/undoRedo";
import { Decal } from "../objects/primitives/decals/decal";
import { PrimitiveBox } from "../objects/primitives/primitiveBox";
import { PrimitiveCylinder } from "../objects/primitives/primitiveCylinder";
import { PrimitiveSquarePlane } from "../objects/primitives/primitiveSquarePlane";
import { Viewport } from "../render/viewport";
import { Camera } from "../scene/cameras/camera";
import { EmptyObject } from "../scene/groups/emptyObject";
import { SpotLight } from "../scene/lights/spotLight";
import { NullRenderScene } from "../scene/nullRenderScene";
import type { Plugin } from "../scene/plugin/plugin";
import { Selection } from "../scene/selection/selection";
import { GizmoController } from "./gizmoController";
import { gizmoGeometry } from "./gizmoGeometry";
import { createGizmoPointerEvent } from "./gizmoPointerEvent";
import { GizmoSet } from "./gizmoSet";
import { GizmoHandleScale, GizmoHandleTranslate } from "./handles/axisHandles";
import type { GizmoHandle } from "./handles/gizmoHandle";
import { GizmoHandleModelScale, type LabelOptions, parseLabelValue } from "./handles/labelModels";
import { GizmoHandleTranslatePlane } from "./handles/planeHandles";
import { GizmoHandleRotate } from "./handles/rotateHandle";
import { snapRotationValue, snapTranslationValue } from "./snapProvider";

/** So large that whole pixels don't limit what a test can aim at. */
const SIZE = 1e7;
const NO_KEYS = { button: 0, shiftKey: false, ctrlKey: false, altKey: false };
const at = (x: number, y: number, z: number) => new Vector3(x, y, z);
/**
 * Two decimals hide the error of projecting a point to the canvas and back. Adding 0 turns -0 into
 * 0, which toEqual would tell apart.
 */
const rounded = (vector: Vector3) => vector.toArray().map((value) => Math.round(value * 100) / 100 + 0);

/** A controller without a GPU, whose drags run between points of the world. */
function setUp(objects: Plugin[], eye = at(300, -400, 300), target = at(0, 0, 0)) {
  const viewport = new Viewport({ x: SIZE, y: SIZE }, new Camera());
  viewport.camera.setView(eye, target, at(0, 0, 1));
  viewport.camera.setAspect(1);
  const canvas = { getBoundingClientRect: () => ({ left: 0, top: 0, height: SIZE }) as DOMRect };
  const selection = new Selection();
  const history = new UndoRedo();
  const controller = new GizmoController({ viewport, canvas, requestRender() {} }, selection, history);
  controller.setPointControlDependencies({ sigLibraryObjectChange: new Signal() }, new Signal());
  controller.setEnabled(true);
  selection.addObjects(objects);

  const pointer = (point: Vector3, keys = {}) => {
    // Only the ray through the point survives the projection. The handle meets it again on its own
    // drag plane, so a drag covers the exact world distance only if its points lie on that plane.
    const { x, y } = viewport.getCanvasCSSCoordinatesFromWorldPosition(point);
    return { ...NO_KEYS, ...keys, clientX: x, clientY: y };
  };
  const handle = (name: string, set = 0) =>
    controller.gizmo.gizmoSets[set].getHandleByName(name) as GizmoHandle;
  // The first point only starts the drag, so a single point gives one that ends without a move.
  const drag = (dragged: GizmoHandle, [from, ...points]: Vector3[], keys = {}) => {
    controller.handleGizmoDragStart(dragged, pointer(from, keys));
    for (const point of points) controller.handleGizmoDragMove(pointer(point, keys));
    controller.handleGizmoDragEnd();
  };
  const resize = (name: string, distance: number, keys = {}) => {
    const dot = handle(name, 1);
    drag(dot, [dot.getPosition(), dot.getPosition().addScaledVector(dot.axes[0], distance)], keys);
  };
  const drawn = () => {
    const scene = new NullRenderScene(null);
    // A handle adds one task for each visible piece. The Set keeps it once and remembers the
    // order, so the names read in drawing order.
    const handles = new Set<GizmoHandle | undefined>();
    scene.addMeshTask = (task) =>
      void handles.add(controller.gizmo.getSelectableByIndex(task.selectionSubindex));
    controller.gizmo.collectRenderTasks(scene, viewport.camera);
    return [...handles].map((each) => each?.name).join(" ");
  };
  const event = createGizmoPointerEvent(pointer(target), viewport, canvas, 1);
  return { controller, history, pointer, handle, drag, resize, drawn, event };
}

test("snapping leaves the first step free for moves, and dead for turns", () => {
  // With steps of 10, 0.5 and 8.5 stay as they are, while 0.4 falls to 0 and 9 is caught by 10.
  // Further out 26 is simply rounded to 30.
  expect([0.4, 0.5, 8.5, 9, 26, -9].map((value) => snapTranslationValue(value, 10))).toEqual([
    0, 0.5, 8.5, 10, 30, -10,
  ]);
  // Turns go in steps of 15°. Plain rounding would lift 12° to 15°, but it stays at 0; later the
  // border is halfway, so 22° gives 15° and 23° gives 30°.
  expect(
    [0.5, 12, 13, 22, 23].map((angle) => Math.round(toDeg(snapRotationValue(toRad(angle), -5)))),
  ).toEqual([0, 0, 15, 15, 30]);
});

test.each([
  ["arrow", 124.21, 134.21],
  ["arrowLinesHover", -2424, 2636.8],
  ["scaleBox", 68, 76],
  ["quarterCircleRot", 0, 100.7],
  ["arrowPlane", 102 * Math.SQRT1_2, 117 * Math.SQRT1_2],
] as const)("%s reaches from %f to %f along x", (name, min, max) => {
  const box = gizmoGeometry()[name].getBoundaryBox(new Box3());
  expect([box.min.x, box.max.x]).toEqual([expect.closeTo(min, 1), expect.closeTo(max, 1)]);
});

test("handles are shown by mode, by the user's switches and by the angle of view", () => {
  const { controller, drawn } = setUp([new EmptyObject()]);
  expect(drawn()).toBe("Center X Y Z RX RY RZ SX SY SZ");
  controller.setAdvancedMode(true);
  // Without the X arrow, the plane handles that need it, XY and ZX, go too, which leaves TYZ. In
  // scalePlane, y stands for YZ, so SXY and SZX remain.
  controller.setHandleVisibility({ translate: { x: false }, rotate: false, scalePlane: { y: false } });
  expect(drawn()).toBe("Center Y Z SX SY SZ TYZ SXY SZX");

  // The eye lies in the XY plane, this many degrees away from the X axis, so RZ is edge-on and
  // absent both times. At 5° X, SX and RY are hidden as well; at 8° they are back.
  const from = (degrees: number) =>
    setUp([new EmptyObject()], at(Math.cos(toRad(degrees)), Math.sin(toRad(degrees)), 0).setLength(500));
  expect(from(5).drawn()).toBe("Center Y Z RX SY SZ");
  expect(from(8).drawn()).toBe("Center X Y Z RX RY SX SY SZ");
});

test("a set sizes, hides and removes its handles together, and keeps namesakes apart", () => {
  const [first, second] = [new GizmoHandleTranslate("X"), new GizmoHandleScale("X")];
  const set = new GizmoSet([first, second]);
  set.setGizmoSize(2);
  set.setAllHandlesVisibility(false);
  expect([set.getMatrix().determinant(), first.isVisible(), second.isVisible()]).toEqual([8, false, false]);
  set.removeHandle("X");
  set.addHandle(first);
  expect(set.getMultipleHandlesByName("X")).toEqual([second]);
  set.removeHandles();
  expect(set.handles).toEqual([]);
});

describe("drags", () => {
  test("a ring counts full turns, also under a mirrored parent", () => {
    const [object, parent] = [new EmptyObject(), new EmptyObject()];
    // Twelve points 45° apart end at 11 * 45 = 495°, more than a full turn. Steps below 180° leave
    // no doubt about the direction of each move.
    const circle = Array.from({ length: 12 }, (_, i) =>
      at(80, 0, 0).applyAxisAngle(at(0, 0, 1), (i * Math.PI) / 4),
    );
    const free = setUp([object]);
    free.drag(free.handle("RZ"), circle);
    expect(toDeg(object.getEuler().z)).toBeCloseTo(495, 1);

    const child = new EmptyObject();
    parent.setChild(child);
    // Under this mirror, a quarter turn about the world's Z is the opposite turn in the child's
    // own space. Its Y axis must end at -X; an unflipped turn would take it to +X.
    parent.setScale(at(-1, 1, 1));
    const { controller, drag, handle } = setUp([child]);
    controller.setLocalSpace(false);
    drag(handle("RZ"), circle.slice(0, 3));
    expect(rounded(at(0, 1, 0).transformDirection(child.getMatrix()))).toEqual([-1, 0, 0]);
  });

  test("several objects turn about their mean, and scale and mirror in place", () => {
    const objects = [-50, 50].map((x) => Object.assign(new EmptyObject(), { name: String(x) }));
    for (const object of objects) object.setPosition(at(Number(object.name), 0, 0));
    const { drag, handle } = setUp(objects);
    drag(handle("RZ"), [at(80, 0, 0), at(0, 80, 0)]);
    // The factor is -36 / 72 = -0.5, and Shift limits it to X. The positions checked below are
    // those left by the turn, so scaling must not move them.
    drag(handle("SX"), [at(72, 0, 0), at(-36, 0, 0)], { shiftKey: true });
    expect(objects.map((object) => rounded(object.getPosition()))).toEqual([
      [0, -50, 0],
      [0, 50, 0],
    ]);
    expect(rounded(objects[1].getScale())).toEqual([-0.5, 1, 1]);
  });

  test("move a group and its selected members as one, and a light in a scaled group with the pointer", () => {
    const [parent, child, light] = [new EmptyObject(), new EmptyObject(), new SpotLight()];
    parent.setScale(at(2, 2, 2));
    for (const object of [child, light]) parent.setChild(object);
    light.setPosition(at(0, 0, 0));
    const move = (...objects: Plugin[]) => {
      const { drag, handle } = setUp(objects);
      // The pointer moves 30 in the world. Within the parent's scale of 2 that is 15 for the
      // light's own position.
      drag(handle("X"), [at(50, 0, 0), at(80, 0, 0)]);
      return [child, light].map((object) =>
        Math.round(new Vector3().setFromMatrixPosition(object.getMatrix()).x),
      );
    };
    expect(move(light)).toEqual([0, 30]);
    light.setPosition(at(0, 0, 0));
    // The parent already carries its members along. If the child were also moved by itself, it
    // would end beyond 30.
    expect(move(child, parent, light)).toEqual([30, 30]);
  });

  test("an interrupted one puts the objects back", () => {
    const object = new EmptyObject();
    const { controller, handle, pointer, event } = setUp([object]);
    controller.handleGizmoDragStart(handle("X"), pointer(at(50, 0, 0)));
    controller.handleGizmoDragMove(pointer(at(78, 0, 0)));
    expect(rounded(object.getPosition())).toEqual([GizmoHandleTranslate.getSnappedValue(28, 10), 0, 0]);
    expect(handle("X").getStartGizmoPosition()).toEqual(at(0, 0, 0));
    // The handle sends its listeners a move of distance 0, counted from the start, and then ends
    // the drag.
    handle("X").dragInterrupt(event);
    expect([...rounded(object.getPosition()), controller.gizmo.isTransforming()]).toEqual([0, 0, 0, false]);
  });

  test("a moved decal comes back with an undo, and goes again with a redo", () => {
    const plane = new PrimitiveSquarePlane();
    const decal = new Decal(plane, plane.geometry.clone(), null, new PrimitiveBox());
    plane.decal = decal;
    const { drag, handle, history } = setUp([plane]);
    drag(handle("X"), [at(50, 0, 0), at(78, 0, 0)]);
    history.endBlock();
    expect(plane.decal).toBeNull(); // until it has been projected again
    history.undo();
    expect(plane.decal).toBe(decal);
    history.redo();
    expect(plane.decal).toBeNull();
  });

  test("a flat plane and its decal are undone in one step by an editor that closes it at the drag's end", () => {
    const [flat, plane] = [new PrimitiveSquarePlane(), new PrimitiveSquarePlane()];
    const decal = new Decal(plane, plane.geometry.clone(), null, new PrimitiveBox());
    plane.decal = decal;
    for (const dragged of [flat, plane]) {
      const { drag, handle, history } = setUp([dragged]);
      const { position, euler, scale } = dragged;
      // Copies made before the drag, so that changes to the object's own vectors can't reach the
      // values given to the history.
      const start = [position.clone(), dragged.getQuaternion(), euler.clone(), scale.clone()] as const;
      // This listener closes the undo block while the drag is ending. One undo must bring back
      // both position and decal, so the decal's change has to be in that same block.
      handle("X").sigDragEnd.connect(() => {
        dragged.onObjectTransformEnd(...start, history);
        history.endBlock();
      });
      drag(handle("X"), [at(50, 0, 0), at(78, 0, 0)]);
      const end = dragged.getPosition();
      history.undo();
      expect([rounded(dragged.getPosition()), dragged.decal]).toEqual([
        [0, 0, 0],
        dragged === plane ? decal : null,
      ]);
      history.redo();
      expect([dragged.getPosition(), dragged.decal]).toEqual([end, null]);
    }
  });

  test("one that never moves, or is cut short by turning the gizmo off, leaves nothing behind", () => {
    const plane = new PrimitiveSquarePlane();
    const decal = new Decal(plane, plane.geometry.clone(), null, new PrimitiveBox());
    plane.decal = decal;
    const { controller, drag, handle, pointer, drawn } = setUp([plane]);
    const before = drawn();
    // Without a move or an earlier click the handle has no model, so its dragEnd emits no
    // sigDragEnd. The decal must be there afterwards all the same.
    drag(handle("Center"), [at(0, 0, 0)]);
    expect([plane.decal === decal, drawn()]).toEqual([true, before]);

    controller.handleGizmoDragStart(handle("Center"), pointer(at(0, 0, 0)));
    // The start alone takes the decal off and leaves only the centre handle drawn. No end follows,
    // so turning the controller off has to close the drag.
    expect([plane.decal, drawn()]).toEqual([null, "Center"]);
    controller.setEnabled(false);
    expect([controller.isDraggingHandle(), drawn()]).toEqual([false, ""]);
    controller.setEnabled(true);
    expect([controller.gizmo.isTransforming(), drawn()]).toEqual([false, before]);
  });
});

describe("size handles", () => {
  test("measure on a plane through the handle, scale all with Shift, and keep other formulas", () => {
    const box = new PrimitiveBox();
    // The camera looks from y = 2000 towards y = 5000, with the origin behind it, so a drag plane
    // through the origin couldn't give the sizes below.
    box.setPosition(at(0, 5000, 0));
    Object.assign(box.settings, { roundnessRadius: 10, boxDimensionsInput: ["100", "2*50", "100"] });
    const { resize, drawn } = setUp([box], at(0, 2000, 0), at(0, 5000, 0));
    expect(drawn()).toMatch(/ Z X R$/); // Y points at the camera
    resize("X", 12.4);
    expect([box.settings.boxDimensions.x, box.settings.boxDimensionsExpression.y.input]).toEqual([
      112,
      "2*50",
    ]);
    resize("X", -12);
    // All sides are back at 100 here. With Shift, the factor 150 / 100 = 1.5 applies to each of
    // them and to the roundness: 10 * 1.5 = 15.
    resize("X", 50, { shiftKey: true });
    expect([...box.settings.boxDimensions, box.settings.roundnessRadius]).toEqual([150, 150, 150, 15]);
  });

  test("round to tenths and stop at the limits", () => {
    const cylinder = new PrimitiveCylinder();
    const { settings } = cylinder;
    Object.assign(settings, { cylinderRadius: 20, roundnessRadius: 5 });
    const { resize } = setUp([cylinder]);
    // Pulled against its direction, R raises the roundness from 5 until it stops at 20, the
    // cylinder's radius at this point. The order matters, as the next call widens the cylinder to
    // 32.4.
    resize("R", -30);
    resize("X", 12.44);
    resize("Z", -150);
    expect([settings.roundnessRadius, settings.cylinderRadius, settings.cylinderHeight]).toEqual([
      20, 32.4, 0.1,
    ]);
  });
});

describe("typed values", () => {
  // An empty part counts as 0, but a part that isn't a number is dropped and later ones move up,
  // so 5 becomes the second value.
  test.each([
    ["10,,5", [10, 0, 5]],
    ["10,abc,5", [10, 5]],
    ["50%", [0.5]],
    ["", [0]],
  ])('"%s" reads as %j', (text, values) => expect(parseLabelValue(text)).toEqual(values));

  // One typed value fills both parts of a plane's label, and a fourth scale value is ignored.
  // Colours follow the handle's indices only if the label has as many parts as there are indices;
  // otherwise all three are passed.
  test.each([
    [GizmoHandleTranslate, "0", "=25.126", "25.13", 1],
    [GizmoHandleTranslatePlane, "0,0", "7", "7,7", 3],
    [GizmoHandleRotate, "0", "12.5", "12.50", 1],
    [GizmoHandleScale, "1,1,1", "2,3,4,5", "2,3,4", 3],
  ])("a label is a drag of one step (%#)", (Handle, shown, typed, result, colorCount) => {
    const log: unknown[] = [];
    let label: { commit(text: string): void; options: LabelOptions } | undefined;
    const labelProvider = {
      showLabel(_: unknown, text: string, commit: (text: string) => void, options: LabelOptions) {
        log.push(text, options.labelColors.length);
        label = { commit, options };
      },
      // After a commit the handle hides its label, and onRemoved emits sigDragEnd, which is why
      // "end" is logged last.
      hideLabel: () => label?.options.onRemoved(),
    };
    // The second constructor parameter is a behaviour for GizmoHandleTranslate but the config for
    // GizmoHandleScale, so the config is assigned afterwards, in time for the click.
    const handle = Object.assign(new Handle("X"), { config: { labelProvider } }) as unknown as GizmoHandle;
    handle.sigDragMove.connect((model) => log.push(model.getLabelValue()));
    handle.sigDragEnd.connect(() => log.push("end"));
    handle.click(setUp([]).event);
    label?.commit(typed);
    expect(log).toEqual([shown, colorCount, result, "end"]);
  });

  test("a scale converts to and from sizes", () => {
    const factors = { values: [1, 1], directions: [], indices: [2, 0] };
    // Indices 2 and 0 pick the sizes 40 and 10. A single 80 applies to both: 80 / 40 = 2 and 80 /
    // 10 = 8. Without text, the current factors of 1 give the start sizes.
    const model = Object.assign(new GizmoHandleModelScale(new GizmoHandleScale("S"), null, factors), {
      startSize: [10, 20, 40],
    });
    expect([
      model.convertSizeToScale("80"),
      model.convertScaleToSize("2,3"),
      model.convertScaleToSize(),
    ]).toEqual([
      [2, 8],
      [80, 30],
      [40, 10],
    ]);
  });
});
