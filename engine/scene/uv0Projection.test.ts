/*
 * Checks how an object stores the projection of its first UV set and how it writes that set to
 * triangle and polygon meshes. A test hands a record to setUV0Projection, passes geometries with
 * ids and matrices to applyUVProjection, and then reads the UVs from those same geometries, along
 * with the changes the object emitted. The packing tests put a mock packer into uvModules, which
 * outlives a test and so has to be reset afterwards. Saved UVs are found by geometry id, so these
 * tests project fresh meshes under ids used before.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from "vitest";
import { Matrix4, Quaternion, Vector3 } from "../core/math";
import type { QeltBufferGeometry } from "../geometry/bufferGeometry";
import { UV_TYPE } from "../geometry/geometry";
import type { StructuredGeometry } from "../geometry/structuredGeometry";
import { makeSquare } from "../geometry/testGeometries";
import { makeGrid } from "../geometry/testMeshes";
import { recordChanges, TestObject } from "./testObjects";
import { uvModules } from "./uv0Packing";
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
  // A call of takeChanges returns what was emitted since the call before it, so calling it without
  // reading the result clears the list.
  takeChanges = recordChanges(object);
});

describe("the record", () => {
  it("is announced when it differs, and kept as a copy", () => {
    const update = vi.spyOn(object, "onUpdateUVProjection");
    const projection = makeProjection(ProjectionType.Plane);
    // Nothing is stored at first, so the leading null is no change. The same record and an equal
    // one built afresh are both ignored, and the last null removes the record, which leaves two
    // changes out of five calls.
    const results = [null, projection, projection, makeProjection(ProjectionType.Plane), null].map((record) =>
      object.setUV0Projection(record),
    );
    expect(results).toEqual([false, true, false, false, true]);
    expect(update).toHaveBeenCalledTimes(2);
    expect(takeChanges()).toEqual(["TEXTURE_PROJECTION", "TEXTURE_PROJECTION"]);

    object.setUV0Projection(projection);
    // Neither the record passed in nor the one handed out may share vectors with the stored one,
    // so writing 9 and then 8 has to leave the position at 0.
    projection.transform?.position?.set(9, 9, 9);
    object.getUV0Projection()?.transform?.position?.set(8, 8, 8);
    expect(object.getUV0Projection()).toEqual(makeProjection(ProjectionType.Plane));
  });

  it("may come without a placement", () => {
    const bare = { type: ProjectionType.Box, align: ProjectionAxis.y };
    expect([object.setUV0Projection(bare), object.setUV0Projection(bare)]).toEqual([true, false]);
    expect(object.getUV0Projection()).toEqual({ ...bare, transform: {}, unwrappingAndPacking: {} });
  });
});

describe("projecting", () => {
  it("places every geometry by its matrix, and marks the update as done up to the root", () => {
    // The middle object gets no projection, which shows that it emits nothing itself and doesn't
    // stop the update on its way to the root.
    const [outer, inner] = [new TestObject(), new TestObject()];
    outer.setChild(inner);
    inner.setChild(object);
    const scale = new Vector3(4, 4, 1);
    object.setUV0Projection(makeProjection(ProjectionType.Plane, { scale }));
    outer.setUV0Projection(makeProjection(ProjectionType.Packed, {}, { requestedUpdate: true }));
    const [takeOuter, takeInner] = [recordChanges(outer), recordChanges(inner)];
    takeChanges();

    object.applyUVProjection([]);
    expect(takeChanges()).toEqual([]);
    const [square, grid] = [makeSquare(), makeGrid(1, 1)];
    const moved = new Matrix4().makeTranslation(1, 0, 0);
    // A plane of size 4 around the origin maps x to x / 4 + 0.5. The moved corner (2, 1) gets 2 /
    // 4 + 0.5 = 1 and 1 / 4 + 0.5 = 0.75; without the matrix, u would be 0.75 as well.
    object.applyUVProjection([makeTarget(square, "a", moved), makeTarget(grid, "b", moved)]);
    // The corners (1, 1) and (0, 0), moved to (2, 1) and (1, 0).
    expect([...(square.uvs.get(SET)?.slice(4, 6) ?? [])]).toEqual([1, 0.75]);
    expect([...grid.facesSet][0].getAssociatedFace(SET)?.vertices[0].toArray()).toEqual([0.75, 0.5, 0]);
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
});

describe("packing", () => {
  /** Puts island i at u = 10 i, where every mesh is an island. */
  const packRects = vi.fn((meshes: readonly StructuredGeometry[], _matrices, _options) => {
    meshes.forEach((mesh, i) => {
      for (const uv of mesh.getTextureGeometry(SET)?.verticesSet ?? []) uv.x += 10 * i;
    });
  });

  beforeEach(() => {
    // The mock is shared by the tests of this block. Clearing it drops the recorded calls but
    // keeps the implementation, so the counts start at 0.
    packRects.mockClear();
    uvModules.packRects = packRects;
    object.setUV0Projection(
      makeProjection(ProjectionType.Packed, {}, { requestedUpdate: true, resolution: 512 }),
    );
  });

  afterEach(() => {
    Object.assign(uvModules, { packRects: null, qeltWasmModule: null });
  });

  // Finds the island by rounding the first u to the nearest ten, which tolerates the offset of the
  // projection itself: 9.5 gives floor(0.95 + 0.5) = 1. A geometry without UVs gives NaN and
  // matches no island.
  const getIslands = (...geometries: QeltBufferGeometry[]) =>
    geometries.map((geometry) => Math.floor((geometry.uvs.get(SET)?.[0] ?? Number.NaN) / 10 + 0.5));

  it("only changes UVs, and gives them back at every later projection", () => {
    const source = makeSquare();
    source.joints = new Uint16Array(24).fill(1);
    source.jointWeights = new Float32Array(24).fill(0.25);
    // The clones carry no UVs from an earlier call, so equal results can only come from what the
    // object saved under their ids.
    const project = (o: TestObject, ids = ["a", "b"]) => {
      const copies = ids.map(() => source.clone());
      o.applyUVProjection(copies.map((copy, i) => makeTarget(copy, ids[i])));
      return copies;
    };
    const first = project(object);
    expect(getIslands(...first)).toEqual([0, 1]);
    expect(first[1].joints).toEqual(source.joints);
    expect(first[1].vertices).toEqual(source.vertices);
    expect(packRects.mock.calls[0][2]).toEqual({ uvType: SET, separationDistance: 10 / 512 });

    const [, again] = project(object);
    expect([again.uvs.get(SET), packRects.mock.calls.length]).toEqual([first[1].uvs.get(SET), 1]);
    // One unknown id is enough to lay out all three geometries again, which takes a second call of
    // the packer.
    expect(getIslands(...project(object, ["a", "b", "new"]))).toEqual([0, 1, 2]);
    expect(packRects).toHaveBeenCalledTimes(2);
  });

  it("is given to copies under the ids of their own geometries", () => {
    const child = new TestObject();
    object.setChild(child);
    const project = (o: TestObject) => {
      const square = makeSquare();
      const id = o.getChildren()[0].databaseId;
      // The key of a geometry starts with the databaseId of its object. The child of a clone has a
      // different databaseId, so its square finds the saved UVs only if cloning renamed the keys.
      o.applyUVProjection([makeTarget(makeSquare(), o.databaseId), makeTarget(square, `${id}:1`)]);
      return getIslands(square);
    };
    expect([project(object), project(object.clone())]).toEqual([[1], [1]]);
    expect(packRects).toHaveBeenCalledTimes(1);
  });

  it("keeps the box projection when it fails", () => {
    const error = vi.spyOn(console, "error").mockImplementation(() => {});
    // With no packer the attempt fails and is logged. The box UVs are saved all the same, so the
    // second projection reuses them and logs nothing more.
    uvModules.packRects = null;
    const squares = [makeSquare(), makeSquare()];
    object.applyUVProjection([makeTarget(squares[0])]);
    object.applyUVProjection([makeTarget(squares[1])]);
    expect(error).toHaveBeenCalledTimes(1);
    expect(squares[1].uvs.get(SET)).toEqual(squares[0].uvs.get(SET));
  });

  it("leaves it to the unwrapping module, whose UVs are saved", () => {
    const unwrapUV = (geometries: readonly Float32Array[]) =>
      geometries.map((vertices) => vertices.filter((_, i) => i % 3 < 2).map((x) => x + 5));
    const settings = { requestedUpdate: true, newUnwrapper: true, resolution: 1024 };
    object.setUV0Projection(makeProjection(ProjectionType.Packed, { scale: new Vector3(2, 2, 2) }, settings));
    object.applyUVProjection([makeTarget(makeSquare(), "a")]);
    expect(object.getUnwrappedUVs().get("a")).toHaveLength(12); // packed, as there is no module

    uvModules.qeltWasmModule = { unwrapUV };
    object.setUV0Projection(makeProjection(ProjectionType.Packed, {}, settings));
    const grid = makeGrid(1, 1);
    object.applyUVProjection([makeTarget(grid, "a")]);
    expect([...grid.facesSet][0].getAssociatedFace(SET)?.vertices[0].toArray()).toEqual([5, 5, 0]);

    const loaded = new TestObject();
    loaded.setUnwrappedUVs(object.getUnwrappedUVs());
    // Without a request the object relies on the UVs it was given. Those of the grid fit the
    // square, as both have six triangle corners, while the unknown id gets no UVs instead of
    // causing a new layout.
    loaded.setUV0Projection(makeProjection(ProjectionType.Packed, {}, { newUnwrapper: true }));
    const [square, unknown] = [makeSquare(), makeSquare()];
    loaded.applyUVProjection([makeTarget(square, "a"), makeTarget(unknown, "b")]);
    expect([square.uvs.get(SET)?.[0], unknown.hasUVs(SET)]).toEqual([5, false]);
  });
});
