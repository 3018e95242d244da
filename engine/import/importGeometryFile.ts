/*
 * Turns the bytes of one bare geometry file into a single root mesh node and passes it to the
 * scene builder, whose import result goes back to the caller.
 */
import type { FileData } from "../core/files/files";
import { QeltBufferGeometry } from "../geometry/triangleArrays/bufferGeometry";
import { deserialize } from "../serialization/geometry/geometryFormat";
import type { ImportResult } from "./importResult";
import { ImportData, ImportMeshNode } from "./model/importData";
import { type ImportProgress, readImportFile } from "./model/importFiles";
import { createBGObjects } from "./model/importSceneBuilder";

/** A bare geometry file has no record; from this version on, the stream describes itself. */
const VERSION = 4;

export async function importGeometryFile(
  { file, name }: FileData,
  progress?: ImportProgress,
): Promise<ImportResult> {
  // Stays outside the try, so a failed read passes on as it is and isn't reported as wrong
  // geometry.
  const bytes = await readImportFile(file, name, progress);
  try {
    const geometry = new QeltBufferGeometry();
    // Fills the empty geometry in place; the mesh node below then takes that same object.
    deserialize(geometry, { version: VERSION }, bytes);
    return createBGObjects(
      new ImportData([new ImportMeshNode({ geometry, isRootNode: true, warnings: new Set() })]),
    );
  } catch (cause) {
    throw new Error(`There is something wrong with your geometry. ${cause}`, { cause });
  }
}
