/*
 * Checks decals from placing to drawing: planes are snapped onto boxes, spheres, loose sheets and
 * skinned meshes, and the resulting geometry is measured in the world. Most tests go through the
 * same three helpers: makePlane builds a plane of 40 by 20, snap ends a drag on a target, and
 * getDrawn reads back what would be rendered. Expected heights are the surface plus a lift of 0.1
 * times decalOffset for each layer.
 */
import { describe, expect, it, vi } from "vitest";
import { Matrix4, Quaternion, Vector3 } from "../../../core/math";
import { UndoRedo } from "../../../core/undoRedo";
import { createPlane } from "../../../geometry/builders/plane";
import {
  getBounds,
  getTriangles,
  getUvBounds,
  isFinitePerCorner,
  rounded,
} from "../../../geometry/testing/measures";
import { QeltBufferGeometry } from "../../../geometry/triangleArrays/bufferGeometry";
import { EmptyObject } from "../../../scene/groups/emptyObject";
import { BoneObject } from "../../../scene/meshes/boneObject";
import { BufferObject } from "../../../scene/meshes/bufferObject";
import { SkinJoint } from "../../../scene/meshes/skinJoint";
import type { Plugin } from "../../../scene/plugin/plugin";
import { recordChanges } from "../../../scene/testing/testObjects";
import { collectTasks } from "../../../scene/testing/testRenderScene";
import { PrimitiveBox } from "../primitiveBox";
import { PrimitiveSphere } from "../primitiveSphere";
import { PrimitiveSquarePlane } from "../primitiveSquarePlane";
import { SquarePlaneSettings } from "../squarePlaneSettings";
import { Decal } from "./decal";
import { calculateEdgePoints } from "./decalFrame";
import { WebAssemblyModuleDecals } from "./decalsModule";

function makePlane(position: Vector3, values: Partial<SquarePlaneSettings> = {}): PrimitiveSquarePlane {
  const plane = new PrimitiveSquarePlane(
    Object.assign(new SquarePlaneSettings(), { width: 40, depth: 20, ...values }),
  );
  plane.setPosition(position);
  return plane;
}

/**
 * Passes the plane's present decal along, and waits until the placing is done before the plane is
 * measured.
 */
async function snap(plane: PrimitiveSquarePlane, object: Plugin): Promise<PrimitiveSquarePlane> {
  await plane.onDecalTransformEnd({ object, matrix: new Matrix4() }, plane.decal);
  return plane;
}

/** What a plane draws, in the world. */
function getDrawn(plane: PrimitiveSquarePlane): QeltBufferGeometry {
  // A skinned task is posed by its joint matrices and a rigid one by its world matrix, never by
  // both. The geometry is cloned because either step changes it in place.
  const [task] = collectTasks(plane, null, null, plane.getParentMatrix());
  const geometry = task.geometry.clone() as QeltBufferGeometry;
  if (task.jointMatrices) geometry.applyJointTransforms(task.jointMatrices);
  else geometry.applyMatrix(task.worldMatrix);
  return geometry;
}

/**
 * The middle of a default box's top face.
 */
const TOP = new Vector3(0, 0, 100);

it("fills a decal in once the module has loaded", async () => {
  // Another test file may have loaded it already.
  const getSync = vi.spyOn(WebAssemblyModuleDecals, "getSync").mockReturnValue(null);
  const plane = makePlane(TOP);
  // The constructor computes at once. With getSync mocked to null, the projection returns an empty
  // geometry and asks for another run after loading.
  plane.decal = new Decal(plane, null, null, new PrimitiveBox());
  const getChanges = recordChanges(plane);
  expect(plane.getActiveGeometry().isEmpty()).toBe(true);
  // Has to happen before the await: the second run calls getSync again and would stay empty with
  // the mock in place.
  getSync.mockRestore();
  await plane.waitTillReady();
  expect([plane.getActiveGeometry().isEmpty(), getChanges()]).toEqual([false, ["GEOMETRY"]]);
});

