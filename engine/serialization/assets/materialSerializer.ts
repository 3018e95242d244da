/*
 * Converts materials to stored nodes and reads nodes of several kinds and ages back into one class
 * of material. Writing makes a common head, and for PBR materials adds a block of field values,
 * texture slots and bake settings. Reading goes by the type of the node: PBR kinds take their
 * slots and then the values that their version has, shadow catchers start from a preset, and an
 * unknown type keeps the defaults. Name and opacity follow at the end for all of them.
 */
import { MaterialType } from "../../materials/materialEnums";
import type { MaterialInterface } from "../../materials/materialInterface";
import { MaterialPBR } from "../../materials/materialPbr";
import {
  CONFIG_TO_UVTYPE_MAP,
  type ConfigName,
  listSlots,
  TEXTURE_SLOTS,
} from "../../materials/textureSlots";
import type { TextureConfig } from "../../textures/settings/textureConfig";
import { DataDeserializerHelper } from "../data/dataDeserializerHelper";
import { DataSerializerHelper } from "../data/dataSerializerHelper";
import type { NodeRecord } from "../nodeRecord";
import { readFields, readSwitch, writeFields } from "../records/fieldTable";
import { currentMaterialVersion } from "../records/formatVersions";
import { getRequired } from "../records/getRequired";
import type { TextureSlotRecord } from "../records/textureSlotRecord";
import { deserializeExpression, type StoredVector3 } from "../records/valueEncodings";
import type { NodeSource } from "../serializer";
import {
  BAKE_FIELDS,
  BASIC_FIELDS,
  LAYER_FIELDS,
  REFRACTION_FIELDS,
  readColor,
  SHADOW_CATCHER,
  SUBSURFACE_FIELDS,
  THICKNESS,
  TINTED_COLOR_FIELDS,
} from "./materialFields";

/**
 * Derived from the table of slots, so a slot added there is known to the record as well.
 */
type SlotKey = (typeof TEXTURE_SLOTS)[ConfigName]["stored"];
type PbrRecord = { readonly [Key in SlotKey]?: TextureSlotRecord } & {
  readonly version?: number;
  readonly baseColorFactor?: StoredVector3;
  readonly baseColorFactorInput?: string;
  readonly emissionColor?: StoredVector3;
  readonly emissionColorInput?: string;
  /** Below version 4, in place of the normal slot's invert filter. */
  readonly normalFlipY?: boolean;
  readonly [key: string]: unknown;
};

interface ShadowCatcherRecord {
  readonly color: StoredVector3;
  /** The other keys are there from version 1. */
  readonly version?: number;
  readonly opacityConfig?: TextureSlotRecord;
  readonly opacity?: number;
  readonly doubleSided?: boolean;
}

export interface MaterialNode extends NodeRecord {
  readonly type: MaterialType;
  readonly name: string;
  /** The input, a percentage; older nodes have the fraction. */
  readonly opacity?: string | number;
  /**
   * Not readonly, because serialize adds it after the node has been created.
   */
  pbrMaterial?: PbrRecord;
  /** What the retired shadow-catcher kind has instead. */
  readonly shadowCatcherMaterial?: ShadowCatcherRecord;
}

/** Returns the stored slot if it has a usable texture. */
type SlotReader = (record: TextureSlotRecord | undefined) => TextureConfig | null;

/** The slots in the order of their keys. Only those with a texture are stored. */
const STORED_SLOTS = listSlots("colorConfig", "emissionConfig");

/**
 * Fixes the order of the values in the written block. Reading does not use this list but picks the
 * tables one by one, depending on version and kind.
 */
const VALUE_FIELDS = [
  ...BASIC_FIELDS,
  ...TINTED_COLOR_FIELDS,
  ...REFRACTION_FIELDS,
  THICKNESS,
  ...SUBSURFACE_FIELDS,
  ...LAYER_FIELDS,
  SHADOW_CATCHER,
];

/** Writes materials, and reads every kind that was ever stored into a `MaterialPBR`. */
export class MaterialSerializer {
  serialize(material: MaterialInterface, helper = new DataSerializerHelper()): MaterialNode {
    // The lists start empty and are filled while the slots are serialized, which is why the node
    // has to exist before them.
    const node: MaterialNode = {
      type: material.getType(),
      name: material.getName(),
      opacity: material.opacityExp.input,
      nodeDependencies: [],
      binaryDependencies: [],
      referenceDependencies: [],
      instanceId: material.getInstanceId(),
    };
    // Other materials are stored with the common head alone.
    if (!(material instanceof MaterialPBR)) return node;

    // Slots without a texture leave no key behind, so reading gives them their defaults.
    const slots = STORED_SLOTS.filter((name) => material[name].texture).map((name) => [
      TEXTURE_SLOTS[name].stored,
      helper.serializeTextureConfig(material[name], node, CONFIG_TO_UVTYPE_MAP[name]),
    ]);
    node.pbrMaterial = {
      version: currentMaterialVersion,
      ...writeFields(VALUE_FIELDS, material),
      ...Object.fromEntries(slots),
      ...writeFields(BAKE_FIELDS, material),
    };
    return node;
  }

