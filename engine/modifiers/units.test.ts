/*
 * Runs one series of geometry steps on the same models in several units and expects equal numbers.
 * Each run builds its models in millimetres, scales them by the unit, applies the steps, and
 * divides lengths by the unit and volumes by its cube. A tolerance that is a fixed length inside a
 * step would show up as a differing number.
 */
import { expect, it, vi } from "vitest";
import { Matrix4, Quaternion, Vector3 } from "../core/math";
import { createBox } from "../geometry/builders/box";
import { createCylinder } from "../geometry/builders/cylinder";
import { createSphere } from "../geometry/builders/sphere";
import { bufferGeometryToStructured } from "../geometry/conversions";
import { UV_TYPE } from "../geometry/geometry";
import { getVolume } from "../geometry/testing/measures";
import { rayCastExportMesh } from "../geometry/tools/rayCast";
import type { QeltBufferGeometry } from "../geometry/triangleArrays/bufferGeometry";
import { IslandInitOptions, packRects } from "../geometry/uv/packRects";
import { boxProjectStructured } from "../geometry/uv/structuredProjections";
import { Bevel } from "./bevel/bevel";
import { Twist } from "./deformers/twist";
import { SubdivisionSurface } from "./mesh/subdivisionSurface";
import { Symmetry } from "./mesh/symmetry/symmetry";
import { bakeMeshes, meshAt, wrap } from "./testing/testModifiers";

const { TEXCOORD0 } = UV_TYPE;

const createBall = () =>
  createSphere({ radius: 20, widthSegments: 256, heightSegments: 128, createUVs: true });
const createKnob = () =>
  createCylinder({ radiusTop: 10, radiusBottom: 10, height: 20, radiusSegments: 64, closeEnds: true });

/** What each step makes of models that are drawn in millimetres and then given in another unit. */
function measureSteps(unit: number) {
  // Scales the geometry itself, not a copy, and returns it so that calls can be nested.
  const convert = (geometry: QeltBufferGeometry) => {
    geometry.applyMatrix(new Matrix4().makeScale(unit, unit, unit));
    return geometry;
  };
  // The face count has no unit and is compared as it is. The volume is divided by the cube: 8
  // cubic millimetres are 8e-9 cubic metres, which gives 8 again.
  const bake = (modifier: Parameters<typeof bakeMeshes>[0]) => {
    const [mesh] = bakeMeshes(modifier);
    return [mesh.getFacesLength(), getVolume(mesh) / unit ** 3];
  };

  const ball = convert(createBall());
  const center = ball.getBoundaryBox().getCenter(new Vector3());
  // The directions are the same in each unit, so the ray parameter grows with the ball and is
  // divided by the unit.
  const rays = Array.from({ length: 9 }, (_, i) => {
    const direction = new Vector3(Math.cos(i), Math.sin(i), i / 9);
    const { rayParam } = rayCastExportMesh(center, direction, ball, new Matrix4(), 0, Number.MAX_VALUE);
    return rayParam / unit;
  });
  ball.uvs.set(
    TEXCOORD0,
    ball.uvs.get(TEXCOORD0)!.map((value) => value / 10),
  ); // in a corner of the texture
  ball.computeTangents();
  // The slice is a copy, so the steps that follow can't change it.
  const tangents = ball.tangents!.slice(100_000, 100_040);
  ball.computeSmoothNormals(40);
  const normals = ball.normals!.slice(75_000, 75_030);

  const parts = [createBox({ width: 160, height: 80, depth: 10 }), createKnob()].map((part) => {
    const mesh = bufferGeometryToStructured(convert(part));
    mesh.computeDefaultUvs(TEXCOORD0);
    boxProjectStructured(
      mesh,
      mesh.facesSet,
      new Vector3(),
      new Quaternion(),
      TEXCOORD0,
      new Vector3(1, 1, 1),
    );
    return mesh;
  });
  const options = Object.assign(new IslandInitOptions(), { uvType: TEXCOORD0 });
  // The second part gets a matrix of a tenth, so the packer has to level parts of different
  // scales.
  packRects(parts, [new Matrix4(), new Matrix4().makeScale(0.1, 0.1, 0.1)], options);
  // One sum of UV areas for each part. They lie in texture space, so they aren't divided by the
  // unit.
  const packing = parts.map((part) =>
    [...part.getTextureGeometry(TEXCOORD0)!.facesSet].reduce((area, face) => area + face.getSurfaceArea(), 0),
  );

  const disc = createCylinder({
    radiusTop: 10,
    radiusBottom: 10,
    height: 5,
    radiusSegments: 8,
    closeEnds: true,
  });
  const twist = wrap(new Twist(), meshAt(convert(disc)));
  twist.resetBBox();
  const twisted = bakeMeshes(twist)[0].vertices.map((value) => value / unit);

  // Makes a new mesh at each call, so that no two modifiers share a child.
  const knob = () => meshAt(convert(createKnob()));
  // Amounts are lengths and follow the unit, while segments and levels are counts. The full bevel
  // asks for 50 millimetres on a knob with a radius of 10, far more than fits.
  return {
    rays,
    tangents,
    normals,
    packing,
    twisted,
    bevel: bake(wrap(new Bevel(), knob(), { amount: 0.5 * unit, segments: 2 })),
    fullBevel: bake(wrap(new Bevel(), knob(), { amount: 50 * unit })),
    subdivision: bake(wrap(new SubdivisionSurface(), knob(), { level: 2 })),
    symmetry: bake(wrap(new Symmetry(), knob(), { cutAndMerge: true })),
  };
}

// Each number is the length of one millimetre in that unit.
it.each([
  ["metres", 1e-3],
  ["inches", 1 / 25.4],
  ["micrometres", 1000],
])("gives a model in %s the results that it has in millimetres", (_name, unit) => {
  vi.spyOn(console, "log").mockImplementation(() => {});
  // Array.from makes plain arrays, because a typed array can't hold matchers. Two digits accept
  // differences below 0.005.
  const expected = Object.entries(measureSteps(1)).map(([step, values]) => [
    step,
    Array.from(values, (value) => expect.closeTo(value, 2)),
  ]);
  // The spread is needed because toEqual tells a typed array from a plain one.
  const results = Object.entries(measureSteps(unit)).map(([step, values]) => [step, [...values]]);
  expect(Object.fromEntries(results)).toEqual(Object.fromEntries(expected));
  vi.restoreAllMocks();
});