// Runs each case with the projected outline and with the simple decal, which must agree except for
// the rounded corners.
describe.each([false, true])("with useSimpleDecal %s", (useSimpleDecal) => {
  it("covers the plane's rectangle on a flat target", async () => {
    const box = new PrimitiveBox();
    box.setPosition(new Vector3(200, 0, 0));
    // The plane hovers at 101, yet the decal must lie at 100.1, on the box. In x it spans 210 ± 20
    // and in y 5 ± 10.
    const decal = getDrawn(await snap(makePlane(new Vector3(210, 5, 101), { useSimpleDecal }), box));
    expect([getBounds(decal), getUvBounds(decal)]).toEqual([
      [190, -5, 100.1, 230, 15, 100.1],
      [0, 0, 1, 1],
    ]);
    // 40 by 20 gives 800. Rounding with radius 4 takes 16 - 4π from each corner square pair of
    // sides, 16 * (4 - π) or about 13.7 in total.
    expect(decal.getSurfaceArea()).toBeCloseTo(useSimpleDecal ? 800 : 800 - 16 * (4 - Math.PI), 0);
  });

  it("follows the near side of a curved target", async () => {
    const plane = makePlane(new Vector3(50, 0, 50), { useSimpleDecal, decalOffset: 10 });
    // A quarter turn about y points the plane's normal along x, away from the sphere.
    plane.setOrientation(new Quaternion().setFromAxisAngle(new Vector3(0, 1, 0), Math.PI / 2));
    const decal = getDrawn(await snap(plane, new PrimitiveSphere()));
    const radii = getTriangles(decal)
      .flat()
      .map((corner) => corner.distanceTo(new Vector3(0, 0, 50)));
    // The sphere has radius 50 around (0, 0, 50), and the lift is 0.1 * 10 = 1, hence 51. Corners
    // cut inside a flat facet lie slightly nearer to the centre.
    expect([Math.min(...radii), Math.max(...radii)]).toEqual([
      expect.closeTo(50.9, 0.8),
      expect.closeTo(51, 1),
    ]);
    // The far side of the sphere would have negative x.
    expect([getBounds(decal)[0] > 40, getUvBounds(decal)]).toEqual([true, [0, 0, 1, 1]]);
  });

  it("keeps only the nearest sheet of the target", async () => {
    // From the plane at z = 1 the sheets are 2, 1 and 5 away. The nearest is in the middle of the
    // list, so neither the first nor the last one may win by its position.
    const sheets = [3, 0, -4].map((z) => {
      const sheet = createPlane({ width: 100, depth: 100 });
      sheet.applyMatrix(new Matrix4().makeTranslation(0, 0, z));
      return sheet;
    });
    const geometry = new QeltBufferGeometry();
    geometry.mergeGeometries(sheets);
    const decal = getDrawn(
      await snap(makePlane(new Vector3(0, 0, 1), { useSimpleDecal }), new BufferObject(geometry)),
    );
    expect(getBounds(decal)).toEqual([-20, -10, 0.1, 20, 10, 0.1]);
  });

  // In the projected outline, a NaN offset counts as 0, a huge radius is held to half a side, and
  // the segments are capped at 256.
  it.each([
    { width: 0 },
    { depth: -20 },
    { decalOffset: Number.NaN },
    { roundnessRadius: 1e9, roundnessRadiusSegments: 1e12 },
  ])("survives %o", async (values) => {
    expect(
      isFinitePerCorner(
        getDrawn(await snap(makePlane(TOP, { useSimpleDecal, ...values }), new PrimitiveBox())),
      ),
    ).toBe(true);
  });
});

it("stacks the decals of one target in the order of the tree, also one that was snapped onto another", async () => {
  const [root, box] = [new EmptyObject(), new PrimitiveBox()];
  const lower = await snap(makePlane(TOP), box);
  // The target here is a plane that carries a decal itself, but both must end up stacked on the
  // box.
  const upper = await snap(makePlane(TOP), lower);
  for (const child of [lower, box, upper]) root.setChild(child);
  root.sortDecals(new Map());
  // Layer 0 is lifted by 0.1 and layer 1 by 0.1 * 2 = 0.2.
  expect([lower, upper].map((plane) => getBounds(getDrawn(plane))[2])).toEqual([100.1, 100.2]);
  // Without the lower decal, the upper one sinks to layer 0, so after the root has risen by 5 it
  // lies at 105.1. The baked position must not shift it sideways.
  root.unsetChildren([lower]);
  root.sortDecals(new Map());
  root.setPosition(new Vector3(0, 0, 5));
  upper.bakePosition(null, new Vector3(7, 8, 9));
  expect(getBounds(getDrawn(upper))).toEqual([-20, -10, 105.1, 20, 10, 105.1]);
});

