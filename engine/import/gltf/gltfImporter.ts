/*
 * Turns the bytes of a glTF or GLB file into import data. The container is unpacked first, then
 * its images and buffers are loaded, then the nodes are built from them. Only at the end are the
 * roots placed in the scene and the up axis turned to Z.
 */
import { getExtensionFromFileName } from "../../core/files/fileNames";
import { Matrix4 } from "../../core/math";
import { MILLIMETERS_PER_UNIT } from "../../formats/gltf/constants";
import type { ImportData } from "../model/importData";
import { type ImportContext, ImporterBase } from "../model/importerBase";
import { loadImagesAndBuffers, parseBinary, parseNonBinary } from "./gltfFile";
import { createImportData } from "./gltfNodes";

/** Reads glTF 2.0, as JSON or GLB: the meshes, materials, lights, skins and animations of its first scene. */
export class GltfImporter extends ImporterBase {
  override getConversionScaleToMillimeters(): Matrix4 {
    return new Matrix4().makeScale(MILLIMETERS_PER_UNIT, MILLIMETERS_PER_UNIT, MILLIMETERS_PER_UNIT);
  }

  protected async parseToBG(bytes: ArrayBuffer, context: ImportContext): Promise<ImportData> {
    context.progress?.("Reading buffers and image dependencies");
    // The extension alone decides, not the content: everything that isn't glb goes to the JSON
    // parser.
    const container =
      getExtensionFromFileName(context.path) === "glb" ? parseBinary(bytes) : parseNonBinary(bytes);
    const [data, roots] = await createImportData(await loadImagesAndBuffers(container, context), context);
    data.placeInScene(roots, this.getConversionScaleToMillimeters(), context.warnings).switchUpvectorToZ();
    return data;
  }
}
