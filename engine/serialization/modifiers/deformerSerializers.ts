/*
 * Builds the stored format of each deformer from its class, its settings class and an ordered list
 * of value names. One helper supplies the layout they share: the values nested under one key,
 * followed by the matrix of the helper object. The serializer classes hold nothing but such a
 * format, and ModifierSerializer does the reading and writing with it. Reordering a list of names
 * reorders the keys in saved nodes.
 */
import { Vector3, type Vector3Like } from "../../core/math";
import { Bend, BendSettings } from "../../modifiers/deformers/bend";
import { Noise, NoiseSettings } from "../../modifiers/deformers/noise";
import type { SimpleDeform } from "../../modifiers/deformers/simpleDeform";
import { Skew, SkewSettings } from "../../modifiers/deformers/skew";
import { SpherifyPlugin, SpherifySettings } from "../../modifiers/deformers/spherifyPlugin";
import { Stretch, StretchSettings } from "../../modifiers/deformers/stretch";
import { Taper, TaperSettings } from "../../modifiers/deformers/taper";
import { Twist, TwistSettings } from "../../modifiers/deformers/twist";
import { converted, type Field, plain, plainEach } from "../records/fieldTable";
import {
  helperMatrix,
  type ModifierFormat,
  ModifierSerializer,
  required,
  settingsBlock,
} from "./modifierSerializer";

/** Every deformer stores a record of its own values, and its cage. A value that the record lacks keeps its default. */
function deformerFormat<Kind extends SimpleDeform>(
  object: ModifierFormat<Kind>["object"],
  settings: ModifierFormat<NoInfer<Kind>>["settings"],
  fields: readonly Field<NoInfer<Kind>["settings"]>[],
): ModifierFormat<Kind> {
  // Both the nested record and the matrix are required: reading throws when either is missing,
  // even though single values inside the record may be.
  return {
    object,
    settings,
    fields: [settingsBlock("simpleDeformSettings", fields)],
    objectFields: [required(helperMatrix(({ helperObject }) => helperObject))],
  };
}

/** A vector that every node has, as {x, y, z}. */
function vector<Name extends string>(name: Name) {
  // Picks the three components by hand, so the record holds just these keys in this order. The
  // cloners store vectors as arrays, so their helper cannot read this form.
  const write = ({ x, y, z }: Vector3) => ({ x, y, z });
  // Copies into a new vector, which keeps the settings from holding on to the stored object.
  return required(converted(name, write, (stored: Vector3Like) => new Vector3().copy(stored)));
}

export class TwistSerializer extends ModifierSerializer<Twist> {
  protected readonly format = deformerFormat<Twist>(
    Twist,
    TwistSettings,
    plainEach("limits", "angle", "axis"),
  );
}

export class BendSerializer extends ModifierSerializer<Bend> {
  protected readonly format = deformerFormat<Bend>(
    Bend,
    BendSettings,
    plainEach("limits", "angle", "direction", "axis"),
  );
}

export class TaperSerializer extends ModifierSerializer<Taper> {
  protected readonly format = deformerFormat<Taper>(
    Taper,
    TaperSettings,
    plainEach("strength", "curvature", "axis", "fillet", "limits"),
  );
}

/**
 * Has all five names of the taper and "direction" besides, but in another order, so the two lists
 * cannot be merged without changing the written keys.
 */
export class SkewSerializer extends ModifierSerializer<Skew> {
  protected readonly format = deformerFormat<Skew>(
    Skew,
    SkewSettings,
    plainEach("strength", "direction", "limits", "axis", "curvature", "fillet"),
  );
}

export class StretchSerializer extends ModifierSerializer<Stretch> {
  protected readonly format = deformerFormat<Stretch>(
    Stretch,
    StretchSettings,
    plainEach("limits", "axis", "factor"),
  );
}

export class SpherifySerializer extends ModifierSerializer<SpherifyPlugin> {
  protected readonly format = deformerFormat<SpherifyPlugin>(
    SpherifyPlugin,
    SpherifySettings,
    plainEach("limits", "strength"),
  );
}

/**
 * Stricter than the other deformers: an empty "simpleDeformSettings" throws for lack of "amount",
 * whereas a missing "limits", "levels" or "curve" keeps its default.
 */
export class NoiseSerializer extends ModifierSerializer<Noise> {
  protected readonly format = deformerFormat<Noise>(Noise, NoiseSettings, [
    plain("limits"),
    vector("amount"),
    vector("scale"),
    ...plainEach("levels", "curve"),
  ]);
}
