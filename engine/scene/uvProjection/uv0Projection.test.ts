/*
 * Checks the stored projection record, the projected shapes and the packed or unwrapped layouts
 * against the real packer. A test sets a record on a fresh TestObject, calls applyUVProjection
 * with geometries, ids and matrices, and reads the UVs that were written in place. The first
 * projection clears the requested update, so a later one shows whether saved UVs are reused.
 * Packing runs are counted by a line the packer logs, which is why console.log is replaced during
 * those tests. The unwrapping function sits in a shared module object and has to be set back to
 * null.
 */
import { afterEach, beforeEach, describe, expect, it, type MockInstance, vi } from "vitest";
import { Matrix4, Quaternion, Vector3 } from "../../core/math";
import { UV_TYPE } from "../../geometry/geometry";
import { makeSquare } from "../../geometry/testing/testGeometries";
import { makeGrid } from "../../geometry/testing/testMeshes";
import { QeltBufferGeometry } from "../../geometry/triangleArrays/bufferGeometry";
import { qeltWasmModule } from "../qeltWasmModule";
import { recordChanges, TestObject } from "../testing/testObjects";
import {
  ProjectionAxis,
  type ProjectionTransform,
  ProjectionType,
  type UnwrappingAndPacking,
  type UV0Projection,
  type UVProjectionTarget,
} from "./uv0Projection";

const SET = UV_TYPE.TEXCOORD0;
const BOOKKEEPING = { internalPackingFlip: true };

function makeProjection(
  type: ProjectionType,
  transform: Partial<ProjectionTransform> = {},
  unwrappingAndPacking: UnwrappingAndPacking = {},
): UV0Projection {
  // New vectors for each call keep the tests apart, as one of them changes the position of its
  // record in place.
  const placement = { position: new Vector3(), orientation: new Quaternion(), scale: new Vector3(1, 1, 1) };
  return { type, align: ProjectionAxis.z, transform: { ...placement, ...transform }, unwrappingAndPacking };
}

const makeTarget = (g: UVProjectionTarget["g"], id = "id", m = new Matrix4()): UVProjectionTarget => ({
  g,
  id,
  m,
});

let object: TestObject;
let takeChanges: () => unknown[];

beforeEach(() => {
  object = new TestObject();
  takeChanges = recordChanges(object);
});

describe("the record", () => {
  it("emits a change when it differs, and is stored as a copy", () => {
    const update = vi.spyOn(object, "onUpdateUVProjection");
    const projection = makeProjection(ProjectionType.Plane);
    const results = [null, projection, projection, makeProjection(ProjectionType.Plane), null].map((record) =>
      object.setUV0Projection(record),
    );
    expect(results).toEqual([false, true, false, false, true]);
    expect(update).toHaveBeenCalledTimes(2);
    expect(takeChanges()).toEqual(["TEXTURE_PROJECTION", "TEXTURE_PROJECTION"]);

    object.setUV0Projection(projection);
    projection.transform?.position?.set(9, 9, 9);
    object.getUV0Projection()?.transform?.position?.set(8, 8, 8);
    expect(object.getUV0Projection()).toEqual(makeProjection(ProjectionType.Plane));
  });

  it("may come without a placement", () => {
    const bare = { type: ProjectionType.Box, align: ProjectionAxis.y };
    // The stored copy gains two empty sub-records that the argument lacks. The second call still
    // returns false, because the argument is copied in the same way before the two are compared.
    expect([object.setUV0Projection(bare), object.setUV0Projection(bare)]).toEqual([true, false]);
    expect(object.getUV0Projection()).toEqual({ ...bare, transform: {}, unwrappingAndPacking: {} });
  });
});

