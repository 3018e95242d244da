import { sceneObjects } from "../core/model/sceneObjects";
import type { Plugin } from "../scene/plugin/plugin";
import { NurbsObject } from "./cad/nurbsObject";

/** The kinds whose meshes need a file parsed or a module loaded. */
const BUILT_LATER: ReadonlySet<string> = new Set([
  sceneObjects.TEXT3D,
  sceneObjects.SVG_OBJECT,
  sceneObjects.SQUARE_PLANE,
  sceneObjects.BOOLEAN_OPERATOR,
  sceneObjects.SIMPLIFY,
]);

/** Resolves once the objects can be measured and baked. It never rejects: they report their own failures. */
export async function waitForMeshes(objects: readonly Plugin[]): Promise<void> {
  const waitForMesh = (object: Plugin) => {
    if (object instanceof NurbsObject) return object.waitForFirstMesh();
    return BUILT_LATER.has(object.type) ? object.waitTillReady() : [];
  };
  await Promise.allSettled(objects.flatMap(waitForMesh));
}
