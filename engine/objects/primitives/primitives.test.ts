/*
 * Checks the primitive objects without drawing them, by measuring the bounds and UVs of their
 * meshes. A table covers the default shape of each class listed in it; the other tests follow an
 * edit from the settings to the rebuilt mesh, and cover pivots, cropping and the light map of a
 * shadow plane. Each test makes its own objects, so none depends on the order in which they run.
 */
import { describe, expect, it } from "vitest";
import { Box3, type Matrix4, Vector3 } from "../../core/math";
import { getBounds, getUvBounds, isFinitePerCorner, rounded } from "../../geometry/testing/measures";
import type { MaterialPBR } from "../../materials/materialPbr";
import { collectTasks } from "../../scene/testing/testRenderScene";
import { ProjectionType } from "../../scene/uvProjection/uv0Projection";
import type { QeltTexture } from "../../textures/qeltTexture";
import { TestTexture } from "../../textures/testing/testTexture";
import { PrimitiveBox } from "./primitiveBox";
import { PrimitiveCapsule } from "./primitiveCapsule";
import { PrimitiveCirclePlane } from "./primitiveCirclePlane";
import { PrimitiveCone } from "./primitiveCone";
import { PrimitiveCylinder } from "./primitiveCylinder";
import { PrimitiveInfinitePlane } from "./primitiveInfinitePlane";
import type { PrimitivePluginBaseClass } from "./primitivePluginBaseClass";
import { PrimitivePolyhedron } from "./primitivePolyhedron";
import { type PrimitiveSettings, PrimitiveSettingsChangeType } from "./primitiveSettings";
import { PrimitiveShadowPlane } from "./primitiveShadowPlane";
import { PrimitiveSphere } from "./primitiveSphere";
import { PrimitiveSquarePlane } from "./primitiveSquarePlane";
import { PrimitiveTorus } from "./primitiveTorus";
import { PrimitiveTube } from "./primitiveTube";

const { ALL, SIZE, DEFAULT, DECAL_SETTING } = PrimitiveSettingsChangeType;

// A row holds the class, its default name, its bounds as the lowest x, y, z and then the highest,
// and the texts of its formulas in order, joined by spaces.
it.each<[new () => PrimitivePluginBaseClass, name: string, bounds: number[], inputs: string]>([
  [PrimitiveBox, "Box", [-50, -50, 0, 50, 50, 100], "100 100 100 4"],
  [PrimitiveCone, "Cone", [-47.528, -47.528, 0, 47.528, 47.528, 95.056], "100 50 4"],
  [PrimitiveCylinder, "Cylinder", [-50, -50, 0, 50, 50, 100], "100 50 4"],
  [PrimitivePolyhedron, "Polyhedron", [-50, -50, 0, 50, 50, 100], "50"],
  [PrimitiveSphere, "Sphere", [-50, -50, 0, 50, 50, 100], "50"],
  [PrimitiveTorus, "Torus", [-70, -70, 0, 70, 70, 40], "50 20"],
  [PrimitiveTube, "Tube", [-50, -50, 0, 50, 50, 100], "25 50 100 4"],
  [PrimitiveCapsule, "Capsule", [-50, -47.553, 0, 50, 47.553, 200], ""],
  [PrimitiveSquarePlane, "Plane", [-50, -50, 0, 50, 50, 0], "100 100 4"],
  [PrimitiveCirclePlane, "CirclePlane", [-50, -47.553, 0, 50, 47.553, 0], ""],
  [PrimitiveInfinitePlane, "Backdrop", [-1500, -1000, 0, 1500, 1700, 1212.436], ""],
  [PrimitiveShadowPlane, "Shadow Plane", [-400, -400, 0, 400, 400, 0], "800 800 4"],
])("%o stands on its origin", (Kind, name, bounds, inputs) => {
  // The checks run on a clone, so a class fails here too if cloning loses its type, name, shape or
  // formulas.
  const object = new Kind().clone();
  expect([object.constructor, object.getName()]).toEqual([Kind, name]);
  // With a precision of 0 digits a bound may be off by less than 0.5.
  expect(getBounds(object.geometry)).toEqual(bounds.map((value) => expect.closeTo(value, 0)));
  expect(
    object
      .getExpressions()
      .map(({ input }) => input)
      .join(" "),
  ).toBe(inputs);
});

