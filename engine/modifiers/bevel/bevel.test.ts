/*
 * Tests beveling on small solids whose results can be worked out by hand. The first part drives
 * BevelAlgorithm directly through one helper, which validates a selection, initialises the
 * algorithm and applies an amount; the last part wraps objects in the Bevel modifier and looks at
 * the meshes that it shows or bakes. Most checks compare face counts, points or volumes with
 * values derived from the geometry. The algorithm changes the mesh in place, so edges and vertices
 * are picked before it runs.
 */
import { afterEach, describe, expect, it, vi } from "vitest";
import { Matrix4, Vector3 } from "../../core/math";
import { UndoRedo } from "../../core/undoRedo";
import { structuredGeometryToBuffer } from "../../geometry/conversions";
import type { StructuredGeometry } from "../../geometry/polygonMesh/structuredGeometry";
import { rounded } from "../../geometry/testing/measures";
import { makeCubeMesh, makeGrid, makeMesh } from "../../geometry/testing/testMeshes";
import { BufferObject } from "../../scene/meshes/bufferObject";
import { Selection } from "../../scene/selection/selection";
import { SelectionMask } from "../../scene/selection/selectionMask";
import { collectTasks } from "../../scene/testing/testRenderScene";
import { bakeMeshes, cubeAt, getSolidVolume, meshAt, wrap } from "../testing/testModifiers";
import { Bevel } from "./bevel";
import { BevelAlgorithm } from "./bevelAlgorithm";
import { BevelCornerType } from "./beveledEdgeCorner";
import { BeveledEdgeFake } from "./beveledEdgeFake";
import { BevelSettings } from "./bevelSettings";
import { selectEdgesByAngle } from "./selectEdgesByAngle";

// One test replaces console.error, which must not stay silenced for the others.
afterEach(() => vi.restoreAllMocks());

/**
 * Spans 0 to 2 on each axis, so its volume is 8 and its centre is at 1, 1, 1.
 */
const makeCube = () => makeCubeMesh().applyMatrix(new Matrix4().makeScale(2, 2, 2));

/** An outline, extruded from z = 0 to 2. The top may be given as several faces. */
function makePrism(outline: [number, number][], tops = [outline.map((_, i) => i)]): StructuredGeometry {
  // The bottom ring takes the indices from 0 and the top ring those from length, so corner 3 of
  // the L is vertex 3 below and 9 above. The bottom face runs backwards to face outwards. Faces
  // come in the order bottom, tops, sides, which is why tests find an undivided top at index 1.
  const { length } = outline;
  return makeMesh(
    [0, 2].flatMap((z) => outline.map(([x, y]) => [x, y, z] as const)),
    [
      outline.map((_, i) => length - 1 - i),
      ...tops.map((top) => top.map((i) => i + length)),
      ...outline.map((_, i) => [i, (i + 1) % length, ((i + 1) % length) + length, i + length]),
    ],
  );
}

/** Its corner 3 is concave. */
const L_SHAPE: [number, number][] = [
  [0, 0],
  [4, 0],
  [4, 2],
  [2, 2],
  [2, 4],
  [0, 4],
];

interface Run extends Partial<Pick<BevelSettings, "segments" | "sharp" | "moveLimitsOn" | "groupFaces">> {
  readonly amount?: number;
  readonly byVertex?: boolean;
  readonly undoredo?: UndoRedo;
}

/**
 * Runs a whole bevel on the mesh itself. What a case leaves out keeps the default of
 * BevelSettings, and the amount is 0.5. Only the validated part of the selection reaches the
 * algorithm.
 */
function bevel(mesh: StructuredGeometry, select: (selection: Selection) => void, run: Run = {}) {
  const { amount = 0.5, byVertex = false, undoredo, ...settings } = run;
  const selection = new Selection();
  select(selection);
  const algorithm = new BevelAlgorithm(undoredo);
  const { processedSelection } = BevelAlgorithm.validateSelection(selection);
  algorithm.init(
    mesh,
    processedSelection,
    new SelectionMask(byVertex, true),
    Object.assign(new BevelSettings(), settings),
  );
  const insetFaces = algorithm.updateWithAmount(amount);
  return { algorithm, insetFaces, types: algorithm.beveledEdgeCorners.map(({ cornerType }) => cornerType) };
}

