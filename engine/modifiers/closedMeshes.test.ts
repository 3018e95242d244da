/*
 * Runs solids through modifiers and checks that the results are still closed and have a plausible
 * volume. A factory makes a new solid for each shared case, which notes its volume and box, wraps
 * it in a modifier and passes that to the measuring helper. Two further tests build inputs with
 * known trouble spots: a wall lying in the mirror plane, and corners that no longer match exactly.
 */
import { readFileSync } from "node:fs";
import { describe, expect, it } from "vitest";
import { Box3, Euler, Vector3 } from "../core/math";
import { hasSampleFiles, readSampleFile } from "../core/testing/sampleFiles";
import { createSphere } from "../geometry/builders/sphere";
import { countOpenEdges, getVolume } from "../geometry/testing/measures";
import { TestImport } from "../import/testing/testImport";
import { PrimitiveBox } from "../objects/primitives/primitiveBox";
import { PrimitiveCapsule } from "../objects/primitives/primitiveCapsule";
import { PrimitiveCone } from "../objects/primitives/primitiveCone";
import { PrimitiveCylinder } from "../objects/primitives/primitiveCylinder";
import { PrimitivePolyhedron } from "../objects/primitives/primitivePolyhedron";
import { PrimitiveSphere } from "../objects/primitives/primitiveSphere";
import { PrimitiveTorus } from "../objects/primitives/primitiveTorus";
import { PrimitiveTube } from "../objects/primitives/primitiveTube";
import { Text3D } from "../objects/text/text3D";
import { Text3DSettings } from "../objects/text/text3DSettings";
import type { Plugin } from "../scene/plugin/plugin";
import { QeltFont } from "../ui/model/qeltFont";
import { Bevel } from "./bevel/bevel";
import { BooleanOperator } from "./mesh/boolean/booleanOperator";
import { Simplify } from "./mesh/simplify/simplify";
import { SubdivisionSurface } from "./mesh/subdivisionSurface";
import { Symmetry } from "./mesh/symmetry/symmetry";
import { bakeMeshes, cubeAt, getSolidVolume, meshAt, wrap } from "./testing/testModifiers";

/**
 * The path is relative, so the tests must be started from the directory that holds node_modules.
 */
const font = new QeltFont(
  new Blob([readFileSync("node_modules/@fontsource/inter/files/inter-latin-600-normal.woff")]),
);

const SOLIDS: Record<string, () => Plugin> = {
  box: () => new PrimitiveBox(),
  sphere: () => new PrimitiveSphere(),
  cylinder: () => new PrimitiveCylinder(),
  tube: () => new PrimitiveTube(),
  cone: () => new PrimitiveCone(),
  polyhedron: () => new PrimitivePolyhedron(),
  torus: () => new PrimitiveTorus(),
  capsule: () => new PrimitiveCapsule(),
  text: () => new Text3D(new Text3DSettings().applySettings({}, font), "Bevel 84 & Kg"),
};

/** Throws when a mesh is not closed. */
async function measure(object: Plugin): Promise<number> {
  // The listener is connected before the wait, so that errors raised while the object computes are
  // collected too. An object without the signal is checked by its meshes alone.
  const errors: unknown[] = [];
  object.sigError?.connect(({ error }) => errors.push(error));
  await object.waitTillReady();
  const volumes = await Promise.all(bakeMeshes(object).map(getSolidVolume));
  expect(errors).toEqual([]);
  return volumes.reduce((sum, volume) => sum + volume, 0);
}