  deserialize(source: NodeSource<MaterialNode> & { readonly keywords?: readonly string[] }): MaterialPBR {
    const { node, dataDeserializerHelper: helper = new DataDeserializerHelper() } = source;
    const material = new MaterialPBR(source.id, source.instanceId ?? null);
    // Reduces the results to a slot with a texture or null, so the readers below need one check
    // and otherwise keep the default slot of the material.
    const readSlot: SlotReader = (record) => {
      const slot = helper.deserializeTextureConfig(
        record,
        node,
        source.binaryDependencies,
        source.nodeDependencies,
      );
      return slot?.texture ? slot : null;
    };

    if (node.type === MaterialType.PBR || node.type === MaterialType.PBR_ADVANCED) {
      const record = getRequired(node, "pbrMaterial");
      helper.updateMaterialChangedVersion(record);
      readSlots(material, record, readSlot);
      readValues(material, record, node.type === MaterialType.PBR_ADVANCED);
      // Copied, so that later changes to the material do not reach the source.
      material.keywords = [...(source.keywords ?? [])];
    } else if (node.type === MaterialType.SHADOW_CATCHER) {
      helper.updateMaterialChangedVersion(null);
      readShadowCatcher(material, getRequired(node, "shadowCatcherMaterial"), readSlot);
    }
    material.setName(node.name ?? "");
    // Tested against undefined and null because 0 is a valid opacity. Coming last, it also wins
    // over the opacity of a shadow-catcher record. A number such as 0.25 is a fraction, a string
    // such as "50" a percentage.
    if (node.opacity !== undefined && node.opacity !== null)
      deserializeExpression(material.opacityExp, node.opacity);
    return material;
  }
}

/**
 * The version decides which keys are trusted to be there, even if the record has more. Plain
 * version 3 gets the first group only, plain version 4 gets everything, advanced version 2 gets
 * refraction and subsurface too, and advanced version 3 everything.
 */
function readValues(material: MaterialPBR, record: PbrRecord, isAdvanced: boolean): void {
  const version = record.version ?? 0;
  readFields([...BASIC_FIELDS, SHADOW_CATCHER, ...BAKE_FIELDS], record, material);
  if (version <= 3 && !isAdvanced) return;
  readFields([...REFRACTION_FIELDS, ...SUBSURFACE_FIELDS], record, material);
  // A plain material that gets this far has version 4 or later, so this test holds back only
  // advanced ones below version 3.
  if (version >= 3) readFields([THICKNESS, ...LAYER_FIELDS], record, material);
}

/**
 * Most slots replace the default of the material as they are. Base colour and emission are handled
 * apart, because their stored colour is the tint of the slot if there is a texture and the colour
 * of the material if not.
 */
function readSlots(material: MaterialPBR, record: PbrRecord, readSlot: SlotReader): void {
  const { version, baseColorTextureConfig, baseColorFactor, baseColorFactorInput, emissionColor } = record;
  for (const name of STORED_SLOTS) {
    if (name === "colorConfig" || name === "emissionConfig") continue;
    if (name === "opacityConfig" && hasColorAsOpacity(record)) continue;
    const slot = readSlot(record[TEXTURE_SLOTS[name].stored]);
    if (!slot) continue;
    if (name === "normalConfig" && typeof version === "number" && version < 4) {
      // The flip was once a key of the material and replaces the filter that came with the slot.
      // readSwitch is needed because some nodes have the text "false", which Boolean would turn
      // into true.
      slot.filters.invert = readSwitch(record.normalFlipY, false);
    }
    material[name] = slot;
  }

  const colorSlot = readSlot(baseColorTextureConfig);
  if (baseColorFactor && colorSlot) {
    colorSlot.colorValue = readColor(baseColorFactor);
    material.colorConfig = colorSlot;
  } else if (baseColorFactor) {
    // Setting the colour renews its input as well: [1, 0, 0] alone leads to the input "#ff0000".
    material.baseColor = readColor(baseColorFactor);
  }
  if (typeof baseColorFactorInput === "string") {
    if (baseColorTextureConfig) material.colorConfig.colorInput = baseColorFactorInput;
    // Evaluating the same input would round the colour of a new material.
    else if (baseColorFactorInput !== material.baseColorInput) material.baseColorInput = baseColorFactorInput;
  }

  const emissionSlot = readSlot(record.emissiveTextureConfig);
  if (emissionColor && emissionSlot) {
    emissionSlot.colorValue = readColor(emissionColor);
    material.emissionConfig = emissionSlot;
  } else if (emissionColor) {
    material.emissionColor = readColor(emissionColor);
  }
  // Comes after the colour so that the input prevails: a stored [0, 0, 0] with the input "#0000ff"
  // ends up blue. With a texture in use the tint set above is left alone.
  if (typeof record.emissionColorInput === "string" && !emissionSlot) {
    material.emissionColorInput = record.emissionColorInput;
  }
}

/** The oldest nodes repeat the colour image in the opacity slot, where it would make dark areas transparent. */
function hasColorAsOpacity({ version, opacityConfig, baseColorTextureConfig }: PbrRecord): boolean {
  // Holds only for nodes without any version. Two absent slots compare as equal too, and then
  // there is no opacity slot to skip.
  return (
    version === undefined && opacityConfig?.imageDependencyIdx === baseColorTextureConfig?.imageDependencyIdx
  );
}

/**
 * Lays the stored values over the preset, so the preset has to be applied first.
 */
function readShadowCatcher(material: MaterialPBR, record: ShadowCatcherRecord, readSlot: SlotReader): void {
  material.setAsDefaultShadowCatcher();
  material.baseColor = readColor(getRequired(record, "color"));
  // A record without a version counts for its colour alone; a doubleSided found in it is ignored.
  if (!record.version) return;
  const slot = readSlot(record.opacityConfig);
  if (slot) material.opacityConfig = slot;
  // The record has the fraction, not an input, so the value is set directly.
  material.opacityExp.cachedValue = record.opacity;
  // A stored false is respected; only an absent key keeps the preset.
  material.doubleSided = record.doubleSided ?? material.doubleSided;
}
