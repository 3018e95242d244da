/*
 * Reads and writes a material by string keys. One table leads from state fields to texture slots
 * and serves the functions that list, read and set their textures; a second computes values for
 * expressions from the material as it stands. The last function turns a given material into a
 * shadow catcher in place.
 */
import { Vector3 } from "../core/math";
import { STATE_MATERIAL_FIELDS } from "../core/model/stateFields";
import type { ExpressionValue } from "../expressions/expressionValue";
import type { QeltTexture } from "../textures/qeltTexture";
import { SHADOW_OPACITY_MAP_TEXTURE } from "./builtInTextures";
import type { MaterialPBR } from "./materialPbr";
import type { ConfigName } from "./textureSlots";

/** A state field and the id of its texture. */
export type MaterialStatePair = readonly [key: string, textureId: string | null];

/** The slots that states and image uploads fill, by their state fields. */
export const STATE_CONFIGS: ReadonlyMap<string, ConfigName> = new Map([
  [STATE_MATERIAL_FIELDS.COLOR_TEXTURE_ID, "colorConfig"],
  [STATE_MATERIAL_FIELDS.OPACITY_TEXTURE_ID, "opacityConfig"],
  [STATE_MATERIAL_FIELDS.EMISSION_TEXTURE_ID, "emissionConfig"],
]);

export function getCurrentStatePairs(material: MaterialPBR, forAnimation: boolean): MaterialStatePair[] {
  if (forAnimation) return [];
  return [...STATE_CONFIGS.keys()].map((key) => [key, getStateField(material, key)]);
}

/**
 * Null stands for a key outside the table, a slot without a texture and a texture without a
 * database id alike, since || turns every falsy result into null.
 */
export function getStateField(material: MaterialPBR, key: string): string | null {
  const name = STATE_CONFIGS.get(key);
  return (name && material[name].texture?.getDatabaseId()) || null;
}

/**
 * An unknown key is passed over silently, whereas deriveValueForExpression throws on one. Null
 * empties the slot.
 */
export function setStateField(material: MaterialPBR, key: string, texture: QeltTexture | null): void {
  const name = STATE_CONFIGS.get(key);
  if (name) material[name].texture = texture;
}

const BLACK = new Vector3();

const DERIVATIONS = new Map<string, (material: MaterialPBR) => ExpressionValue>([
  ["name", (material) => material.getName()],
  ["color", (material) => material.colorConfig.getOverlayColor(BLACK).toArray()],
  ["roughness", (material) => material.roughnessValue],
  ["metalness", (material) => material.metalnessValue],
  ["opacity", (material) => material.opacity],
  ["emission", (material) => material.emissionColor.toArray()],
  ["normal_map", (material) => material.normalScale],
]);
/**
 * Taken from the table, so that a new derivation is listed without a second edit.
 */
export const DERIVATION_KEYS = [...DERIVATIONS.keys()];

export function deriveValueForExpression(material: MaterialPBR, key: string): ExpressionValue {
  const derive = DERIVATIONS.get(key);
  if (derive === undefined) throw new Error("Unknown property on 'Material'");
  return derive(material);
}

export function setAsDefaultShadowCatcher(material: MaterialPBR): void {
  material.shadowCatcher = true;
  material.opacityFromRGB = true;
  material.opacityConfig.texture = SHADOW_OPACITY_MAP_TEXTURE.texture;
  material.roughnessValueExp.cachedValue = 1;
  // Both maps go into the first UV set, and the model gets no new UVs for them.
  for (const settings of [material.ambientOcclussionMapBakerSettings, material.lightMapBakerSettings]) {
    settings.unwrap = false;
    settings.useUV0 = true;
  }
}
