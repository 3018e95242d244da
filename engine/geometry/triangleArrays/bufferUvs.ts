/*
 * Fills and changes a geometry's UV arrays, which hold two numbers per corner. Default UVs are
 * laid out per polygon where polygons and vertex ids are known, otherwise per triangle. The
 * transform works in place on an existing set.
 */
import { getDefaultFaceUVs } from "../defaultFaceUvs";
import type { UV_TYPE, UVMapping } from "../geometry";
import type { QeltBufferGeometry } from "./bufferGeometry";
import { getCornerValues, getFullTriangulations, getIndicesFromNgons, getOutline } from "./bufferPolygons";
import { gatherElements } from "./cornerArrays";

/** Lays every polygon out on its own, over the whole texture. */
export function computeDefaultUvs(geometry: QeltBufferGeometry, type: UV_TYPE): void {
  const cornerCount = geometry.getVerticesLength();
  if (geometry.hasNgons() && geometry.hasVertexIndices()) {
    const uvIndices = getIndicesFromNgons(geometry);
    // A table by UV id, not by corner: the pair of id 4 is at 8 and 9. Gathering it through
    // `uvIndices` below gives corners with the same id the same UV.
    const uvs = new Float32Array(2 * cornerCount);
    for (const triangles of getFullTriangulations(geometry, true)) {
      const outline = getOutline(getCornerValues(uvIndices, triangles));
      const outlineUvs = getDefaultFaceUVs(outline.length);
      outlineUvs.forEach(([u, v], i) => {
        uvs[2 * outline[i]] = u;
        uvs[2 * outline[i] + 1] = v;
      });
    }
    geometry.uvIndices.set(type, uvIndices);
    geometry.uvs.set(type, gatherElements(uvs, uvIndices, 2, new Float32Array(2 * cornerCount)));
  } else {
    const uvs = new Float32Array(2 * cornerCount);
    for (let i = 0; i < uvs.length; i += 6) {
      uvs[i + 2] = 1; // (0, 0), (1, 0), (0, 1)
      uvs[i + 5] = 1;
    }
    geometry.uvs.set(type, uvs);
  }
  geometry.markTransformed();
}

/** Scales and moves the UVs and then turns them about their origin. */
export function applyUVTransform(geometry: QeltBufferGeometry, mapping: UVMapping, uvType: UV_TYPE): void {
  // A missing set is treated as empty, so nothing is written.
  const uvs = geometry.uvs.get(uvType) ?? [];
  const [cos, sin] = [Math.cos(mapping.rotation), Math.sin(mapping.rotation)];
  for (let i = 0; i < uvs.length; i += 2) {
    // Both results need both inputs, so they are computed before either is overwritten. A u of 0.5
    // with repeat 2 and offset 0.25 becomes 1.25; a quarter turn then takes (1.25, 0) to (0,
    // 1.25).
    const x = uvs[i] * mapping.repeatX + mapping.offsetX;
    const y = uvs[i + 1] * mapping.repeatY + mapping.offsetY;
    uvs[i] = x * cos - y * sin;
    uvs[i + 1] = x * sin + y * cos;
  }
  geometry.markTransformed();
}
