import { ErrorImport } from "../../core/errors";
import { notifications } from "../../core/messages/notifications";
import type { MaterialPBR } from "../../materials/materialPbr";
import {
  ImportData,
  ImportGroupNode,
  ImportMeshNode,
  type ImportNode,
  type ImportNodeFields,
} from "../model/importData";
import { type ImportContext, ImporterBase } from "../model/importerBase";
import { normalizeFileReference } from "../model/importFiles";
import { MtlReader } from "./mtlReader";
import { completeFaces, createGeometry } from "./objGeometry";
import { getSize, type ObjModel, ObjParser } from "./objParser";

/** Reads a Wavefront OBJ file with its MTL files: one mesh per group and material, turned from Y-up to Z-up. */
export class ObjImporter extends ImporterBase {
  protected override readonly bakeRootOrientation = true;

  protected override checkForSize(bytes: ArrayBuffer) {
    return { numberOfTriangles: getSize(bytes) };
  }

  protected async parseToBG(bytes: ArrayBuffer, context: ImportContext): Promise<ImportData> {
    const { warnings, missingFiles } = context;
    const mtl = new MtlReader(context);
    await mtl.parseMtlsToMaterials();
    const model = new ObjParser(bytes, warnings).parse((fraction) => this.sigProgress.emit(fraction));
    for (const library of model.materialLibraries)
      if (!mtl.fileNames.some((name) => name.includes(normalizeFileReference(library))))
        missingFiles.add(library);
    for (const image of mtl.missingImages) missingFiles.add(image);

    completeFaces(model);
    const nodes = createNodes(model, mtl.materials, warnings);
    if (nodes.length === 0) throw new ErrorImport(notifications.IMPORT.OBJ.FAILED.NO_OBJECTS.text());
    return new ImportData(nodes);
  }
}

function createNodes(
  model: ObjModel,
  materials: ReadonlyMap<string | null, MaterialPBR>,
  warnings: Set<string>,
): ImportNode[] {
  const nodes: ImportNode[] = [];
  const addMesh = (material: MaterialPBR | null, faces: number[], fields: ImportNodeFields = {}) => {
    const node = new ImportMeshNode({
      ...fields,
      geometry: createGeometry(model, faces),
      material,
      warnings,
    });
    node.switchUpvectorToZ();
    return nodes.push(node) - 1;
  };

  for (const { name, faceLists } of model.groups) {
    const facesByMaterial = new Map<MaterialPBR | null, number[]>();
    for (const { materialName, faces } of faceLists) {
      const material = materials.get(materialName) ?? null;
      const merged = facesByMaterial.get(material);
      if (merged) for (const face of faces) merged.push(face);
      else if (faces.length > 0) facesByMaterial.set(material, faces);
    }
    const parts = [...facesByMaterial];
    if (parts.length === 0) continue;
    if (faceLists.length === 1) addMesh(...parts[0], { name, isRootNode: true });
    else {
      const children = parts.map((part) => addMesh(...part));
      nodes.push(new ImportGroupNode({ name, children, isRootNode: true }));
    }
  }
  return nodes;
}
