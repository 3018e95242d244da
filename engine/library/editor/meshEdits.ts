/*
 * Merges meshes into one, splits a mesh into its connected parts, and converts geometries between
 * triangle arrays and polygons. Merging brings all parts into world space as triangle arrays and
 * then into the space of the new parent. Splitting works on polygons and makes a triangle mesh of
 * each connected part. Both add the new meshes before they remove the old ones, whose place in the
 * tree they use. A conversion replaces the geometry on the linked meshes in one recorded step.
 */
import { ErrorReportType } from "../../core/enums";
import { ensureSuffix } from "../../core/files/fileNames";
import { type Recorder, runEdit } from "../../core/undoRedo";
import { bufferGeometryToStructured, structuredGeometryToBuffer } from "../../geometry/conversions";
import { getSplitSelectionGeometry } from "../../geometry/edits/getSplitSelectionGeometry";
import { StructuredGeometry } from "../../geometry/polygonMesh/structuredGeometry";
import { QeltBufferGeometry } from "../../geometry/triangleArrays/bufferGeometry";
import { selectConnectedElements } from "../../scene/editor/selectConnectedElements";
import { BufferObject } from "../../scene/meshes/bufferObject";
import type { Plugin } from "../../scene/plugin/plugin";
import { Selection } from "../../scene/selection/selection";
import { NameCounter } from "../collections/nameCounter";
import type { SceneLibrary } from "../sceneLibrary";
import { flattenTrees } from "../treeNodes";
import { findPanelHolder } from "./grouping";

export type MeshGeometry = BufferObject["geometry"];

export const describeObject = (object: Plugin) => ({
  objectType: object.getType(),
  objectName: object.getName(),
});

/** Repairs what can be repaired and reports it. Throws when the positions are corrupted. */
export function checkGeometry(
  library: SceneLibrary,
  geometry: QeltBufferGeometry,
  label: string,
  data: Record<string, string>,
): void {
  const issues: string[] = [];
  // The call fills `issues`, and an empty list means that there is nothing to report. Several
  // entries are joined in one message, as in "x&y".
  geometry.checkValues(label, issues);
  if (issues.length === 0) return;
  library.throwSentryErrorCb(
    ErrorReportType.MESSAGE,
    `Geometry has corrupted ${issues.join("&")} (${label})`,
    data,
  );
}

function mergeInWorld(library: SceneLibrary, meshes: readonly BufferObject[]): QeltBufferGeometry {
  const parts = meshes.map((mesh) => {
    const { geometry } = mesh;
    // Either way the part is a new geometry. The matrix below is applied in place and would
    // otherwise move the mesh itself and all that share its geometry.
    const part =
      geometry instanceof StructuredGeometry ? structuredGeometryToBuffer(geometry) : geometry.clone();
    part.applyMatrix(mesh.getMatrix());
    // Checking each part before the merge lets a report name the object that caused it; the later
    // check can only list all of them.
    checkGeometry(library, part, "Object to merge", describeObject(mesh));
    return part;
  });
  const merged = new QeltBufferGeometry();
  merged.mergeGeometries(parts);
  checkGeometry(library, merged, "Merged objects", {
    objectTypes: meshes.map((mesh) => mesh.getType()).join(","),
    objectNames: meshes.map((mesh) => mesh.getName()).join(","),
  });
  return merged;
}

/** Replaces subtrees by one mesh with the material of their first. Without any mesh nothing changes. */
export function mergeObjects(
  library: SceneLibrary,
  objects: readonly Plugin[],
  undoredo: Recorder,
): BufferObject | null {
  // A selected object inside another selected one comes up twice in the flattened trees. Without
  // the set its mesh would be merged twice.
  const members = [...new Set(flattenTrees(objects))];
  const meshes = members.filter((object) => object instanceof BufferObject);
  if (meshes.length === 0) return null;
  const merged = new BufferObject(mergeInWorld(library, meshes));
  merged.setName("Merged Objects");
  // No recorder is needed here, as the mesh is not in the library yet. Undoing its addition below
  // covers its setup too.
  merged.setActiveMaterial(null, meshes[0].getActiveMaterial());

  const { uiLibrary } = library;
  // Read before the tree changes. `next` can be one of the objects that are about to go.
  const { next, above } = library.getPositionFromObjectsInTree(objects);
  const referenced = uiLibrary.getReferencedPlugins();
  // UI elements that refer to a member must let go of it before it is removed. Those that are
  // listed under it move to the nearest group at or above the new mesh's parent, which is not
  // among the removed objects.
  for (const object of members.filter((member) => referenced.has(member))) {
    uiLibrary.removePluginReferenceFromAll(object, undoredo);
    uiLibrary.replacePluginParentForAll(object, findPanelHolder(above), undoredo);
  }

  // The vertices are in world space, while the mesh will be placed relative to its parent. Under a
  // parent that is shifted by 5 along x, a point at 7 has to become 2 to stay where it is. At the
  // top of the scene there is nothing to convert.
  if (above) merged.applyMatrixOnSubObjects(above.getMatrixInverse());
  library.add(merged, undoredo, false, next, above);
  merged.bakePosition(null); // a redo brings the mesh back as it is
  // Comes after the addition, which may need one of these objects as the neighbour to insert
  // before.
  library.removeAll(objects, undoredo);
  return merged;
}

