/*
 * Builds a flat rectangle, cropped and rounded as the settings say, and lets a decal on another
 * object's surface take its place. buildGeometry makes the rectangle, while getActiveGeometry
 * hands out the decal's mesh for as long as one is held. Decals come in through the setter, which
 * announces the change, or through holdDecal, which just moves the signal connection. A finished
 * drag makes the decal; sortDecals has to run before the tasks are submitted for its layer to be
 * current.
 */
import { Matrix4, Vector3 } from "../../core/math";
import { sceneObjects, sceneObjectsUiNames } from "../../core/model/sceneObjects";
import { Signal } from "../../core/signal";
import { Command, type Recorder } from "../../core/undoRedo";
import { createPlane } from "../../geometry/builders/plane";
import { UV_TYPE } from "../../geometry/geometry";
import type { QeltBufferGeometry } from "../../geometry/triangleArrays/bufferGeometry";
import { planarProject } from "../../geometry/uv/bufferProjections";
import type { MeshTask } from "../../scene/meshTask";
import type { Plugin, PluginError } from "../../scene/plugin/plugin";
import { PluginChangeType } from "../../scene/plugin/pluginEnums";
import type { RenderCollector } from "../../scene/sceneServices";
import { Decal, type DecalChange, DecalChangeType } from "./decals/decal";
import { WebAssemblyModuleDecals } from "./decals/decalsModule";
import { PrimitivePluginBaseClass } from "./primitivePluginBaseClass";
import {
  getRoundnessOptions,
  type PrimitiveSettingsChange,
  PrimitiveSettingsChangeType,
} from "./primitiveSettings";
import { SquarePlaneSettings } from "./squarePlaneSettings";

/** The object that a plane was snapped onto. */
export interface SnappedData {
  readonly object: Plugin | null;
  readonly matrix: Matrix4;
}

/** A rectangle that faces up. Snapped onto another object it holds a decal, which it shows in place of the rectangle. */
export class PrimitiveSquarePlane extends PrimitivePluginBaseClass<SquarePlaneSettings> {
  override type: string = sceneObjects.SQUARE_PLANE;
  override readonly sigError = new Signal<PluginError>();
  private heldDecal: Decal | null = null;

  constructor(
    settings = new SquarePlaneSettings(),
    name: string = sceneObjectsUiNames.SQUARE_PLANE,
    id?: string | null,
    instanceId?: string | null,
  ) {
    super(settings, name, id, instanceId);
  }

  protected buildGeometry(): QeltBufferGeometry {
    const { settings } = this;
    const { width, depth, cropSettings: crop } = settings;
    const geometry = createPlane({
      width: width * crop.width,
      depth: depth * crop.height,
      widthSegments: settings.widthSegments,
      depthSegments: settings.depthSegments,
      ...getRoundnessOptions(settings),
    });
    // Offset from the centre of the whole plane to the centre of the part that shows; crop.y
    // counts downwards, y upwards. For a 100 by 100 plane with a crop of x 0.5, y 0.5, width 0.5
    // and height 0.25, x is (0.5 - 0.25) * 100 = 25 and y is (0.375 - 0.5) * 100 = -12.5.
    const x = (crop.x - 0.5 * (1 - crop.width)) * width;
    const y = (0.5 * (1 - crop.height) - crop.y) * depth;
    // A side of zero length gives no axis to project the UVs along, and an offset whose square
    // overflows single precision could lead to values that aren't finite. Such planes keep the
    // centred rectangle.
    const canCrop = width * depth !== 0 && Number.isFinite(Math.fround(x * x + y * y));
    if (canCrop && !settings.hasDefaultCropSettings()) {
      // The part that shows keeps the place and the UVs that it has in the whole plane.
      geometry.applyMatrix(new Matrix4().makeTranslation(x, y, 0));
      // Runs after the move and over the full width and depth, so the part gets its share of the
      // UVs and not the whole range.
      planarProject(
        geometry,
        new Vector3(),
        new Vector3(width, 0, 0),
        new Vector3(0, depth, 0),
        UV_TYPE.TEXCOORD0,
      );
    }
    return geometry;
  }

  /** A decal keeps its shape when the plane is resized, cropped or rounded. */
  override onSettingsChange(change: PrimitiveSettingsChange): void {
    super.onSettingsChange(change);
    if (change.type === PrimitiveSettingsChangeType.DECAL_SETTING) this.decal?.recomputeDecalGeometry();
  }

