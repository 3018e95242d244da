/*
 * Describes how each cloner and the randomize modifier map their settings to stored keys, mostly
 * as field tables that ModifierSerializer walks in both directions. The order of a table is the
 * order of the written keys. Each field also fixes what a missing key means: required ones throw,
 * those in orElse take the given fallback. Two classes step outside the tables, one to reorder its
 * written keys and one to unwrap an older layout before reading.
 */
import { Vector3 } from "../../core/math";
import { MAX_CLONED_PIECES } from "../../modifiers/cloners/cloner";
import { ParameterMode } from "../../modifiers/cloners/clonerSettings";
import { GridCloner, GridClonerSettings } from "../../modifiers/cloners/gridCloner";
import { LinearCloner, LinearClonerSettings } from "../../modifiers/cloners/linearCloner";
import { ObjectCloner, ObjectClonerSettings } from "../../modifiers/cloners/objectCloner";
import { RadialCloner, RadialClonerSettings } from "../../modifiers/cloners/radialCloner";
import { Randomize, RandomizeDistribution, RandomizeSettings } from "../../modifiers/cloners/randomize";
import { converted, orElse, plain, plainEach, type StoredRecord, storedField } from "../records/fieldTable";
import type { LibraryObjectNode } from "../records/libraryObjectNode";
import { deserializeVector3, type StoredVector3, serializeVector3 } from "../records/valueEncodings";
import {
  helperMatrix,
  type ModifierFormat,
  ModifierSerializer,
  required,
  settingsBlock,
} from "./modifierSerializer";

/** Vectors that every node has, each as [x, y, z]. */
function vectors<Name extends string>(...names: Name[]) {
  // Each read fills a new vector, so no two settings objects share one.
  const read = (stored: StoredVector3) => deserializeVector3(new Vector3(), stored);
  return names.map((name) => required(converted(name, serializeVector3, read)));
}

/** The values are stored as they are in this mode, so assigning it converts nothing. */
const PARAMETER_MODE = orElse(plain("parameterMode"), ParameterMode.endPoint);

/** A cloner shows what it can of a large count. One far beyond that is damage, not worth stalling the page for. */
const isPlausible = (count: number) => !(count > 10 * MAX_CLONED_PIECES);
/**
 * The negated comparison in isPlausible lets NaN through, which `count <= limit` would refuse.
 */
const COUNT = plain("count", "count", isPlausible);
const GRID_COUNT = required(
  storedField<GridClonerSettings, StoredVector3>(
    "count",
    ({ count }) => serializeVector3(count),
    (stored, settings) => {
      const count = deserializeVector3(new Vector3(), stored);
      // The product is what counts, with each side rounded up: [1.5, 2, 1] is judged as 2 * 2 * 1
      // = 4. The rounding serves the check alone, and the vector is assigned as stored. When the
      // product is too large, the settings keep the count they had.
      if (isPlausible(Math.ceil(count.x) * Math.ceil(count.y) * Math.ceil(count.z))) settings.count = count;
    },
  ),
);

/**
 * A missing "count" or "startOffset" becomes NaN instead of the default of new objects, while a
 * missing step vector makes reading throw.
 */
export class LinearClonerSerializer extends ModifierSerializer<LinearCloner> {
  protected readonly format: ModifierFormat<LinearCloner> = {
    object: LinearCloner,
    settings: LinearClonerSettings,
    // Without either of its numbers, the row has no clones.
    fields: [
      orElse(COUNT, Number.NaN),
      PARAMETER_MODE,
      ...vectors("stepOffset", "stepScale", "stepRotate", "stepRotatePosition"),
      orElse(plain("startOffset"), Number.NaN),
    ],
  };
}

export class RadialClonerSerializer extends ModifierSerializer<RadialCloner> {
  /**
   * Unlike in the deformers, the matrix is not wrapped in required, so a node without it still
   * loads.
   */
  protected readonly format: ModifierFormat<RadialCloner> = {
    object: RadialCloner,
    settings: RadialClonerSettings,
    // Older nodes lack "keepPositions" and "helperMatrix": they set their clones on a circle around the origin.
    fields: [
      COUNT,
      PARAMETER_MODE,
      ...plainEach("angle", "align"),
      orElse(plain("keepPositions"), false),
      ...plainEach("radius", "startOffset", "plane"),
    ],
    objectFields: [helperMatrix(({ helperObject }) => helperObject)],
  };

  /**
   * Moves "version", "meshCommon" and "count" to the front. The base method yields "settingsId"
   * before "count"; after the destructuring it leads the rest, so the keys run version,
   * meshCommon, count, settingsId, parameterMode and on. No field reads "version" back.
   */
  protected override writeSettings(cloner: RadialCloner, node: LibraryObjectNode): StoredRecord {
    const { meshCommon, count, ...rest } = super.writeSettings(cloner, node);
    return { version: 1, meshCommon, count, ...rest };
  }
}

/**
 * Both vectors are required, so only "parameterMode" may be absent.
 */
export class GridClonerSerializer extends ModifierSerializer<GridCloner> {
  protected readonly format: ModifierFormat<GridCloner> = {
    object: GridCloner,
    settings: GridClonerSettings,
    fields: [GRID_COUNT, PARAMETER_MODE, ...vectors("stepOffset")],
  };
}

export class ObjectClonerSerializer extends ModifierSerializer<ObjectCloner> {
  protected readonly format: ModifierFormat<ObjectCloner> = {
    object: ObjectCloner,
    settings: ObjectClonerSettings,
    fields: [...plainEach("vertices", "faces", "size"), orElse(plain("baseObjectVisible"), true)],
  };
}

export class RandomizeSerializer extends ModifierSerializer<Randomize> {
  protected readonly format: ModifierFormat<Randomize> = {
    object: Randomize,
    settings: RandomizeSettings,
    fields: [
      settingsBlock("randomizeSettings", [
        ...vectors("rotationIntervals", "scaleIntervals", "positionIntervals"),
        orElse(plain("seed"), 0),
        orElse(plain("distributionType"), RandomizeDistribution.gaussian),
      ]),
    ],
  };

  /** Older nodes have their settings as the only element of an array. */
  override deserialize(node: LibraryObjectNode, randomize: Randomize): void {
    const { settings } = node;
    // Unwraps into a shallow copy, leaving the caller's node as it was. An empty array gives
    // undefined settings, which the base method treats as an empty record and then refuses for
    // lack of "randomizeSettings".
    super.deserialize(Array.isArray(settings) ? { ...node, settings: settings[0] } : node, randomize);
  }
}
