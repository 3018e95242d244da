/*
 * Turns export data into the files of a glTF export. A GltfDocument supplies the JSON, the binary
 * buffer and the images; export then either packs JSON and buffer into one GLB or returns them as
 * separate files.
 */
import { NamedBlob } from "../../core/files/files";
import { GLB } from "../../formats/gltf/constants";
import { defaultGltfOptions } from "../exportSettings";
import type { ExportData, Exporter } from "../model/exportData";
import { DracoEncoder } from "./dracoEncoder";
import { alignTo4ByteBoundary } from "./gltfBuffer";
import { GltfDocument } from "./gltfDocument";
import { toUri } from "./gltfMaterialWriter";

/** Writes glTF 2.0: one GLB file, or JSON with its buffer and its images beside it. */
export class ExporterGltf implements Exporter {
  constructor(
    private readonly glb = true,
    private readonly options = defaultGltfOptions,
  ) {}

  getMimeType(): string {
    return this.glb ? "model/gltf-binary" : "model/gltf+json";
  }

  getExtension(): string {
    return this.glb ? "glb" : "gltf";
  }

  async export(data: ExportData): Promise<NamedBlob[]> {
    const { glb, options } = this;
    // The encoder is loaded only when compression is on; otherwise the document gets null.
    const encoder = options.compression ? await DracoEncoder.instance.get() : null;
    const document = new GltfDocument(data, options, { glb, encoder });
    const json = document.getOutputJSON();
    const { baseName } = data.header;
    const buffer = new NamedBlob(document.buffer.toBlob(), `${baseName.replace(" ", "")}.bin`);
    // JSON.stringify drops an undefined uri, and a GLB's first buffer without one means the binary
    // chunk.
    json.buffers = [{ byteLength: buffer.blob.size, uri: glb ? undefined : toUri(buffer.name) }];

    const text = new Blob([JSON.stringify(json)]);
    // GLB chunks must end on a 4-byte boundary, so the JSON is padded here, before createGlb reads
    // its size.
    const parts = glb ? createGlb(alignTo4ByteBoundary(text), buffer.blob) : [text];
    const file = new NamedBlob(
      new Blob(parts, { type: this.getMimeType() }),
      `${baseName}.${this.getExtension()}`,
    );
    return glb ? [file] : [file, buffer, ...document.materials.imageFiles];
  }
}

function createGlb(json: Blob, buffer: Blob): BlobPart[] {
  // Covers the whole file, headers included: five and two 32-bit words make 28 bytes, so 100 bytes
  // of JSON and a 200-byte buffer give 328.
  const size = GLB.HEADER_SIZE + 2 * GLB.CHUNK_HEADER_SIZE + json.size + buffer.size;
  return [
    Uint32Array.of(GLB.MAGIC, GLB.VERSION, size, json.size, GLB.JSON_CHUNK),
    json,
    Uint32Array.of(buffer.size, GLB.BINARY_CHUNK),
    buffer,
  ];
}
