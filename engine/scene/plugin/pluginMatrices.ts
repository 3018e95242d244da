import { Matrix4, Vector3 } from "../../core/math";
import type { Plugin } from "./plugin";
import { POSITION, readVector, SCALE } from "./transformVectors";

/** An object's cached matrices. The versions show whether they are still valid. */
export interface MatrixCache {
  readonly local: Matrix4;
  readonly world: Matrix4;
  isLocalValid: boolean;
  /** Differs for every content of any world matrix. */
  worldVersion: number;
  /** The version of the parent's world matrix that went into this one: 0 without a parent. */
  parentVersion: number;
  /** Where the object was last drawn. */
  drawn: Matrix4 | null;
  /** The object has moved since. */
  isDrawnStale: boolean;
}

const NONE = -1;
let lastVersion = 0;
const position = new Vector3();
const scale = new Vector3();
const product = new Matrix4();

/** The local matrix itself: not to be changed, and only valid until the object moves. */
export function readLocalMatrix(plugin: Plugin): Matrix4 {
  return updateLocal(plugin).local;
}

/** The product of the local matrices from the root down: not to be changed, and only valid until something moves. */
export function readWorldMatrix(plugin: Plugin): Matrix4 {
  return updateWorld(plugin).world;
}

/**
 * Where the object is drawn below the given matrix of its parent. Render tasks keep the result, so it only changes once
 * the object itself has moved; below another parent matrix the object gets a new one. It allocates nothing per frame.
 */
export function getMatrixBelow(parentMatrix: Matrix4, plugin: Plugin): Matrix4 {
  const matrices = updateLocal(plugin);
  product.multiplyMatrices(parentMatrix, matrices.local);
  if (matrices.drawn !== null && matrices.isDrawnStale) matrices.drawn.copy(product);
  else if (!matrices.drawn?.equals(product)) matrices.drawn = product.clone();
  matrices.isDrawnStale = false;
  return matrices.drawn;
}

function updateLocal(plugin: Plugin): MatrixCache {
  plugin.matrices ??= {
    local: new Matrix4(),
    world: new Matrix4(),
    isLocalValid: false,
    worldVersion: NONE,
    parentVersion: NONE,
    drawn: null,
    isDrawnStale: false,
  };
  const { matrices } = plugin;
  if (!matrices.isLocalValid) {
    const { x, y, z } = readVector(plugin, POSITION);
    const factors = readVector(plugin, SCALE);
    position.set(x.value, y.value, z.value);
    scale.set(factors.x.value, factors.y.value, factors.z.value);
    matrices.local.compose(position, plugin.quaternion, scale);
    matrices.isLocalValid = true;
    matrices.isDrawnStale = true;
    matrices.parentVersion = NONE;
  }
  return matrices;
}

function updateWorld(plugin: Plugin): MatrixCache {
  const parent = plugin.parent === null ? null : updateWorld(plugin.parent);
  const matrices = updateLocal(plugin);
  const parentVersion = parent?.worldVersion ?? 0;
  if (matrices.parentVersion !== parentVersion) {
    if (parent === null) matrices.world.copy(matrices.local);
    else matrices.world.multiplyMatrices(parent.world, matrices.local);
    matrices.parentVersion = parentVersion;
    matrices.worldVersion = ++lastVersion;
  }
  return matrices;
}
