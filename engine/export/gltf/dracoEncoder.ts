/*
 * Compresses a triangle mesh into Draco bytes by driving an encoder that runs in WebAssembly. The
 * module is started through a shared holder, and the instance keeps it for later calls. A call to
 * encode builds a mesh inside the module, sets the encoder's options, encodes, and copies the
 * result out before the module's objects are destroyed.
 */
import { ErrorExport } from "../../core/errors";
import { deferredLibs } from "../../core/page/deferredLibs";
import { WebAssemblyModuleHolder } from "../../core/page/wasmModules";
import type { GltfAttributes } from "../../formats/gltf/gltfJson";
import { startDracoModule } from "../../formats/gltf/startDracoModule";

interface DracoModule {
  Mesh: new () => object;
  MeshBuilder: new () => {
    AddFacesToMesh(mesh: object, count: number, indices: Uint32Array): void;
    AddFloatAttributeToMesh(
      mesh: object,
      kind: number,
      count: number,
      width: number,
      values: Float32Array,
    ): number;
  };
  Encoder: new () => {
    SetSpeedOptions(encoding: number, decoding: number): void;
    SetAttributeQuantization(kind: number, bits: number): void;
    SetEncodingMethod(method: number): void;
    SetTrackEncodedProperties(isOn: boolean): void;
    EncodeMeshToDracoBuffer(mesh: object, output: object): number;
    GetNumberOfEncodedPoints(): number;
    GetNumberOfEncodedFaces(): number;
  };
  DracoInt8Array: new () => { GetValue(index: number): number };
  readonly POSITION: number;
  readonly NORMAL: number;
  readonly TEX_COORD: number;
  readonly MESH_EDGEBREAKER_ENCODING: number;
  destroy(object: object): void;
}

const SPEED = 5;
const QUANTIZATION_BITS = 14;

export class DracoEncoder {
  static readonly instance = new WebAssemblyModuleHolder(async () => {
    const draco = await startDracoModule<DracoModule>(deferredLibs.MESH_ENCODER);
    if (!draco) throw new ErrorExport("The encoder for compressed meshes can't be loaded.");
    return new DracoEncoder(draco);
  });

  constructor(private readonly draco: DracoModule) {}

  /** Takes the attributes by their glTF names. The encoder may split points and drop triangles without area. */
  encode(indices: Uint32Array, attributes: ReadonlyMap<string, Float32Array>) {
    const { draco } = this;
    const [encoder, builder] = [new draco.Encoder(), new draco.MeshBuilder()];
    const [mesh, output] = [new draco.Mesh(), new draco.DracoInt8Array()];
    try {
      // Three indices make a face, so 12 indices give 4 faces.
      builder.AddFacesToMesh(mesh, indices.length / 3, indices);
      const ids: GltfAttributes = {};
      for (const [name, values] of attributes) {
        // Names other than POSITION and NORMAL count as texture coordinates with two values a
        // point: 8 numbers are 4 points there, while 4 positions take 12.
        const [kind, width] =
          name === "POSITION" || name === "NORMAL" ? [draco[name], 3] : [draco.TEX_COORD, 2];
        // The ids go back to the caller because a compressed glTF primitive refers to its
        // attributes by them.
        ids[name] = builder.AddFloatAttributeToMesh(mesh, kind, values.length / width, width, values);
        encoder.SetAttributeQuantization(kind, QUANTIZATION_BITS);
      }
      encoder.SetSpeedOptions(SPEED, SPEED);
      encoder.SetEncodingMethod(draco.MESH_EDGEBREAKER_ENCODING);
      // Has to be on before encoding, or the point and face counts read below aren't recorded.
      encoder.SetTrackEncodedProperties(true);
      const length = encoder.EncodeMeshToDracoBuffer(mesh, output);
      if (length > 0) console.log(`Encoded size is ${length}`);
      else console.error("Error: Encoding failed.");
      // The output belongs to the module and is destroyed below, so its values are copied out one
      // at a time. A length of 0 gives an empty array.
      const bytes = new Int8Array(length).map((_, i) => output.GetValue(i));
      return {
        bytes,
        ids,
        pointCount: encoder.GetNumberOfEncodedPoints(),
        faceCount: encoder.GetNumberOfEncodedFaces(),
      };
    } finally {
      // The garbage collector doesn't free objects on the WebAssembly heap, so they are destroyed
      // here even when encoding throws.
      for (const object of [output, mesh, encoder, builder]) draco.destroy(object);
    }
  }
}
