/*
 * Gathers binary data piece by piece and describes each piece in the shared glTF JSON in the same
 * call, so a returned index can be used at once. Files get a buffer view; typed arrays get a view
 * and an accessor, or just an accessor when their data lies elsewhere. The pieces keep the order
 * of the calls and are joined only by `toBlob`.
 */
import { type AccessorType, ComponentType, NUMBER_OF_COMPONENTS } from "../../formats/gltf/constants";
import type { GltfAccessor, GltfJson } from "../../formats/gltf/gltfJson";

export type AccessorArray = Float32Array | Uint16Array | Uint32Array;

const BLANK = 32;

/** Returns the index of the new element. */
export function append<T>(list: T[], element: T): number {
  return list.push(element) - 1;
}

export function alignTo4ByteBoundary(blob: Blob): Blob {
  // The low two bits of the negated size are the bytes up to the next multiple of 4: a size of 5
  // gives 3, a size of 8 gives 0.
  const padding = -blob.size & 3;
  return padding === 0 ? blob : new Blob([blob, new Uint8Array(padding).fill(BLANK)]);
}

/** The one binary buffer of a document, with its views and accessors. */
export class GltfBuffer {
  private readonly dataArrays: BlobPart[] = [];
  private overallByteLength = 0;

  constructor(private readonly json: GltfJson) {}

  addFile(file: Blob): number {
    // The padding goes into the data but not into the view, whose length stays that of the file.
    return this.addView(alignTo4ByteBoundary(file), file.size);
  }

  /** `hasBounds` adds the least and the greatest value of each component. */
  addAccessor(
    values: AccessorArray,
    type: AccessorType,
    { target, hasBounds }: { target?: number; hasBounds?: boolean },
  ) {
    const bufferView = this.addView(values as ArrayBufferView<ArrayBuffer>, values.byteLength, target);
    return this.declareAccessor(values, type, hasBounds, { bufferView, byteOffset: 0 });
  }

  /** For values that are stored elsewhere. */
  declareAccessor(
    values: AccessorArray,
    type: AccessorType,
    hasBounds = false,
    more?: Partial<GltfAccessor>,
  ): number {
    const width = NUMBER_OF_COMPONENTS[type];
    const { FLOAT, UNSIGNED_SHORT, UNSIGNED_INT } = ComponentType;
    this.json.accessors ??= [];
    // Twelve numbers of type VEC3 make a count of 4. `more` is spread last, so its values win;
    // compressed geometry replaces the count this way.
    return append(this.json.accessors, {
      componentType:
        values instanceof Float32Array
          ? FLOAT
          : values instanceof Uint16Array
            ? UNSIGNED_SHORT
            : UNSIGNED_INT,
      count: values.length / width,
      ...(hasBounds && getBounds(values, width)),
      type,
      ...more,
    });
  }

  toBlob(): Blob {
    return new Blob(this.dataArrays, { type: "application/octet-stream" });
  }

  private addView(data: BlobPart, byteLength: number, target?: number): number {
    const byteOffset = this.overallByteLength;
    this.dataArrays.push(data);
    this.overallByteLength += byteLength + (-byteLength & 3);
    this.json.bufferViews ??= [];
    return append(this.json.bufferViews, { buffer: 0, byteOffset, byteLength, target });
  }
}

function getBounds(values: AccessorArray, width: number): { max: number[]; min: number[] } {
  const bounds = { max: [] as number[], min: [] as number[] };
  // Components are interleaved, so number k of each element lies at k, k + width and so on: the
  // VEC3 values 1, 5, 2, 3, 4, 0 give max [3, 5, 2] and min [1, 4, 0].
  for (let k = 0; k < width; k++) {
    let max = Number.NEGATIVE_INFINITY;
    let min = Number.POSITIVE_INFINITY;
    for (let i = k; i < values.length; i += width) {
      if (values[i] > max) max = values[i];
      if (values[i] < min) min = values[i];
    }
    bounds.max.push(max);
    bounds.min.push(min);
  }
  return bounds;
}
