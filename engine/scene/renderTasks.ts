import type { Matrix4, Vector3, Vector4 } from "../core/math";
import type { Geometry } from "../geometry/geometry";
import type { Selection } from "./selection/selection";

// What objects hand to a render scene besides meshes. All but selection tasks are kept by reference for the frame.

/** A selection to highlight. */
export interface SelectionTask {
  readonly selection: Selection;
  readonly color: Vector4;
  /** The mesh and the world matrix of selected faces, edges and vertices; whole objects need neither. */
  readonly parentGeometry?: Geometry | null;
  readonly parentTransform?: Matrix4 | null;
  /** Fills the selected objects instead of outlining them. */
  readonly overlay?: boolean;
  /** Of the outline; 0.1 by default. */
  readonly weight?: number;
}

/** The light-map values at which a baked shadow is full and at which it ends. */
export interface ShadowLevels {
  readonly blackPoint: number;
  readonly whitePoint: number;
}

interface SpriteColor {
  readonly r: number;
  readonly g: number;
  readonly b: number;
}

export interface SpritePoint {
  readonly position: Vector3;
  readonly color: SpriteColor;
  readonly size: number;
  readonly round: boolean;
}

export interface SpriteLine {
  readonly v0: Vector3;
  readonly v1: Vector3;
  /** Applies to both ends. */
  readonly parentMatrix: Matrix4 | null;
  readonly width: number;
  readonly color: SpriteColor;
  readonly depthTest: boolean;
}

/** What the renderer reads of a cloud of gaussian splats. */
export interface DrawnSplats {
  readonly numSplats: number;
  /** Three numbers for each splat. */
  readonly positions: Float32Array;
  /** The natural logarithms of the extents along a splat's own axes. */
  readonly scales: Float32Array;
  /** Quaternions in the order w, x, y, z. */
  readonly rotations: Float32Array;
  /** RGBA bytes. */
  readonly colors: Uint8Array;
}

export interface GaussianSplatTask {
  readonly worldMatrix: Matrix4;
  readonly splatData: DrawnSplats | null;
  /** The key of the cloud's GPU data, which is rebuilt when the version changes. */
  readonly objectId: string;
  readonly dataVersion: number;
  /** Draws the cloud as points. */
  readonly editMode: boolean;
}