it("moves with the joints of a skinned target, from the pose that it was placed on", async () => {
  const geometry = createPlane({ width: 100, depth: 100 });
  const corners = Array.from(
    { length: geometry.getVerticesLength() },
    (_, i) => geometry.vertices[3 * i] > 0,
  );
  // Each vertex has four joint slots, of which only the first has weight: joint 1 for the right
  // half, joint 0 for the left.
  geometry.joints = Uint16Array.from(corners.flatMap((isRight) => [Number(isRight), 0, 0, 0]));
  geometry.jointWeights = Float32Array.from(corners.flatMap(() => [1, 0, 0, 0]));
  const [skin, left, right] = [new BufferObject(geometry), new BoneObject(), new BoneObject()];
  skin.skinJoints = [left, right].map((bone) => new SkinJoint("bone", bone, new Matrix4()));
  for (const bone of [left, right]) bone.setPosition(new Vector3(0, 0, 30));

  const plane = makePlane(new Vector3(0, 0, 30));
  plane.bakePosition(null, new Vector3(1, 2, 3));
  await snap(plane, skin);
  expect(getBounds(getDrawn(plane))).toEqual([-20, -10, 30.1, 20, 10, 30.1]);
  // The sheet now slopes from 30 at x = -50 to 40 at x = 50. At x = -20 and 20 that makes 33 and
  // 37, plus the lift of 0.1.
  right.setPosition(new Vector3(0, 0, 40));
  plane.bakePosition(null, new Vector3(4, 5, 6));
  expect(getBounds(getDrawn(plane))).toEqual([-20, -10, 33.1, 20, 10, 37.1]);
});

it("places a decal in one undoable step, and none beside the target", async () => {
  const [plane, undoredo] = [makePlane(TOP), new UndoRedo()];
  const getChanges = recordChanges(plane);
  await plane.onDecalTransformEnd({ object: new PrimitiveBox(), matrix: new Matrix4() }, null, undoredo);
  expect(getChanges()).toEqual(["DECAL_ADDED_OR_REMOVED", "GEOMETRY", "RENDERING_TYPE"]);
  // A single undo has to bring back the plane's own geometry, the very same instance.
  undoredo.undo();
  expect(plane.getActiveGeometry()).toBe(plane.geometry);
  expect((await snap(makePlane(new Vector3(500, 0, 100)), new PrimitiveBox())).decal).toBeNull();
});

it("gives the copy of a plane a decal of its own, on the copy of the target", async () => {
  const box = new PrimitiveBox();
  const plane = await snap(makePlane(TOP), box);
  const [planeCopy, boxCopy] = [plane.clone(), box.clone()];
  // A cloned decal still refers to the original plane and target until the map redirects it.
  plane.replaceReferencesInCopies(
    new Map<Plugin, Plugin>([
      [plane, planeCopy],
      [box, boxCopy],
    ]),
  );
  expect([planeCopy.decal!.parent === planeCopy, planeCopy.decal!.object === boxCopy]).toEqual([true, true]);
  // Set on the original but measured on the copy, whose decal must follow with a lift of 0.1 * 5 =
  // 0.5.
  plane.settings.decalOffset = 5;
  expect(getBounds(getDrawn(planeCopy))[2]).toBe(100.5);
});

it("rounds the outline as the plane's settings say", () => {
  const settings = new SquarePlaneSettings();
  expect(calculateEdgePoints(settings).length).toBe(70);
  // Radius 4 is half of width 8, so the top and bottom sides shrink to one point at 0.5. Along the
  // depth of 100 it gives 0.04 and 0.96. Zero segments make the step infinite, so the arcs add no
  // points.
  Object.assign(settings, { width: 8, roundnessRadiusSegments: 0 });
  expect(rounded(calculateEdgePoints(settings).flatMap(({ x, y }) => [x, y]))).toEqual([
    0.5, 0, 1, 0.04, 1, 0.96, 0.5, 1, 0, 0.96, 0, 0.04,
  ]);
});
