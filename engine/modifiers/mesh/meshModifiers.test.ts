/*
 * Tests the mesh modifiers for bevels, subdivision, smooth normals, symmetry and simplification
 * through what they draw and bake. A case typically wraps a modifier around a mesh whose counts,
 * bounds or volume can be worked out by hand, and compares them with the drawn geometries or the
 * baked meshes. The quadric simplifier is also tested directly on structured meshes. Some cases
 * replace functions of the console or of the shared WebAssembly module; spies are restored after
 * each test, while a value assigned to the module stays until something sets it again.
 */
import { afterEach, describe, expect, it, vi } from "vitest";
import { Euler, Matrix4, Vector3 } from "../../core/math";
import { createCylinder } from "../../geometry/builders/cylinder";
import { createSphere } from "../../geometry/builders/sphere";
import { bufferGeometryToStructured } from "../../geometry/conversions";
import { UV_TYPE } from "../../geometry/geometry";
import { getBounds, rounded } from "../../geometry/testing/measures";
import { makeGrid, makeMesh } from "../../geometry/testing/testMeshes";
import type { QeltBufferGeometry } from "../../geometry/triangleArrays/bufferGeometry";
import type { Plugin } from "../../scene/plugin/plugin";
import { qeltWasmModule } from "../../scene/qeltWasmModule";
import { Selection } from "../../scene/selection/selection";
import { recordChanges } from "../../scene/testing/testObjects";
import { collectTasks } from "../../scene/testing/testRenderScene";
import { Bevel } from "../bevel/bevel";
import {
  bakeLeaves,
  bakeMeshes,
  cubeAt,
  getObjectBounds,
  getSolidVolume,
  meshAt,
  wrap,
} from "../testing/testModifiers";
import { MeshSimplificator } from "./simplify/meshSimplificator";
import { revertVerts } from "./simplify/removedPoint";
import { Simplify } from "./simplify/simplify";
import { SmoothNormals } from "./smoothNormals";
import { SubdivisionSurface, SubdivisionSurfaceSettings } from "./subdivisionSurface";
import { Symmetry } from "./symmetry/symmetry";

afterEach(() => vi.restoreAllMocks());

const drawn = (object: Plugin) => collectTasks(object).map(({ geometry }) => geometry);
const makeSphere = (widthSegments = 16) =>
  createSphere({ radius: 1, widthSegments, heightSegments: widthSegments / 2, createUVs: true });

it.each([
  () => new Bevel(),
  () => new SubdivisionSurface(),
  () => wrap(new Simplify(), [], { newImpl: false }),
])("%o shows a mesh of many polygons as it is, at once", { timeout: 20_000 }, (createModifier) => {
  const errors = vi.spyOn(console, "error").mockImplementation(() => {});
  const mesh = makeSphere();
  // A million entries that share one array are cheap to make, and let the small sphere pass for a
  // mesh of very many polygons.
  mesh.triangulations = Array(1e6).fill([0]);
  const uvs = mesh.uvs.get(UV_TYPE.TEXCOORD0)?.slice();
  const modifier = wrap(createModifier(), meshAt(mesh));
  modifier.setUV0Projection({ type: "plane", align: "z" });
  expect(drawn(modifier)).toEqual([mesh]);
  expect(mesh.uvs.get(UV_TYPE.TEXCOORD0)).toEqual(uvs);
  expect(errors).toHaveBeenCalledOnce();
});