describe("settings", () => {
  function recordTypes(settings: PrimitiveSettings): number[] {
    const types: number[] = [];
    // The original emit is bound and still called, so listeners keep working while the types are
    // noted in the order they are sent.
    const emit = settings.sigChange.emit.bind(settings.sigChange);
    settings.sigChange.emit = (change) => {
      types.push(change.type);
      return emit(change);
    };
    return types;
  }

  // A row holds the object, the values to assign, the change types sent while they are assigned,
  // and those sent while the result is copied into the object. Equal numbers send nothing, but
  // formula texts send SIZE even when they stay the same. On a copy decalOffset adds its own
  // DECAL_SETTING ahead of ALL, as emitOnCopy asks, while a crop is covered by ALL.
  it.each<[PrimitivePluginBaseClass, values: object, edit: number[], copy: number[]]>([
    [new PrimitiveBox(), { boxDimensions: new Vector3(100, 100, 100), roundnessRadius: 4 }, [], []],
    [
      new PrimitiveBox(),
      { boxDimensions: new Vector3(1, 2, 100) },
      [SIZE, SIZE],
      [SIZE, SIZE, SIZE, SIZE, ALL, SIZE, SIZE, SIZE, DEFAULT],
    ],
    [
      new PrimitiveBox(),
      { boxDimensionsInput: ["100", "100", "100"], computeNormals: true },
      [SIZE, SIZE, SIZE, DEFAULT],
      [],
    ],
    [new PrimitiveCylinder(), { roundnessRadiusSegments: 2 }, [DEFAULT], [DEFAULT, ALL, SIZE, SIZE, DEFAULT]],
    [new PrimitiveCapsule(), { capsuleRadius: 5, capsuleCapSegments: 2 }, [SIZE, DEFAULT], [ALL]],
    [
      new PrimitiveSquarePlane(),
      { decalOffset: 2 },
      [DECAL_SETTING],
      [DECAL_SETTING, ALL, SIZE, SIZE, DEFAULT],
    ],
    [
      new PrimitiveSquarePlane(),
      { cropSettings: { x: 0, y: 0, width: 1, height: 0.5 } },
      [SIZE],
      [ALL, SIZE, SIZE, DEFAULT],
    ],
  ])("emit what was edited or copied, case %#", (object, values, edit, copy) => {
    const settings = object.getSettings();
    // Both recorders are in place before the first assignment. The edits land in the separate
    // settings and reach the object's own ones through setSettings.
    const [edited, copied] = [recordTypes(settings), recordTypes(object.settings)];
    object.setSettings(Object.assign(settings, values));
    expect([edited, copied, object.settings.equals(settings)]).toEqual([edit, copy, true]);
  });

  it("are shared with clones, and rebuild all who share them", () => {
    const box = new PrimitiveBox();
    const clone = box.clone();
    const before = box.geometry;
    clone.settings.boxDimensionsInput = ["2*30", "40", "20"];
    clone.settings.roundnessRadiusInput = "-6";
    // The formula 2*30 gives a width of 60, so x runs from -30 to 30, and the radius typed as -6
    // counts as 6. The edits were made on the clone, but the original box is measured.
    expect([getBounds(box.geometry), box.settings.roundnessRadius]).toEqual([[-30, -20, 0, 30, 20, 20], 6]);
    // A new id shows that the geometry was replaced and not changed in place.
    expect(box.geometry.getDatabaseId()).not.toBe(before.getDatabaseId());
  });

  it("keep a UV projection through a rebuild", () => {
    const sphere = new PrimitiveSphere();
    sphere.setUV0Projection({ type: ProjectionType.Plane, align: "z" });
    const [before] = getUvBounds(sphere.geometry);
    sphere.settings.sphereRadius = 100;
    // The projection keeps its size while the radius doubles from 50 to 100, so the lowest UV ends
    // up twice as far from the centre at 0.5.
    expect(getUvBounds(sphere.geometry)[0] - 0.5).toBeCloseTo(2 * (before - 0.5));
  });
});

