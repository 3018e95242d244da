import type { OBJECT_FIT } from "../../core/enums";
import { toDeg } from "../../core/math/mathHelpers";
import { sanitizeNumericExpressionInput } from "../../core/values/numericInput";
import type { WrapMode } from "../../textures/settings/textureConfig";
import type { TextureFilterSettings } from "../../textures/settings/textureFilterSettings";
import type { TextureMapSettings } from "../../textures/settings/textureMapSettings";
import { type Field, orElse, plain, type StoredRecord, storedField } from "./fieldTable";

/** A stored `TextureConfig`. */
export interface TextureSlotRecord {
  /** 2, also when it is missing. */
  readonly version?: number;
  /** An index into `nodeDependencies`; below version 2, into `binaryDependencies`. */
  readonly imageDependencyIdx?: number;
  /** Below version 2. */
  readonly imageName?: string;
  readonly wrapping?: WrapMode;
  /** Never read: the slot decides its UV set. */
  readonly uv?: string;
  readonly mapping?: TextureMappingRecord;
  readonly postprocessing?: StoredRecord;
}

export const MAPPING_KEYS = ["repeatX", "repeatY", "offsetX", "offsetY", "rotation"] as const;
type MappingKey = (typeof MAPPING_KEYS)[number];

/** Inputs, or the numbers of older nodes. */
export type TextureMappingRecord = { readonly [Key in MappingKey]?: string | number } & {
  readonly objectFit?: OBJECT_FIT;
};

function mappingInput(
  key: MappingKey,
  convertNumber = (stored: number) => stored,
): Field<TextureMapSettings> {
  return storedField<TextureMapSettings, string | number>(
    key,
    (mapping) => mapping[`${key}Exp`].input,
    (stored, mapping) => {
      if (stored === "") return;
      const input =
        typeof stored === "number" ? sanitizeNumericExpressionInput(convertNumber(stored)) : stored;
      mapping[`${key}Exp`].input = input;
    },
  );
}

/** The mapping of all slots of a material, and of a background image. */
export const MAPPING_FIELDS = MAPPING_KEYS.map((key) => mappingInput(key));

/** The mapping of one slot, whose rotation older nodes have in radians. */
export const SLOT_MAPPING_FIELDS: readonly Field<TextureMapSettings>[] = [
  ...MAPPING_KEYS.map((key) => mappingInput(key, key === "rotation" ? toDeg : undefined)),
  storedField<TextureMapSettings, OBJECT_FIT>(
    "objectFit",
    (mapping) => mapping.objectFit,
    (objectFit, mapping) => {
      if (objectFit) mapping.objectFit = objectFit;
    },
  ),
];

export const FILTER_FIELDS: readonly Field<TextureFilterSettings>[] = [
  plain("hue"),
  plain("saturation"),
  plain("brightness"),
  plain("contrast"),
  orElse(plain("invert"), false),
];
