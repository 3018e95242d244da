import { Euler, Quaternion, Vector3 } from "../../core/math";
import { getLookQuaternion, toRad } from "../../core/math/mathHelpers";
import { ExportObjectData } from "../plugin/exportObjectData";
import type { Camera } from "./camera";
import { CameraType } from "./cameraSettings";

interface ClippingPlanes {
  readonly zNear: number;
  readonly zFar: number;
}

export interface ExportPerspective extends ClippingPlanes {
  readonly aspectRatio: number;
  /** The vertical field of view in radians. */
  readonly yFov: number;
}

/** The whole width and height of the view. */
export interface ExportOrthographic extends ClippingPlanes {
  readonly xMag: number;
  readonly yMag: number;
}

const LOOK_ALONG_NEGATIVE_Z = new Quaternion().setFromEuler(new Euler(Math.PI / 2, -Math.PI / 2, 0));

/** A camera that looks along its x axis, with z up. Only the settings of its own type are there. */
export class ExportCameraData extends ExportObjectData {
  constructor(
    boundCameraId: string,
    public type: "perspective" | "orthographic",
    name: string,
    public perspectiveSettings: ExportPerspective | null,
    public orthographicSettings: ExportOrthographic | null,
    position?: Vector3,
    orientation?: Quaternion,
    scale?: Vector3,
    public targetDistance = 0.1,
    parent?: number,
  ) {
    super(boundCameraId, name, position, orientation, scale, parent);
  }

  isPerspective(): boolean {
    return this.type === "perspective";
  }

  isOrthographic(): boolean {
    return this.type === "orthographic";
  }

  /** The clone is a root. */
  clone(): ExportCameraData {
    return new ExportCameraData(this.boundLoId, this.type, this.name, null, null).copy(this);
  }

  copy(source: ExportCameraData): this {
    this.type = source.type;
    this.perspectiveSettings = source.perspectiveSettings;
    this.orthographicSettings = source.orthographicSettings;
    this.targetDistance = source.targetDistance;
    return this.copyNameAndTransform(source);
  }

  override isEmpty(): boolean {
    return false;
  }

  /** Afterwards the camera looks along its negative z axis with y up, as those of glTF and USD do. */
  rotateUpVectorToY(): void {
    this.quaternion.multiply(LOOK_ALONG_NEGATIVE_Z);
  }
}

export function createExportCameraData(camera: Camera): ExportCameraData {
  const { clipNear: zNear, clipFar: zFar } = camera.settingsCommon;
  const { cameraAspect: aspectRatio } = camera.settingsAspectRatio;
  const isOrthographic = camera.cameraType === CameraType.ORTHOGRAPHIC;
  const yFov = toRad(camera.settingsPerspective.fov);
  const yMag = 2 * camera.settingsOrthographic.heightHalf;
  const look = new Vector3(0, 0, -1).applyQuaternion(camera.quaternion);
  const up = new Vector3(0, 1, 0).applyQuaternion(camera.quaternion);
  return new ExportCameraData(
    camera.getDatabaseId(),
    isOrthographic ? "orthographic" : "perspective",
    camera.getName(),
    camera.cameraType === CameraType.PERSPECTIVE ? { aspectRatio, zNear, zFar, yFov } : null,
    isOrthographic ? { zNear, zFar, xMag: yMag * aspectRatio, yMag } : null,
    camera.getPosition(),
    getLookQuaternion(look, up),
    undefined,
    camera.getTargetDistance(),
  );
}
