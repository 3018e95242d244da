import type { Matrix4 } from "../../core/math";
import type { Plugin } from "../plugin/plugin";

/** What ties the vertices of a skinned mesh to the object that moves them. */
export class SkinJoint {
  constructor(
    public name: string,
    public joint: Plugin | null,
    /** From the space of the mesh to that of the joint at rest. */
    readonly inverseBindMatrix: Matrix4,
  ) {}

  clone(): SkinJoint {
    return new SkinJoint(this.name, this.joint, this.inverseBindMatrix.clone());
  }

  copy(other: SkinJoint): void {
    this.name = other.name;
    this.joint = other.joint;
    this.inverseBindMatrix.copy(other.inverseBindMatrix);
  }
}
