/*
 * Decodes a Draco-compressed glTF mesh into plain typed arrays. `decodeDracoMesh` waits for the
 * shared WebAssembly module, decodes the bytes into a mesh inside the module's memory, and copies
 * the attributes and indices out of it. That memory is not garbage collected, so the buffers and
 * objects created there are released in `finally` blocks.
 */
import { ErrorImport } from "../../core/errors";
import { deferredLibs } from "../../core/page/deferredLibs";
import { WebAssemblyModuleHolder } from "../../core/page/wasmModules";
import type { GltfAttributes } from "../../formats/gltf/gltfJson";
import { startDracoModule } from "../../formats/gltf/startDracoModule";

interface DracoMesh {
  num_points(): number;
  num_faces(): number;
}

interface DracoAttribute {
  /**
   * 0 is the null pointer: the mesh has no such attribute.
   */
  readonly ptr: number;
  num_components(): number;
}

interface DracoModule {
  Mesh: new () => DracoMesh;
  Decoder: new () => {
    GetEncodedGeometryType(data: Int8Array): number;
    DecodeArrayToMesh(
      data: Int8Array,
      length: number,
      mesh: DracoMesh,
    ): { ok(): boolean; error_msg(): string };
    GetAttributeByUniqueId(mesh: DracoMesh, id: number): DracoAttribute;
    GetAttributeDataArrayForAllPoints(
      mesh: DracoMesh,
      attribute: DracoAttribute,
      type: number,
      size: number,
      to: number,
    ): boolean;
    GetTrianglesUInt32Array(mesh: DracoMesh, size: number, to: number): boolean;
  };
  readonly POINT_CLOUD: number;
  readonly DT_FLOAT32: number;
  readonly HEAPF32: Float32Array<ArrayBuffer>;
  _malloc(size: number): number;
  _free(pointer: number): void;
  destroy(object: object): void;
}

export interface DecodedMesh {
  readonly indices: Uint32Array;
  /** By glTF attribute name. */
  readonly attributes: ReadonlyMap<string, Float32Array>;
}

const DracoDecoder = new WebAssemblyModuleHolder(async () => {
  const draco = await startDracoModule<DracoModule>(deferredLibs.MESH_DECODER);
  if (!draco) throw new ErrorImport("The decoder for compressed meshes can't be loaded.");
  return draco;
});

/** Resolves with null for a point cloud. */
export async function decodeDracoMesh(
  bytes: Uint8Array,
  attributeIds: GltfAttributes,
): Promise<DecodedMesh | null> {
  const draco = await DracoDecoder.get();
  // A view and not a copy. The offset matters because the bytes can be a part of a larger buffer.
  const data = new Int8Array(bytes.buffer, bytes.byteOffset, bytes.length);
  const [decoder, mesh] = [new draco.Decoder(), new draco.Mesh()];
  const fail = (reason: string) => new ErrorImport(`A compressed mesh can't be decoded. ${reason}`);

  /** Has the decoder write 32-bit numbers into its own memory, and copies them out. */
  const copyOut = (count: number, write: (size: number, to: number) => boolean): ArrayBuffer => {
    // In bytes: 100 points with 3 components are 300 numbers, so 1200 bytes.
    const size = 4 * count;
    const pointer = draco._malloc(size);
    try {
      // `_malloc` returns 0 when it gets no memory, and `write` returns false when the decoder
      // can't fill the buffer.
      if (pointer === 0 || !write(size, pointer)) throw fail("Its data is incomplete.");
      // The heap is looked up after the write, since memory that grows gets a new buffer. `slice`
      // copies, so the result outlives the `_free` below.
      return draco.HEAPF32.buffer.slice(pointer, pointer + size);
    } finally {
      draco._free(pointer);
    }
  };

  try {
    if (decoder.GetEncodedGeometryType(data) === draco.POINT_CLOUD) return null;
    const status = decoder.DecodeArrayToMesh(data, data.length, mesh);
    if (!status.ok()) throw fail(status.error_msg());
    const attributes = new Map<string, Float32Array>();
    for (const [name, id = -1] of Object.entries(attributeIds)) {
      const attribute = decoder.GetAttributeByUniqueId(mesh, id);
      if (attribute.ptr === 0) throw fail("It lacks an attribute.");
      // Asks for floats whatever number type the attribute is stored in.
      const values = copyOut(mesh.num_points() * attribute.num_components(), (size, to) =>
        decoder.GetAttributeDataArrayForAllPoints(mesh, attribute, draco.DT_FLOAT32, size, to),
      );
      attributes.set(name, new Float32Array(values));
    }
    // Three corners per triangle. `copyOut` moves raw bytes, so it serves these integers as well
    // as the floats.
    const indices = copyOut(3 * mesh.num_faces(), (size, to) =>
      decoder.GetTrianglesUInt32Array(mesh, size, to),
    );
    return { indices: new Uint32Array(indices), attributes };
  } finally {
    // Runs on each way out, including the null for a point cloud and the errors thrown above.
    draco.destroy(mesh);
    draco.destroy(decoder);
  }
}
