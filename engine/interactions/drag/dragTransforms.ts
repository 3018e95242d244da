import type { Quaternion, Vector3 } from "../../core/math";
import type { Plugin } from "../../scene/plugin/plugin";

/** The pose that a drag asks of one object, in the space of the object's parent. */
export interface DragTransform {
  /** The point under the pointer, or the grab point. */
  readonly position: Vector3;
  /** The same point, shifted by the offset that the object had from it at the start. */
  readonly positionKeepOffset: Vector3;
  readonly orientation: Quaternion;
  readonly scale: Vector3;
}

/** The poses of one step of a drag. An object joins the drag when an action first asks for its pose. */
export class DragTransforms {
  private readonly transforms = new Map<Plugin, DragTransform>();

  constructor(private readonly initObject?: (object: Plugin) => void) {}

  add(object: Plugin, transform: DragTransform): void {
    this.transforms.set(object, transform);
  }

  /** An object that only now joins the drag gets its current pose. */
  get(object: Plugin): DragTransform | undefined {
    const transform = this.transforms.get(object);
    if (transform !== undefined || this.initObject === undefined) return transform;
    this.initObject(object);
    return (
      this.transforms.get(object) ?? {
        position: object.getPosition(),
        positionKeepOffset: object.getPosition(),
        orientation: object.getQuaternion(),
        scale: object.getScale(),
      }
    );
  }
}
