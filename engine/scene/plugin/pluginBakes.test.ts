/*
 * Runs baking, statistics and export on a group that holds one square, rebuilt before each test.
 * The test object feeds both routes: its baked trees become converted geometries and export
 * records, and its render tasks become counts. Exported records refer to each other by index, so
 * the expectations depend on their order.
 */
import { beforeEach, describe, expect, it, vi } from "vitest";
import { Euler, Matrix4, Vector3 } from "../../core/math";
import { type BakedShape, GeometryBake } from "../../core/model/geometryBake";
import { sceneObjects } from "../../core/model/sceneObjects";
import { UV_TYPE } from "../../geometry/geometry";
import { StructuredGeometry } from "../../geometry/polygonMesh/structuredGeometry";
import { makeCube, makeSquare } from "../../geometry/testing/testGeometries";
import { makeCubeMesh } from "../../geometry/testing/testMeshes";
import { QeltBufferGeometry } from "../../geometry/triangleArrays/bufferGeometry";
import { MaterialFlatColor } from "../../materials/materialFlatColor";
import { beginMeshTask } from "../meshTask";
import type { RenderCollector, UV1Library } from "../sceneServices";
import { TestObject } from "../testing/testObjects";
import { ExportBoneData, ExportMeshData, ExportObjectData } from "./exportObjectData";
import type { BakeSettings } from "./pluginBakes";

/** An object that bakes and draws one geometry or, without one, its children. */
class MeshObject extends TestObject {
  constructor(
    name: string,
    readonly geometry: BakedShape | null = null,
    override readonly type: string = sceneObjects.BUFFER_OBJECT,
  ) {
    super(name);
  }

  /**
   * Without a geometry, the children's trees are grouped under this object, which gives them a
   * parent record on export. The matrix is the local one, so a parent's transform isn't folded
   * into it.
   */
  override createBakedGeometries(settings: BakeSettings): GeometryBake<BakedShape>[] {
    if (this.geometry === null) return this.getChildrenBakedGeometries(settings);
    return [new GeometryBake<BakedShape>(this, this.name, this.geometry, "", this.getLocalMatrix())];
  }

  /**
   * Children aren't visited, so statistics cover this object alone and a group counts nothing.
   */
  override collectRenderTasks(scene: RenderCollector, matrix: Matrix4): void {
    if (!this.geometry || !scene.options?.renderModeActive) return;
    scene.addMeshTask(beginMeshTask(matrix, this.geometry));
  }
}

const noLightMaps: UV1Library = { getUV1Data: () => null };

let group: MeshObject;
let mesh: MeshObject;

beforeEach(() => {
  group = new MeshObject("Group");
  mesh = new MeshObject("Mesh", makeSquare());
  group.setChild(mesh);
});

describe("baked geometry", () => {
  it("is that of objects that show, unless visibility is ignored", () => {
    group.setVisible(false);
    // The mesh itself is still visible; its hidden parent is enough to leave it out.
    expect(mesh.getBakedGeometries({})).toEqual([]);
    expect(mesh.getBakedGeometries({ ignoreVisibility: true })).toHaveLength(1);
  });

  it("comes in the wanted form, as the object's own or as a copy", () => {
    const getGeometry = ([tree]: GeometryBake<BakedShape>[]) => tree.vGeometry;
    // A geometry already in the wanted form passes through unconverted, so without enforceClone
    // the caller holds the object's own instance.
    expect(getGeometry(mesh.getBakedBufferGeometries({}))).toBe(mesh.geometry);
    expect(getGeometry(mesh.getBakedBufferGeometries({ enforceClone: true }))).not.toBe(mesh.geometry);
    expect(getGeometry(mesh.getBakedStructuredGeometries({}))).toBeInstanceOf(StructuredGeometry);
    const polygons = new MeshObject("Polygons", makeCubeMesh());
    expect(getGeometry(polygons.getBakedBufferGeometries({}))).toBeInstanceOf(QeltBufferGeometry);
    expect(getGeometry(polygons.getBakedStructuredGeometries({}))).toBe(polygons.geometry);
  });
});

it("counts what an object draws when it is shown", () => {
  // Unshared corners give 12 triangles x 3 = 36 vertices and no edges, while the polygon cube
  // shares its 8 corners. The last number counts mesh tasks.
  expect(new MeshObject("Triangles", makeCube()).getStats()).toEqual([36, 0, 12, 1]);
  expect(new MeshObject("Polygons", makeCubeMesh()).getStats()).toEqual([8, 12, 6, 1]);
});

