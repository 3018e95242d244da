/*
 * Gives each mesh modifier a table that nests its values under a key of its own, for
 * ModifierSerializer to read and write. The nested record itself is required, but each value in it
 * may be missing. The helper chosen for a value decides the outcome then: plain keeps the default,
 * flag gives false and optionalNumber gives NaN.
 */
import { Bevel, BevelPluginSettings } from "../../modifiers/bevel/bevel";
import { Simplify, SimplifySettings } from "../../modifiers/mesh/simplify/simplify";
import { SmoothNormals, SmoothNormalsSettings } from "../../modifiers/mesh/smoothNormals";
import { SubdivisionSurface, SubdivisionSurfaceSettings } from "../../modifiers/mesh/subdivisionSurface";
import { Symmetry, SymmetrySettings } from "../../modifiers/mesh/symmetry/symmetry";
import { converted, orElse, plain } from "../records/fieldTable";
import { helperMatrix, type ModifierFormat, ModifierSerializer, settingsBlock } from "./modifierSerializer";

/** A missing flag is off, whatever new objects have. */
const flag = <Name extends string>(name: Name) => orElse(converted(name, Boolean, Boolean), false);

/** A missing number turns the modifier's effect off. */
const optionalNumber = <Name extends string>(name: Name, key?: string) =>
  orElse(plain(name, key), Number.NaN);

/**
 * The table sets no upper bound. A stored level of 1e9 still reads as 5, so the limit is applied
 * outside it.
 */
export class SubdivisionSurfaceSerializer extends ModifierSerializer<SubdivisionSurface> {
  protected readonly format: ModifierFormat<SubdivisionSurface> = {
    object: SubdivisionSurface,
    settings: SubdivisionSurfaceSettings,
    fields: [settingsBlock("subdivisionSurfaceSettings", [optionalNumber("level")])],
  };
}

/**
 * An empty record gives NaN, not the 40 of a new object.
 */
export class SmoothNormalsSerializer extends ModifierSerializer<SmoothNormals> {
  protected readonly format: ModifierFormat<SmoothNormals> = {
    object: SmoothNormals,
    settings: SmoothNormalsSettings,
    fields: [settingsBlock("smoothNormalsSettings", [optionalNumber("angle")])],
  };
}

/**
 * The property "amountLimits" is stored as "limits"; renaming either side alone would lose the
 * value in existing nodes.
 */
export class BevelSerializer extends ModifierSerializer<Bevel> {
  protected readonly format: ModifierFormat<Bevel> = {
    object: Bevel,
    settings: BevelPluginSettings,
    fields: [
      settingsBlock("bevelSettings", [
        plain("amount"),
        plain("segments"),
        plain("selectionAngle"),
        plain("amountLimits", "limits"),
      ]),
    ],
  };
}

/**
 * The matrix is optional here and belongs to the helper plane. A node without it still loads.
 */
export class SymmetrySerializer extends ModifierSerializer<Symmetry> {
  protected readonly format: ModifierFormat<Symmetry> = {
    object: Symmetry,
    settings: SymmetrySettings,
    fields: [settingsBlock("symmetrySettings", [plain("axis"), flag("cutAndMerge")])],
    objectFields: [helperMatrix(({ helperPlane }) => helperPlane)],
  };
}

/**
 * "numOfVertices" is stored as "value". A new object writes 0.5 with "newImpl" on, but an empty
 * record reads as NaN with both flags off.
 */
export class SimplifySerializer extends ModifierSerializer<Simplify> {
  protected readonly format: ModifierFormat<Simplify> = {
    object: Simplify,
    settings: SimplifySettings,
    fields: [
      settingsBlock("simplifySettings", [
        optionalNumber("numOfVertices", "value"),
        flag("weldPoints"),
        flag("newImpl"),
      ]),
    ],
  };
}
