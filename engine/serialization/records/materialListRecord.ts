import { MaterialInterface } from "../../materials/materialInterface";
import type { Plugin } from "../../scene/plugin/plugin";
import { type Dependencies, getDependency } from "../nodeRecord";

/** The materials of an object, as indices into `nodeDependencies`. */
export interface MaterialListRecord {
  /** The active material. */
  readonly materialIdx?: number;
  readonly materialListIndices?: readonly number[];
  /** The one material of layouts without a list. */
  readonly materialNodeDependencyIdx?: number;
}

export interface MaterialList {
  /** Null for layouts without a list; entries are null where a material didn't load. */
  readonly materialList: readonly (MaterialInterface | null)[] | null;
  readonly m: MaterialInterface | null;
}

/** Appends all listed materials to the dependencies, also those that are there already. */
export function serializeMaterialList(
  activeMaterial: MaterialInterface | null,
  materials: readonly MaterialInterface[],
  nodeDependencies: string[],
): { materialIdx: number; materialListIndices: number[] } {
  const ids = materials.map((material) => material.getDatabaseId());
  nodeDependencies.push(...ids);
  return {
    materialIdx: activeMaterial ? nodeDependencies.indexOf(activeMaterial.getDatabaseId()) : -1,
    materialListIndices: ids.map((id) => nodeDependencies.indexOf(id)),
  };
}

export function deserializeMaterialList(
  record: MaterialListRecord,
  nodeDependencies: Dependencies,
): MaterialList {
  const getMaterial = (index?: number) => getDependency(nodeDependencies, index, MaterialInterface);
  const { materialIdx, materialListIndices, materialNodeDependencyIdx } = record;
  return {
    materialList: materialListIndices?.map(getMaterial) ?? null,
    m: getMaterial(materialListIndices ? materialIdx : (materialNodeDependencyIdx ?? materialIdx)),
  };
}

/**
 * Makes the materials the object's list and activates the active one. What the object had, such as the material that a
 * shadow plane is constructed with, stays only if none of them has loaded.
 */
export function applyMaterialList(object: Plugin, { materialList, m }: MaterialList): void {
  const former = object.getMaterialList();
  const loaded = materialList?.filter((material) => material !== null) ?? [];
  for (const material of loaded.toReversed()) object.addMaterialToList(null, material, false, true);
  if (m) object.setActiveMaterial(null, m);
  if (!m && loaded.length === 0) return;
  for (const material of former) {
    if (material !== m && !loaded.includes(material)) object.removeMaterialFromList(null, material);
  }
}
