import { SettingsType } from "../../core/enums";
import type { Expression } from "../../expressions/expression";
import { PluginSettings } from "../plugin/pluginSettings";
import {
  CameraSettingsAspectRatio,
  CameraSettingsPreview,
  CameraSettingsTurntable,
} from "./cameraNavigationSettings";
import type { CameraSettingsGroup } from "./cameraSettingsGroup";
import {
  CameraSettingsDepthOfField,
  CameraSettingsPerspective,
  SafeFrameSettings,
} from "./cameraSettingsGroups";

/** Projections, by their stored codes. */
export const CameraType = {
  /** Only used by settings that haven't been filled yet. */
  UNKNOWN: 0,
  PERSPECTIVE: 1,
  ORTHOGRAPHIC: 2,
} as const;
export type CameraType = (typeof CameraType)[keyof typeof CameraType];

const GROUPS = [
  "previewControls",
  "previewTurntable",
  "perspective",
  "depthOfField",
  "safeFrame",
  "aspectRatio",
] as const;

/**
 * All settings that a camera returns or accepts at once. The camera stores no such object; only the groups emit.
 * The clipping planes and the orthographic size aren't part of it.
 */
export class CameraSettings extends PluginSettings {
  cameraType: CameraType = CameraType.UNKNOWN;
  readonly previewControls = new CameraSettingsPreview();
  readonly previewTurntable = new CameraSettingsTurntable();
  readonly perspective = new CameraSettingsPerspective();
  readonly depthOfField = new CameraSettingsDepthOfField();
  readonly safeFrame = new SafeFrameSettings();
  readonly aspectRatio = new CameraSettingsAspectRatio();

  getExpressions(): Expression[] {
    return [...this.perspective.getExpressions(), ...this.aspectRatio.getExpressions()];
  }

  /** A camera gives the context to its own groups. */
  setContext(_context: unknown): this {
    return this;
  }

  /** Settings that only carry values into others need no formulas. */
  override setType(type: SettingsType): this {
    if (type === SettingsType.SET__DATA_TRANSFER) this.dispose();
    return super.setType(type);
  }

  clone(): CameraSettings {
    const clone = new CameraSettings();
    clone.copy(this);
    return clone;
  }

  copy(other: CameraSettings): void {
    this.cameraType = other.cameraType;
    for (const name of GROUPS) (this[name] as CameraSettingsGroup).copy(other[name]);
  }

  equals(other: CameraSettings): boolean {
    return (
      this.cameraType === other.cameraType &&
      GROUPS.every((name) => (this[name] as CameraSettingsGroup).equals(other[name]))
    );
  }

  dispose(): void {
    for (const expression of this.getExpressions()) expression.dispose();
  }
}