describe("subdivision", () => {
  // A level adds a vertex for each edge and face and splits each quad in four: a cube's 8
  // vertices, 12 edges and 6 faces give 26 vertices and 24 quads. The level 2.5 gives the counts
  // of level 3, and NaN leaves the cube as it is.
  it.each([
    [1, 26, 24],
    [2, 98, 96],
    [2.5, 386, 384],
    [Number.NaN, 8, 6],
  ])("makes of a cube at level %d %i vertices and %i quads", (level, vertexCount, faceCount) => {
    const mesh = bufferGeometryToStructured(
      bakeMeshes(wrap(new SubdivisionSurface(), cubeAt(2), { level }))[0],
    );
    expect(mesh.getStats()).toMatchObject({ vertexCount, faceCount });
    if (level !== 1) return;
    // The cube reaches from -1 to 1. Its corners move to 5/9. The point of an edge is the mean of
    // two ends and two face centres, in x (1 + 1 + 1 + 0) / 4 = 0.75. Face centres stay at 1.
    const points = Array.from(mesh.verticesSet, (vertex) => rounded(vertex));
    expect(points).toEqual(
      expect.arrayContaining([
        [0.556, 0.556, -0.556],
        [0.75, 0.75, 0],
        [1, 0, 0],
      ]),
    );
  });

  it("keeps the level from 1 to 5", () => {
    const settings = new SubdivisionSurfaceSettings();
    const levels: number[] = [];
    settings.sigChange.connect(() => levels.push(settings.level));
    // 0 is raised to 1, and 7 is lowered to 5. The second 3 reports nothing, but 9 after 7 does,
    // although the level stays at 5.
    for (const level of [0, 3, 3, 7, 9]) settings.level = level;
    expect(levels).toEqual([1, 3, 5, 5]);
  });

  it("computes a geometry once, however its objects move, until it changes", () => {
    const grid = makeGrid(2, 2);
    const [first, second] = [meshAt(grid), meshAt(grid, [5, 0, 0])];
    const surface = wrap(new SubdivisionSurface(), [first, second]);
    const [result, same] = drawn(surface);
    second.setPosition(new Vector3(9, 0, 0));
    expect([same, ...drawn(surface)].every((geometry) => geometry === result)).toBe(true);
    // Raises the middle one of the grid's nine vertices, in the mesh that both objects share.
    // Index 5 of the bounds is the greatest z.
    grid.setPositionVertices([[...grid.verticesSet][4]], [new Vector3(1, 1, 3)]);
    expect(getObjectBounds(surface)[5]).toBeGreaterThan(1);
    surface.unsetChildren();
    expect([drawn(surface), surface.subdividedGeometriesCache.size]).toEqual([[], 0]);
  });

  it("stops at the last level that isn't too large", () => {
    const surface = wrap(new SubdivisionSurface(), meshAt(makeGrid(18, 18)), { level: 5 });
    // The 648 triangles become four times as many with each level: 165,888 at level 4. Level 5
    // would make 663,552.
    expect(drawn(surface)[0].getStats().faceCount).toBe(2 * 18 * 18 * 4 ** 4);
  });

  it("reports once that even the first level would be too large, and shows the mesh as it is", () => {
    const surface = wrap(new SubdivisionSurface(), meshAt(makeGrid(274, 274)));
    const texts: string[] = [];
    surface.sigError.connect(({ text }) => texts.push(text));
    // The grid has 150,152 triangles, and one level would make 600,608. Drawing twice shows that
    // the failure isn't reported again for the same input.
    expect([drawn(surface), drawn(surface)].flat().map((mesh) => mesh.getStats().faceCount)).toEqual(
      Array(2).fill(2 * 274 ** 2),
    );
    expect(texts).toEqual(["Mesh subdivisions failed."]);
  });
});

it("smooths the normals of its own copies by the angle", () => {
  const cylinder = createCylinder({
    radiusTop: 1,
    radiusBottom: 1,
    height: 2,
    radiusSegments: 32,
    closeEnds: true,
  });
  const before = cylinder.normals?.slice();
  const modifier = wrap(new SmoothNormals(), meshAt(cylinder));
  const countNormals = (angle: number) => {
    modifier.settings.angle = angle;
    const { vertices, normals } = drawn(modifier)[0] as QeltBufferGeometry;
    const describeCorner = (i: number) =>
      String(rounded([...vertices.subarray(i, i + 3), ...normals!.subarray(i, i + 3)]));
    // Leaves out the centres of the two caps, which lie on the axis. The other corners lie at 64
    // rim points, so the result is the number of different normals per point.
    const rim = Array.from({ length: vertices.length / 3 }, (_, corner) => 3 * corner).filter(
      (i) => vertices[i] || vertices[i + 1],
    );
    return new Set(rim.map(describeCorner)).size / 64;
  };
  // Neighbouring side faces meet at 11.25 degrees, and a cap meets the side at 90. At 40 a rim
  // point has one normal for the side and one for the cap, at 0 one more because its two side
  // faces stay apart, and at 120 a single one. NaN acts like 0.
  expect([40, 0, 120, Number.NaN].map(countNormals)).toEqual([2, 3, 1, 3]);
  expect(cylinder.normals).toEqual(before);
});

