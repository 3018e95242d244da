import type { Quaternion, Vector3 } from "../../core/math";
import type { Plugin } from "../../scene/plugin/plugin";
import { getWorldPosition } from "../objectLists";
import { DragTransforms } from "./dragTransforms";

/** An object's pose when it joined a drag; rotation and scale are local. */
export interface DragStart {
  readonly startObjectPositionWorld: Vector3;
  readonly startOrientation: Quaternion;
  readonly startScale: Vector3;
}

export interface DragMove {
  /** The object that the gesture began on. */
  readonly object: Plugin;
  readonly transforms: DragTransforms;
}

/** Where a drag leads an object. The points are in world coordinates. */
interface DragGoal {
  readonly point: Vector3;
  readonly offset: Vector3;
  readonly orientation: Quaternion;
}

/** The course of a gesture: `dragStart`, then `drag` at the start, on each move and at the end, then `dragEnd`. */
export abstract class DragHelper<Start extends DragStart> {
  draggedObject: Plugin | null = null;
  protected readonly draggedInfo = new Map<Plugin, Start>();

  dragStart(object: Plugin): void {
    this.draggedInfo.clear();
    this.draggedObject = object;
  }

  /** Returns whether an object was being dragged. */
  dragEnd(): boolean {
    const wasDragging = this.draggedObject !== null;
    this.draggedInfo.clear();
    this.draggedObject = null;
    return wasDragging;
  }

  protected move(
    initObject: (object: Plugin) => void,
    getGoal: (start: Start) => DragGoal,
  ): DragMove | undefined {
    if (this.draggedObject === null) return undefined;
    const addPose = (object: Plugin, start: Start) => {
      const { point, offset, orientation } = getGoal(start);
      const toParent = object.getParentMatrix().invert();
      transforms.add(object, {
        position: point.clone().applyMatrix4(toParent),
        positionKeepOffset: point.clone().add(offset).applyMatrix4(toParent),
        orientation,
        scale: start.startScale.clone(),
      });
    };
    // The start and the first move are reported before the same frame: an object that joins with the one follows the other.
    const transforms = new DragTransforms((object) => {
      const start = this.draggedInfo.get(object);
      if (start) addPose(object, start);
      else initObject(object);
    });
    for (const [object, start] of this.draggedInfo) addPose(object, start);
    return { object: this.draggedObject, transforms };
  }
}

export function getDragStart(object: Plugin): DragStart {
  return {
    startObjectPositionWorld: getWorldPosition(object),
    startOrientation: object.getQuaternion(),
    startScale: object.getScale(),
  };
}