function testSolid(make: () => Plugin | Promise<Plugin>): void {
  // Runs inside each case, so no case gets a solid that another one has already wrapped.
  const prepare = async () => {
    const solid = await make();
    await solid.waitTillReady();
    const volume = bakeMeshes(solid).reduce((sum, mesh) => sum + getVolume(mesh), 0);
    // The local matrix puts centre and size into the space around the solid, where the cases place
    // their plane and cube.
    const box = solid.getBBox(new Box3(), solid.getLocalMatrix());
    return { solid, volume, center: box.getCenter(new Vector3()), size: box.getSize(new Vector3()) };
  };

  it.each([0, 1, 2])("under a bevel of %i segments", async (segments) => {
    const { solid, volume, size } = await prepare();
    // The bevel is a fiftieth of the shortest side, so it may take off only a little; the upper
    // bound just leaves room for rounding.
    const beveled = await measure(wrap(new Bevel(), solid, { segments, amount: Math.min(...size) / 50 }));
    expect(beveled / volume).toBeGreaterThan(0.95);
    expect(beveled / volume).toBeLessThan(1.00001);
  });

  it("under subdivision", async () => {
    const { solid, volume } = await prepare();
    const subdivided = await measure(wrap(new SubdivisionSurface(), solid));
    // The logarithm treats growing and shrinking alike: the volume may change by a factor between
    // 1/e, about 0.37, and e, about 2.72.
    expect(Math.abs(Math.log(subdivided / volume))).toBeLessThan(1);
  });

  it("under simplification", async () => {
    const { solid, volume } = await prepare();
    const simplified = await measure(wrap(new Simplify(), solid, { numOfVertices: 0.3 }));
    expect(Math.abs(simplified / volume - 1)).toBeLessThan(0.2);
  });

  it.each([
    ["x", 0],
    ["y", 0],
    ["z", 0],
    ["x", 0.4],
  ] as const)("when it is cut across %s, turned by %d, and mirrored", async (axis, turn) => {
    const { solid, volume, center } = await prepare();
    const symmetry = wrap(new Symmetry(), solid, { axis, cutAndMerge: true });
    symmetry.helperPlane.setPosition(center);
    symmetry.helperPlane.setEuler(new Euler(0, turn, 0));
    const first = await measure(symmetry);
    // Half a turn about y reverses the plane's x axis, and half a turn about x reverses y and z,
    // so the second run keeps the other side.
    symmetry.helperPlane.setEuler(
      new Euler(axis === "x" ? 0 : Math.PI, turn + (axis === "x" ? Math.PI : 0), 0),
    );
    // If the plane splits the volume into A and B, the two runs give 2A and 2B, which add up to
    // twice the whole wherever the cut falls.
    expect((first + (await measure(symmetry))) / volume).toBeCloseTo(2, 3);
  });

  it("in a boolean", async () => {
    const { solid, volume, center, size } = await prepare();
    // The cube is half as wide as the solid and sits off its centre, so that it cuts only a part
    // of it.
    const cube = cubeAt(size.x / 2, center.addScaledVector(size, 0.3).toArray());
    const operator = wrap(new BooleanOperator(), [cube, solid]);
    const outside = await measure(operator);
    operator.refreshChildrenOperator(cube.databaseId, "Intersection");
    const inside = await measure(operator);
    // Without this check, a cube that misses the solid or swallows it would still satisfy the sum
    // below.
    expect(Math.min(inside, outside)).toBeGreaterThan(0);
    expect((inside + outside) / volume).toBeCloseTo(1, 4);
  });
}

describe.each(Object.entries(SOLIDS))("a %s stays closed", (_name, make) => testSolid(make));

it("a solid stays closed when it is cut and mirrored at one of its steps", async () => {
  // The small cube spans x from 0 to 6 and cuts 5 * 3 * 3 = 45 out of the large one, leaving a
  // wall exactly in the mirror plane x = 0.
  const stepped = wrap(new BooleanOperator(), [cubeAt(6, [3, 5, 5]), cubeAt(10)]);
  const symmetry = wrap(new Symmetry(), stepped, { axis: "x", cutAndMerge: true });
  expect(await measure(symmetry)).toBeCloseTo(1000);
  symmetry.flipHelperPlaneNormal();
  // The notched half has 500 - 45 = 455, which mirrored makes 910; the whole half gave 2 * 500.
  expect(await measure(symmetry)).toBeCloseTo(910);
});

it.each([true, false])(
  "a solid whose corners are rounded apart stays closed when simplified (newImpl: %s)",
  async (newImpl) => {
    const mesh = createSphere({ radius: 1, widthSegments: 24, heightSegments: 12 });
    mesh.vertexIndices = null;
    // Nine numbers make a triangle, so every third triangle grows by about one rounding step of a
    // 32-bit float, and its corners can differ from its neighbours' in the last bit.
    for (let i = 0; i < mesh.vertices.length; i++)
      if (Math.floor(i / 9) % 3 === 0) mesh.vertices[i] *= 1 + 2 ** -23;
    const modifier = wrap(new Simplify(), meshAt(mesh), { numOfVertices: 0.5, newImpl });
    await modifier.waitTillReady();
    const [simplified] = bakeMeshes(modifier);
    // Makes sure that faces were really removed, as an untouched mesh would say nothing about
    // simplifying.
    expect(simplified.getFacesLength()).toBeLessThan(0.6 * mesh.getFacesLength());
    expect(countOpenEdges(simplified)).toBe(0);
  },
);

describe.skipIf(!hasSampleFiles).each(["featuretype.STL", "idler_riser.STL"])(
  "the part %s stays closed",
  (name) =>
    testSolid(async () => {
      // The file is read and imported anew for each case, and only when the case runs.
      const [mesh] = (await TestImport.of(await readSampleFile(`stl/${name}`))).meshes;
      const part = mesh.clone();
      part.setScale(new Vector3(25.4, 25.4, 25.4)); // it is drawn in inches
      return part;
    }),
);
