/*
 * Brings layers of different mappings into one form: an item number for each polygon corner, which
 * callers look up in the layer's buffer. The mapping type first gives each corner a number, and an
 * index array, if the layer has one, then replaces it. Layers that can't be read give null with a
 * warning, so the import goes on without them.
 */
import type { FbxElement } from "./fbxDocument";

/** Values that a geometry holds per corner, polygon or control point. */
export interface FbxLayer {
  /**
   * Flat numbers: an item covers three of them for normals, two for UVs and one for materials.
   */
  readonly buffer: ArrayLike<number>;
  /** The item of the buffer for each polygon corner. */
  readonly items: Uint32Array;
}

export interface FbxPolygonCorners {
  readonly points: Uint32Array;
  /**
   * One entry more than there are polygons; the last one ends the last polygon.
   */
  readonly starts: readonly number[];
}

interface LayerNames {
  readonly data: string;
  readonly indices: readonly string[];
  readonly warning: string;
}

/** Beyond every buffer, so that its values are NaN. */
const NO_ITEM = 2 ** 32 - 1;

export function parseNormals(geometry: FbxElement, corners: FbxPolygonCorners): FbxLayer | null {
  // Further normal layers are ignored.
  const [element] = geometry.getAll("LayerElementNormal");
  const names = {
    data: "Normals",
    indices: ["NormalIndex", "NormalsIndex"],
    warning: "Error when loading normals, skipping.",
  };
  return element ? parseLayer(element, names, corners) : null;
}

/** The first `count` layers that can be read. */
export function parseUVs(geometry: FbxElement, corners: FbxPolygonCorners, count: number): FbxLayer[] {
  const layers: FbxLayer[] = [];
  for (const [n, element] of geometry.getAll("LayerElementUV").entries()) {
    const layer = parseLayer(
      element,
      { data: "UV", indices: ["UVIndex"], warning: `Error when loading uvs ${n}, skipping.` },
      corners,
    );
    // Layers that fail don't use up the count, because push returns the number of those kept.
    if (layer && layers.push(layer) === count) break;
  }
  return layers;
}

/** Null when all polygons have the same material. */
export function parseMaterialIndices(geometry: FbxElement, corners: FbxPolygonCorners): FbxLayer | null {
  const [element] = geometry.getAll("LayerElementMaterial");
  const mappingType = element?.getString("MappingInformationType");
  if (!element || mappingType === "AllSame" || mappingType === "NoMappingInformation") return null;
  // The layer calls itself indexed, but its data are the indices.
  return parseLayer(
    element,
    { data: "Materials", indices: [], warning: "Error when loading material indices, skipping." },
    corners,
  );
}

function parseLayer(element: FbxElement, names: LayerNames, corners: FbxPolygonCorners): FbxLayer | null {
  const buffer = element.getArray(names.data);
  const isIndexed =
    names.indices.length > 0 && element.getString("ReferenceInformationType") === "IndexToDirect";
  // Null means that the layer needs no indices, undefined that it should have them but doesn't.
  // Only the latter is an error below.
  const indices = isIndexed ? names.indices.map((name) => element.getArray(name)).find(Boolean) : null;
  if (!buffer || indices === undefined) {
    console.warn(names.warning);
    return null;
  }
  const items = getMappedIndices(element.getString("MappingInformationType"), corners);
  // Items is unsigned, so an index of -1 wraps to 4294967295, the same as NO_ITEM.
  if (items && indices) for (let i = 0; i < items.length; i++) items[i] = indices[items[i]] ?? NO_ITEM;
  return items && { buffer, items };
}

function getMappedIndices(
  mappingType: string | undefined,
  { points, starts }: FbxPolygonCorners,
): Uint32Array | null {
  const items = new Uint32Array(points.length);
  switch (mappingType) {
    case "ByPolygonVertex":
      for (let corner = 0; corner < items.length; corner++) items[corner] = corner;
      return items;
    case "ByPolygon":
      // The starts 0, 4, 7 give the items 0, 0, 0, 0, 1, 1, 1.
      for (let polygon = 0; polygon < starts.length - 1; polygon++)
        for (let corner = starts[polygon]; corner < starts[polygon + 1]; corner++) items[corner] = polygon;
      return items;
    case "ByVertice":
    case "ByVertex":
      // The copy is needed because parseLayer overwrites the items in place, which would otherwise
      // change the corners' points for everything that follows.
      return points.slice();
    case "AllSame":
      // Still all zero, so every corner takes the first item.
      return items;
  }
  console.warn(`FBXLoader: unknown attribute mapping type ${mappingType}`);
  return null;
}
