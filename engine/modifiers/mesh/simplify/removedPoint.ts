import { Vector3 } from "../../../core/math";
import { UV_TYPE } from "../../../geometry/geometry";
import type { StructuredGeometry } from "../../../geometry/polygonMesh/structuredGeometry";
import type { Vertex } from "../../../geometry/polygonMesh/vertex";

/** What it takes to undo the collapse of one vertex into `v1`. It is made before the collapse. */
export class RemovedPoint {
  readonly positonV1: Vector3;
  readonly neighboursV1: ReadonlySet<Vertex>;
  /** The corners of the removed vertex's faces. */
  readonly facesWithV2: readonly (readonly Vertex[])[];
  readonly facesWithV2Normals: readonly (readonly Vector3[])[];
  /** The UV corners of the same faces, none for a face without UVs. A set that no face uses is left out. */
  readonly associatedFacesV2 = new Map<UV_TYPE, readonly (readonly Vertex[])[]>();

  constructor(
    readonly v1: Vertex,
    { faces }: Vertex,
  ) {
    this.positonV1 = new Vector3().copy(v1);
    this.neighboursV1 = new Set(v1.getNeighbours());
    this.facesWithV2 = faces.map((face) => face.vertices);
    this.facesWithV2Normals = faces.map((face) => face.normals);
    for (const type of [UV_TYPE.TEXCOORD0, UV_TYPE.TEXCOORD1]) {
      const corners = faces.map((face) => face.getAssociatedFace(type)?.vertices ?? []);
      if (corners.some(({ length }) => length > 0)) this.associatedFacesV2.set(type, corners);
    }
  }
}

/** Undoes the newest collapses. The caller drops their records, and the simplifier that made them. */
export function revertVerts(
  geometry: StructuredGeometry,
  records: readonly RemovedPoint[],
  count: number,
): void {
  if (records.length === 0) return;
  for (const record of records.slice(Math.max(0, records.length - count)).reverse()) {
    const { v1 } = record;
    v1.copy(record.positonV1);
    for (const edge of [...v1.edges]) {
      if (!record.neighboursV1.has(edge.getOtherVertex(v1))) geometry.removeEdge(null, edge);
    }
    record.facesWithV2.forEach((vertices, i) => {
      const uvs = new Map(Array.from(record.associatedFacesV2, ([type, faces]) => [type, faces[i]]));
      geometry.createAddAndAssociateFaces(null, { vertices, normals: record.facesWithV2Normals[i], uvs });
    });
  }
  geometry.markTransformed();
}