const bevelAll = (mesh: StructuredGeometry, run?: Run) =>
  bevel(mesh, (all) => all.addEdges([...mesh.edgesSet]), run);
const volumeOf = (mesh: StructuredGeometry) => getSolidVolume(structuredGeometryToBuffer(mesh));
const pointsOf = (vertices: Iterable<Vector3>) => Array.from(vertices, (vertex) => rounded(vertex, 4));
/**
 * Finds vertices by their place in the set, so the indices of a test hold only until the mesh is
 * beveled.
 */
const edgeOf = (mesh: StructuredGeometry, a: number, b: number) =>
  [...mesh.verticesSet][a].getEdgeTo([...mesh.verticesSet][b])!;

// The prism has 18 edges. At 17 of them the faces meet at 90 degrees, and at the upright edge of
// the concave corner at 270, so the count steps up as the angle passes each of these values.
it.each([
  [80, 0],
  [100, 17],
  [269, 17],
  [271, 18],
])("selects, of an L-shaped prism at %i degrees, %i edges", (angle, count) => {
  expect(selectEdgesByAngle(makePrism(L_SHAPE), angle)).toHaveLength(count);
});

it("refuses border edges, edges at a vertex of two edges, and vertices of one", () => {
  const grid = makeGrid(2, 1);
  const wire = grid.addEdgeFromVertices(null, [...grid.verticesSet][0], [...grid.verticesSet][0].clone())!;
  const selection = new Selection();
  selection.addEdges([...grid.edgesSet]);
  selection.addVertices([wire.end]);
  const { processedSelection, invalidEdges, invalidVertices } = BevelAlgorithm.validateSelection(selection);
  expect([...processedSelection.getEdges()]).toEqual([edgeOf(grid, 1, 4)]);
  // Of eight edges only the middle one has a face on both sides; six lie on the border and one is
  // the loose wire. The selection still holds all eight, so validation leaves it as it was.
  expect([invalidEdges.length, invalidVertices.length, selection.getEdges().size]).toEqual([7, 1, 8]);

  // A closed, flat body of a square and two triangles. Each edge has two faces, but the diagonal
  // of the back touches only corners 0 and 2, so corner 1 has just two edges and the edge from 0
  // to 1 is refused.
  const pillow = makeMesh(
    [
      [0, 0],
      [1, 0],
      [1, 1],
      [0, 1],
    ],
    [
      [0, 1, 2, 3],
      [2, 1, 0],
      [0, 3, 2],
    ],
  );
  selection.clearEdges();
  selection.addEdges([edgeOf(pillow, 0, 1)]);
  expect(BevelAlgorithm.validateSelection(selection).invalidEdges).toHaveLength(1);
});

