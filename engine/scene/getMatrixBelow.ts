import { Matrix4 } from "../core/math";
import type { Plugin } from "./plugin";
import { readLocalMatrix } from "./pluginMatrices";

/** The object's matrix below the given one of its parent; a new matrix, which render tasks can keep. */
export function getMatrixBelow(parentMatrix: Matrix4, object: Plugin): Matrix4 {
  return new Matrix4().multiplyMatrices(parentMatrix, readLocalMatrix(object));
}
