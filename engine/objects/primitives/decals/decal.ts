import { Matrix4 } from "../../../core/math";
import { Signal } from "../../../core/signal";
import { QeltBufferGeometry } from "../../../geometry/triangleArrays/bufferGeometry";
import type { Plugin } from "../../../scene/plugin/plugin";
import type { PrimitiveSquarePlane } from "../primitiveSquarePlane";
import { computeDecalGeometry } from "./decalGeometry";
import { WebAssemblyModuleDecals } from "./decalsModule";

export const DecalChangeType = {
  GEOMETRY: 0,
  /** The matrix, the target or the layer changed. */
  SETTINGS: 1,
} as const;
export type DecalChangeType = (typeof DecalChangeType)[keyof typeof DecalChangeType];

export interface DecalChange {
  readonly self: Decal;
  readonly type: DecalChangeType;
}

/** The part of another object's surface that lies under a plane, lifted a little and given the plane's UVs. */
export class Decal {
  readonly sigChange = new Signal<DecalChange>();
  /** In the same space as the plane's rectangle: before its additional matrix. */
  readonly geometry: QeltBufferGeometry;
  private readonly surfaceMatrix: Matrix4;
  private target: Plugin | null;
  private stackLayer: number;
  private pendingRecompute: Promise<void> | null = null;

  /** Computes the geometry unless it is given. */
  constructor(
    readonly parent: PrimitiveSquarePlane,
    geometry?: QeltBufferGeometry | null,
    matrix?: Matrix4 | null,
    object: Plugin | null = null,
    layer = 0,
  ) {
    this.geometry = geometry ?? new QeltBufferGeometry();
    this.surfaceMatrix = matrix?.clone() ?? new Matrix4();
    this.target = object;
    this.stackLayer = Math.max(layer, 0);
    if (this.geometry.isEmpty()) computeDecalGeometry(this);
    this.geometry.sigChange.connect(() => this.emit(DecalChangeType.GEOMETRY));
  }

  clone(): Decal {
    return new Decal(this.parent, this.geometry.clone(), this.surfaceMatrix, this.target, this.stackLayer);
  }

  /** The target. Another one leaves the geometry as it is. */
  get object(): Plugin | null {
    return this.target;
  }

  set object(object: Plugin | null) {
    if (object === this.target) return;
    this.target = object;
    this.emit(DecalChangeType.SETTINGS);
  }

  /** The space in which the geometry was computed: the world for a rigid target, its own for a skinned one. */
  get matrix(): Matrix4 {
    return this.surfaceMatrix.clone();
  }

  set matrix(matrix: Matrix4) {
    if (matrix.equals(this.surfaceMatrix)) return;
    this.surfaceMatrix.copy(matrix);
    this.emit(DecalChangeType.SETTINGS);
  }

  /** The place among the decals on one target, 0 at the bottom. */
  get layer(): number {
    return this.stackLayer;
  }

  set layer(layer: number) {
    if (layer === this.stackLayer) return;
    this.stackLayer = layer;
    this.emit(DecalChangeType.SETTINGS);
    this.recomputeDecalGeometry();
  }

  recomputeDecalGeometry(): void {
    computeDecalGeometry(this);
  }

  /** Loads the decals module and then computes the geometry again. */
  recomputeWhenLoaded(): void {
    this.pendingRecompute ??= WebAssemblyModuleDecals.get()
      .then(() => this.recomputeDecalGeometry())
      .catch((error) => {
        console.error("Failed to compute a decal:", error);
        this.parent.sigError.emit({ self: this.parent, text: "The decal could not be computed.", error });
      })
      .finally(() => {
        this.pendingRecompute = null;
      });
  }

  async waitTillReady(): Promise<void> {
    await this.pendingRecompute;
  }

  /** Moves a geometry that is in the space of `matrix`; the argument leads from the world to where it belongs. */
  transformGeometry(worldToDecal: Matrix4): void {
    this.geometry.applyMatrix(worldToDecal.clone().multiply(this.surfaceMatrix));
  }

  private emit(type: DecalChangeType): void {
    this.sigChange.emit({ self: this, type });
  }
}
