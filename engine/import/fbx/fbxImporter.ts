/*
 * Runs the FBX import from bytes to placed import data: the document is read, made into a node
 * tree, flattened, and set into the scene in millimetres. The unit factor is the state that
 * connects the steps, so it must be read from the file before the conversion scale is asked for.
 */
import { ErrorImport } from "../../core/errors";
import { Matrix4 } from "../../core/math";
import { notifications } from "../../core/messages/notifications";
import { MILLIMETERS_PER_UNIT } from "../../formats/fbx/constants";
import type { ImportData } from "../model/importData";
import { type ImportContext, ImporterBase } from "../model/importerBase";
import { FbxDocument } from "./fbxDocument";
import { FbxImportDataBuilder } from "./fbxImportDataBuilder";
import { FbxTreeParser } from "./fbxTreeParser";

/** Reads binary and text FBX 7: meshes, materials, skins, blend shapes and animations, but no cameras or lights. */
export class FbxImporter extends ImporterBase {
  protected override readonly bakeRootOrientation = true;
  private unitScaleFactor = 1;

  override getConversionScaleToMillimeters(): Matrix4 {
    const factor = MILLIMETERS_PER_UNIT * this.unitScaleFactor;
    return new Matrix4().makeScale(factor, factor, factor);
  }

  protected parseToBG(bytes: ArrayBuffer, context: ImportContext): ImportData {
    context.progress?.("Loading geometry");
    const document = new FbxDocument(bytes);
    // A missing factor, zero or NaN counts as 1, since a scale of zero would collapse the model.
    this.unitScaleFactor = document.globalSettings?.getNumber("UnitScaleFactor") || 1;
    const scene = new FbxTreeParser(document, context).parse();
    if (scene.roots.length === 0) throw new ErrorImport(notifications.IMPORT.GLB.FAILED.NO_OBJECTS.text());
    const [data, roots] = new FbxImportDataBuilder(scene, context.warnings).build();
    // The scale stands on the left and so applies after the scene's own matrix.
    data.placeInScene(roots, this.getConversionScaleToMillimeters().multiply(scene.matrix), context.warnings);
    return data;
  }
}