describe("all edges of a cube", () => {
  // Segments count doublings: an edge becomes 2 ** segments strips, and from 1 on a corner becomes
  // 3 * 4 ** (segments - 1) faces. With 0, each edge loses a prism of 0.125 and each corner 5/6 of
  // a cube of 0.125, which leaves 17/3. The volume for 3 is that of the ideal rounded cube: a core
  // of 1, six slabs of 0.5, twelve quarter cylinders and eight eighths of a ball.
  it.each([
    [0, 6 + 12 + 8, 8 - 12 * 0.125 - 8 * 0.125 * (5 / 6)],
    [1, 6 + 24 + 24, 6.6],
    [2, 6 + 48 + 96, 6.8],
    [3, 6 + 96 + 384, 1 + 3 + 0.75 * Math.PI + Math.PI / 6],
  ])("give, with %i segments, %i faces", async (segments, faceCount, volume) => {
    const mesh = makeCube();
    const { types } = bevelAll(mesh, { segments });
    expect(types).toEqual(Array(8).fill(BevelCornerType.EDGE_CORNER));
    // Euler's formula for a closed body without holes, V - E + F = 2, solved for the edges; a gap
    // or a doubled vertex would break it.
    expect(mesh.getStats()).toMatchObject({ faceCount, edgeCount: mesh.verticesSet.size + faceCount - 2 });
    expect(Math.abs((await volumeOf(mesh)) - volume)).toBeLessThan(segments === 0 ? 1e-5 : 0.12);
  });

  it("are rounded all over", () => {
    const mesh = makeCube();
    bevelAll(mesh, { segments: 3 });
    // Clamping gives the nearest point of the inner cube from 0.5 to 1.5. On an ideal rounding
    // with radius 0.5, each vertex is 0.5 away from it.
    const radii = Array.from(mesh.verticesSet, (vertex) =>
      vertex.distanceTo(vertex.clone().clampScalar(0.5, 1.5)),
    );
    expect(Math.max(...radii.map((radius) => Math.abs(radius - 0.5)))).toBeLessThan(0.03);
  });

  it("keep the silhouette when they are sharp", async () => {
    const mesh = makeCube();
    bevelAll(mesh, { segments: 2, sharp: true });
    // A coordinate of 0 or 2 is exactly 1 away from the centre, so one such coordinate puts the
    // vertex on a side of the original cube.
    const isOnSurface = (vertex: Vector3) =>
      [...vertex].some((value) => Math.abs(Math.abs(value - 1) - 1) < 1e-9);
    expect([...mesh.verticesSet].every(isOnSurface)).toBe(true);
    expect(pointsOf(mesh.verticesSet)).toContainEqual([2, 2, 2]);
    expect(await volumeOf(mesh)).toBeGreaterThan(7.5);
  });

  it("stop at the centres of the faces, unless the limits are off", () => {
    const [limited, free] = [makeCube(), makeCube()];
    expect(bevelAll(limited, { amount: 5 }).algorithm.globalMoveLimit).toBeCloseTo(1);
    expect(bevelAll(free, { amount: 5, moveLimitsOn: false }).algorithm.globalMoveLimit).toBe(Infinity);
    // The amount of 5 is cut to 1, half an edge, where the four corners of the bottom face meet at
    // its centre. Without limits they pass each other and go on to 5.
    expect(pointsOf(limited.verticesSet).filter(([, , z]) => z === 0)).toEqual(Array(4).fill([1, 1, 0]));
    expect(pointsOf(free.verticesSet)).toContainEqual([5, 5, 0]);
  });

  it("can be undone", () => {
    const [mesh, undoredo] = [makeCube(), new UndoRedo()];
    const before = [[...mesh.verticesSet], [...mesh.facesSet]].flat().map(({ id }) => id);
    bevelAll(mesh, { segments: 2, undoredo });
    // The block has to be closed before undo can take it back as one step. Comparing ids also
    // checks that the order within the sets is restored.
    undoredo.endBlock();
    undoredo.undo();
    expect([[...mesh.verticesSet], [...mesh.facesSet]].flat().map(({ id }) => id)).toEqual(before);
  });
});

it("rounds one edge by a quarter circle, which the faces at its ends take in", async () => {
  const mesh = makeCube();
  const { types } = bevel(mesh, (one) => one.addEdges([edgeOf(mesh, 0, 1)]), { amount: 0.3, segments: 1 });
  expect(types).toEqual(Array(2).fill(BevelCornerType.EDGE_END_FACE));
  expect(pointsOf(mesh.verticesSet)).toEqual(
    expect.arrayContaining([
      [0, 0.3, 0],
      [0, 0.0879, 0.0879],
      [2, 0, 0.3],
    ]),
  );
  // The arc has its centre 0.3 from both faces, so its middle lies at 0.3 * (1 - cos 45°) =
  // 0.0879. Two chords leave 0.09 * sin 45° of the 0.3 square standing, and the rest is lost along
  // the length of 2.
  expect(await volumeOf(mesh)).toBeCloseTo(8 - 2 * 0.09 * (1 - Math.SQRT1_2), 5);
});

const { EDGE_BRIDGE, EDGE_END_FACE, EDGE_END_FAN, EDGE_END_POLYGON } = BevelCornerType;