it.each([PrimitiveBox, PrimitiveSquarePlane, PrimitiveShadowPlane])(
  "%o stays in place when its pivot moves",
  (Kind) => {
    const object: PrimitivePluginBaseClass = new Kind();
    const bounds = getBounds(object.geometry);
    // Moving the pivot shifts the mesh the other way. The rebuild that follows has to apply that
    // shift again, or the object would jump by (10, 20, 30).
    object.bakePosition(null, new Vector3(10, 20, 30));
    object.settings.computeNormals = true; // a rebuild
    const getPlaced = (geometry: Pick<typeof object.geometry, "getBoundaryBox">, matrix: Matrix4) =>
      getBounds({ getBoundaryBox: () => geometry.getBoundaryBox(new Box3(), matrix) });

    const [task] = collectTasks(object.clone());
    expect(getPlaced(task.geometry, task.worldMatrix)).toEqual(bounds);
    expect(getBounds({ getBoundaryBox: () => object.getBBox(new Box3(), object.getLocalMatrix()) })).toEqual(
      bounds,
    );
    // A bake may share the geometry or own a clone of it; the placed bounds and the pivot have to
    // be the same either way. Elements 12 to 14 of the matrix are its translation.
    for (const enforceClone of [false, true]) {
      const [bake] = object.getBakedBufferGeometries({ enforceClone });
      expect([getPlaced(bake.vGeometry!, bake.matrix), rounded(bake.matrix.elements.slice(12, 15))]).toEqual([
        bounds,
        [10, 20, 30],
      ]);
    }
    // A hidden object gives neither a task to draw nor a bake.
    object.setVisible(false);
    expect([collectTasks(object), object.getBakedGeometries({})]).toEqual([[], []]);
  },
);

it("crops a plane without moving its image", () => {
  const plane = new PrimitiveSquarePlane();
  // The left edge lies at half the width, x = 0, and the top edge at half the depth, y = 0. From
  // there the part is 50 wide and 25 deep, down to y = -25. V counts from the bottom, so it runs
  // from 0.25 to 0.5.
  plane.settings.cropSettings = { x: 0.5, y: 0.5, width: 0.5, height: 0.25 };
  expect([getBounds(plane.geometry), getUvBounds(plane.geometry)]).toEqual([
    [0, -25, 0, 50, 0, 0],
    [0.5, 0.25, 1, 0.5],
  ]);
  // Without a width the crop is skipped, and no coordinate may turn into NaN or infinity.
  plane.settings.width = 0;
  expect(isFinitePerCorner(plane.geometry)).toBe(true);
});

it("keeps the light map of a shadow plane while it shows live shadows", () => {
  const plane = new PrimitiveShadowPlane();
  const { lightmapConfig: slot } = plane.getActiveMaterial() as MaterialPBR;
  const lightMap: QeltTexture = new TestTexture();
  plane.baked = true;
  slot.texture = lightMap;
  plane.baked = false;
  // A new level marks the plane as baked but doesn't move the light map, which is why the slot is
  // still null.
  plane.blackPoint = 0.2;
  expect([plane.baked, slot.texture]).toEqual([true, null]);
  // Needed before the next line, since setting baked to true again would return early. The empty
  // slot doesn't overwrite the stored light map.
  plane.baked = false;
  plane.baked = true;
  expect(slot.texture).toBe(lightMap);
});
