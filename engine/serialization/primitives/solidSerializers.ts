/*
 * Describes how the settings of each solid are stored, as one table of fields per kind; the
 * reading and writing itself is inherited. The order of a table is the order of the keys in the
 * node, and the tests compare it. Fields made with `formula` or `input` store the text of an
 * expression, while `plain` ones store the value as it is. Where a stored key or value differs
 * from the settings, the table holds the exception.
 */
import type { ExpressionVector3 } from "../../expressions/expressionVector3";
import { BoxSettings, PrimitiveBox } from "../../objects/primitives/primitiveBox";
import { CapsuleSettings, PrimitiveCapsule } from "../../objects/primitives/primitiveCapsule";
import { ConeSettings, PrimitiveCone } from "../../objects/primitives/primitiveCone";
import { CylinderSettings, PrimitiveCylinder } from "../../objects/primitives/primitiveCylinder";
import { PolyhedronSettings, PrimitivePolyhedron } from "../../objects/primitives/primitivePolyhedron";
import { PrimitiveSphere, SphereSettings } from "../../objects/primitives/primitiveSphere";
import { PrimitiveTorus, TorusSettings } from "../../objects/primitives/primitiveTorus";
import { PrimitiveTube, TubeSettings } from "../../objects/primitives/primitiveTube";
import { group, plain } from "../records/fieldTable";
import { formula, input, nonZero, ROUNDNESS_ENABLED, ROUNDNESS_FIELDS, vector } from "./primitiveFields";
import { type PrimitiveFormat, PrimitivePluginSerializer } from "./primitivePluginSerializer";

/**
 * The dimensions are a nested record with one expression per axis, so { x: "2*30", y: "40", z: 100
 * } is valid and z is read as "100". The segments are a vector of plain numbers.
 */
export class PrimitiveBoxSerializer extends PrimitivePluginSerializer<PrimitiveBox> {
  protected readonly format: PrimitiveFormat<PrimitiveBox> = {
    object: PrimitiveBox,
    settings: BoxSettings,
    fields: [
      group(
        "boxDimensions",
        (settings: BoxSettings) => settings.boxDimensionsExpression,
        (["x", "y", "z"] as const).map((axis) =>
          input(axis, (dimensions: ExpressionVector3) => dimensions[axis]),
        ),
      ),
      vector("boxSegments"),
      ...ROUNDNESS_FIELDS,
    ],
  };
}

/**
 * Only the bottom radius is stored, as a cone has no second one. The roundness keys come last.
 */
export class PrimitiveConeSerializer extends PrimitivePluginSerializer<PrimitiveCone> {
  protected readonly format: PrimitiveFormat<PrimitiveCone> = {
    object: PrimitiveCone,
    settings: ConeSettings,
    fields: [
      formula("coneRadiusBottom"),
      formula("coneHeight"),
      plain("coneRadiusSegments"),
      plain("coneHeightSegments"),
      plain("coneCloseEnds"),
      ...ROUNDNESS_FIELDS,
    ],
  };
}

/**
 * The settings have one radius but the node has two keys. The top's is read and written; the
 * bottom's has only a `write`, so a stored 9 beside a top of 5 is ignored and comes back as "5".
 */
export class PrimitiveCylinderSerializer extends PrimitivePluginSerializer<PrimitiveCylinder> {
  /**
   * `nonZero` turns a stored 0 for the cap segments into 1 on reading, and other numbers pass
   * unchanged.
   */
  protected readonly format: PrimitiveFormat<PrimitiveCylinder> = {
    object: PrimitiveCylinder,
    settings: CylinderSettings,
    fields: [
      formula("cylinderRadius", "cylinderRadiusTop"),
      { key: "cylinderRadiusBottom", write: (settings) => settings.cylinderRadiusExpression.input },
      formula("cylinderHeight"),
      plain("cylinderRadiusSegments"),
      plain("cylinderHeightSegments"),
      nonZero("cylinderCapSegments"),
      plain("cylinderCloseEnds"),
      ...ROUNDNESS_FIELDS,
    ],
  };
}

/**
 * The detail is `plain` and not `nonZero`, because 0 is a valid value here and must survive a read
 * and a write.
 */
export class PrimitivePolyhedronSerializer extends PrimitivePluginSerializer<PrimitivePolyhedron> {
  protected readonly format: PrimitiveFormat<PrimitivePolyhedron> = {
    object: PrimitivePolyhedron,
    settings: PolyhedronSettings,
    fields: [formula("polyhedronRadius"), plain("polyhedronDetail")],
  };
}

/**
 * Has no roundness fields, so such keys in a node are not read.
 */
export class PrimitiveSphereSerializer extends PrimitivePluginSerializer<PrimitiveSphere> {
  protected readonly format: PrimitiveFormat<PrimitiveSphere> = {
    object: PrimitiveSphere,
    settings: SphereSettings,
    fields: [formula("sphereRadius"), plain("sphereWidthSegments"), plain("sphereHeightSegments")],
  };
}

/**
 * Both radii may be formulas, while the two segment counts are plain numbers.
 */
export class PrimitiveTorusSerializer extends PrimitivePluginSerializer<PrimitiveTorus> {
  protected readonly format: PrimitiveFormat<PrimitiveTorus> = {
    object: PrimitiveTorus,
    settings: TorusSettings,
    fields: [
      formula("torusRingRadius"),
      formula("torusTubeRadius"),
      plain("torusRingSegments"),
      plain("torusTubeSegments"),
    ],
  };
}

/**
 * Lists the roundness fields one by one because their order differs here: the segments come before
 * the radius, whereas `ROUNDNESS_FIELDS` starts with the radius. Using the shared list would
 * change the order of the written keys.
 */
export class PrimitiveTubeSerializer extends PrimitivePluginSerializer<PrimitiveTube> {
  protected readonly format: PrimitiveFormat<PrimitiveTube> = {
    object: PrimitiveTube,
    settings: TubeSettings,
    fields: [
      formula("tubeRadiusIn"),
      formula("tubeRadiusOut"),
      formula("tubeHeight"),
      plain("tubeRadiusSegments"),
      plain("tubeHeightSegments"),
      plain("tubeSideSegments"),
      plain("roundnessRadiusSegments"),
      formula("roundnessRadius"),
      ROUNDNESS_ENABLED,
    ],
  };
}

/**
 * All fields are plain, so the radius and the height are stored as numbers. A radius of 2 is
 * written as 2, where the sphere would write "2".
 */
export class PrimitiveCapsuleSerialize extends PrimitivePluginSerializer<PrimitiveCapsule> {
  protected readonly format: PrimitiveFormat<PrimitiveCapsule> = {
    object: PrimitiveCapsule,
    settings: CapsuleSettings,
    fields: [
      plain("capsuleRadius"),
      plain("capsuleHeight"),
      plain("capsuleHeightSegments"),
      plain("capsuleCapSegments"),
      plain("capsuleRadiusSegments"),
    ],
  };
}