describe("projecting", () => {
  it("places every geometry by its matrix, and marks the update as done up to the root", () => {
    const [outer, inner] = [new TestObject(), new TestObject()];
    outer.setChild(inner);
    inner.setChild(object);
    const scale = new Vector3(4, 4, 1);
    object.setUV0Projection(makeProjection(ProjectionType.Plane, { scale }));
    // The root has a box projection on purpose: a packed ancestor with an open request would keep
    // it, and requestedUpdate would stay true below.
    outer.setUV0Projection(makeProjection(ProjectionType.Box, {}, { requestedUpdate: true }));
    const [takeOuter, takeInner] = [recordChanges(outer), recordChanges(inner)];
    takeChanges();

    object.applyUVProjection([]);
    // Empty data returns before anything is marked as done, so neither a change is emitted nor a
    // request cleared.
    expect(takeChanges()).toEqual([]);
    const [square, grid] = [makeSquare(), makeGrid(1, 1)];
    const moved = new Matrix4().makeTranslation(1, 0, 0);
    object.applyUVProjection([makeTarget(square, "a", moved), makeTarget(grid, "b", moved)]);
    // The corners (1, 1) and (0, 0), moved to (2, 1) and (1, 0).
    expect([...(square.uvs.get(SET)?.slice(4, 6) ?? [])]).toEqual([1, 0.75]);
    expect([...grid.facesSet][0].getAssociatedFace(SET)?.vertices[0].toArray()).toEqual([0.75, 0.5, 0]);
    // The mesh is moved by the matrix, projected and moved back by the inverse, so its first
    // corner must not stay at (1, 0, 0).
    expect([...square.vertices.slice(0, 3)]).toEqual([0, 0, 0]);

    expect(takeChanges()).toEqual([
      ["TEXTURE_PROJECTION", BOOKKEEPING],
      ["GEOMETRY", BOOKKEEPING],
    ]);
    expect([takeOuter(), takeInner()]).toEqual([[["TEXTURE_PROJECTION", BOOKKEEPING]], []]);
    expect(outer.getUV0Projection()?.unwrappingAndPacking?.requestedUpdate).toBe(false);
  });

  it.each([ProjectionType.Box, ProjectionType.Sphere, ProjectionType.Cylinder])(
    "has the shape %s",
    (type) => {
      object.setUV0Projection(makeProjection(type));
      const [square, grid] = [makeSquare(), makeGrid(1, 1)];
      object.applyUVProjection([makeTarget(square), makeTarget(grid)]);
      expect(square.hasUVs(SET)).toBe(true);
      expect([...grid.facesSet][0].getAssociatedFace(SET)?.vertices).toHaveLength(4);
    },
  );

  it("keeps no tangents of the former UVs", () => {
    const square = makeSquare();
    // Tangents are derived from normals and UVs, so both have to exist before computeTangents.
    square.computeNormals();
    square.computeDefaultUvs(SET);
    square.computeTangents();
    expect(square.hasTangents()).toBe(true);
    object.setUV0Projection(makeProjection(ProjectionType.Plane));
    object.applyUVProjection([makeTarget(square)]);
    expect(square.hasTangents()).toBe(false);
  });
});