  override copy(other: PrimitiveSquarePlane): void {
    super.copy(other);
    // Goes past the setter, so no changes are emitted here. The new decal still points at the
    // target of the original until replaceReferencesInCopies finds a copy of that target.
    if (other.decal) this.holdDecal(this.createDecalLike(other.decal, other.decal.object));
  }

  override replaceReferencesInCopies(originalToCopyMap: ReadonlyMap<Plugin, Plugin>): void {
    const copy = originalToCopyMap.get(this);
    const target = this.decal?.object && originalToCopyMap.get(this.decal.object);
    // A target that wasn't copied along isn't in the map, and the copy's decal stays on the
    // original one.
    if (copy instanceof PrimitiveSquarePlane && copy.decal && target) {
      copy.decal = copy.createDecalLike(copy.decal, target);
    }
  }

  private createDecalLike({ geometry, matrix }: Decal, target: Plugin | null): Decal {
    return new Decal(this, geometry.clone(), matrix, target);
  }

  // Decal

  get decal(): Decal | null {
    return this.heldDecal;
  }

  set decal(decal: Decal | null) {
    if (decal === this.heldDecal || (this.heldDecal && this.heldDecal.parent !== this)) return;
    this.holdDecal(decal);
    this.emitChange(PluginChangeType.DECAL_ADDED_OR_REMOVED);
    this.emitChange(PluginChangeType.GEOMETRY);
    this.emitChange(PluginChangeType.RENDERING_TYPE);
  }

  get decalLayer(): number {
    return this.decal ? this.decal.layer + 1 : 0;
  }

  private holdDecal(decal: Decal | null): void {
    // The old decal is disconnected first, so that later changes to it, while an undo step still
    // holds it, don't reach this plane.
    this.heldDecal?.sigChange.disconnect(this.changedDecalCb, this);
    this.heldDecal = decal;
    decal?.sigChange.connect(this.changedDecalCb, this);
  }

  private changedDecalCb({ type }: DecalChange): void {
    this.emitChange(type === DecalChangeType.GEOMETRY ? PluginChangeType.GEOMETRY : PluginChangeType.DEFAULT);
  }

  /** Ends a drag: lays the plane onto what it was snapped to, if anything. `startDecal` is what an undo brings back. */
  async onDecalTransformEnd(
    snapped: SnappedData | null | undefined,
    startDecal: Decal | null,
    undoredo: Recorder = null,
  ): Promise<void> {
    let endDecal: Decal | null = null;
    if (snapped) {
      // Snapped onto a decal, it lands on the surface beneath.
      const { matrix, object } =
        (snapped.object instanceof PrimitiveSquarePlane && snapped.object.decal) || snapped;
      // Awaited first, because the decal's geometry is read right after it is built.
      await WebAssemblyModuleDecals.get();
      const decal = new Decal(this, null, matrix, object);
      // A decal that catches no surface is dropped, and the plane shows its rectangle.
      if (!decal.geometry.isEmpty()) endDecal = decal;
    }
    // A decal built here is never the one passed in, so this stops when both are null.
    if (startDecal === endDecal) return;
    const setDecal = (decal: Decal | null) => {
      this.decal = decal;
    };
    if (undoredo) undoredo.do(new Command(this, setDecal, [endDecal], setDecal, [startDecal]));
    else setDecal(endDecal);
  }

  override sortDecals(decalMap: Map<Plugin, number>): void {
    const { decal } = this;
    if (decal?.object) {
      // The map holds the next free layer of an object: the first decal on it gets 0 and leaves 1,
      // the next gets 1 and leaves 2.
      decal.layer = decalMap.get(decal.object) ?? 0;
      decalMap.set(decal.object, decal.layer + 1);
    }
    super.sortDecals(decalMap);
  }

  override async waitTillReady(): Promise<void> {
    await this.decal?.waitTillReady();
  }

  override getActiveGeometry(): QeltBufferGeometry {
    return this.decal?.geometry ?? this.geometry;
  }

  // The joints of a decal are those of its target.

  override copyJointsOnDuplicate(): boolean {
    return false;
  }

  override isUsingJoints(): boolean {
    return this.skinJoints.length > 0 && this.geometry.hasJointData();
  }

  protected override submitTask(scene: RenderCollector, task: MeshTask): void {
    task.decalLayer = this.decalLayer;
    if (task.geometry.hasJointData()) {
      // Joint matrices replace the world matrix, so they have to carry the additional one.
      const matrices = this.getJointMatrices(scene.options?.sceneTransform);
      for (const matrix of matrices ?? []) matrix.multiply(this.additionalMatrix);
      task.jointMatrices = matrices;
    }
    super.submitTask(scene, task);
  }
}
