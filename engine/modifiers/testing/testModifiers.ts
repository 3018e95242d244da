import type { ManifoldToplevel } from "manifold-3d";
import { Box3, Vector3 } from "../../core/math";
import { type BakedShape, GeometryBake } from "../../core/model/geometryBake";
import { createBox } from "../../geometry/builders/box";
import { rounded } from "../../geometry/testing/measures";
import { QeltBufferGeometry } from "../../geometry/triangleArrays/bufferGeometry";
import { MaterialPBR } from "../../materials/materialPbr";
import { BufferObject } from "../../scene/meshes/bufferObject";
import type { Plugin } from "../../scene/plugin/plugin";
import type { BakeSettings } from "../../scene/plugin/pluginBakes";
import { copyAsTriangles } from "../mesh/polygonCopies";

type Point = readonly [x: number, y: number, z: number];

/** An object with a material of its own. */
export function meshAt(geometry: BakedShape, position: Point = [0, 0, 0]): BufferObject {
  const object = new BufferObject(geometry);
  object.setPosition(new Vector3(...position));
  object.setActiveMaterial(null, new MaterialPBR());
  return object;
}

/** A cube of six quads around the position. */
export function cubeAt(size: number, position?: Point): BufferObject {
  return meshAt(createBox({ width: size, height: size, depth: size, createUVs: true }), position);
}

/** Gives a modifier its children and, for those that are named, other settings. */
export function wrap<Parent extends Plugin>(
  parent: Parent,
  children: Plugin | readonly Plugin[],
  settings: Partial<Parent["settings"]> = {},
): Parent {
  Object.assign(parent.settings ?? {}, settings);
  for (const child of [children].flat()) parent.setChild(child);
  return parent;
}

export function bakeLeaves(object: Plugin, settings: BakeSettings = {}) {
  return GeometryBake.flatten(object.getBakedGeometries(settings));
}

/** The baked meshes, as triangles in the space of the object's parent. */
export function bakeMeshes(object: Plugin): QeltBufferGeometry[] {
  return bakeLeaves(object).map(({ original, matrix }) => {
    const mesh = copyAsTriangles(original.vGeometry ?? new QeltBufferGeometry());
    mesh.applyMatrix(matrix);
    return mesh;
  });
}

/** The lowest and then the highest x, y and z. */
export function getObjectBounds(object: Plugin): number[] {
  const { min, max } = object.getBBox(new Box3());
  return rounded([...min, ...max]);
}

let library: Promise<ManifoldToplevel> | undefined;

/** The volume of a mesh, computed by an independent library. It throws unless the vertex ids close the mesh. */
export async function getSolidVolume({ vertices, vertexIndices }: QeltBufferGeometry): Promise<number> {
  library ??= import("manifold-3d").then(({ default: load }) => load());
  const loaded = await library;
  loaded.setup();
  const triVerts = vertexIndices ?? new Uint32Array();
  const vertProperties = new Float32Array(3 * triVerts.reduce((count, id) => Math.max(count, id + 1), 0));
  for (const [corner, id] of triVerts.entries())
    vertProperties.set(vertices.subarray(3 * corner, 3 * corner + 3), 3 * id);
  const solid = new loaded.Manifold(new loaded.Mesh({ numProp: 3, vertProperties, triVerts }));
  const volume = solid.volume();
  solid.delete();
  return volume;
}