describe("packing", () => {
  let log: MockInstance;

  beforeEach(() => {
    // Keeps the packer's output off the console and records it for countPackings.
    log = vi.spyOn(console, "log").mockImplementation(() => {});
    setResolution(512);
  });

  afterEach(() => {
    log.mockRestore();
    qeltWasmModule.unwrapUV = null;
  });

  // The request is part of the record, so setting even the same resolution again after a
  // projection counts as a change and leads to a new layout.
  const setResolution = (resolution?: number) =>
    object.setUV0Projection(makeProjection(ProjectionType.Packed, {}, { requestedUpdate: true, resolution }));

  const countPackings = () => log.mock.calls.filter(([text]) => text === "Islands:").length;

  /** The lowest and the highest u. */
  const getRange = (geometry: QeltBufferGeometry) => {
    const us = geometry.uvs.get(SET)!.filter((_, i) => i % 2 === 0);
    return [Math.min(...us), Math.max(...us)];
  };

  it.each([
    [128, 4 / 128],
    [2048, 16 / 2048],
    [300, 0.003],
    [undefined, 0.003],
  ])("leaves a margin for the resolution %s", (resolution, separation) => {
    // The lowest u is the margin after the layout was scaled to fit. For 128 pixels that is
    // 0.03125 / 1.09375, or about 0.0286. Neither 300 nor a missing resolution has an entry of its
    // own, so both fall back to 0.003.
    setResolution(resolution);
    const square = makeSquare();
    object.applyUVProjection([makeTarget(square)]);
    expect(getRange(square)[0]).toBeCloseTo(separation / (1 + 3 * separation), 6);
  });

  it("only changes UVs, and gives them back at every later projection", () => {
    const source = makeSquare();
    source.joints = new Uint16Array(24).fill(1);
    source.jointWeights = new Float32Array(24).fill(0.25);
    const project = (ids = ["a", "b"]) => {
      const copies = ids.map(() => source.clone());
      // The second copy is placed at twice the size of the first. Its island has to be twice as
      // wide, which shows that the matrices reach the packer although the vertices stay unscaled.
      const matrices = ids.map((_, i) => new Matrix4().makeScale(1 + i, 1 + i, 1));
      object.applyUVProjection(copies.map((copy, i) => makeTarget(copy, ids[i], matrices[i])));
      return copies;
    };
    const first = project();
    const [small, large] = first.map(getRange);
    expect((large[1] - large[0]) / (small[1] - small[0])).toBeCloseTo(2, 5);
    expect(first[1].joints).toEqual(source.joints);
    expect(first[1].vertices).toEqual(source.vertices);

    const again = project();
    expect(again.map(({ uvs }) => uvs)).toEqual(first.map(({ uvs }) => uvs));
    expect(again.map(({ tangents }) => tangents)).toEqual(first.map(({ tangents }) => tangents));
    expect(countPackings()).toBe(1);
    // The id without saved UVs makes the whole set pack again, and the added island also changes
    // the range of the first one.
    expect(getRange(project(["a", "b", "new"])[0])).not.toEqual(small);
    expect(countPackings()).toBe(2);
  });

  it("packs both forms of mesh together, and gives polygons their UVs back too", () => {
    const project = () => {
      const [square, grid] = [makeSquare(), makeGrid(1, 1)];
      // The geometry without vertices is saved with an empty array, which fits its zero corners.
      // If it counted as having no UVs, the second projection would pack again.
      object.applyUVProjection([
        makeTarget(square, "a"),
        makeTarget(grid, "b"),
        makeTarget(new QeltBufferGeometry(), "c"),
      ]);
      const uvVertices = [...grid.facesSet][0].getAssociatedFace(SET)!.vertices;
      // Saved UVs are 32-bit floats, while a polygon's UV vertices may hold more digits right
      // after packing. Rounding them makes the first result comparable with the restored one.
      return [square.uvs.get(SET)!.filter((_, i) => i % 2), uvVertices.map(({ y }) => Math.fround(y))];
    };
    const first = project();
    expect(Math.max(...first[0])).toBeLessThan(Math.min(...first[1]));
    expect(project()).toEqual(first);
    expect(countPackings()).toBe(1);
  });

  it("is given to copies under the ids of their own geometries", () => {
    const child = new TestObject();
    object.setChild(child);
    const project = (o: TestObject) => {
      const square = makeSquare();
      const id = o.getChildren()[0].databaseId;
      o.applyUVProjection([makeTarget(makeSquare(), o.databaseId), makeTarget(square, `${id}:1`)]);
      return getRange(square);
    };
    // The arguments are evaluated from left to right, so the clone is made after the original has
    // packed and can take over its UVs.
    expect(project(object)).toEqual(project(object.clone()));
    expect(countPackings()).toBe(1);
  });

  it("keeps the box projection when it fails", () => {
    const error = vi.spyOn(console, "error").mockImplementation(() => {});
    const [damaged, square, later] = [makeSquare(), makeSquare(), makeSquare()];
    // A coordinate that isn't a number makes the packer throw. By then the box projection has been
    // written, so the intact square keeps its full width of 1, from -0.5 to 0.5, and these UVs are
    // saved like packed ones.
    damaged.vertices[0] = Number.NaN;
    object.applyUVProjection([makeTarget(damaged, "a"), makeTarget(square, "b")]);
    expect(getRange(square)).toEqual([-0.5, 0.5]);
    object.applyUVProjection([makeTarget(damaged, "a"), makeTarget(later, "b")]);
    expect(later.uvs).toEqual(square.uvs);
    expect(error).toHaveBeenCalledTimes(1);
  });

  it("leaves it to the unwrapping module, whose UVs are saved", () => {
    // Takes x and y of each vertex and adds 5, so (1, 0, 0) becomes (6, 5) and can't be mistaken
    // for a packed result.
    const unwrapUV = (geometries: readonly Float32Array[]) =>
      geometries.map((vertices) => vertices.filter((_, i) => i % 3 < 2).map((x) => x + 5));
    const settings = { requestedUpdate: true, newUnwrapper: true, resolution: 1024 };
    object.setUV0Projection(makeProjection(ProjectionType.Packed, { scale: new Vector3(2, 2, 2) }, settings));
    object.applyUVProjection([makeTarget(makeSquare(), "a")]);
    expect(object.getUnwrappedUVs().get("a")).toHaveLength(12); // packed, as there is no module

    qeltWasmModule.unwrapUV = unwrapUV;
    // The projection before has cleared the request in the stored record, so the same settings
    // count as new and ask for the UVs again.
    object.setUV0Projection(makeProjection(ProjectionType.Packed, {}, settings));
    const grid = makeGrid(1, 1);
    object.applyUVProjection([makeTarget(grid, "a")]);
    expect([...grid.facesSet][0].getAssociatedFace(SET)?.vertices[0].toArray()).toEqual([5, 5, 0]);

    const loaded = new TestObject();
    loaded.setUnwrappedUVs(object.getUnwrappedUVs());
    loaded.setUV0Projection(makeProjection(ProjectionType.Packed, {}, { newUnwrapper: true }));
    const [square, unknown] = [makeSquare(), makeSquare()];
    // Saved UVs are applied when the id is known and the length fits: the grid's 12 numbers suit
    // the six corners of the square. For unwrapped UVs a miss doesn't start a new layout, so the
    // other square stays without any.
    loaded.applyUVProjection([makeTarget(square, "a"), makeTarget(unknown, "b")]);
    expect([square.uvs.get(SET)?.[0], unknown.hasUVs(SET)]).toEqual([5, false]);
  });
});
