/*
 * Checks how `checkValues` treats sound and damaged geometries. Damage is written straight into
 * the arrays of a fresh cube, and the repaired cube is compared with an untouched one. Problems
 * can come out in two ways, as a list of issues or as a set of warnings for the user, and the
 * tests cover how the presence of the second changes the first.
 */
import { describe, expect, it } from "vitest";
import { UV_TYPE } from "../geometry";
import { makeCube, makeGeometry } from "../testing/testGeometries";
import type { QeltBufferGeometry } from "./bufferGeometry";

const { TEXCOORD0, TEXCOORD1 } = UV_TYPE;

/**
 * Has every array that the damage cases touch. Tangents come last because they are derived from
 * the normals and the first UV set.
 */
function makeCompleteCube(): QeltBufferGeometry {
  const cube = makeCube();
  cube.computeNormals();
  cube.computeDefaultUvs(TEXCOORD0);
  cube.computeDefaultUvs(TEXCOORD1);
  cube.computeTangents();
  return cube;
}

it("leaves a sound geometry as it is", () => {
  const cube = makeCompleteCube();
  const before = cube.clone();
  // An unchanged revision shows that a check without findings doesn't count as a change.
  const { revision } = cube;
  const issues: string[] = [];
  const warnings = new Set<string>();
  expect(cube.checkValues("Load", issues, warnings)).toBe(cube);
  expect([cube.revision, issues, warnings.size]).toEqual([revision, [], 0]);
  expect([cube.normals, cube.tangents, cube.uvs]).toEqual([before.normals, before.tangents, before.uvs]);
});

it("empties and refuses a geometry with damaged positions", () => {
  const cube = makeCube();
  // Number 50 is the z of the second corner of triangle 5 (9 * 5 + 5). It makes the product of the
  // side lengths NaN, which the search for flat triangles refuses.
  cube.vertices[50] = Number.NaN;
  expect(() => cube.checkValues("Load", [])).toThrow("Geometry has corrupted vertices (Load)");
  expect(cube.isEmpty()).toBe(true);
});

it("removes triangles that have no area at their first corner", () => {
  const points = [
    [0, 0, 0],
    [1, 0, 0],
    [1, 1e-4, 0],
    [2, 0, 0],
    [0, 1e-6, 0],
  ] as const;
  // The limit is a sine of 1e-5 at the first corner. `flat` lies on a line and `double` has two
  // equal sides, so both have sine 0 and go. `thin` has a sine of about 1e-4 and stays.
  // `thinElsewhere` has a side of only 1e-6 but a right angle at its first corner, so it stays
  // too.
  const triangles = { flat: [0, 1, 3], double: [1, 2, 2], thin: [0, 1, 2], thinElsewhere: [0, 1, 4] };
  const geometry = makeGeometry(points, Object.values(triangles).flat());
  const warnings = new Set<string>();
  const { revision } = geometry;
  geometry.checkValues("Import", [], warnings);
  expect(geometry.vertices).toEqual(Float32Array.from([0, 1, 2, 0, 1, 4].flatMap((i) => points[i])));
  expect([...warnings]).toEqual(["Geometry contains zero-area faces, these faces will be removed."]);
  // Removing both triangles together is one change.
  expect(geometry.revision).toBe(revision + 1);
});

describe("damaged data", () => {
  /** Ids in an untyped list, as only code outside the type system can assign them. */
  const damagedIds = () => Array<number>(36).fill(Number.NaN) as unknown as Uint32Array;

  // Each case holds its name, the damage, the issue expected in the list and the remedy named in
  // the warning.
  const cases: [string, (cube: QeltBufferGeometry) => void, string, string][] = [
    [
      "vertex ids",
      (cube) => Object.assign(cube, { vertexIndices: damagedIds() }),
      "vertex indices",
      "skipping data",
    ],
    ["a missing normal", (cube) => cube.normals?.fill(0, 3, 6), "normals", "recomputing data"],
    ["a damaged normal", (cube) => cube.normals?.fill(Number.NaN, 4, 5), "normals", "recomputing data"],
    ["UVs", (cube) => cube.uvs.get(TEXCOORD1)?.fill(Number.NaN, 7, 8), "uvs", "skipping data"],
    ["UV ids", (cube) => cube.uvIndices.set(TEXCOORD1, damagedIds()), "uv indices", "skipping data"],
    ["tangents", (cube) => cube.tangents?.fill(Number.NaN, 7, 8), "tangents", "recomputing data"],
    [
      "tangents without UVs",
      (cube) => {
        cube.tangents?.fill(Number.NaN, 7, 8);
        // Without the first UV set tangents can't be computed again, so the remedy changes from
        // recomputing to skipping.
        cube.uvs.delete(TEXCOORD0);
      },
      "tangents",
      "skipping data",
    ],
  ];

  it.each(cases)("in %s is mended or dropped", (_case, damage, issue, remedy) => {
    const sound = makeCompleteCube();
    const reported = makeCompleteCube();
    damage(reported);
    const issues: string[] = [];
    reported.checkValues("Load", issues);
    expect(issues).toEqual([issue]);
    // Holds for damaged normals as well, since the flat normals put in their place are those the
    // cube had.
    expect(reported.normals).toEqual(sound.normals);
    expect(reported.vertexIndices).toEqual(issue === "vertex indices" ? null : sound.vertexIndices);
    // UVs and their ids go together, whichever of the two is damaged; the other cases leave both.
    expect(reported.hasUVs(TEXCOORD1) && reported.hasUvIndices(TEXCOORD1)).toBe(!issue.startsWith("uv"));
    if (remedy === "recomputing data") expect(reported.tangents).toEqual(sound.tangents);

    const shown = makeCompleteCube();
    damage(shown);
    const warnings = new Set<string>();
    shown.checkValues("Load", issues, warnings);
    expect([...warnings]).toEqual([`Geometry has corrupted ${issue}, ${remedy}`]);
    // The list still has its entry from the first call. With warnings requested only damaged UV
    // ids are reported again, as their report is forced.
    expect(issues).toEqual(issue === "uv indices" ? [issue, issue] : [issue]);
  });

  it("in morph targets becomes 0, and weights without a target go", () => {
    const cube = makeCube();
    cube.morphTargets = [
      { positions: new Float32Array([1, Number.NaN, 3]) },
      { positions: new Float32Array() },
    ];
    // Three weights for two targets: the third is cut off, while the empty second target keeps its
    // own.
    cube.morphWeights = [0.1, 0.2, 0.3];
    cube.checkValues("Load", []);
    expect([cube.morphTargets[0].positions, cube.morphWeights]).toEqual([
      new Float32Array([1, 0, 3]),
      [0.1, 0.2],
    ]);
  });
});
