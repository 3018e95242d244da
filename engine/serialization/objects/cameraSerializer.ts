/*
 * Saves and loads cameras through the field table, and checks their transform both ways. Saving
 * only warns about bad numbers and leaves the camera as it is, while loading also replaces them
 * with usable defaults. The check comes last on loading, since it looks at values that the earlier
 * steps restore.
 */
import { Quaternion, Vector3 } from "../../core/math";
import { Camera } from "../../scene/cameras/camera";
import type { FileStatisticsTracker } from "../data/fileStatisticsTracker";
import { readFields, writeFields } from "../records/fieldTable";
import {
  deserializeLibraryObject,
  type LibraryObjectNode,
  serializeLibraryObject,
} from "../records/libraryObjectNode";
import { LibraryObjectSerializer, type SerializedObject } from "../serializer";
import { CAMERA_FIELDS } from "./cameraFields";

const MAX_MAGNITUDE = 1e10;

interface TransformCheck {
  readonly name: string;
  getValues(camera: Camera): readonly unknown[];
  reset(camera: Camera): void;
}

/**
 * A new quaternion is the identity, meaning no rotation. Both the quaternion and the Euler check
 * use this reset.
 */
const resetOrientation = (camera: Camera) => camera.setOrientation(new Quaternion());

const TRANSFORM_CHECKS: readonly TransformCheck[] = [
  {
    name: "position",
    getValues: (camera) => camera.getPosition().toArray(),
    reset: (camera) => camera.setPosition(new Vector3(300, 200, 100)),
  },
  { name: "orientation", getValues: (camera) => camera.getQuaternion().toArray(), reset: resetOrientation },
  { name: "euler", getValues: (camera) => camera.getEuler().toArray().slice(0, 3), reset: resetOrientation },
  {
    name: "scale",
    getValues: (camera) => camera.getScale().toArray(),
    reset: (camera) => camera.setScale(new Vector3(1, 1, 1)),
  },
  {
    name: "target distance",
    // A distance of 0 is turned into NaN so that it fails the check, which would otherwise accept
    // it.
    getValues: (camera) => [camera.getTargetDistance() || Number.NaN],
    reset: (camera) => camera.setTargetDistance(100),
  },
];

export class CameraSerializer extends LibraryObjectSerializer<Camera> {
  static isNumberGood(value: unknown): boolean {
    // NaN fails because comparing it gives false, and infinities exceed the limit. The limit
    // itself is excluded: 9e9 passes, 1e10 and -1e10 don't.
    return typeof value === "number" && Math.abs(value) < MAX_MAGNITUDE;
  }

  serialize(_tracker: FileStatisticsTracker, camera: Camera): SerializedObject<LibraryObjectNode> {
    this.checkValidTransform(camera, false);
    const node = serializeLibraryObject(camera);
    node.settings = [writeFields(CAMERA_FIELDS, camera)];
    return { node, binaryDependencies: [] };
  }

  deserialize(node: LibraryObjectNode, camera: Camera): void {
    deserializeLibraryObject(camera, node);
    // Accepts both a list and a bare record: `[[r]]` and `[r]` both flatten to `[r]`. Missing
    // settings give undefined.
    const [record] = [node.settings].flat();
    readFields(CAMERA_FIELDS, record, camera);
    this.checkValidTransform(camera, true);
  }

  makeInstance(id: string, _settings?: unknown, instanceId?: string | null): Camera {
    return new Camera(id, instanceId);
  }

  /** Warns of values that can't be stored or rendered and, with `fix`, resets them. */
  checkValidTransform(camera: Camera, fix: boolean): void {
    const failed = TRANSFORM_CHECKS.filter(
      (check) => !check.getValues(camera).every(CameraSerializer.isNumberGood),
    );
    if (failed.length === 0) return;
    if (fix) for (const check of failed) check.reset(camera);
    const names = failed.map(({ name }) => name).join(", ");
    const text = `"${camera.getName()}" has invalid values in: ${names}${fix ? ". Resetting those values." : ""}`;
    // Without a handler the warning is dropped, but the resets above have still been made.
    this.warningNotification?.({ title: "Camera saving", text });
  }
}
