import { Matrix4 } from "../../core/math";
import { getUuidV4String } from "../../core/uuid";
import type { GltfAnimation } from "../../interactions/animation/animationExport";
import {
  ExportMeshData,
  type ExportObjectData,
  type MaterialAlias,
} from "../../scene/plugin/exportObjectData";
import { copyGeometry, getWorldMatrix } from "./bakeRecords";

// The AR viewer of Android copes neither with shared or mirrored meshes nor with equal names.

const MIRROR_X = new Matrix4().makeScale(-1, 1, 1);

/** Gives every mesh a geometry and a material of its own, and moves mirroring from its transform into the geometry. */
export function unlinkGeometriesAndMaterials(
  records: readonly ExportObjectData[],
  animations: readonly GltfAnimation[],
): void {
  const scaleChannels = animations.flatMap(({ channels }) =>
    channels.filter(({ targetPath }) => targetPath === "scale"),
  );
  const scaledByKeys = new Set(scaleChannels.map(({ targetNodeIdx }) => records[targetNodeIdx]));
  const met = new Set<object | null>();
  for (const mesh of ExportMeshData.getMeshData(records)) {
    // Joints and keys replace the scale of a mesh, which then wouldn't undo the mirroring.
    if (!mesh.jointIDs?.length && !scaledByKeys.has(mesh) && hasMirroredTransform(records, mesh)) {
      mesh.geometry = copyGeometry(mesh.geometry, MIRROR_X);
      mesh.scale.x *= -1;
    }
    const { geometry, material } = mesh;
    if (met.has(geometry)) mesh.geometry = copyGeometry(geometry);
    if (material && met.has(material))
      mesh.materialAlias = { id: getUuidV4String(), name: material.getName() };
    met.add(geometry).add(material);
  }
}

function hasMirroredTransform(records: readonly ExportObjectData[], record: ExportObjectData): boolean {
  return getWorldMatrix(records, record).determinant() < 0;
}

/** Records and materials share one set of names: "Cube", "Cube0", "Cube1". */
export function makeUniqueNames(records: readonly ExportObjectData[]): void {
  const used = new Set<string>();
  const counters = new Map<string, number>();
  const makeUnique = (name: string) => {
    let unique = name;
    let counter = counters.get(name) ?? 0;
    while (used.has(unique)) unique = `${name}${counter++}`;
    counters.set(name, counter);
    used.add(unique);
    return unique;
  };

  const aliases = new Map<string, MaterialAlias>();
  for (const record of records) {
    record.name = makeUnique(record.name);
    if (!(record instanceof ExportMeshData) || !record.material) continue;
    const id = record.getMaterialId();
    const alias = aliases.get(id) ?? { id, name: record.material.getName() };
    alias.name = makeUnique(alias.name);
    record.materialAlias = alias;
    aliases.set(id, alias);
  }
}
