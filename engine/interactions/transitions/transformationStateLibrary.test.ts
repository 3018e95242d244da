/*
 * Drives the library through whole moves and checks where objects end up, with frames simulated by
 * passing milliseconds to `applyTransformations`, while durations are in seconds. A test places
 * its objects first and then builds the library, because the poses at that point are the ones that
 * a null state returns to. Moves of zero duration take effect inside `transform`; the others need
 * frames. The later tests cover objects that follow other objects, and undo.
 */
import { expect, it } from "vitest";
import { Euler, Vector3 } from "../../core/math";
import { UndoRedo } from "../../core/undoRedo";
import type { Plugin } from "../../scene/plugin/plugin";
import { objectAt, rounded } from "../testing/testParts";
import { TransformationState, type TransformationTarget } from "./transformationState";
import { TransformationStateLibrary } from "./transformationStateLibrary";

/** The objects' poses at this moment become their base poses. */
function libraryFor(...objects: Plugin[]) {
  // Held as expressions rather than numbers, so that a base pose can carry a formula such as "3 *
  // 4".
  const bases = new Map(
    objects.map((object) => [
      object,
      {
        position: object.getPositionExpression(),
        rotation: object.getEulerExpression(),
        scale: object.getScaleExpression(),
      },
    ]),
  );
  // An object that wasn't passed in has no base pose here, so moving it relative to itself or back
  // to its base would throw.
  return new TransformationStateLibrary((object) => bases.get(object)!);
}

function stateAt(target: TransformationTarget, x: number, y = 0, z = 0) {
  // The switches stay on, so such a state also writes its rotation and scale, not just the
  // position.
  const state = new TransformationState();
  state.setTarget(target);
  state.setPosition(new Vector3(x, y, z));
  return state;
}

/**
 * Positions are relative to the parent, which matters for the objects inside a group.
 */
const positionOf = (object: Plugin) => rounded(object.getPosition());

it("moves relative to the base pose, and back", () => {
  const object = objectAt(100);
  object.setEuler(new Euler(Math.PI / 2));
  object.setScale(new Vector3(2, 2, 2));
  const library = libraryFor(object);
  const state = stateAt("Object", 0, 0, 10);
  let ends = 0;
  library.sigTransformationEnded.connect(() => ends++);
  const afterFrame = (deltaTime: number) => {
    library.applyTransformations(deltaTime);
    return positionOf(object);
  };

  // The offset of 10 along z is doubled by the base scale and turned onto negative y by the
  // quarter turn about x, so the full move is -20 and half a second gives -10. A frame of 0 ms
  // changes nothing.
  library.transform(object, state, 1, "LINEAR");
  expect([afterFrame(500), afterFrame(0)]).toEqual([
    [100, -10, 0],
    [100, -10, 0],
  ]);
  library.transform(object, state, 1, "LINEAR"); // doesn't start over
  // The second half second completes the move only because the repeated request was ignored; a
  // restart would have stopped at half way again.
  expect([afterFrame(500), rounded(object.getScale()), ends]).toEqual([[100, -20, 0], [2, 2, 2], 1]);
  expect(library.isObjectInStateAndFinishedTransition(object, state)).toBe(true);

  library.transform(object, null, 1, "HERMITE_NORMALIZED");
  // At a quarter of the time the Hermite curve gives 3 · 0.0625 - 2 · 0.015625 = 0.15625, so y is
  // -20 · (1 - 0.15625) = -16.875. The object counts as out of the state as soon as the way back
  // begins.
  expect([afterFrame(250), library.isObjectInState(object, state), afterFrame(750)]).toEqual([
    [100, -16.875, 0],
    false,
    [100, 0, 0],
  ]);
});

it.each([0, 1])("brings back the formulas of the base pose in %i s", (duration) => {
  const object = objectAt(0, 2);
  object.position.x.input = "3 * 4";
  object.euler.z.input = "45 * 2";
  const library = libraryFor(object);
  library.transform(object, stateAt("World", 5), 0, "LINEAR");
  // Moving to a state replaces the formulas by plain numbers, which is why the way back has to
  // restore them.
  expect([object.position.x.input, object.euler.z.input]).toEqual(["5", "0"]);
  library.transform(object, null, duration, "LINEAR");
  // With a duration of 0 the formulas are back already and this frame finds nothing to do; with 1
  // it is the frame that finishes the move.
  library.applyTransformations(1000);
  expect([object.position.x.input, object.euler.z.input]).toEqual(["3 * 4", "45 * 2"]);
  expect([positionOf(object), rounded(object.getEuler())]).toEqual([
    [12, 2, 0],
    [0, 0, 1.5708],
  ]);
});

it.each(["LINEAR", "HERMITE_NORMALIZED", "EASE_IN_OUT_CUBIC"] as const)(
  "turns the short way to a state and back (%s)",
  (interpolation) => {
    const object = objectAt();
    object.setEuler(new Euler(0, 0, 1.9 * Math.PI)); // a quaternion far from that of no rotation
    const library = libraryFor(object);
    const state = stateAt("World", 0);
    const base = object.getQuaternion();
    for (const destination of [state, null]) {
      library.transform(object, destination, 1, interpolation);
      for (let frame = 0; frame < 10; frame++) {
        library.applyTransformations(100);
        // The short way spans 0.1π. The long way would pass through angles up to π from the base
        // and break the limit in some frame, in either direction.
        expect(object.getQuaternion().angleTo(base)).toBeLessThan(0.1 * Math.PI + 1e-6);
      }
    }
  },
);

