/*
 * Walks the meshes once to convert each distinct material and to note which UV sets the textures
 * on each geometry read, then walks the geometries grouped by material to add or remove sets. The
 * second pass needs the complete notes of the first, because a geometry may carry several
 * materials. Geometries are edited in place, and the textures found on the way go into the map
 * that the caller passes.
 */
import { UV_TYPE } from "../../geometry/geometry";
import type { QeltBufferGeometry } from "../../geometry/triangleArrays/bufferGeometry";
import { ExportMeshData, type ExportObjectData } from "../../scene/plugin/exportObjectData";
import type { QeltTexture } from "../../textures/qeltTexture";
import { DestinationAR, ExportGltfSettings, type ExportSettings } from "../exportSettings";
import { convertMaterialToExportData } from "./convertMaterial";
import { type ExportMaterialData, ExportMaterialDataPBR } from "./exportMaterialData";

const { TEXCOORD0, TEXCOORD1 } = UV_TYPE;

/** Converts the materials of the meshes, in the order of first use, and leaves each geometry the UV sets they need. */
export function processMaterialsAndUVs(
  records: readonly ExportObjectData[],
  settings: ExportSettings,
  destinationAR: DestinationAR,
  textures: Map<string, QeltTexture>,
): ExportMaterialData[] {
  const hasRefraction = settings instanceof ExportGltfSettings;
  const materials = new Map<string, ExportMaterialData>();
  // The null key gathers the geometries of meshes that have no material or one that isn't PBR.
  const geometriesOf = new Map<ExportMaterialDataPBR | null, Set<QeltBufferGeometry>>();
  const usedSetsOf = new Map<QeltBufferGeometry, Set<UV_TYPE>>();
  for (const mesh of ExportMeshData.getMeshData(records)) {
    const { geometry, material, materialAlias } = mesh;
    const id = mesh.getMaterialId();
    if (material && !materials.has(id)) {
      // The alias fields overwrite the converted ones. Later meshes with the same material id
      // reuse this result, so the alias of the first mesh counts.
      const converted = Object.assign(
        convertMaterialToExportData(material, textures, destinationAR, hasRefraction),
        materialAlias,
      );
      // Has to happen before the sets are noted below, or a set read only by the dropped texture
      // would still count as used.
      if (destinationAR === DestinationAR.IOS) keepToOneUvSet(converted);
      materials.set(id, converted);
    }
    const converted = materials.get(id);
    const pbr = converted instanceof ExportMaterialDataPBR ? converted : null;
    geometriesOf.set(pbr, (geometriesOf.get(pbr) ?? new Set()).add(geometry));
    const usedSets = usedSetsOf.get(geometry) ?? new Set();
    // Adds to what earlier meshes with this geometry have noted, and never clears it.
    for (const type of [TEXCOORD0, TEXCOORD1]) if (pbr?.hasTextureOnUVs(type)) usedSets.add(type);
    usedSetsOf.set(geometry, usedSets);
  }

  // The geometries of one material get the same sets: all that any material on any of them uses.
  for (const group of geometriesOf.values()) {
    // If material M is on geometries A and B, and another material on A reads the second set, then
    // M's whole group counts as using it. This also keeps a set that one material reads from being
    // removed on behalf of another.
    const uses = (type: UV_TYPE) => [...group].some((geometry) => usedSetsOf.get(geometry)?.has(type));
    const [usesFirst, usesSecond] = [uses(TEXCOORD0), uses(TEXCOORD1)];
    for (const geometry of group) {
      // Comes before the second set is handled, since that one is copied from the first when it is
      // missing.
      if ((usesFirst || usesSecond) && !geometry.hasUVs(TEXCOORD0)) geometry.computeDefaultUvs(TEXCOORD0);
      if (usesSecond) {
        if (!geometry.hasUVs(TEXCOORD1)) copyFirstUvSet(geometry);
      } else if (settings.exportOnlyUsedUVs) {
        if (!usesFirst) removeUvSet(geometry, TEXCOORD0);
        removeUvSet(geometry, TEXCOORD1);
      }
    }
  }
  return [...materials.values()];
}

/** The AR viewer of iOS reads one UV set for each material. */
function keepToOneUvSet(material: ExportMaterialData): void {
  if (!(material instanceof ExportMaterialDataPBR)) return;
  if (!material.hasTextureOnUVs(TEXCOORD0) || !material.hasTextureOnUVs(TEXCOORD1)) return;
  console.log("Disabling AO of material:", material.name, "for AR export.");
  material.occlusionFactor = 0;
  if (material.occlusionConfig) material.occlusionConfig.textureId = "";
}

/**
 * Both sets then refer to the same arrays, so an in-place change to one shows in the other.
 */
function copyFirstUvSet({ uvs, uvIndices }: QeltBufferGeometry): void {
  const [values, indices] = [uvs.get(TEXCOORD0), uvIndices.get(TEXCOORD0)];
  if (values) uvs.set(TEXCOORD1, values);
  if (indices) uvIndices.set(TEXCOORD1, indices);
}

/**
 * Values and indices go together, as indices without their values would point at nothing. The
 * scene keeps its UVs, because the records hold copies of its geometries.
 */
function removeUvSet({ uvs, uvIndices }: QeltBufferGeometry, type: UV_TYPE): void {
  uvs.delete(type);
  uvIndices.delete(type);
}
