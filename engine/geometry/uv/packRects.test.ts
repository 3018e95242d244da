/*
 * Packs the UVs of small meshes and checks the outcome on islands built anew from the packed UV
 * meshes. Each mesh first gets a UV set by box projection, since packing expects the set to be
 * there. The console is replaced around each test, which keeps it quiet and lets a test compare
 * what packing logs.
 */
import { afterEach, beforeEach, expect, it, type MockInstance, vi } from "vitest";
import { Matrix4, Quaternion, Vector3 } from "../../core/math";
import { UV_TYPE } from "../geometry";
import type { StructuredGeometry } from "../polygonMesh/structuredGeometry";
import { TextureGeometry } from "../polygonMesh/textureGeometry";
import { Vertex } from "../polygonMesh/vertex";
import { makeCubeMesh, makeGrid } from "../testing/testMeshes";
import { createIslands } from "./createIslands";
import { IslandsIntersectionDetail } from "./islandOverlap";
import { IslandInitOptions, packRects } from "./packRects";
import { boxProjectStructured } from "./structuredProjections";

const { TEXCOORD0, TEXCOORD1 } = UV_TYPE;
const PLACE = new Matrix4();

let log: MockInstance;

beforeEach(() => {
  log = vi.spyOn(console, "log").mockImplementation(() => {});
});

afterEach(() => {
  log.mockRestore();
});

function project(mesh: StructuredGeometry, type: UV_TYPE = TEXCOORD1): StructuredGeometry {
  mesh.atomicAddTextureGeometry(type, new TextureGeometry());
  boxProjectStructured(mesh, mesh.facesSet, new Vector3(), new Quaternion(), type, new Vector3(1, 1, 1));
  return mesh;
}

const getIslands = (mesh: StructuredGeometry, type: UV_TYPE = TEXCOORD1) =>
  createIslands(mesh.getTextureGeometry(type)!, IslandsIntersectionDetail.TRIANGLE);

const makeOptions = (changes: Partial<IslandInitOptions> = {}) =>
  Object.assign(new IslandInitOptions(), changes);

// A lone island of size 1 has the start size (1 + 1) * 0.5 = 1, so the separation is 0.003. Its
// box of 1.003 and two more separations make the factor 1.009. The margin then puts the low end at
// 0.003 / 1.009 and the high end at (1 + 0.003) / 1.009.
it("fills the unit square but for a margin", () => {
  const mesh = project(makeGrid(1, 1));
  const uvMesh = mesh.getTextureGeometry(TEXCOORD1)!;
  const revision = uvMesh.getRevision();
  packRects([mesh], [PLACE], makeOptions());
  const [{ min, max }] = getIslands(mesh);
  for (const [value, expected] of [
    [min.x, 0.003 / 1.009],
    [min.y, 0.003 / 1.009],
    [max.x, 1.003 / 1.009],
    [max.y, 1.003 / 1.009],
  ]) {
    expect(value).toBeCloseTo(expected, 12);
  }
  expect(uvMesh.getRevision()).toBe(revision + 1);
});

// The meshes are alike and only their matrices differ. The smallest has a scene area of 1e-6,
// below the fixed limit of 1e-5, but is scaled all the same, because the limit drops to a 1e-9
// share of the mesh's own area.
it("gives islands the sizes that their faces have in the scene", () => {
  const meshes = [1, 1, 1e-3].map(() => project(makeGrid(1, 1)));
  const matrices = [1, 2, 1e-3].map((scale) => new Matrix4().makeScale(scale, scale, scale));
  packRects(meshes, matrices, makeOptions());
  const [one, two, tiny] = meshes.map((mesh) => getIslands(mesh)[0].getBoxWidth());
  expect(two / one).toBeCloseTo(2, 12);
  expect(tiny / one).toBeCloseTo(1e-3, 12);
});

it.each([
  { useModifiedPacker: false, separationDistance: 0.003 },
  { useModifiedPacker: true, separationDistance: 16 / 2048 },
])("keeps islands apart: %o", (changes) => {
  const meshes = Array.from({ length: 12 }, () => project(makeCubeMesh(), TEXCOORD0));
  const matrices = meshes.map((_, i) => new Matrix4().makeScale(1 + i, 2, 1 + (i % 3)));
  // A vertex without a face becomes an island with no area: 12 cubes of 6 sides and this one make
  // 73.
  meshes[3].getTextureGeometry(TEXCOORD0)!.addVertex(null, new Vertex(7, 7));
  packRects(meshes, matrices, makeOptions({ ...changes, uvType: TEXCOORD0 }));

  const islands = meshes.flatMap((mesh) => getIslands(mesh, TEXCOORD0));
  expect(islands).toHaveLength(73);
  // The start size is about the size that is filled, so the gap is about the asked one.
  const gap = 0.8 * changes.separationDistance;
  const touching = islands.filter((a) =>
    islands.some((b) => a !== b && a.isIntersecting(b, gap, true, IslandsIntersectionDetail.AABB)),
  );
  expect(touching).toEqual([]);
  expect(islands.every(({ min, max }) => Math.min(min.x, min.y) > 0 && Math.max(max.x, max.y) < 1)).toBe(
    true,
  );

  // The islands are squares that fill their boxes, so the start size is the root of their area,
  // and the gap is the asked one times the root of the coverage. At a coverage of 0.7 that leaves
  // 0.84 of it, more than the 0.8 tested above.
  const coverage = islands.reduce((sum, island) => sum + island.getFaceArea(), 0);
  expect(coverage).toBeGreaterThan(0.7);
  const packer = changes.useModifiedPacker ? "skyline modified" : "skyline";
  expect(log.mock.calls).toEqual([
    ["Coverage:", expect.closeTo(coverage, 9)],
    ["Islands:", 73],
    [expect.stringMatching(`^Packing time - ${packer}: \\d+$`)],
  ]);
});

it("leaves points alone, and fails for UVs that are no numbers", () => {
  const mesh = project(makeGrid(1, 1));
  const uvMesh = mesh.getTextureGeometry(TEXCOORD1)!;
  // With all vertices in one place the start size is 0, and packing returns before it lays
  // anything out.
  for (const vertex of uvMesh.verticesSet) vertex.set(3, 3, 0);
  packRects([mesh], [PLACE], makeOptions());
  expect([...uvMesh.verticesSet][0].toArray()).toEqual([3, 3, 0]);
  [...uvMesh.verticesSet][0].x = Number.NaN;
  expect(() => packRects([mesh], [PLACE], makeOptions())).toThrow("can't be packed");
});
