import type { Vector3 } from "../core/math";
import type { Recorder, Undoable } from "../core/undoRedo";
import type { Decal } from "../objects/primitives/decals/decal";
import type { SnappedData } from "../objects/primitives/primitiveSquarePlane";
import type { Plugin } from "../scene/plugin/plugin";
import {
  applyScale,
  applyTranslation,
  captureDecalPlanes,
  captureStart,
  type DecalPlaneRecord,
  orientToSnappedSurface,
  releaseMovedDecals,
  reprojectDecalsAfterMove,
  rotateObjectsAboutPivot,
  type StartRecord,
  setPluginOrientation,
} from "./dragHelpers";
import {
  type GizmoHandleModel,
  GizmoHandleModelRotate,
  GizmoHandleModelScale,
  GizmoHandleModelSnappedPosition,
  GizmoHandleModelTranslate,
  GizmoHandleModelTranslatePlane,
} from "./handles/labelModels";

/** The decals before and after a drag, which are only known once they are needed. */
class DecalStep implements Undoable {
  private endDecals: readonly (Decal | null)[] | null = null;

  constructor(private readonly records: readonly DecalPlaneRecord[]) {}

  execute(): void {
    this.endDecals?.forEach((decal, i) => {
      this.records[i].plane.decal = decal;
    });
  }

  unexecute(): void {
    this.endDecals = this.records.map(({ plane }) => plane.decal);
    for (const { plane, startDecal } of this.records) plane.decal = startDecal;
  }
}

/** One drag of a transform handle: what the objects were like at its start, and what its moves do to them. */
export class TransformDrag {
  hasMoved = false;
  private records: readonly StartRecord[];
  private readonly decalPlanes: readonly DecalPlaneRecord[];
  private decalSurface: SnappedData | "keepTarget" | null = null;
  /** That of the first move, since the ring turns with the object. */
  private rotationAxis: Vector3 | null = null;

  /** Without objects, only the pivot is dragged. */
  constructor(
    objects: ReadonlySet<Plugin>,
    readonly startPivot: Vector3,
  ) {
    const isCarried = (object: Plugin) => object.findParent((ancestor) => objects.has(ancestor)) !== null;
    this.records = [...objects].filter((object) => !isCarried(object)).map(captureStart);
    this.decalPlanes = captureDecalPlanes(objects);
    releaseMovedDecals(this.decalPlanes);
  }

  /** The objects that are no longer selected stay where they are. */
  keepOnly(objects: ReadonlySet<Plugin>): void {
    this.records = this.records.filter(({ object }) => objects.has(object));
  }

  /** Returns the pivot's new position, or null for a model that leaves it in place. */
  move(model: GizmoHandleModel, isLocalSpace: boolean): Vector3 | null {
    const { records, startPivot } = this;
    this.hasMoved = true;
    releaseMovedDecals(this.decalPlanes); // the projection after an earlier drag may have finished meanwhile

    if (model instanceof GizmoHandleModelTranslate || model instanceof GizmoHandleModelTranslatePlane) {
      applyTranslation(records, model.translationVector);
      return model.translationVector.add(startPivot);
    }
    if (model instanceof GizmoHandleModelSnappedPosition) {
      applyTranslation(records, model.position.clone().sub(startPivot));
      if (isLocalSpace) this.turnOntoSurface(model);
      const { snappedObject: object, snappedObjectMatrix: matrix } = model;
      this.decalSurface = matrix && { object, matrix };
      return model.position;
    }
    if (model instanceof GizmoHandleModelRotate) {
      this.rotationAxis ??= model.axis;
      rotateObjectsAboutPivot(records, this.rotationAxis, model.value, startPivot);
    } else if (model instanceof GizmoHandleModelScale) {
      applyScale(records, model.getScaleValue());
    }
    this.decalSurface = "keepTarget";
    return null;
  }

  /** Resolves when the decals are in place again. Their step is recorded at once, beside those of the moved objects. */
  async finish(undoredo: Recorder): Promise<void> {
    const { decalPlanes } = this;
    if (!this.hasMoved) {
      for (const { plane, startDecal } of decalPlanes) plane.decal = startDecal;
      return;
    }
    if (undoredo && decalPlanes.length > 0) undoredo.do(new DecalStep(decalPlanes));
    return reprojectDecalsAfterMove(decalPlanes, this.decalSurface);
  }

  private turnOntoSurface(model: GizmoHandleModelSnappedPosition): void {
    const { snappedToPlane, snappedElement, snappedObjectMatrix, snappedType } = model;
    for (const record of this.records) {
      const orientation =
        snappedToPlane && snappedElement && snappedObjectMatrix
          ? orientToSnappedSurface(snappedElement, snappedObjectMatrix, record, snappedType)
          : record.startOrientation;
      setPluginOrientation(record.object, orientation);
    }
  }
}
