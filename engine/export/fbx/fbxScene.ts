import { Euler } from "../../core/math";
import { toDeg } from "../../core/math/mathHelpers";
import { FBX_EULER_ORDERS } from "../../formats/fbx/constants";
import { reduceArrayUsingIndices } from "../../geometry/triangleArrays/bufferPolygons";
import { gatherElements } from "../../geometry/triangleArrays/cornerArrays";
import { ExportBoneData, type ExportMesh, type ExportObjectData } from "../../scene/plugin/exportObjectData";
import { findRecordsWithGeometry } from "../model/bakeRecords";
import type { ExportData, ExportHeaderData } from "../model/exportData";
import { ExportMaterialDataPBR } from "../model/exportMaterialData";
import { getIndexedGeometryData } from "../model/geometryData";

// What the binary and the text form of FBX have in common.

export const FIRST_ID = 1000000;
export const ROOT_ID = 0;

/** Attaches the object `to` to the object `from`, or to one of its properties. */
export interface FbxConnection {
  readonly to: number;
  readonly from: number;
  readonly mappingProperty?: string;
}

/** The scene keeps z up; readers convert. */
export const AXIS_SETTINGS = Object.entries({
  UpAxis: 2,
  UpAxisSign: 1,
  FrontAxis: 1,
  FrontAxisSign: -1,
  CoordAxis: 0,
  CoordAxisSign: 1,
  OriginalUpAxis: 1,
  OriginalUpAxisSign: 1,
});

/** In centimetres per unit. */
export const getUnitScaleFactor = ({ unitMeters }: ExportHeaderData) => unitMeters * 100;

/** Records that hold one integer, one string or further records, by their names. */
export interface FbxFields {
  readonly [name: string]: number | string | FbxFields;
}

export function getHeaderFields(header: ExportHeaderData, versionFields: FbxFields): FbxFields {
  const now = new Date();
  return {
    FBXHeaderVersion: 1003,
    ...versionFields,
    CreationTimeStamp: {
      Version: 1000,
      Year: now.getFullYear(),
      Month: now.getMonth() + 1,
      Day: now.getDate(),
      Hour: now.getHours(),
      Minute: now.getMinutes(),
      Second: now.getSeconds(),
      Millisecond: now.getMilliseconds(),
    },
    Creator: header.tool,
    SceneInfo: {
      Type: "UserData",
      Version: 100,
      MetaData: {
        Version: 100,
        Title: header.project,
        Subject: "",
        Author: header.author,
        Keywords: "",
        Revision: "",
        Comment: header.comment,
      },
    },
  };
}

export function getLayerElementFields(Name: string, reference: "Direct" | "IndexToDirect"): FbxFields {
  return {
    Version: 100,
    Name,
    MappingInformationType: "ByPolygonVertex",
    ReferenceInformationType: reference,
  };
}

/** One material for all polygons. Strict readers ignore the material of a model whose geometry lacks this. */
export const MATERIAL_ELEMENT_FIELDS: FbxFields = {
  ...getLayerElementFields("", "IndexToDirect"),
  MappingInformationType: "AllSame",
};

/** Skeletons aren't written. A bone that carries a mesh becomes a plain model, and these others are left out. */
export function findBareBones(records: ExportData["objects"]): Set<ExportObjectData> {
  const filled = findRecordsWithGeometry(records);
  return new Set(records.filter((record) => record instanceof ExportBoneData && !filled.has(record)));
}

/** The rotation is in degrees, in the default order of FBX. */
export function getTransform({ position, quaternion, scale }: ExportObjectData) {
  const { x, y, z } = new Euler().setFromQuaternion(quaternion, FBX_EULER_ORDERS[0]);
  return { translation: position.toArray(), rotation: [x, y, z].map(toDeg), scaling: scale.toArray() };
}

/** By id. One that isn't physically based gets the default factors. */
export function getPbrMaterials({ materials }: ExportData): Map<string, ExportMaterialDataPBR> {
  return new Map(
    materials.map((material) => [material.id, Object.assign(new ExportMaterialDataPBR(), material)]),
  );
}

/** Positions and UVs are numbered by first use. The last index of each polygon is complemented. */
export function getFBXVertexData(mesh: ExportMesh) {
  const data = getIndexedGeometryData(mesh);
  const perCorner = (values: Float32Array, indices: Uint32Array, width: number) =>
    gatherElements(values, indices, width, new Float32Array(width * indices.length));
  const renumber = (values: Float32Array, indices: Uint32Array, width: number) => {
    const [used, numbers] = reduceArrayUsingIndices(indices, perCorner(values, indices, width), width);
    return { values: used, indices: new Int32Array(numbers) };
  };

  const { values: vertices, indices: polygonVertexIndex } = renumber(data.vertexData, data.faceData, 3);
  let end = -1;
  for (const count of data.faceCounts) {
    end += count;
    polygonVertexIndex[end] = ~polygonVertexIndex[end];
  }
  return {
    vertices,
    polygonVertexIndex,
    normals: perCorner(data.normalData, data.faceNormalData, 3),
    /** Those that the mesh has; `channel` is 1 or 2. */
    uvSets: [
      { channel: 1, ...renumber(data.uvData, data.faceUVData, 2) },
      { channel: 2, ...renumber(data.uv2Data, data.faceUV2Data, 2) },
    ].filter(({ indices }) => indices.length > 0),
  };
}