describe("symmetry", () => {
  it("draws a child's own mesh twice, the mirror image first", () => {
    const child = cubeAt(1, [3, 0, 0]);
    const symmetry = wrap(new Symmetry(), child);
    const changes = recordChanges(symmetry);
    // Mirrored at x = 1, the child's centre at 3 goes to 2 * 1 - 3 = -1. Element 12 of a matrix is
    // the x of its translation.
    symmetry.helperPlane.setPosition(new Vector3(1, 0, 0));
    const tasks = collectTasks(symmetry);
    expect(
      tasks.map((task) => [
        task.geometryInstanceId,
        task.worldMatrix.elements[12],
        task.geometry === child.geometry,
      ]),
    ).toEqual([
      [`${child.databaseId}:M`, -1, true],
      [child.databaseId, 3, true],
    ]);
    // Bakes list the child first, unlike the drawn tasks. The cubes have edges of 1, so their
    // least x is 3 - 0.5 and -1 - 0.5.
    expect(bakeMeshes(symmetry).map((mesh) => getBounds(mesh)[0])).toEqual([2.5, -1.5]);
    expect(bakeLeaves(symmetry).map(({ original }) => original.instanceIdExtension)).toEqual(["", ":M"]);
    expect(changes()).toEqual(["MODIFICATOR"]);
  });

  it("turns the axis with the handle, and moves the handle with the children", () => {
    const symmetry = wrap(new Symmetry(), cubeAt(1, [1.5, 0, 0]), { axis: "y" });
    // A quarter turn about z brings the handle's y axis onto the x axis. The mirror plane is then
    // x = 0, and the cube from 1 to 2 appears from -2 to -1 as well.
    symmetry.helperPlane.setEuler(new Euler(0, 0, Math.PI / 2));
    expect(getObjectBounds(symmetry)).toEqual([-2, -0.5, -0.5, 2, 0.5, 0.5]);
    // Another quarter turn and a shift by 10 take the x range from -2 to 2 to a y range from 8 to
    // 12. The clone gives these bounds only if it takes over the handle's placement.
    symmetry.applyMatrixOnSubObjects(new Matrix4().makeRotationZ(Math.PI / 2).setPosition(0, 10, 0));
    expect(getObjectBounds(symmetry.clone())).toEqual([-0.5, 8, -0.5, 0.5, 12, 0.5]);
    expect(symmetry.helperPlane.createTHREEPlane("y").constant).toBeCloseTo(10);
    symmetry.resetPlane();
    expect(symmetry.getHelperPlaneLocalMatrix().equals(new Matrix4().makeScale(400, 400, 400))).toBe(true);
  });

  // The side of negative x is kept. A cube at 2 vanishes, and one at -2 stays whole beside its
  // image, with 2 * 12 triangles. At 0 and -1 the two halves join into one box of 2 end faces and
  // 2 * 4 side faces, with no wall left in the middle.
  it.each([
    { x: 2, stats: [], volume: 0 },
    { x: -2, stats: [{ faceCount: 24 }], volume: 16 },
    { x: 0, stats: [{ vertexCount: 12, edgeCount: 20, faceCount: 10 }], volume: 8 },
    { x: -1, stats: [{ vertexCount: 12, edgeCount: 20, faceCount: 10 }], volume: 16 },
  ])("cuts and merges a cube around x = $x", async ({ x, stats, volume }) => {
    const symmetry = wrap(new Symmetry(), cubeAt(2, [x, 0, 0]), { cutAndMerge: true });
    expect(drawn(symmetry).map((mesh) => mesh.getStats())).toMatchObject(stats);
    for (const mesh of bakeMeshes(symmetry)) {
      expect(await getSolidVolume(mesh)).toBeCloseTo(volume);
      // The cube is convex and lies around the origin or beside it, so its outermost corners show which way normals point.
      const right = mesh.vertices.reduce(
        (best, value, i) => (i % 3 === 0 && value > mesh.vertices[best] ? i : best),
        0,
      );
      const atRight = mesh.normals!.filter(
        (_, i) => i % 3 === 0 && mesh.vertices[i] === mesh.vertices[right],
      );
      // At the right end normals point right or along the other axes, so their x is 1 or 0;
      // normals turned inwards by mirroring would give -1. Adding 0 turns -0 into 0, which
      // `toEqual` tells apart.
      expect([Math.min(...atRight) + 0, Math.max(...atRight)]).toEqual([0, 1]);
    }
    symmetry.flipHelperPlaneNormal();
    // The other side is kept now, so the cube at -2 disappears and the one at 2 is drawn.
    expect(drawn(symmetry)).toHaveLength(x === -2 ? 0 : 1);
  });

  it("cuts no mesh of very many polygons", { timeout: 20_000 }, () => {
    const errors = vi.spyOn(console, "error").mockImplementation(() => {});
    const mesh = makeSphere(1000);
    expect(drawn(wrap(new Symmetry(), meshAt(mesh), { cutAndMerge: true }))[0]).toBe(mesh);
    expect(errors).toHaveBeenCalledOnce();
  });

  it("shows its guide while it is selected in the editor", () => {
    const symmetry = new Symmetry();
    const selection = new Selection();
    expect(collectTasks(symmetry, { selection })).toEqual([]);
    selection.addObjects([symmetry]);
    expect(collectTasks(symmetry, { selection, renderModeActive: true })).toEqual([]);
    symmetry.settings.cutAndMerge = true;
    const [{ geometry, worldMatrix, selectionSubindex, facesMaterial }] = collectTasks(symmetry, {
      selection,
    });
    const { min, max } = geometry.getBoundaryBox(undefined, worldMatrix);
    expect(rounded([...min, ...max])).toEqual([0, -200, -200, 100, 200, 200]);
    // The guide's selection index leads to the helper plane, not to the modifier.
    expect([symmetry.getSelectableByIndex(selectionSubindex), facesMaterial]).toEqual([
      symmetry.helperPlane,
      null,
    ]);
  });
});

