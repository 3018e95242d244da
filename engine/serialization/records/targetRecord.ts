import { Quaternion, Vector3 } from "../../core/math";
import { getLookQuaternion } from "../../core/math/mathHelpers";
import type { PluginTarget } from "../../scene/handles/pluginTarget";
import type { Plugin } from "../../scene/plugin/plugin";
import { getRequired } from "./getRequired";
import { deserializeVector3, type StoredVector3 } from "./valueEncodings";

/** The part of a settings record that holds the target of a camera or a light. */
export interface TargetRecord {
  /** Missing in the oldest layout. */
  readonly version?: number;
  readonly targetDistance?: number;
  /** The oldest layout: a pose of its own, relative to that of the object. */
  readonly targetable?: {
    readonly position: StoredVector3;
    readonly target: StoredVector3;
    readonly upVector: StoredVector3;
  };
}

/** From looking along x, with z up, to looking along -z, with y up. */
const TO_OWN_AXES = new Quaternion(0.5, -0.5, -0.5, 0.5);

/** Aims the object, whose transform has been read. Without a distance the target stays where it is. */
export function deserializeTarget(
  object: Plugin & { getTargetPoint(): PluginTarget },
  record: TargetRecord,
): void {
  const { targetDistance } = record;
  if (!record.version)
    object.getTargetPoint().setDistance(applyPose(object, getRequired(record, "targetable")));
  else if (Number.isFinite(targetDistance)) object.getTargetPoint().setDistance(targetDistance as number);
}

/** Copies the pose to the object and returns the distance of the target. */
function applyPose(object: Plugin, targetable: NonNullable<TargetRecord["targetable"]>): number {
  const [position, target, up] = [targetable.position, targetable.target, targetable.upVector].map((stored) =>
    deserializeVector3(new Vector3(), stored),
  );
  const distance = target.distanceTo(position);
  const orientation = object.getQuaternion();
  const look = getLookQuaternion(target.sub(position), up);
  object.setOrientation(look.premultiply(orientation).multiply(TO_OWN_AXES));
  object.setPosition(position.applyQuaternion(orientation).add(object.getPosition()));
  return distance;
}
