/*
 * Turns an SVG file into one object of the scene. The markup is first made into a valid element
 * and written out again, and the shapes are loaded from that new blob. The loaded shapes become
 * the data of the object's settings, and the object is the single root of the result.
 */
import { ErrorImport } from "../core/errors";
import type { FileData } from "../core/files/files";
import { createSVGBlobFromSVGElement } from "../core/files/svgFile";
import { SVGObject } from "../objects/svg/svgObject";
import { SVGObjectSettings } from "../objects/svg/svgObjectSettings";
import { SVGShapes } from "../objects/svg/svgShapes";
import { createValidSVGElement } from "../textures/svg/createValidSVGElement";
import { ImportResult } from "./importResult";
import { toImportError } from "./model/importerBase";
import type { ImportProgress } from "./model/importFiles";

/** The drawing is stored as well-formed XML with a view box, whatever the file was. */
export async function importSvgFile(
  { file, name }: FileData,
  progress?: ImportProgress,
): Promise<ImportResult> {
  progress?.("Reading imported data");
  progress?.("Reading svg file");
  const data = await readShapes(file, name).catch((cause) => {
    throw toImportError(cause, `${name}.svg`);
  });
  const settings = new SVGObjectSettings();
  settings.data = data;
  const object = new SVGObject(settings);
  object.setName(name);
  return new ImportResult([object]);
}

async function readShapes(file: Blob, name: string): Promise<SVGShapes> {
  const data = new SVGShapes(createSVGBlobFromSVGElement(await createValidSVGElement(file)), name);
  const [failure] = await data.load();
  // A reported failure alone doesn't stop the import: shapes that exist are kept. Without them,
  // the first failure becomes the message.
  if (!data.getShapes()) throw new ErrorImport(failure);
  return data;
}
