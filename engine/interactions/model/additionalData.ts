import type { Vector3 } from "../../core/math";
import type { InterpolationType } from "../../core/math/interpolation";
import type { Expression } from "../../expressions/expression";
import type { TypedExpression } from "../../expressions/typedExpression";
import type { Plugin } from "../../scene/plugin/plugin";
import type { ConditionOperator, HighlightType, LookAtTrackAxis, LookAtUpAxis } from "./interactionTypes";
import type { ObjectReference } from "./objectReference";

// The settings of actions and conditions besides their target. Which fields a part has depends on its type.

/** "None" is the object's base rotation; "Trigger" is resolved when the action runs. */
export type LookAtTarget = "View" | "Pointer" | "None" | "Trigger" | Plugin;

export interface HighlightSettings {
  type: HighlightType;
  color: Vector3;
  opacity: number;
  weight: number;
}

export interface LinkData {
  link: string;
  /** Uses the project's own link in place of `link`. */
  currentProject: boolean;
  /** Adds the id of the current configuration to the project's link. */
  currentSceneConfiguration: boolean;
  /** Adds a query parameter for each configurator choice. */
  appendParams: boolean;
  newTab: boolean;
}

export interface ScreenshotData {
  customResolution: boolean;
  /** In pixels; -1 derives the size from the canvas. */
  resolutionWidth: number;
  resolutionHeight: number;
  transparentBackground: boolean;
}

/** The texture slots that take an uploaded image. */
export interface UploadData {
  color: boolean;
  opacity: boolean;
  emission: boolean;
}

/** The items that settings refer to. */
export interface ItemReferences {
  child?: ObjectReference;
  material?: ObjectReference;
  transformation?: ObjectReference;
  /** What a floating interface is placed next to. */
  relativeTo?: ObjectReference;
}

export interface ActionData extends ItemReferences, Partial<LinkData>, Partial<ScreenshotData> {
  autoHide?: boolean;
  /** In seconds. */
  duration?: TypedExpression<number>;
  interpolationType?: InterpolationType;
  pointerPivotKeepOffset?: boolean;
  lookAtTarget?: LookAtTarget;
  lookAtTrackAxis?: LookAtTrackAxis;
  lookAtUpAxis?: LookAtUpAxis;
  billboard?: boolean;
  /** Highlights and uploads share these two names: see `HighlightSettings` and `UploadData`. */
  color?: Vector3 | boolean;
  opacity?: number | boolean;
  emission?: boolean;
  type?: HighlightType;
  weight?: number;
  repeat?: boolean;
  volume?: number;
  expression?: Expression;
}

export interface ConditionData extends ItemReferences {
  /** False asks for the absence of the named play state. */
  metConditionType?: boolean;
  lookat?: ObjectReference;
  operator?: ConditionOperator;
  /** In CSS pixels. */
  size?: number;
  /** The formula of an expression condition as it was loaded. */
  input?: string;
}

export function getMetConditionType(data: ConditionData): boolean | undefined {
  return data.metConditionType;
}
