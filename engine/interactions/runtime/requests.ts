import type { InterpolationType } from "../../core/math/interpolation";
import type { QeltEvent } from "../../core/model/qeltEvent";
import type { MaterialPBR } from "../../materials/materialPbr";
import type { Camera } from "../../scene/cameras/camera";
import type { Plugin } from "../../scene/plugin/plugin";
import type { AnimatedTexture } from "../../textures/animated/animatedTexture";
import type { QeltTexture } from "../../textures/qeltTexture";
import type { Sound } from "../../textures/sound";
import type { UserInterface } from "../../ui/model/userInterface";
import type { Animation } from "../animation/animation";
import type { HighlightSettings, UploadData } from "../model/additionalData";
import type { InteractionAction } from "../model/interactionAction";
import type { ObjectReference } from "../model/objectReference";
import type { ObjectOrSelection } from "../objectLists";
import type { LookAtOptions } from "../transitions/lookAtController";
import type { TransformationState } from "../transitions/transformationState";

// What actions ask of the rest of the engine, through the signals of `InteractionLibrary`. Durations are in seconds.

export type PlaybackAction = "PLAY" | "STOP" | "PAUSE";

export interface AnimationRequest {
  readonly a: Animation;
  readonly action: PlaybackAction;
}

export interface TextureAnimationRequest {
  readonly a: AnimatedTexture;
  readonly action: PlaybackAction;
  readonly repeat?: boolean;
}

export interface SoundRequest {
  readonly s: Sound;
  readonly action: PlaybackAction;
  readonly volume?: number;
  readonly repeat?: boolean;
}

export interface Timing {
  readonly duration: number;
  readonly interpolationType: InterpolationType;
}

export interface TransformStateRequest extends Timing {
  readonly object: ObjectOrSelection;
  /** Null returns the objects to their base pose. */
  readonly state: TransformationState | null;
  /** What the target "Trigger" of the state stands for. */
  readonly triggerObject?: Plugin | null;
}

export interface LookAtRequest extends LookAtOptions {
  readonly object: ObjectOrSelection;
}

export interface CameraRequest extends Timing {
  readonly plugin: Camera;
}

export interface ScreenshotRequest {
  readonly transparent: boolean;
  /** The current view when missing. */
  readonly camera?: Camera;
  /** In pixels; -1 derives a size from the canvas. */
  readonly resolution?: { readonly w: number; readonly h: number };
}

export interface UiRequest {
  readonly object: UserInterface;
  readonly key: string;
  readonly value: boolean;
  readonly relativeTo?: ObjectReference;
  readonly autoHide?: boolean;
}

export interface HighlightRequest {
  /** Every object of the scene when missing. */
  readonly object?: ObjectOrSelection;
  readonly add: boolean;
  readonly settings: HighlightSettings;
}

export interface SendEventRequest {
  readonly name: string;
  readonly event: QeltEvent;
}

export interface SetVariableRequest {
  readonly name: string;
  readonly input: string;
  readonly trigger: Plugin | null | undefined;
  readonly self: InteractionAction;
}

/** Filled in by the listener. */
export interface ShareableStateData {
  state?: object;
  projectId?: string | null;
}

export interface UploadResult extends UploadData {
  readonly m: MaterialPBR;
  readonly t: QeltTexture;
}

export type PickedImage = File | { readonly blob: Blob; readonly name: string } | null | undefined;

/** A step that a browser allows only in response to a user gesture. */
export type PopupRequest =
  | { readonly type: "OPEN_LINK"; readonly url: URL }
  | {
      readonly type: "UPLOAD_IMAGE";
      /** Makes a texture of the file and applies it. Resolves to no texture when the file is unusable. */
      readonly processFileCb: (file: PickedImage) => Promise<UploadResult | undefined>;
    };
