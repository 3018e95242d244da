/*
 * Describes how three kinds of plane primitives are stored. Each class only supplies a format,
 * which combines the object's class, its settings class and a table of fields, and the reading and
 * writing are left to the shared base class. A new stored setting therefore belongs in a table,
 * not in a method.
 */
import { CirclePlaneSettings, PrimitiveCirclePlane } from "../../objects/primitives/primitiveCirclePlane";
import {
  InfinitePlaneSettings,
  PrimitiveInfinitePlane,
} from "../../objects/primitives/primitiveInfinitePlane";
import { PrimitiveShadowPlane } from "../../objects/primitives/primitiveShadowPlane";
import { SquarePlaneSettings } from "../../objects/primitives/squarePlaneSettings";
import { type Field, plain } from "../records/fieldTable";
import { formula, nonZero, ROUNDNESS_FIELDS, vector } from "./primitiveFields";
import { type PrimitiveFormat, PrimitivePluginSerializer } from "./primitivePluginSerializer";

/**
 * Exported so that other serializers with the same settings can share it. A change here also
 * changes what shadow planes store.
 */
export const SQUARE_PLANE_FIELDS: readonly Field<SquarePlaneSettings>[] = [
  formula("width"),
  formula("depth"),
  plain("widthSegments"),
  plain("depthSegments"),
  ...ROUNDNESS_FIELDS,
  plain("cropSettings"),
  nonZero("decalOffset"),
  plain("useSimpleDecal", "decalUseSimple"),
];

/** Stores neither a decal nor the light map and its levels. */
export class PrimitiveShadowPlaneSerialize extends PrimitivePluginSerializer<PrimitiveShadowPlane> {
  /**
   * Subclass fields are set only after the base constructor has finished, so that constructor
   * can't use the format yet.
   */
  protected readonly format: PrimitiveFormat<PrimitiveShadowPlane> = {
    object: PrimitiveShadowPlane,
    settings: SquarePlaneSettings,
    fields: SQUARE_PLANE_FIELDS,
  };
}

export class PrimitiveCirclePlaneSerialize extends PrimitivePluginSerializer<PrimitiveCirclePlane> {
  /**
   * Circles have their own settings class and take neither the roundness nor the crop fields of
   * square planes.
   */
  protected readonly format: PrimitiveFormat<PrimitiveCirclePlane> = {
    object: PrimitiveCirclePlane,
    settings: CirclePlaneSettings,
    fields: [plain("radius"), plain("radiusSegments"), nonZero("capSegments")],
  };
}

export class PrimitiveInfinitePlaneSerialize extends PrimitivePluginSerializer<PrimitiveInfinitePlane> {
  protected readonly format: PrimitiveFormat<PrimitiveInfinitePlane> = {
    object: PrimitiveInfinitePlane,
    settings: InfinitePlaneSettings,
    fields: [vector("backdropDimensions", "dimensions"), plain("offset"), plain("angle"), plain("segments")],
  };
}
