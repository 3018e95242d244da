/*
 * Makes the physically based materials of the sample projects from a name, a colour and a few
 * numbers. `material` sets the plain finish, `patterned` adds textures to one, and the presets
 * below combine the two with fixed values. `glowing` can be put around any of these, and `palette`
 * runs one preset over several colours.
 */
import { MaterialPBR } from "../../engine/materials/materialPbr";
import { normalMap, type PatternName, shadeMap } from "./textures";

/** Percentages, which may be formulas, and any other fields of the material. */
interface Finish
  extends Partial<
    Pick<
      MaterialPBR,
      "clearcoat" | "clearcoatRoughness" | "refract" | "IOR" | "thicknessValue" | "reflectivityValue"
    >
  > {
  readonly roughness: number;
  readonly metalness?: number;
}

export function material(
  name: string,
  color: string,
  { roughness, metalness = 0, ...fields }: Finish,
): MaterialPBR {
  // The remaining fields are copied onto the material as they are. Roughness and metalness were
  // taken out first, because they go into expressions as text.
  const result = Object.assign(new MaterialPBR(), fields);
  result.setName(name);
  result.baseColorInput = color;
  result.roughnessValueExp.input = String(roughness);
  result.metalnessValueExp.input = String(metalness);
  return result;
}

interface Patterning {
  /** The brightness of the pattern's darkest places. */
  readonly darkest: number;
  /** How often the pattern repeats in 100 mm. */
  readonly repeat: readonly [across: number, along: number];
  /** In percent. */
  readonly relief?: number;
}

/**
 * Changes `base` itself and returns it, so pass a material that nothing else uses.
 */
function patterned(
  base: MaterialPBR,
  pattern: PatternName,
  { darkest, repeat, relief }: Patterning,
): MaterialPBR {
  base.colorConfig.texture = shadeMap(pattern, darkest);
  // The colour is read at this point, so `base` must already have its final one.
  base.colorConfig.colorInput = base.baseColorInput;
  base.globalMapping.repeatXExp.input = String(repeat[0]);
  base.globalMapping.repeatYExp.input = String(repeat[1]);
  // Without relief, or with 0, there is no normal map and the pattern only varies the brightness,
  // as with `wood` and `stoneware`.
  if (relief) {
    base.normalConfig.texture = normalMap(pattern);
    base.normalScaleExp.input = String(relief);
  }
  return base;
}

export const matte = (name: string, color: string) => material(name, color, { roughness: 55 });
export const satin = (name: string, color: string) => material(name, color, { roughness: 36 });
export const lacquer = (name: string, color: string) => material(name, color, { roughness: 14 });
export const metal = (name: string, color: string, roughness = 24) =>
  material(name, color, { roughness, metalness: 100 });
/**
 * A function rather than a constant, so each call gives a new material that can be changed on its
 * own.
 */
export const steel = () => metal("Steel", "#dedddb");
export const brass = () => metal("Brass", "#e6c185");

/**
 * The thickness has a default but can be set for each glass; roughness 0 keeps it clear rather
 * than frosted.
 */
export const glass = (name: string, color = "#ffffff", thicknessValue = 2) =>
  material(name, color, { roughness: 0, refract: 1, IOR: 1.5, thicknessValue });

export const cloth = (name: string, color: string, repeat = 1) =>
  patterned(material(name, color, { roughness: 90 }), "weave", {
    darkest: 0.55,
    repeat: [repeat, repeat],
    relief: 45,
  });

/**
 * The pattern is stretched fourfold along the grain: a repeat of 0.8 gives one pattern in 125 mm
 * across and, at 0.2, one in 500 mm along.
 */
export const wood = (name: string, color: string, repeat = 0.8) =>
  patterned(material(name, color, { roughness: 40 }), "wood", { darkest: 0.3, repeat: [repeat, repeat / 4] });

export const leather = (name: string, color: string, repeat = 1.6) =>
  patterned(material(name, color, { roughness: 46 }), "leather", {
    darkest: 0.7,
    repeat: [repeat, repeat],
    relief: 22,
  });

/**
 * Has no default roughness, so each caller chooses how glossy the glaze is. The pattern repeats
 * about every 143 mm.
 */
export const stoneware = (name: string, color: string, roughness: number) =>
  patterned(material(name, color, { roughness }), "speckles", { darkest: 0.45, repeat: [0.7, 0.7] });

/** Makes a material shine by itself; the strength is a percentage or a formula. */
export function glowing(base: MaterialPBR, color: string, strength: number | string): MaterialPBR {
  // Changes the given material and returns it, so it can wrap a preset directly, as in
  // `glowing(matte(name, color), color, 50)`.
  base.emissionColorInput = color;
  base.emissionMultiplierExp.input = String(strength);
  return base;
}

/** The choices of a switcher, from colours by name. */
export function palette(
  make: (name: string, color: string) => MaterialPBR,
  colors: Record<string, string>,
): MaterialPBR[] {
  // The choices keep the order in which the colours are written, except that names which are whole
  // numbers, such as "10", would move to the front.
  return Object.entries(colors).map(([name, color]) => make(name, color));
}