describe("the quadric simplifier", () => {
  // Sorted, so that meshes compare equal whatever the order of their vertices.
  const pointsOf = (mesh: ReturnType<typeof makeGrid>) =>
    Array.from(mesh.verticesSet, (vertex) => String(rounded(vertex, 6))).sort();

  it("merges a flat edge in its middle, into its start, and stops when no edge is left", () => {
    const mesh = makeMesh(
      [
        [0, 0],
        [2, 0],
        [2, 2],
        [0, 2],
      ],
      [
        [0, 1, 2],
        [0, 2, 3],
      ],
    );
    const simplifier = new MeshSimplificator(mesh);
    // The edge from (0, 0) to (2, 0) shrinks to (1, 0). Its start vertex moves there, and the
    // record keeps the position that it had before.
    const [{ v1, positonV1 }] = simplifier.simplifyMesh(1);
    expect([[...v1], [...positonV1]]).toEqual([
      [1, 0, 0],
      [0, 0, 0],
    ]);
    // Four vertices allow three merges. One is done, so asking for 99 makes the last two.
    expect([simplifier.simplifyMesh(0).length, simplifier.simplifyMesh(99).length]).toEqual([0, 2]);
  });

  it("goes on where it stopped, keeps the shape, and can be undone", async () => {
    const [once, twice, original] = [1, 2, 3].map(() => bufferGeometryToStructured(makeSphere()));
    const records = new MeshSimplificator(once).simplifyMesh(40);
    const simplifier = new MeshSimplificator(twice);
    for (const count of [25, 15]) simplifier.simplifyMesh(count);
    expect(pointsOf(twice)).toEqual(pointsOf(once));
    // The heap holds as many entries as the mesh has edges, also after stopping and going on. Each
    // merge takes away one vertex.
    expect([simplifier.heap.size(), twice.verticesSet.size]).toEqual([
      twice.edgesSet.size,
      original.verticesSet.size - 40,
    ]);
    // A precision of 0.8 digits allows the radius to be off by about 0.08.
    for (const vertex of once.verticesSet) expect(vertex.length()).toBeCloseTo(1, 0.8);

    revertVerts(once, records, 99);
    // 99 is more than the 40 records, so all merges are undone.
    expect([pointsOf(once), once.getStats()]).toEqual([pointsOf(original), original.getStats()]);
    expect([...once.facesSet].every((face) => face.getAssociatedFace(UV_TYPE.TEXCOORD0))).toBe(true);
  });
});

