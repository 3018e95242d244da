/*
 * Flattens objects into one list of records in which parent and children are indices and a parent
 * of -1 marks a root. Each step that inserts a record therefore has to keep the indices of the
 * others right. Geometries are replaced by copies before anything edits them. Parent matrices
 * reach the records in two ways: through an extra record above an animated object, or multiplied
 * into the topmost records by a separate call after the list is complete.
 */
import { Box3, Matrix4, Vector3 } from "../../core/math";
import type { QeltBufferGeometry } from "../../geometry/triangleArrays/bufferGeometry";
import { ExportMeshData, ExportObjectData } from "../../scene/plugin/exportObjectData";
import type { Plugin } from "../../scene/plugin/plugin";
import type { UV1Library } from "../../scene/sceneServices";
import { copyGeometry, walkRecords } from "./bakeRecords";

export interface ProcessObjectsOptions {
  readonly bakeSubobjectTransformation?: boolean;
  /** Puts all records under one root, which centres them horizontally. */
  readonly wrapInGroup?: boolean;
  readonly useHiddenGeometries?: boolean;
  /** On by default. */
  readonly useOnlyExportableMaterials?: boolean;
  readonly exportAll?: boolean;
  /** Those that are placed by a record for their parents, because their keys would overwrite any other placement. */
  readonly withParents?: readonly Plugin[];
}

/** The records of the objects in one list. Their geometries are copies, shared where the scene shares them. */
export function processObjects(
  uv1Library: UV1Library,
  objects: readonly Plugin[],
  options: ProcessObjectsOptions,
): ExportObjectData[] {
  const records: ExportObjectData[] = [];
  for (const object of objects) {
    const holder = options.withParents?.includes(object) ? createParentRecord(object) : null;
    // `push` returns the new length, so one less is the index of the holder.
    const parent = holder ? records.push(holder) - 1 : -1;
    // Gets the list's length after the holder was added: with three records before, the holder
    // takes index 3 and the object's own records start at 4.
    const own = object.getExportObjects(
      uv1Library,
      records.length,
      options.useHiddenGeometries,
      options.useOnlyExportableMaterials,
      options.bakeSubobjectTransformation,
      options.exportAll,
    );
    for (const record of own) {
      if (holder && record.isRoot()) {
        record.parent = parent;
        // Read before the push below, so it is the index this record is about to get.
        holder.children.push(records.length);
      }
      records.push(record);
    }
  }

  const copies = new Map<string, QeltBufferGeometry>();
  for (const mesh of ExportMeshData.getMeshData(records)) {
    const id = mesh.geometry.getDatabaseId();
    // Meshes with the same geometry id get the same copy, so a later edit reaches all of them and
    // the file can still share the data.
    mesh.geometry = copies.get(id) ?? copyGeometry(mesh.geometry);
    copies.set(id, mesh.geometry);
  }
  if (!options.wrapInGroup) return records;

  // Measured while the indices still fit the list without the group.
  const group = new ExportObjectData("", "Group", getGroupCenterOffset(objects, records));
  for (const [index, record] of records.entries()) {
    // The root test must come before the increment, which turns -1 into 0, the index of the group.
    // A record with parent 4 moves to 5 in the same way.
    if (record.isRoot()) group.children.push(index + 1);
    record.parent++;
    record.children = record.children.map((child) => child + 1);
  }
  return [group, ...records];
}

function createParentRecord(object: Plugin): ExportObjectData {
  const record = new ExportObjectData("", object.parent?.getName() ?? "");
  record.setMatrix(object.getParentMatrix());
  return record;
}

function getParentMatrices(objects: readonly Plugin[]): Map<string, Matrix4> {
  return new Map(objects.map((object) => [object.getDatabaseId(), object.getParentMatrix()]));
}

function getGroupCenterOffset(objects: readonly Plugin[], records: readonly ExportObjectData[]): Vector3 {
  const parentMatrices = getParentMatrices(objects);
  const box = new Box3();
  for (const root of ExportObjectData.getRootObjectData(records)) {
    // Roots found in the map start from their object's parent matrix, as it isn't in their own
    // matrix yet. A holder already carries that matrix itself and starts from the identity.
    walkRecords(records, root, parentMatrices.get(root.boundLoId) ?? new Matrix4(), (record, matrix) => {
      if (record.hasGeometry() && !record.geometry.isEmpty())
        record.geometry.getBoundaryBox(box, matrix, record.pose);
    });
  }
  // A centre at (4, -2, 3) gives the offset (-4, 2, 0): the height is left alone.
  return box.getCenter(new Vector3()).negate().setZ(0);
}

/** Only the topmost records of an object move: its parts may be bound to it too, and they follow by themselves. */
export function applyParentMatrices(objects: readonly Plugin[], records: readonly ExportObjectData[]): void {
  const parentMatrices = getParentMatrices(objects);
  for (const record of records) {
    const parentMatrix = parentMatrices.get(record.boundLoId);
    // A record directly below the group counts as topmost too, because the group is bound to no
    // object. The root test comes first, so -1 is never used as an index.
    const isTopmost = record.isRoot() || records[record.parent].boundLoId === "";
    // Premultiplying puts the parent's transformation after the record's own, so the result is the
    // placement in the world.
    if (parentMatrix && isTopmost) record.setMatrix(record.getMatrix().premultiply(parentMatrix));
  }
}