// What the strip meets at its end decides the corner type. One edge dividing the top at vertex 6
// gives a fan, two give a polygon, and an undivided face takes the strip in. The bridge joins two
// strips that meet at the concave corner 9.
it.each([
  {
    name: "a fan",
    tops: [
      [0, 1, 2, 3],
      [3, 4, 5, 0],
    ],
    edges: [[6, 0]],
    types: [EDGE_END_FAN, EDGE_END_FACE],
  },
  {
    name: "a polygon",
    tops: [
      [0, 1, 2],
      [0, 2, 3],
      [3, 4, 5, 0],
    ],
    edges: [[6, 0]],
    types: [EDGE_END_POLYGON, EDGE_END_FACE],
  },
  {
    name: "a bridge",
    tops: undefined,
    edges: [
      [8, 9],
      [9, 10],
    ],
    types: [EDGE_BRIDGE, EDGE_END_FACE, EDGE_END_FACE],
  },
])("ends a strip with $name", async ({ tops, edges, types }) => {
  const mesh = makePrism(L_SHAPE, tops);
  const selected = edges.map(([a, b]) => edgeOf(mesh, a, b));
  const result = bevel(mesh, (selection) => selection.addEdges(selected), { segments: 2, amount: 0.2 });
  // Sorted on both sides, since the order of the corners doesn't matter here.
  expect(result.types.sort()).toEqual(types.sort());
  expect(await volumeOf(mesh)).toBeCloseTo(23.95, 1);
});

it.each([
  { inner: 0, tops: undefined },
  {
    inner: 1,
    tops: [
      [0, 1, 2, 3],
      [3, 4, 5, 0],
    ],
  },
  {
    inner: 3,
    tops: [
      [1, 2, 3],
      [0, 1, 3],
      [0, 3, 5],
      [3, 4, 5],
    ],
  },
])("splits a concave corner with $inner inner edges, and rounds it", async ({ tops }) => {
  for (const segments of [0, 2]) {
    const mesh = makePrism(L_SHAPE, tops);
    // Leaves out the edges that merely divide the flat top, where the angle is 180 degrees.
    const edges = [...mesh.edgesSet].filter((edge) => Math.abs(edge.getAngleBetweenFaces() - Math.PI) > 0.1);
    const { algorithm } = bevel(mesh, (sharp) => sharp.addEdges(edges), { segments, amount: 0.2 });
    const fakes = algorithm.beveledEdges.filter((edge) => edge instanceof BeveledEdgeFake);
    // One fake edge for the concave corner on the top and one on the bottom, each with 2 **
    // segments + 1 points: 2 without rounding, 5 for two segments.
    expect(fakes.map(({ startEdgeVertices }) => startEdgeVertices.length)).toEqual(
      [1, 1].map(() => 2 ** segments + 1),
    );
    // An arc around the point that the concave strip is centred on.
    for (const { x, y } of fakes[0].startEdgeVertices) expect(Math.hypot(x - 2.2, y - 2.2)).toBeCloseTo(0.4);
    expect(await volumeOf(mesh)).toBeCloseTo(segments === 0 ? 23.25 : 23.6, 0);
  }
});

it("cuts vertices off, each up to the middle of an edge that it shares", async () => {
  const mesh = makeCube();
  bevel(mesh, (two) => two.addVertices([...mesh.verticesSet].slice(0, 2)), { amount: 1.5, byVertex: true });
  // The two corners share an edge of length 2, so each stops at 1 there and reaches 1.5 along its
  // other edges. Each loses a pyramid of 1 * 1.5 * 1.5 / 6 = 0.375.
  expect(await volumeOf(mesh)).toBeCloseTo(8 - (2 * 1 * 1.5 * 1.5) / 6, 5);
});

it("rounds a vertex of two edges by an arc", () => {
  const mesh = makeGrid(1, 1);
  bevel(mesh, (one) => one.addVertices([[...mesh.verticesSet][0]]), { segments: 1, byVertex: true });
  const [face] = mesh.facesSet;
  expect(pointsOf(face.vertices)).toEqual([
    [0, 0.5, 0],
    [0.1464, 0.1464, 0],
    [0.5, 0, 0],
    [1, 0, 0],
    [1, 1, 0],
    [0, 1, 0],
  ]);
});

