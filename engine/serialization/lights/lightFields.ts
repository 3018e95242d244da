/*
 * Defines the fields from which the stored settings of lights are put together. A field pairs a
 * key with a writer and, where something has to be restored, a reader; both get the settings and
 * also the light, for what lies outside the settings. Readers treat a missing value in two ways:
 * those that use getRequired throw, the others leave the default in place.
 */
import { Vector3 } from "../../core/math";
import { ExpressionVector2 } from "../../expressions/expressionVector2";
import type { DirectionalLight } from "../../scene/lights/directionalLight";
import type { Light } from "../../scene/lights/light";
import type { LightWithTarget } from "../../scene/lights/lightWithTarget";
import type { PointLight } from "../../scene/lights/pointLight";
import type { RectangleLight } from "../../scene/lights/rectangleLight";
import type { SpotLight } from "../../scene/lights/spotLight";
import { constant, type Field } from "../records/fieldTable";
import { getRequired } from "../records/getRequired";
import {
  type DirectionalShadowRecord,
  deserializeShadow,
  deserializeShadowDirectional,
  serializeShadow,
  serializeShadowDirectional,
} from "../records/shadowRecords";
import { deserializeTarget, type TargetRecord } from "../records/targetRecord";
import {
  deserializeExpressionVector,
  deserializeVector3,
  type StoredExpressions,
  type StoredVector3,
  serializeExpressionVector,
  serializeVector3,
} from "../records/valueEncodings";
import { deserializeLightCommon, type LightCommonRecord, serializeLightCommon } from "./lightCommonRecord";

/** The stored settings of a light of any kind and layout. */
interface LightRecord extends TargetRecord {
  /**
   * Optional like the rest, since kinds and layouts differ in what they store; a reader has to
   * check a value or demand it with getRequired.
   */
  readonly common?: LightCommonRecord;
  readonly size?: StoredExpressions;
  readonly color?: StoredVector3;
  readonly intensity?: string | number;
  readonly radius?: string | number;
  readonly shadow?: DirectionalShadowRecord;
  readonly [key: string]: unknown;
}

/** Readers fill new settings or, with what those don't hold, the light. */
export type LightField<Kind extends Light = Light> = Field<Kind["settings"], Kind>;

export const VERSION: LightField = constant("version", 1);

/** Lights with the same id share their settings; the loader ensures that. */
export const SETTINGS_ID: LightField = { key: "settingsId", write: (settings) => settings.id };

export const COMMON: LightField = {
  key: "common",
  write: (_settings, light) => serializeLightCommon(light),
  // The object has to be there, but it may be empty, as each switch in it has a fallback.
  read: (record, settings, light) =>
    deserializeLightCommon(light, settings, getRequired(record as LightRecord, "common")),
};

/**
 * The distance belongs to the light's target point, so lights with shared settings can still have
 * different distances.
 */
export const TARGET: LightField<LightWithTarget> = {
  key: "targetDistance",
  write: (_settings, { targetPoint }) => targetPoint.getDistance(),
  // Takes the whole record instead of one key, because the oldest layout has a pose under
  // "targetable" and no distance.
  read: (record, _settings, light) => deserializeTarget(light, record),
};

export const COLOR: LightField = {
  key: "color",
  write: (settings) => serializeVector3(settings.color),
  read: (record, settings) => {
    settings.color = deserializeVector3(new Vector3(), getRequired(record as LightRecord, "color"));
  },
};

/** Older nodes have the intensity itself in place of the input. */
export const INTENSITY: LightField = {
  key: "intensity",
  // Stores the text of the input, so "5 * 6" isn't reduced to 30.
  write: (settings) => settings.intensityExpression.input,
  read: ({ intensity }, settings) => {
    // The two properties aren't interchangeable: a point light read with the number 0.4 writes the
    // input "10". Null or a missing value changes nothing.
    if (typeof intensity === "number") settings.intensity = intensity;
    else if (typeof intensity === "string") settings.intensityInput = intensity;
  },
};

export const RADIUS: LightField<PointLight | SpotLight> = {
  key: "radius",
  write: (settings) => settings.radiusExpression.input,
  read: ({ radius }, { radiusExpression }) => {
    // Strings such as "3 + 4" and finite numbers both serve as input; null, NaN or a missing value
    // leaves the default.
    if (typeof radius === "string" || Number.isFinite(radius))
      radiusExpression.input = radius as string | number;
  },
};

/** An input without a value counts as 0. */
export const SIZE: LightField<RectangleLight> = {
  key: "size",
  write: (settings) => serializeExpressionVector(settings.sizeExpression),
  read: (record, { sizeExpression }) => {
    // Reads into a new vector first and then copies it into the one that the settings hold. [300,
    // "?"] ends as 300 and 0.
    sizeExpression.copy(
      deserializeExpressionVector(new ExpressionVector2(), getRequired(record as LightRecord, "size")),
    );
  },
};

export const SHADOW: LightField = {
  key: "shadow",
  write: (settings) => serializeShadow(settings.shadow),
  // An empty record will do and leaves the defaults, whereas a missing one throws.
  read: (record, { shadow }) => deserializeShadow(shadow, getRequired(record as LightRecord, "shadow")),
};

/**
 * Shares its key with SHADOW, so a kind of light should list just one of them. This one also
 * stores what directional shadows add, such as the extent.
 */
export const DIRECTIONAL_SHADOW: LightField<DirectionalLight> = {
  key: "shadow",
  write: (settings) => serializeShadowDirectional(settings.shadow),
  read: (record, { shadow }) =>
    deserializeShadowDirectional(shadow, getRequired(record as LightRecord, "shadow")),
};

/** A plain number of the settings. */
export function number<Name extends string>(name: Name, key: string = name): Field<Record<Name, number>> {
  // The key in the node is the name of the property unless another one is given.
  return {
    key,
    write: (settings) => settings[name],
    read: ({ [key]: value }, settings) => {
      // Number.isFinite doesn't convert, so the string "500" is passed over just like null and
      // NaN, and the default stays.
      if (Number.isFinite(value)) settings[name] = value as number;
    },
  };
}
