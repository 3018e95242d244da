import { sleep } from "../../../shared/sleep";
import { yieldToPage } from "../../core/async/yieldToPage";
import { ErrorImport } from "../../core/errors";
import type { FileData } from "../../core/files/files";
import { Box3, Quaternion, Vector3 } from "../../core/math";
import { roundToDecimals } from "../../core/math/scalars";
import { getUuidV4String } from "../../core/uuid";
import type { SceneLibrary } from "../../library/sceneLibrary";
import { MaterialPBR } from "../../materials/materialPbr";
import { NurbsObject } from "../../objects/cad/nurbsObject";
import { type CadShape, WebAssemblyModuleOcct } from "../../objects/cad/occtModule";
import { EmptyObject } from "../../scene/groups/emptyObject";
import type { Plugin } from "../../scene/plugin/plugin";
import { readImportFile } from "../model/importFiles";
import { isOpenSurface } from "../model/openSurfaces";

/** MIN is for a vanishingly small shape, MAX for one as large as the model. Lengths are the model's shortest side over these. */
export const CAD_AUTO_TOLERANCES = {
  AT_MIN_ANGLE: 20,
  AT_MAX_ANGLE: 10,
  AT_MIN_LINEAR: 100,
  AT_MAX_LINEAR: 100,
  AT_MIN_MINSIZE: 100,
  AT_MAX_MINSIZE: 500,
} as const;

const POLL_MS = 1000;

export interface CadImportOptions {
  /** Receives what the importer is doing, or the fraction that has been read. */
  readonly progress?: (state: string | number) => void;
  readonly signal?: AbortSignal;
}

/** Imports a STEP or IGES file as a tree of CAD objects, which then mesh themselves. */
export class StepImporter {
  async import(
    file: FileData,
    library: SceneLibrary,
    { progress, signal }: CadImportOptions = {},
  ): Promise<void> {
    const bytes = new Uint8Array(await readImportFile(file.file, file.name, progress));
    const module = await WebAssemblyModuleOcct.get();
    const jobId = getUuidV4String();
    if (
      !module.stepImportCreateShapes(jobId, ["iges", "igs"].includes(file.extension) ? "igs" : "stp", bytes)
    ) {
      throw new ErrorImport("The CAD kernel has refused the file.");
    }
    progress?.("Initializing...");
    let shapes = module.stepImportGetShapes(jobId);
    while (!shapes) {
      await sleep(POLL_MS);
      signal?.throwIfAborted();
      shapes = module.stepImportGetShapes(jobId);
      progress?.(module.stepImportGetProgress(jobId));
    }
    progress?.("Adding objects...");
    await yieldToPage();
    signal?.throwIfAborted();

    // In one turn, so that the objects have their tolerances before they start meshing.
    const root = new EmptyObject();
    root.setDatabaseId(jobId);
    root.setName(file.name);
    const objects = createObjects(shapes, root);
    setTolerances(objects);
    library.add(root, null);
    for (const object of objects.keys()) void showOpenSurface(object);
  }
}

/** Returns the CAD objects with their bounds in the model. */
function createObjects(shapes: readonly CadShape[], root: Plugin): Map<NurbsObject, Box3> {
  const objects: Plugin[] = [];
  const bounds = new Map<NurbsObject, Box3>();
  for (const shape of shapes) {
    const object = shape.shapeData.length > 0 ? new NurbsObject() : new EmptyObject();
    object.setName(shape.name);
    const orientation = new Quaternion(...shape.rotation).normalize();
    object.setPositionOrientationScale(
      new Vector3(...shape.translation),
      orientation,
      new Vector3().setScalar(shape.scale),
    );
    (objects[shape.parent] ?? root).setChild(object);
    objects.push(object);
    if (!(object instanceof NurbsObject)) continue;
    object.setFile(shape.shapeData, shape.shapeDataSizeUncompressed, shape.subshapes);
    bounds.set(object, new Box3().setFromArray(shape.bbox).applyMatrix4(object.getMatrix()));
  }
  return bounds;
}

/** Whether a shape is open shows in its mesh. */
async function showOpenSurface(object: NurbsObject): Promise<void> {
  await object.waitForFirstMesh();
  const [geometry, material] = [object.getGeometryForSerializer(), object.getActiveMaterial()];
  if (geometry && material instanceof MaterialPBR && isOpenSurface(geometry)) material.doubleSided = true;
}

/** Larger shapes get finer angles and edges. A flat model keeps the defaults. */
function setTolerances(bounds: ReadonlyMap<NurbsObject, Box3>): void {
  const modelSize = [...bounds.values()]
    .reduce((all, box) => all.union(box), new Box3())
    .getSize(new Vector3());
  const side = Math.min(...modelSize);
  if (!(side > 0)) return;
  const limits = CAD_AUTO_TOLERANCES;
  for (const [{ settings }, box] of bounds) {
    const share = Math.max(...box.getSize(new Vector3()).divide(modelSize));
    const between = (least: number, most: number, decimals: number) =>
      roundToDecimals(least + (most - least) * share, decimals);
    settings.linearDeflection = between(side / limits.AT_MIN_LINEAR, side / limits.AT_MAX_LINEAR, 1);
    settings.angularDeflectionDegrees = between(limits.AT_MIN_ANGLE, limits.AT_MAX_ANGLE, 0);
    settings.minEdgeSize = between(side / limits.AT_MIN_MINSIZE, side / limits.AT_MAX_MINSIZE, 1);
  }
}
