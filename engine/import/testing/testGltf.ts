/*
 * Assembles a glTF document in memory for tests to adjust and write as GLB or as JSON. Adding an
 * accessor appends its data to one shared buffer, records a view of it and returns the new index,
 * on which animations and the caller's own changes to the JSON build. The writers put the JSON and
 * the buffer together at the end, so changes must be made before.
 */
import { concatUint8Arrays } from "../../core/files/binary";
import { type AccessorType, ComponentType, GLB, NUMBER_OF_COMPONENTS } from "../../formats/gltf/constants";
import type { GltfAccessor, GltfJson } from "../../formats/gltf/gltfJson";

/**
 * Fills up to a multiple of four: for 5 bytes, -5 & 3 is 3. A length that already fits gets
 * nothing.
 */
const pad = (bytes: Uint8Array, filler: number) =>
  concatUint8Arrays([bytes, new Uint8Array(-bytes.length & 3).fill(filler)]);
const words = (...values: number[]) => new Uint8Array(Uint32Array.from(values).buffer);

/** A document with one triangle, as accessor 0 of mesh 0 of node 0, to be changed and written. */
export class TestGltf {
  readonly json: GltfJson & Required<Pick<GltfJson, "nodes" | "meshes" | "accessors" | "bufferViews">> = {
    asset: { version: "2.0" },
    scenes: [{ nodes: [0] }],
    nodes: [{ mesh: 0 }],
    meshes: [{ primitives: [{ attributes: { POSITION: 0 } }] }],
    accessors: [],
    bufferViews: [],
  };
  /**
   * The same object as in the JSON, so a change to it ends up in the written file.
   */
  readonly primitive = this.json.meshes[0].primitives[0];
  bytes = new Uint8Array();

  constructor(positions: ArrayLike<number> = [1, 0, 0, 0, 2, 0, 0, 0, 3]) {
    this.add("VEC3", Float32Array.from(positions));
  }

  addView(data: ArrayBufferView): number {
    const view = { buffer: 0, byteOffset: this.bytes.length, byteLength: data.byteLength };
    // The whole buffer behind the data is copied, so the data must not be a part of a larger one.
    // The view's length leaves out the padding, while the next offset includes it.
    this.bytes = concatUint8Arrays([this.bytes, pad(new Uint8Array(data.buffer), 0)]);
    return this.json.bufferViews.push(view) - 1;
  }

  add(
    type: AccessorType,
    values: number[] | Float32Array | Uint8Array | Uint32Array,
    more?: Partial<GltfAccessor>,
  ): number {
    const data = Array.isArray(values) ? Float32Array.from(values) : values;
    const { FLOAT, UNSIGNED_BYTE, UNSIGNED_INT } = ComponentType;
    const componentType =
      data instanceof Float32Array ? FLOAT : data instanceof Uint8Array ? UNSIGNED_BYTE : UNSIGNED_INT;
    // Nine floats of type "VEC3" make 9 / 3 = 3 elements. Fields in `more` come last and override
    // what is derived here.
    const count = data.length / NUMBER_OF_COMPONENTS[type];
    return (
      this.json.accessors.push({ bufferView: this.addView(data), componentType, count, type, ...more }) - 1
    );
  }

  animate(node: number, path: string, times: number[], values: number[], interpolation?: string): void {
    // Repeated calls extend one animation, adding a sampler and a channel each time.
    this.json.animations ??= [{ channels: [], samplers: [] }];
    const [{ channels, samplers }] = this.json.animations;
    const sampler =
      samplers.push({ input: this.add("SCALAR", times), output: this.add("SCALAR", values), interpolation }) -
      1;
    channels.push({ sampler, target: { node, path } });
  }

  toGlb(name = "chair.glb"): File {
    const text = pad(
      new TextEncoder().encode(
        JSON.stringify({ buffers: [{ byteLength: this.bytes.length }], ...this.json }),
      ),
      32,
    );
    // The 28 bytes are the file header of 12 and two chunk headers of 8. JSON is padded with
    // spaces (32), which parsers ignore.
    const header = words(GLB.MAGIC, 2, 28 + text.length + this.bytes.length, text.length, GLB.JSON_CHUNK);
    return new File([header, text, words(this.bytes.length, GLB.BINARY_CHUNK), this.bytes], name);
  }

  /**
   * The buffer is merely referred to by its URI; its bytes aren't part of this file.
   */
  toGltf(uri: string): File {
    return new File(
      [JSON.stringify({ buffers: [{ uri, byteLength: this.bytes.length }], ...this.json })],
      "chair.gltf",
    );
  }
}
