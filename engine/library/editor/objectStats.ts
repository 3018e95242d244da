/*
 * Works out the element counts for a list of objects. The instance total comes from baking the
 * objects as they are given, while the other totals come from a second pass over the objects that
 * getMeasured picks. That pass shares one set of already counted data, so linked objects don't add
 * up twice, and keeps geometries by database id until their stats are summed.
 */
import type { GeometryBake } from "../../core/model/geometryBake";
import type { QeltBufferGeometry } from "../../geometry/triangleArrays/bufferGeometry";
import { CollectChildrenThatNeedUpdate } from "../../scene/groups/collectChildrenThatNeedUpdate";
import { BufferObject } from "../../scene/meshes/bufferObject";
import type { Plugin } from "../../scene/plugin/plugin";
import type { BakeSettings } from "../../scene/plugin/pluginBakes";
import { flattenTrees } from "../treeNodes";

export type SceneStats = [
  vertices: number,
  edges: number,
  faces: number,
  geometries: number,
  instances: number,
];

function bakeGeometries(object: Plugin, settings: BakeSettings): QeltBufferGeometry[] {
  // A node with a geometry of its own ends the descent, so whatever lies below it isn't collected.
  const collect = ({ vGeometry, children }: GeometryBake): QeltBufferGeometry[] =>
    vGeometry ? [vGeometry] : children.flatMap(collect);
  return object.getBakedBufferGeometries(settings).flatMap(collect);
}

/** An operator that modifies its children stands for them; other operators only pass theirs on. */
function getMeasured(object: Plugin): Plugin[] {
  if (!(object instanceof CollectChildrenThatNeedUpdate))
    return [object, ...object.children.flatMap(getMeasured)];
  return object.canModifyChildren() ? [object] : object.children.flatMap(getMeasured);
}

function getShared(object: Plugin): object[] {
  return [object.settings, object instanceof BufferObject ? object.geometry : null].filter(
    (data) => data !== null,
  );
}

/** Counts the elements of the objects' geometry; linked duplicates count once, except as instances. */
export function getStatsForObjects(objects: readonly Plugin[], ignoreVisibility: boolean): SceneStats {
  const instances = objects.flatMap((object) =>
    bakeGeometries(object, { ignoreVisibility, exportAll: true }),
  );

  const counted = new Set<object>();
  const geometries = new Map<string, QeltBufferGeometry>();
  for (const object of objects.flatMap(getMeasured)) {
    // Three meshes that share one geometry give 1 geometry and 3 instances: the first puts the
    // geometry into the set, and the other two stop here.
    if (counted.has(object) || getShared(object).some((data) => counted.has(data))) continue;
    // The whole subtree is marked, not just the object, so data that an operator has already used
    // isn't measured again through a later object.
    for (const data of [object, ...flattenTrees([object]).flatMap(getShared)]) counted.add(data);
    for (const geometry of bakeGeometries(object, { ignoreVisibility, exportAll: ignoreVisibility })) {
      geometries.set(geometry.getDatabaseId(), geometry);
    }
  }

  // The loop below writes by position, so this order must match the tuple type.
  const stats: SceneStats = [0, 0, 0, geometries.size, instances.length];
  for (const geometry of geometries.values()) {
    const { vertexCount, edgeCount, faceCount } = geometry.getStats();
    stats[0] += vertexCount;
    stats[1] += edgeCount;
    stats[2] += faceCount;
  }
  return stats;
}