function selectShells(geometry: StructuredGeometry): Selection[] {
  const shells: Selection[] = [];
  // A copy, since the loop empties it and the geometry must keep its faces.
  const remaining = new Set(geometry.facesSet);
  // Faces that are deleted during the loop are not visited any more, so each round starts in a new
  // part. With two separate cubes of 6 faces the first round removes 6, the second starts on the
  // other cube, and two shells result.
  for (const face of remaining) {
    const seed = new Selection();
    seed.addFace(face);
    const shell = selectConnectedElements(seed);
    for (const member of shell.getFaces()) remaining.delete(member);
    shells.push(shell);
  }
  return shells;
}

/** Replaces a mesh by its connected parts. A mesh in one piece stays as it is. */
export function splitObject(
  library: SceneLibrary,
  object: BufferObject,
  undoredo: Recorder,
): BufferObject[] | null {
  const { geometry } = object;
  const polygons = geometry instanceof StructuredGeometry ? geometry : bufferGeometryToStructured(geometry);
  const shells = selectShells(polygons);
  // Also covers a mesh without faces, which has no shells at all.
  if (shells.length < 2) return null;

  const names = new NameCounter(library.getAllRecursive().map((other) => other.getName()));
  const pieces = shells.map(
    (shell) => new BufferObject(structuredGeometryToBuffer(getSplitSelectionGeometry(polygons, shell))),
  );
  library.materialSweeper.batch(() => {
    for (const piece of pieces) {
      piece.setName(names.getNextAvailable(ensureSuffix(object.getName(), " - piece")));
      // Makes the name taken for the pieces that follow.
      names.add(piece.getName());
      // The piece gets the same parent as the object, so the position, orientation and scale of
      // the object can be copied to it unchanged.
      library.add(piece, undoredo, true, object, object.parent);
      piece.setPosition(object.getPosition());
      piece.setOrientation(object.getQuaternion(), object.getEuler());
      piece.setScale(object.getScale());
      piece.setActiveMaterial(undoredo, object.getActiveMaterial(), "insert");
    }
  });
  // Last, because the loop uses the object as the place to insert at and as the source of the
  // transform and material.
  library.remove(object, undoredo);
  return pieces;
}

function swapGeometry(
  library: SceneLibrary,
  object: BufferObject,
  geometry: MeshGeometry,
  undoredo: Recorder,
): void {
  const former = object.geometry;
  // Looked up once, before the swap, so that undo and redo work on the same meshes whatever they
  // share by then.
  const linked = library.getLinkedGeometryObjects(object).filter((other) => other instanceof BufferObject);
  runEdit(
    undoredo,
    () => library.replaceGeometry(linked, geometry),
    () => library.replaceGeometry(linked, former),
  );
}

/** Switches a mesh to editable polygons, for all objects that share it. */
export function toPolygons(library: SceneLibrary, object: BufferObject, undoredo: Recorder): void {
  const { geometry } = object;
  if (!(geometry instanceof QeltBufferGeometry)) return;
  // The new geometry is given the database id of the old one. A mesh that already has polygons
  // does not get here.
  swapGeometry(library, object, bufferGeometryToStructured(geometry, geometry.getDatabaseId()), undoredo);
}

/** Switches a mesh to triangle arrays, for all objects that share it. */
export function toTriangles(library: SceneLibrary, object: BufferObject, undoredo: Recorder): void {
  const { geometry } = object;
  if (!(geometry instanceof StructuredGeometry)) return;
  swapGeometry(library, object, structuredGeometryToBuffer(geometry, geometry.getDatabaseId()), undoredo);
}
