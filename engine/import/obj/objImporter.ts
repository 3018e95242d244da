/*
 * Turns the bytes of an OBJ file into import nodes. The parser delivers groups of faces, each
 * split into lists by material name; these names decide which materials are built from the MTL
 * files. The lists of a group are then merged by material, and each merged part becomes a mesh. A
 * group with a single list becomes a root mesh, any other a root group with its meshes as
 * children. The limit on meshes is checked before any geometry is created.
 */
import { ErrorImport } from "../../core/errors";
import { notifications } from "../../core/messages/notifications";
import { getOrAdd } from "../../core/values/getOrAdd";
import type { MaterialPBR } from "../../materials/materialPbr";
import {
  ImportData,
  ImportGroupNode,
  ImportMeshNode,
  type ImportNode,
  type ImportNodeFields,
} from "../model/importData";
import { type ImportContext, ImporterBase } from "../model/importerBase";
import { findOpenSurfaces, showBothSides } from "../model/openSurfaces";
import { MtlReader } from "./mtlReader";
import { completeFaces, createGeometry } from "./objGeometry";
import { type FaceList, getSize, type ObjModel, ObjParser } from "./objParser";

/** Each costs some kilobytes, a material and several steps in every frame. */
const MAX_MESHES = 10_000;

/** Reads a Wavefront OBJ file with its MTL files: one mesh per group and material, turned from Y-up to Z-up. */
export class ObjImporter extends ImporterBase {
  protected override readonly bakeRootOrientation = true;

  protected override checkForSize(bytes: ArrayBuffer) {
    return { numberOfTriangles: getSize(bytes) };
  }

  protected async parseToBG(bytes: ArrayBuffer, context: ImportContext): Promise<ImportData> {
    const { warnings } = context;
    const model = new ObjParser(bytes, warnings).parse((fraction) => this.sigProgress.emit(fraction));
    // The name is null for faces without a material, and many lists may share a name, hence the
    // filter and the set below.
    const names = model.groups.flatMap(({ faceLists }) => faceLists.map(({ materialName }) => materialName));
    const materials = await new MtlReader(context).parseMtlsToMaterials(
      model.materialLibraries,
      new Set(names.filter((name) => name !== null)),
    );

    // Has to precede `createNodes`, whose geometries look up a normal and a UV for every corner.
    completeFaces(model);
    const nodes = createNodes(model, materials, warnings);
    if (nodes.length === 0) throw new ErrorImport(notifications.IMPORT.OBJ.FAILED.NO_OBJECTS.text());
    const getMeshes = (all: readonly ImportNode[]) => all.filter((node) => node instanceof ImportMeshNode);
    // One list of geometries per root, so that an object split by material is still looked at as a
    // whole. Groups are one level deep: a root and its direct children are all there is.
    const objects = nodes
      .filter(({ isRootNode }) => isRootNode)
      .map((root) => getMeshes([root, ...root.children.map((index) => nodes[index])]))
      .map((meshes) => meshes.flatMap(({ geometry }) => geometry ?? []));
    const openSurfaces = findOpenSurfaces(objects);
    showBothSides(getMeshes(nodes).filter(({ geometry }) => openSurfaces.has(geometry)));
    return new ImportData(nodes);
  }
}

/** The faces of each material, in the order in which the materials are first used. */
type FacesByMaterial = ReadonlyMap<MaterialPBR | null, readonly number[]>;

interface Group {
  readonly name: string;
  /**
   * Empty when the group has no faces.
   */
  readonly parts: FacesByMaterial;
  /** Whether its only mesh takes its place. */
  readonly isMesh: boolean;
}

function createNodes(
  model: ObjModel,
  materials: ReadonlyMap<string | null, MaterialPBR>,
  warnings: Set<string>,
): ImportNode[] {
  const nodes: ImportNode[] = [];
  // Returns the node's index in `nodes`, by which a group refers to its children.
  const addMesh = (material: MaterialPBR | null, faces: readonly number[], fields: ImportNodeFields = {}) => {
    const node = new ImportMeshNode({
      ...fields,
      geometry: createGeometry(model, faces),
      material,
      warnings,
    });
    // Each mesh is turned by itself, so the group above it must not be turned again.
    node.switchUpvectorToZ();
    return nodes.push(node) - 1;
  };

  for (const { name, parts, isMesh } of getGroups(model, materials, warnings)) {
    // A group's single list may be empty, and then there is no first part for the next line to
    // take.
    if (parts.size === 0) continue;
    if (isMesh) addMesh(...[...parts][0], { name, isRootNode: true });
    else {
      const children = Array.from(parts, (part) => addMesh(...part));
      nodes.push(new ImportGroupNode({ name, children, isRootNode: true }));
    }
  }
  return nodes;
}

/** Some programs write a group for every face. Where that makes too many objects, only the materials are told apart. */
function getGroups(
  { groups }: ObjModel,
  materials: ReadonlyMap<string | null, MaterialPBR>,
  warnings: Set<string>,
): Group[] {
  // `isMesh` goes by the lists before merging: red, blue, red are three lists but two parts. Two
  // lists of one material give a group with one child.
  const separate = groups.map(
    ({ name, faceLists }): Group => ({
      name,
      parts: mergeByMaterial(faceLists, materials),
      isMesh: faceLists.length === 1,
    }),
  );
  // Counts meshes, not groups: 5001 groups with two materials each are 10,002 and get joined,
  // while exactly 10,000 stay separate.
  if (separate.reduce((count, { parts }) => count + parts.size, 0) <= MAX_MESHES) return separate;
  warnings.add(
    `The file has more than ${MAX_MESHES.toLocaleString("en")} objects. Those of one material were joined.`,
  );
  // The names of the groups are given up here. Even if a single material remains, its mesh is put
  // into a group node.
  const faceLists = groups.flatMap((group) => group.faceLists);
  const parts = mergeByMaterial(faceLists, materials);
  // Nothing is left to join at this point, as each material already has just one mesh.
  if (parts.size > MAX_MESHES) throw new ErrorImport("The file uses too many materials.");
  return [{ name: "", parts, isMesh: false }];
}

function mergeByMaterial(
  faceLists: readonly FaceList[],
  materials: ReadonlyMap<string | null, MaterialPBR>,
): FacesByMaterial {
  // The key is the material itself, not its name: faces whose material no MTL file defines share
  // the null entry with those that name none.
  const merged = new Map<MaterialPBR | null, number[]>();
  for (const { materialName, faces } of faceLists) {
    if (faces.length === 0) continue;
    const ofMaterial = getOrAdd(merged, materials.get(materialName) ?? null, () => []);
    // Pushed one by one, because spreading a very long list into a single call can exceed the
    // engine's limit on arguments.
    for (const face of faces) ofMaterial.push(face);
  }
  return merged;
}