it.each([0, 1])("reaches each kind of target from inside a group in %i s", (duration) => {
  const group = objectAt(10);
  const outside = objectAt(0, 50);
  // The object sits at 2 in a group at 10. "World" gives 1 - 10 = -9, "Pointer" is taken in the
  // parent's space, and "Trigger" moves nothing as no trigger object is passed. The child at z 7
  // is first offset to (1, 0, 7), then placed by the base pose at 2, giving (3, 0, 7). Targets are
  // functions because the last two depend on the object made for each row.
  const expected: [(object: Plugin) => TransformationTarget, number[]][] = [
    [() => "Object", [3, 0, 0]],
    [() => "World", [-9, 0, 0]],
    [() => "Pointer", [1, 0, 0]],
    [() => "Trigger", [2, 0, 0]],
    [() => outside, [-9, 50, 0]],
    [() => group, [1, 0, 0]],
    [(object) => object, [3, 0, 0]],
    [(object) => objectAt(0, 0, 7, object), [3, 0, 7]],
  ];
  const reached = expected.map(([getTarget]) => {
    const object = objectAt(2, 0, 0, group);
    const library = libraryFor(object);
    library.transform(object, stateAt(getTarget(object), 1), duration, "LINEAR");
    if (duration > 0) library.applyTransformations(1000);
    return positionOf(object);
  });
  expect(reached).toEqual(expected.map(([, position]) => position));
});

it("writes only the parts that the state affects", () => {
  const object = objectAt(5);
  const state = stateAt("World", 1);
  // The getter returns a copy, so the edited vector has to be set again. The 90 is in degrees and
  // is read back as 1.5708 radians.
  state.setOrientation(state.getOrientation().set("0", "0", "90"));
  state.setScale(state.getScale().set("0", "1", "1"));
  state.setAffectPosition(false);
  libraryFor(object).transform(object, state, 0, "LINEAR");
  expect([positionOf(object), rounded(object.getEuler()), rounded(object.getScale())]).toEqual([
    [5, 0, 0],
    [0, 0, 1.5708],
    [0.001, 1, 1],
  ]);
});

it("moves every object again after the state has changed", () => {
  const objects = [objectAt(), objectAt()];
  const library = libraryFor(...objects);
  const state = stateAt("Object", 1);
  for (const x of [1, 2]) {
    state.setPosition(new Vector3(x, 0, 0));
    // The first object's request already refreshes the matrix stored in the state, so the second
    // is noticed as outdated only because the library keeps a matrix per object. The result is 2,
    // not 3, since offsets start from the base pose.
    for (const object of objects) library.transform(object, state, 0, "LINEAR");
  }
  expect(objects.map(positionOf)).toEqual([
    [2, 0, 0],
    [2, 0, 0],
  ]);
});

it("follows a chain of objects within one frame, then rests, and lets go when stopped", () => {
  const [a, b, c] = [objectAt(), objectAt(), objectAt()];
  const library = libraryFor(a, b, c);
  const behindB = stateAt(b, 1);
  library.transform(a, behindB, 0, "LINEAR");
  // Requested after `a`, yet `b` has to move first. Inserting it puts its follower `a` behind it,
  // so one frame takes `b` to 11 and `a` to 12.
  library.transform(b, stateAt(c, 1), 0, "LINEAR");
  c.setPosition(new Vector3(10, 0, 0));
  library.applyTransformations(16);
  expect([positionOf(a), library.isObjectInStateAndPlayingTransition(a, behindB)]).toEqual([
    [12, 0, 0],
    true,
  ]);

  let moves = 0;
  // Connected after the first frame, so it counts only the second, in which no target has moved.
  // The finished transitions stay listed but write nothing.
  library.sigTransformationPlaying.connect(() => moves++);
  library.applyTransformations(16);
  library.stopAllTransformations();
  expect([moves, b.sigChange.connNo(), c.sigChange.connNo()]).toEqual([0, 0, 0]);
});

it("lets two objects follow each other", () => {
  const [a, b] = [objectAt(), objectAt(8)];
  const library = libraryFor(a, b);
  library.transform(a, stateAt(b, -2), 0, "LINEAR");
  // The offsets cancel out: 8 - 2 = 6 and 6 + 2 = 8, so the pair is at rest. Inserting also has to
  // end although each is the other's follower.
  library.transform(b, stateAt(a, 2), 0, "LINEAR");
  library.applyTransformations(16);
  expect([positionOf(a), positionOf(b)]).toEqual([
    [6, 0, 0],
    [8, 0, 0],
  ]);
});

it("undoes the removal of a state and of its target", () => {
  const object = objectAt();
  const library = libraryFor(object);
  const states = [stateAt(object, 0), stateAt("World", 0)];
  // Added without a recorder, so the undo below can't take the states out again.
  for (const state of states) library.add(state);
  const history = new UndoRedo();
  library.removePluginFromAll(object, history);
  library.remove(states[0], history);
  expect(states[0].getTarget()).toBe("Object");
  // A single undo takes back both the removal and the change of target, and the state returns to
  // its former place in the order.
  history.undo();
  expect(library.getAll().map((state) => state.getName())).toEqual(["Transform", "Transform 1"]);
  expect(states[0].getTarget()).toBe(object);
});
