/*
 * Turns one splat file into an import result with a single object. Rotation and scale go into the
 * object's transform, and the splat data is handed on without conversion, both inside the object
 * and beside it in the result.
 */
import type { FileData } from "../../core/files/files";
import { Quaternion, Vector3 } from "../../core/math";
import { FILE_TO_SCENE } from "../../formats/splat/constants";
import { GaussianSplatObject } from "../../objects/splats/gaussianSplatObject";
import { RotationType } from "../../scene/plugin/pluginTransform";
import { ImportResult } from "../importResult";
import { SplatImporter } from "./splatImporter";

/** The cloud keeps the file's coordinates; its object's transform stands it upright. */
export async function importSplatFile(file: FileData): Promise<ImportResult> {
  const splats = await new SplatImporter().importFile(file);
  // An empty file name is passed on as undefined.
  const object = new GaussianSplatObject(file.name || undefined);
  object.setSplatData(splats);
  object.setOrientationType(RotationType.QUATERNION);
  object.setQuaternion(new Quaternion().setFromAxisAngle(new Vector3(1, 0, 0), FILE_TO_SCENE.angleAboutX));
  object.setScale(new Vector3().setScalar(FILE_TO_SCENE.scale));
  return new ImportResult([object], [], [splats]);
}