describe("simplify", () => {
  const countVertices = (object: Plugin) => drawn(object)[0].getStats().vertexCount;

  // `numOfVertices` is the share to take away, not a count to keep: 0 leaves all 10 vertices, and
  // 1 goes down to a single triangle. A negative share and NaN take away nothing.
  it.each([
    [0.5, 6],
    [0, 10],
    [1, 3],
    [-1, 10],
    [Number.NaN, 10],
  ])("leaves of 10 vertices, incrementally at %d, %i", (numOfVertices, count) => {
    expect(
      countVertices(wrap(new Simplify(), meshAt(makeGrid(4, 1)), { numOfVertices, newImpl: false })),
    ).toBe(count);
  });

  it("welds split corners first", () => {
    const cube = cubeAt(2);
    (cube.geometry as QeltBufferGeometry).vertexIndices = (
      cube.geometry as QeltBufferGeometry
    ).getIndicesFromNgons();
    // The cube's faces have corners of their own now, 6 * 4 = 24 vertices at 8 points. With a
    // share of 0, the change in count comes from welding alone.
    const modifier = wrap(new Simplify(), cube, { numOfVertices: 0, newImpl: false });
    expect(countVertices(modifier)).toBe(24);
    modifier.settings.weldPoints = true;
    expect(countVertices(modifier)).toBe(8);
  });

  it("welds a mesh of many polygons too", () => {
    // The result doesn't matter here, only the argument: the 36 separate vertex ids must be down
    // to 8 when the module gets the mesh.
    const simplifyMesh = vi.fn((_mesh: QeltBufferGeometry) => null);
    vi.spyOn(qeltWasmModule, "simplifyMesh", "get").mockReturnValue(simplifyMesh as never);
    const cube = cubeAt(2);
    const mesh = cube.geometry as QeltBufferGeometry;
    mesh.vertexIndices = Uint32Array.from({ length: 36 }, (_, corner) => corner);
    mesh.triangulations = Array(1e6).fill([0]);
    drawn(wrap(new Simplify(), cube, { numOfVertices: 0.5, weldPoints: true }));
    expect(new Set(simplifyMesh.mock.calls[0][0].vertexIndices).size).toBe(8);
  });

  it("shows the meshes as they are until the module has loaded, and then removes the fraction", async () => {
    // Makes the module count as not loaded, whatever ran before.
    qeltWasmModule.simplifyMesh = null;
    const sphere = makeSphere(64);
    const modifier = wrap(new Simplify(), meshAt(sphere, [5, 0, 0]), { numOfVertices: 0.8 });
    const changes = recordChanges(modifier);
    expect([countVertices(modifier), countVertices(modifier)]).toEqual(
      [1, 1].map(() => sphere.getVerticesLength()),
    );
    await modifier.waitTillReady();
    const [result] = bakeMeshes(modifier);
    expect(result.getFacesLength() / sphere.getFacesLength()).toBeCloseTo(0.2, 2);
    // A unit sphere has a volume of about 4.19. The precision of 0.7 digits accepts about 0.1
    // around 4.1.
    expect(await getSolidVolume(result)).toBeCloseTo(4.1, 0.7);
    // The greatest x is the centre at 5 plus the radius. Two draws and the loading together report
    // a single change.
    expect([getBounds(result)[3], changes()]).toEqual([expect.closeTo(6, 1), ["DEFAULT"]]);
  });

  it("takes the incremental way when the module fails, and says so once", () => {
    const logged = vi.spyOn(console, "error").mockReturnValue();
    qeltWasmModule.simplifyMesh = () => {
      throw new Error("out of memory");
    };
    const modifier = wrap(new Simplify(), meshAt(makeGrid(4, 1)));
    const first = countVertices(modifier);
    modifier.settings.numOfVertices = 1;
    const second = countVertices(modifier);
    // Restoring the spies doesn't undo a plain assignment, so the throwing function is removed
    // here. The counts 6 and 3 match the incremental ones at 0.5 and 1 in the table above.
    qeltWasmModule.simplifyMesh = null;
    expect([first, second, logged.mock.calls.length]).toEqual([6, 3, 1]);
  });
});