describe("export records", () => {
  it("form a tree in the exporter's list", () => {
    const bone = new MeshObject("Bone", null, sceneObjects.BONE);
    const text = new MeshObject("Text", makeSquare(), sceneObjects.TEXT3D);
    bone.setChild(text);
    group.setChild(bone);
    group.setPosition(new Vector3(1, 2, 3));
    const records = group.getExportObjects(noLightMaps, 10);
    // With 10 records ahead, Group is 10, Mesh 11, Bone 12 and Text 13, as each record is appended
    // before its children.
    expect(records.map(({ name, parent, children }) => [name, parent, children])).toEqual([
      ["Group", -1, [11, 12]],
      ["Mesh", 10, []],
      ["Bone", 10, [13]],
      ["Text", 12, []],
    ]);
    expect(records.map((record) => record.constructor)).toEqual([
      ExportObjectData,
      ExportMeshData,
      ExportBoneData,
      ExportMeshData,
    ]);
    expect(records[0].position).toEqual(new Vector3(1, 2, 3));
    // A text is identified by its geometry's id, the other mesh by its object's id.
    expect([records[1].boundLoId, records[3].boundLoId]).toEqual([
      mesh.databaseId,
      text.geometry?.getDatabaseId(),
    ]);
  });

  it("bring light-map UVs that fit, and leave the object's geometry alone", () => {
    const uvs = Array.from({ length: 12 }, (_, i) => i);
    const getUV1Data = vi.fn(() => ({ getUVs: () => uvs }));
    const [record] = mesh.getExportObjects({ getUV1Data }) as ExportMeshData[];
    expect(getUV1Data).toHaveBeenCalledWith(mesh.databaseId, true);
    expect(record.geometry?.uvs.get(UV_TYPE.TEXCOORD1)).toEqual(new Float32Array(uvs));
    expect(mesh.geometry?.hasUVs(UV_TYPE.TEXCOORD1)).toBe(false);
    // Eleven numbers no longer match 2 x 6 vertices, so the UVs are ignored and the geometry comes
    // back uncloned.
    uvs.pop();
    expect((mesh.getExportObjects({ getUV1Data }) as ExportMeshData[])[0].geometry).toBe(mesh.geometry);
  });

  it("leave out what is drawn with a material that isn't to be exported", () => {
    const material = new MaterialFlatColor();
    material.exportable = false;
    mesh.addMaterialToList(null, material);
    const getNames = (isOnlyExportable: boolean) =>
      group
        .getExportObjects(noLightMaps, 0, false, isOnlyExportable)
        .map(({ name, children }) => [name, children]);
    // A skipped mesh takes no index, so the group's child list stays empty.
    expect(getNames(true)).toEqual([["Group", []]]);
    expect(getNames(false)).toEqual([
      ["Group", [1]],
      ["Mesh", []],
    ]);
  });

  it("put shear, which a record can't hold, into the geometry", () => {
    // Stretching x after a turn of 1 radian sends the x axis to about (1.08, 0.84) and the y axis
    // to (-1.68, 0.54). They are no longer perpendicular, so no position, rotation and scale can
    // express the matrix.
    const sheared = new Matrix4().makeScale(2, 1, 1);
    sheared.multiply(new Matrix4().makeRotationFromEuler(new Euler(0, 0, 1)));
    vi.spyOn(mesh, "createBakedGeometries").mockImplementation(() => [
      new GeometryBake(mesh, "Mesh", makeSquare(), "", sheared),
    ]);
    mesh.setPosition(new Vector3(5, 0, 0));
    const [record] = mesh.getExportObjects(noLightMaps) as ExportMeshData[];
    expect(record.position).toEqual(new Vector3(5, 0, 0));
    // Offset 3 reads the second vertex, (1, 0, 0) before the export. The inverse local matrix
    // times the sheared one takes it to about (-3.92, 0.84, 0), and adding the position's 5 gives
    // (1.08, 0.84, 0), the sheared corner.
    const corner = new Vector3().fromArray(record.geometry?.vertices ?? [], 3).add(record.position);
    expect(corner.distanceTo(new Vector3(1, 0, 0).applyMatrix4(sheared))).toBeCloseTo(0);
  });
});
