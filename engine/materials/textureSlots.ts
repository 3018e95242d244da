import { UV_TYPE } from "../geometry/geometry";

const { TEXCOORD0, TEXCOORD1 } = UV_TYPE;

interface TextureSlot {
  /** The UV set that it samples. */
  readonly uvs: UV_TYPE;
  /** Its key in stored materials. */
  readonly stored: string;
  /** Its name in `ExportMaterialDataPBR`; null when no format has it. */
  readonly exported: string | null;
}

/**
 * The texture slots of `MaterialPBR`, in the order in which they are visited and copied. A row is all that a slot needs
 * to be edited, copied, stored and handed to the exporters. Code that treats every slot in its own way has a
 * `Record<ConfigName, ...>`, so that the compiler asks for a new one.
 */
export const TEXTURE_SLOTS = {
  colorConfig: { uvs: TEXCOORD0, stored: "baseColorTextureConfig", exported: "baseColorConfig" },
  opacityConfig: { uvs: TEXCOORD0, stored: "opacityConfig", exported: "opacityConfig" },
  normalConfig: { uvs: TEXCOORD0, stored: "normalTextureConfig", exported: "normalConfig" },
  ambientOcclusionConfig: { uvs: TEXCOORD1, stored: "occlusionTextureConfig", exported: "occlusionConfig" },
  metalnessConfig: { uvs: TEXCOORD0, stored: "metallicTextureConfig", exported: "metallicConfig" },
  reflectivityConfig: { uvs: TEXCOORD0, stored: "reflectivityTextureConfig", exported: "reflectivityConfig" },
  roughnessConfig: { uvs: TEXCOORD0, stored: "roughnessTextureConfig", exported: "roughnessConfig" },
  emissionConfig: { uvs: TEXCOORD0, stored: "emissiveTextureConfig", exported: "emissiveConfig" },
  lightmapConfig: { uvs: TEXCOORD1, stored: "lightmapTextureConfig", exported: "lightmapConfig" },
  iridescenceConfig: { uvs: TEXCOORD0, stored: "iridescenceTextureConfig", exported: null },
  thicknessConfig: { uvs: TEXCOORD0, stored: "thicknessTextureConfig", exported: "thicknessConfig" },
  heightConfig: { uvs: TEXCOORD0, stored: "heightTextureConfig", exported: null },
} as const satisfies Record<string, TextureSlot>;

/** The name of a slot, which is also the material's property. */
export type ConfigName = keyof typeof TEXTURE_SLOTS;
export const CONFIG_NAMES = Object.keys(TEXTURE_SLOTS) as ConfigName[];

export const CONFIG_TO_UVTYPE_MAP = Object.fromEntries(
  CONFIG_NAMES.map((name) => [name, TEXTURE_SLOTS[name].uvs]),
) as Readonly<Record<ConfigName, UV_TYPE>>;

/** All slots, beginning with the given ones, for what has an order of its own. */
export function listSlots(...first: ConfigName[]): readonly ConfigName[] {
  return [...new Set([...first, ...CONFIG_NAMES])];
}