it.each([
  { groupFaces: true, amount: 0.25, area: 2.25 },
  { groupFaces: false, amount: -0.5, area: 9 },
  { groupFaces: true, amount: 9, area: 0 },
])("insets a face by $amount", ({ area, ...run }) => {
  const mesh = makeCube();
  const select = (selection: Selection) => {
    selection.object = new BufferObject(mesh);
    selection.addFaces([[...mesh.facesSet][1]]);
  };
  const { insetFaces, algorithm } = bevel(mesh, select, run);
  expect(Array.from(insetFaces, (face) => face.getSurfaceArea())).toEqual([expect.closeTo(area)]);
  expect([algorithm.faceBevels.offsetFaces.size, algorithm.globalMoveLimit]).toEqual([4, expect.closeTo(1)]);
});

it("stops an inset where a corner reaches the opposite side", () => {
  const mesh = makePrism([
    [0, 0],
    [10, 0],
    [10, 6],
    [5, 1],
    [0, 6],
  ]);
  const { algorithm } = bevel(mesh, (top) => top.addFaces([[...mesh.facesSet][1]]), { amount: 3 });
  const notch = algorithm.faceBevels.faceMoveNodes.find(({ start }) => start.x === 5);
  // The sides at the notch slope by 45 degrees, so an inset of t lowers it by t * √2 while the
  // opposite side rises by t. They close the gap of 1 at t = 1 / (1 + √2), about 0.41.
  expect(notch?.maxLength).toBeCloseTo(1 / (1 + Math.SQRT2));
});

describe("the modifier", () => {
  const faceCounts = (object: Bevel) =>
    collectTasks(object).map(({ geometry }) => geometry.getStats().faceCount);

  it("measures the amount after the child's scale, and leaves the child alone", async () => {
    const child = meshAt(makeCubeMesh());
    child.setScale(new Vector3(2, -2, 2));
    const modifier = wrap(new Bevel(), child, { segments: 0, amount: 0.5 });
    // The scaled child is as large as the cube of side 2 above and gives the same 17/3. Measured
    // before the scale, 0.5 would be half an edge and leave only 4/3. The negative scale covers a
    // mirrored child.
    expect(await getSolidVolume(bakeMeshes(modifier)[0])).toBeCloseTo(17 / 3, 5);
    expect(child.geometry.getStats().faceCount).toBe(6);
  });

  // An angle of 80 selects none of the right-angled edges. Segments below 0 and NaN act like 0,
  // 1.2 acts like 1, and a huge number is held to 6, which makes 64 strips per edge.
  it.each([
    [{ selectionAngle: 80 }, 6],
    [{ segments: -3 }, 26],
    [{ segments: 1.2 }, 54],
    [{ segments: Number.NaN }, 26],
    [{ segments: 1e9 }, 6 + 12 * 64 + 24 * 32 ** 2],
  ])("makes of a cube with %o %i faces", (settings, count) => {
    expect(faceCounts(wrap(new Bevel(), cubeAt(10), settings))).toEqual([count]);
  });

  it("drops the faces without area when it is baked", async () => {
    const modifier = wrap(new Bevel(), cubeAt(2), { segments: 0, amount: 5 });
    // The amount stops at half an edge, where the 6 sides and 12 strips shrink to nothing. The 8
    // corner triangles remain as an octahedron of volume 4/3.
    expect(await getSolidVolume(bakeMeshes(modifier)[0])).toBeCloseTo(4 / 3, 5);
    expect(faceCounts(modifier)).toEqual([8]);
  });

  it("shows a mesh unchanged when its result would be too large, and says so once", () => {
    const logged = vi.spyOn(console, "error").mockReturnValue();
    const circle = Array.from({ length: 200 }, (_, i): [number, number] => [
      Math.cos(i / 32),
      Math.sin(i / 32),
    ]);
    const modifier = wrap(new Bevel(), [meshAt(makePrism(circle)), cubeAt(10)], {
      segments: 6,
      selectionAngle: 180,
    });
    // The limit is applied to each mesh by itself: the prism keeps its 200 sides and two ends,
    // while the cube next to it is still beveled.
    expect(faceCounts(modifier)).toEqual([202, 25350]);
    // A new amount calls for a new result, which is too large again but must not be reported a
    // second time.
    modifier.settings.amount = 2;
    faceCounts(modifier);
    expect(logged).toHaveBeenCalledOnce();
  });
});
