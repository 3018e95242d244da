import { ErrorImport } from "../../core/errors";
import { html } from "../../core/page/html";
import { COMPONENT_ARRAYS, ComponentType, NUMBER_OF_COMPONENTS } from "../../formats/gltf/constants";
import type { GltfAccessor, GltfJson } from "../../formats/gltf/gltfJson";
import { Allowance } from "../model/allowance";

type Bytes = Uint8Array<ArrayBuffer>;
export type AccessorValues = InstanceType<(typeof COMPONENT_ARRAYS)[ComponentType]>;

/** What stands for 1 in a normalised accessor. */
const NORMALIZED_ONE: Partial<Record<ComponentType, number>> = {
  [ComponentType.BYTE]: 127,
  [ComponentType.UNSIGNED_BYTE]: 255,
  [ComponentType.SHORT]: 32767,
  [ComponentType.UNSIGNED_SHORT]: 65535,
};

/** How many numbers a file may unfold to, and how many more for each of its bytes. Accessors can share bytes or have none. */
const ALLOWED_NUMBERS = 2 ** 27;
const ALLOWED_NUMBERS_PER_BYTE = 64;
/** The same for accessors without bytes. In real files they are the zeros of sparse morph targets, beside a stored mesh. */
const ALLOWED_ZEROS = 2 ** 21;
const ALLOWED_ZEROS_PER_BYTE = 256;

/** The item that an index of the document names. */
export function getItem<T>(list: readonly T[] | undefined, index: number | undefined, kind: string): T {
  const item = Number.isInteger(index) ? list?.[index as number] : undefined;
  if (item === undefined)
    throw new ErrorImport(`The file refers to ${kind} ${Number(index)}, which it doesn't contain.`);
  return item;
}

/** JSON may hold anything where a number belongs. */
export const numberOr = (value: unknown, fallback: number) => (typeof value === "number" ? value : fallback);

const isCount = (value: number) => Number.isInteger(value) && value >= 0;
const createRangeError = () => new ErrorImport("The file refers to data beyond the end of its buffer.");

/** Reads the buffers of a document. Every range is checked before memory is allocated for it. */
export class GltfAccessors {
  private readonly allowance: Allowance;
  private readonly zeros: Allowance;

  constructor(
    private readonly json: GltfJson,
    private readonly buffers: readonly Bytes[],
  ) {
    const size = [...new Set(buffers)].reduce((sum, buffer) => sum + buffer.length, 0);
    this.allowance = new Allowance(ALLOWED_NUMBERS + ALLOWED_NUMBERS_PER_BYTE * size);
    this.zeros = new Allowance(ALLOWED_ZEROS + ALLOWED_ZEROS_PER_BYTE * size);
  }

  get(index: number | undefined): GltfAccessor {
    return getItem(this.json.accessors, index, "accessor");
  }

  getView(index: number | undefined): Bytes {
    const view = getItem(this.json.bufferViews, index, "buffer view");
    const { buffer, byteOffset = 0, byteLength, extensions = {} } = view;
    const bytes = getItem(this.buffers, buffer, "buffer");
    if (!isCount(byteOffset) || !isCount(byteLength) || byteOffset + byteLength > bytes.length) {
      const [extension] = Object.keys(extensions);
      throw extension
        ? new ErrorImport(html`The file needs the extension ${extension}, which isn't supported.`)
        : createRangeError();
    }
    return bytes.subarray(byteOffset, byteOffset + byteLength);
  }

  /** Call before allocating that many numbers for the file's content. */
  reserve(count: number): void {
    this.allowance.spend(count);
  }

  /** The components as they are stored. This may be a view of the buffer: don't write to it. */
  read(index: number | undefined): AccessorValues {
    const accessor = this.get(index);
    const { sparse, componentType, type } = accessor;
    const values = this.readDense(accessor);
    if (!sparse) return values;
    const width = NUMBER_OF_COMPONENTS[type];
    const elements = this.readDense({ ...sparse.indices, count: sparse.count, type: "SCALAR" });
    const replacements = this.readDense({ ...sparse.values, count: sparse.count, type, componentType });
    const result = values.slice();
    for (let i = 0; i < replacements.length; i++)
      result[elements[Math.floor(i / width)] * width + (i % width)] = replacements[i];
    return result;
  }

  /** As `read`, with normalised integers scaled to their range. */
  readFloats(index: number | undefined): Float32Array {
    return toFloats(this.read(index), this.get(index));
  }

  private readDense({
    bufferView,
    byteOffset = 0,
    componentType,
    count,
    type,
  }: GltfAccessor): AccessorValues {
    const Values = COMPONENT_ARRAYS[componentType];
    const width = NUMBER_OF_COMPONENTS[type];
    if (!Values || !isCount(width)) throw new ErrorImport("The file has an accessor of an unknown type.");
    if (!isCount(count) || !isCount(byteOffset)) throw createRangeError();
    if (bufferView === undefined || count === 0) {
      this.zeros.spend(count * width);
      this.reserve(count * width);
      return new Values(count * width);
    }
    const view = this.getView(bufferView);
    const size = width * Values.BYTES_PER_ELEMENT;
    const stride = this.json.bufferViews?.[bufferView].byteStride || size;
    if (!isCount(stride) || byteOffset + (count - 1) * stride + size > view.length) throw createRangeError();
    this.reserve(count * width);

    const start = view.byteOffset + byteOffset;
    if (stride === size && start % Values.BYTES_PER_ELEMENT === 0)
      return new Values(view.buffer, start, count * width);
    const packed = new Uint8Array(count * size);
    for (let to = 0, element = byteOffset; to < packed.length; element += stride) {
      for (let from = element; from < element + size; from++) packed[to++] = view[from];
    }
    return new Values(packed.buffer);
  }
}

export function toFloats(
  values: ArrayLike<number>,
  { normalized, componentType }: GltfAccessor,
): Float32Array {
  const floats = values instanceof Float32Array ? values : new Float32Array(values);
  const one = normalized ? NORMALIZED_ONE[componentType] : undefined;
  return one ? floats.map((value) => Math.max(value / one, -1)) : floats;
}
