/*
 * Checks a physically based material from outside: its defaults, the types of change it emits,
 * what its copies share, its formulas, and how texture mappings are merged and baked. Many of the
 * tests pair a material with a recorder of its change signal, act on the material and compare the
 * types taken from the recorder. Taking them also empties the recorder, so the steps of such a
 * test build on each other and can't be reordered freely. Where a whole list is expected, it fixes
 * the number and the order of the changes as well as their types.
 */
import { describe, expect, test } from "vitest";
import { Vector2, Vector3 } from "../core/math";
import { recordChanges } from "../core/testing/recordChanges";
import { Expression } from "../expressions/expression";
import { UV_TYPE } from "../geometry/geometry";
import { LinearGradientTexture } from "../textures/gradients/linearGradientTexture";
import { AlphaType, TextureChangeType } from "../textures/qeltTexture";
import { ExpressionColor } from "../textures/settings/expressionColor";
import { type TextureConfig, WrapMode } from "../textures/settings/textureConfig";
import { TestTexture } from "../textures/testing/testTexture";
import { MaterialChangeType } from "./materialEnums";
import { MaterialPBR } from "./materialPbr";

const { APPEARANCE, TEXTURE, SETTINGS, CONFIG_SETTINGS, FILTERS, COLOR } = MaterialChangeType;
const { TEXCOORD0, TEXCOORD1, STRUCTURED } = UV_TYPE;

/**
 * Recording starts after the constructor has run, so the first types taken come from the test's
 * own steps.
 */
function createMaterial(material = new MaterialPBR()) {
  return { material, takeTypes: recordChanges(material.sigChange, ({ type }) => type) };
}

/**
 * Turns channels from 0 to 255 into the fractions that colours hold: 77 becomes 77 / 255, about
 * 0.302.
 */
const bytes = (...channels: number[]) => new Vector3(...channels).divideScalar(255);

/**
 * Keeps the order in which forEachConfig visits the slots, which isn't the order of configMap.
 */
function getConfigs(material: MaterialPBR): TextureConfig[] {
  const configs: TextureConfig[] = [];
  material.forEachConfig((config) => configs.push(config));
  return configs;
}

test("starts as a rough, grey, opaque material", () => {
  const material = new MaterialPBR("id", "instance");
  expect([material.databaseId, material.instanceId, material.getName()]).toEqual(["id", "instance", ""]);
  expect(material).toMatchObject({
    ...{ doubleSided: false, opacity: 1, opacityFromRGB: false, alphaMode: 0, alphaCutoff: 0.5 },
    ...{ roughnessValue: 0.2, metalnessValue: 0, emissionMultiplier: 0, normalScale: 0 },
    ...{ reflectivityValue: 0.04, ambientOcclusionMultiplier: 0, lightmapStrength: 1, lightmapEnabled: true },
    ...{ refract: 0, IOR: 1.333, thicknessValue: 10, refractAbsorptionDepth: 10 },
    ...{ subsurface: 0, subsurfaceRadius: 10, clearcoat: 0, clearcoatReflectivity: 0.04 },
    ...{
      clearcoatRoughness: 0.2,
      iridescenceIntensity: 0,
      heightScale: 1,
      heightBias: 0,
      shadowCatcher: false,
    },
    ...{ baseColorInput: "#efefef", emissionColorInput: "#ffffff", subsurfaceColorInput: "#ffffff" },
  });
  // The text "#efefef" would parse to 239 / 255, about 0.93725. The exact 0.9372 shows that the
  // starting colour is the vector given beside the text, not one parsed from it.
  expect(material.baseColor.x).toBe(0.9372);
  // The eight are three colours, four percentages and the opacity. Untouched slots add none, and a
  // global mapping that nobody has asked for adds none either.
  expect([material.getTextures(), material.getExpressions().length]).toEqual([[], 8]);
  // Three colours, the roughness, the metalness and the emission multiplier come first, which puts
  // the opacity at index 6.
  expect(material.getExpressions()[6]).toBe(material.opacityExp);

  const names = [...material.configMap.values()];
  const clamped = names.filter((name) => material[name].wrapping !== WrapMode.REPEAT);
  expect([clamped, material.iridescenceConfig.wrapping]).toEqual([["iridescenceConfig"], WrapMode.CLAMP]);
});

// Two orders are in play: forEachConfig puts roughness after reflectivity, while the lists by UV
// type put it before metalness. Both are spelled out because callers see them.
test("lists its slots in fixed orders", () => {
  const material = new MaterialPBR();
  const nameOf = (config: TextureConfig) => material.configMap.get(config)?.replace("Config", "");
  expect(getConfigs(material).map(nameOf).join(" ")).toBe(
    "color opacity normal ambientOcclusion metalness reflectivity roughness emission lightmap iridescence thickness height",
  );
  expect(material.getConfigsByUVType(TEXCOORD0).map(nameOf).join(" ")).toBe(
    "color opacity normal roughness metalness reflectivity emission iridescence thickness height",
  );
  expect(material.getConfigsByUVType(TEXCOORD1).map(nameOf)).toEqual(["ambientOcclusion", "lightmap"]);
  expect(material.getConfigsByUVType(STRUCTURED)).toEqual([]);
});

describe("changes", () => {
  test("of colours keep the colour in step with its text", () => {
    const { material, takeTypes } = createMaterial();
    // The colour is rounded to bytes on its way into the text: 0.3 * 255 = 76.5 becomes 77, which
    // is 4d. Reading it back therefore gives 77 / 255 and not 0.3.
    material.baseColor = new Vector3(0.3, 0.7, 0.9);
    expect([material.baseColorInput, material.baseColor]).toEqual(["#4db3e6", bytes(77, 179, 230)]);
    expect([takeTypes(), material.revision]).toEqual([[COLOR], 1]);

    // Both vectors round to the bytes that are already shown, so neither assignment counts as a
    // change.
    material.baseColor = new Vector3(0.3, 0.7, 0.9);
    material.baseColor = bytes(77, 179, 230);
    expect(takeTypes()).toEqual([]);
    material.baseColorInput = "#4db3e6";
    // Three digits aren't read as a short form, which would give 68, 221, 187. The previous colour
    // stays, although changes are emitted.
    material.baseColorInput = "#4db";
    expect([takeTypes(), material.baseColor]).toEqual([[COLOR, COLOR], bytes(77, 179, 230)]);
    material.baseColorInput = "[1, 0.5, 0]";
    material.emissionColorInput = "#000080";
    material.subsurfaceColor = new Vector3();
    material.refractAbsorptionColor = new Vector3();
    // A new vector with equal components is no change, so this line adds nothing to the list
    // below.
    material.refractAbsorptionColor = new Vector3();
    material.clearcoatTint = new Vector3();
    // This flag is a boolean, yet it is reported as COLOR, whereas the colour clearcoatTint is
    // reported as SETTINGS.
    material.opacityFromRGB = true;
    expect(takeTypes()).toEqual([COLOR, COLOR, COLOR, COLOR, SETTINGS, COLOR]);
    expect([material.emissionColor, material.subsurfaceColorInput]).toEqual([bytes(0, 0, 128), "#000000"]);
  });

  test("of numbers and owned settings are those of settings", () => {
    const { material, takeTypes } = createMaterial();
    material.IOR = 1.5;
    // Repeating a value emits nothing: the two types expected below come from the first IOR and
    // from shadowCatcher.
    material.IOR = 1.5;
    material.shadowCatcher = true;
    expect([takeTypes(), material.IOR]).toEqual([[SETTINGS, SETTINGS], 1.5]);

    material.emissionMultiplier = 0.5;
    // One assignment gives two changes, one from the formula and one from the setter. The fraction
    // 0.5 shows up as the percentage "50".
    expect([takeTypes(), material.emissionMultiplierExp.input]).toEqual([[SETTINGS, SETTINGS], "50"]);
    // The equal value returns early in the setter, so the three types below belong to the three
    // formulas that follow.
    material.emissionMultiplier = 0.5;
    material.roughnessValueExp.input = "30";
    material.metalnessValueExp.cachedValue = 1;
    material.normalScaleExp.input = "10";
    expect([takeTypes(), material.roughnessValue]).toEqual([[SETTINGS, SETTINGS, SETTINGS], 0.3]);

    material.globalMapping.offsetXExp.input = "1";
    material.lightMapBakerSettings.sampleCount = 128;
    const other = new MaterialPBR();
    // Equal settings are copied without a change. As only their values are taken over, the edit of
    // the other material's radius on the next line doesn't reach this one, and the assignment
    // after it emits the third change.
    material.ambientOcclussionMapBakerSettings = other.ambientOcclussionMapBakerSettings;
    other.ambientOcclussionMapBakerSettings.radius = 1;
    material.ambientOcclussionMapBakerSettings = other.ambientOcclussionMapBakerSettings;
    expect(takeTypes()).toEqual([SETTINGS, SETTINGS, SETTINGS]);
  });

  test("of slots are distinguished", () => {
    const { material, takeTypes } = createMaterial();
    const { normalConfig } = material;
    normalConfig.texture = new TestTexture();
    normalConfig.wrapping = WrapMode.CLAMP;
    normalConfig.mapping.repeatXExp.input = "2";
    normalConfig.colorInput = "#000000";
    normalConfig.filters.hue = 1;
    expect(takeTypes()).toEqual([TEXTURE, CONFIG_SETTINGS, CONFIG_SETTINGS, CONFIG_SETTINGS, FILTERS]);

    // Assigning a slot copies its content into the existing one, so the two stay separate objects
    // that compare as equal.
    material.heightConfig = normalConfig;
    expect([material.heightConfig === normalConfig, material.heightConfig.equals(normalConfig)]).toEqual([
      false,
      true,
    ]);
    // The number of CONFIG_SETTINGS changes during a copy is left open; the texture and the
    // filters have to be reported once each.
    expect(takeTypes().filter((type) => type !== CONFIG_SETTINGS)).toEqual([TEXTURE, FILTERS]);
  });

  test("of a texture's content are followed as long as a slot shows it", () => {
    const { material, takeTypes } = createMaterial();
    const texture = new TestTexture();
    // Stands in for a texture that reports a change of its own content.
    const change = (type: TextureChangeType) => texture.sigChange.emit({ self: texture, type });
    material.emissionConfig.texture = texture;
    material.colorConfig.texture = texture;
    // Two slots show the texture, but it is listed once.
    expect([takeTypes(), material.getTextures()]).toEqual([[TEXTURE, TEXTURE], [texture]]);

    change(TextureChangeType.FRAME);
    change(TextureChangeType.OTHER);
    // FRAME arrives as a single APPEARANCE despite the two slots, because the material connects to
    // each texture once. OTHER is dropped.
    expect(takeTypes()).toEqual([APPEARANCE]);
    // The emission slot still shows the texture, so the material must stay connected and pass on
    // the next change.
    material.colorConfig.texture = null;
    change(TextureChangeType.BINARY);
    expect(takeTypes()).toEqual([TEXTURE, APPEARANCE]);
    expect(material.clearDisposedTextures({ texture, id: "" })).toBe(true);
    // Once the last slot is emptied, no connection to the texture may remain.
    expect([takeTypes(), texture.sigChange.connNo()]).toEqual([[TEXTURE], 0]);
  });

  test("end with the material", () => {
    const { material, takeTypes } = createMaterial();
    const texture = new TestTexture();
    material.colorConfig.texture = texture;
    takeTypes();
    material.dispose();
    // The slots still accept values after dispose, but neither a change nor a new connection to
    // the texture may result.
    material.colorConfig.texture = null;
    material.normalConfig.texture = texture;
    // The global mapping is first asked for here, after dispose, and even its changes mustn't
    // reach the listeners.
    material.globalMapping.repeatXExp.input = "2";
    expect([takeTypes(), texture.sigChange.connNo()]).toEqual([[], 0]);
  });
});

test("copies share images, but not gradients", () => {
  const source = new MaterialPBR();
  const image = new TestTexture();
  const gradient = new LinearGradientTexture(
    [0, 1].map((i) => ({ color: new Vector3(i, i, i), position: new Vector2(0, i) })),
  );
  source.colorConfig.texture = gradient;
  source.normalConfig.texture = image;
  source.globalMapping.repeatXExp.input = "3";
  source.baseColorInput = "#ff0000";
  // A formula on purpose: 100 / 4 is 25 percent, so the value is 0.25, and the text has to survive
  // copying along with the result.
  source.roughnessValueExp.input = "100 / 4";
  source.clearcoat = 0.5;
  source.keywords = ["metal"];
  source.lightMapBakerSettings.unwrap = true;

  const { material, takeTypes } = createMaterial();
  material.copy(source);
  // Of the settings, six are the global mapping's: its five numbers and itself.
  expect(takeTypes()).toEqual([TEXTURE, TEXTURE, ...Array(8).fill(SETTINGS)]);
  // The gradient must be a new object with equal colour items, whereas the image below is the very
  // same object.
  const copiedGradient = material.colorConfig.texture as LinearGradientTexture;
  expect(copiedGradient).not.toBe(gradient);
  expect(copiedGradient.isColorItemsSameAsThis(gradient.getColorItems())).toBe(true);
  expect(material).toMatchObject({ baseColorInput: "#ff0000", roughnessValue: 0.25, clearcoat: 0.5 });
  expect([material.normalConfig.texture, material.globalMapping.repeatX]).toEqual([image, 3]);
  expect([material.getKeywords(), material.lightMapBakerSettings.unwrap]).toEqual([["metal"], true]);

  // Copying a fresh material has to reset everything, including a global mapping that the fresh
  // one has never created.
  material.copy(new MaterialPBR());
  expect([material.getTextures(), material.globalMapping.isDefault()]).toEqual([[], true]);
  expect([material.roughnessValue, material.baseColor.x, material.clearcoat]).toEqual([0.2, 0.9372, 0]);
  expect(source.clone().roughnessValueExp.input).toBe("100 / 4");
});

test("every formula is listed, copied and followed", () => {
  const { material, takeTypes } = createMaterial();
  const formulas = material.getExpressions();
  // Collects the formulas from the object's own fields, private ones included, since those are
  // private to the type checker only. A formula field that is added without being listed in
  // getExpressions makes this comparison fail.
  const fields = Object.values(material).map((field) =>
    field instanceof ExpressionColor ? field.expression : field,
  );
  expect(new Set(fields.filter((field) => field instanceof Expression))).toEqual(new Set(formulas));

  const inputs = formulas.map((formula, i) => {
    // Each formula gets a text of its own, so that a mix-up while copying shows. The colours come
    // first, with indices 0 to 2, which keeps "#12345" plus the index at six digits.
    formula.input = formula.input.startsWith("#") ? `#12345${i}` : `10 + ${i}`;
    // Every formula must be connected to the material; which type it emits doesn't matter here.
    expect(takeTypes(), `formula ${i}`).not.toEqual([]);
    return formula.input;
  });
  expect(
    material
      .clone()
      .getExpressions()
      .map(({ input }) => input),
  ).toEqual(inputs);
});

test("state fields hold the textures of three slots", () => {
  const { material, takeTypes } = createMaterial();
  const texture = new TestTexture();
  material.setStateField("opacity_texture_id", texture);
  // The second, equal assignment emits nothing, and "visibility" isn't one of the three fields, so
  // it is ignored and reads as null.
  material.setStateField("opacity_texture_id", texture);
  material.setStateField("visibility", texture);
  expect([takeTypes(), material.getStateField("opacity_texture_id")]).toEqual([
    [TEXTURE],
    texture.databaseId,
  ]);
  expect(material.getStateField("visibility")).toBe(null);
  expect(material.getCurrentStatePairs(false)).toEqual([
    ["color_texture_id", null],
    ["opacity_texture_id", texture.databaseId],
    ["emission_texture_id", null],
  ]);
  // For animations the list is empty even while a slot holds a texture.
  expect(material.getCurrentStatePairs(true)).toEqual([]);
  material.setStateField("opacity_texture_id", null);
  expect(material.getTextures()).toEqual([]);
});

test("formulas read its properties", () => {
  const material = new MaterialPBR();
  material.setName("Steel");
  material.baseColorInput = "#ff0000";
  material.emissionColorInput = "#00ff00";
  const derive = () => material.derivationKeys.map((key) => material.deriveValueForExpression(key));
  // The second value belongs to the colour slot and not to the red base colour. It is black here
  // and becomes [1, 0, 1] once the slot has a texture and the colour #ff00ff.
  expect(derive()).toEqual(["Steel", [0, 0, 0], 0.2, 0, 1, [0, 1, 0], 0]);
  material.colorConfig.texture = new TestTexture();
  material.colorConfig.colorInput = "#ff00ff";
  expect(derive()[1]).toEqual([1, 0, 1]);
  // Every object inherits "toString", so a lookup that accepted inherited names would return
  // something instead of throwing.
  expect(() => material.deriveValueForExpression("toString")).toThrow("Unknown property on 'Material'");
});

describe("texture mappings", () => {
  test("of slots take over the global one", () => {
    const material = new MaterialPBR();
    material.globalMapping.repeatXExp.input = "2";
    material.globalMapping.rotationExp.input = "90";
    material.colorConfig.mapping.repeatXExp.input = "3";
    // No slot uses this UV type, so nothing takes the mapping over, yet the global one is reset.
    // That is why it is set again below.
    material.applyGlobalMappingToConfigs(STRUCTURED);
    expect(material.globalMapping.isDefault()).toBe(true);

    material.globalMapping.repeatXExp.input = "2";
    material.globalMapping.rotationExp.input = "90";
    material.applyGlobalMappingToConfigs(TEXCOORD0);
    const { mapping } = material.colorConfig;
    // Repeats multiply, 3 * 2 = 6, and the rotation of 90 is passed on to an unrotated slot. A
    // result of 12 would mean that the first call had already touched the slot.
    expect([mapping.repeatX, mapping.rotationExp.input]).toEqual([6, "90"]);
    expect([material.globalMapping.isDefault(), material.lightmapConfig.mapping.isDefault()]).toEqual([
      true,
      true,
    ]);
  });

  test("are taken out when they are baked into the UVs", () => {
    const material = new MaterialPBR();
    const { colorConfig, normalConfig, ambientOcclusionConfig } = material;
    material.globalMapping.repeatXExp.input = "2";
    colorConfig.mapping.repeatXExp.input = "3";
    material.bakeTiling(colorConfig.mapping, TEXCOORD0);
    // The ratio between the slots is kept: before, colour repeats 2 * 3 = 6 times and the normals
    // 2 times; afterwards it is 1 and 1 / 3.
    expect([colorConfig.mapping.repeatX, normalConfig.mapping.repeatX]).toEqual([1, 1 / 3]);
    // The text is rounded to six decimals, while the value above is the exact third.
    expect(normalConfig.mapping.repeatXExp.input).toBe("0.333333");
    expect([material.globalMapping.repeatX, ambientOcclusionConfig.mapping.repeatX]).toEqual([1, 1]);
  });

  test("look the same on the baked UVs, also when they are moved and turned", () => {
    const material = new MaterialPBR();
    const { mapping } = material.colorConfig;
    const other = material.normalConfig.mapping;
    // The five texts are assigned in the order of getExpressions. Both repeats of a mapping are
    // equal because unequal ones, combined with a rotation, could leave a shear that a mapping
    // can't express.
    for (const [baked, ...inputs] of [
      [mapping, "2", "2", "0.1", "0.2", "30"],
      [other, "3", "3", "0.5", "0", "-45"],
    ] as const) {
      baked.getExpressions().forEach((expression, i) => {
        expression.input = inputs[i];
      });
    }
    // Works out a mapping independently of the code under test: scale, then move, then turn around
    // the origin.
    const map = ({ repeatX, repeatY, offsetX, offsetY, rotation }: typeof mapping, uv: Vector2) =>
      new Vector2(uv.x * repeatX + offsetX, uv.y * repeatY + offsetY).rotateAround(new Vector2(), rotation);
    const uv = new Vector2(0.3, 0.8);
    const bakedUv = map(mapping, uv);
    // Has to be computed before bakeTiling, which rewrites both mappings.
    const shown = map(other, uv);
    material.bakeTiling(mapping, TEXCOORD0);
    // The limit is far below six decimals, so the mapping must work with unrounded values and not
    // with those of its texts.
    expect(map(other, bakedUv).distanceTo(shown)).toBeLessThan(1e-9);
    expect(mapping.isDefault()).toBe(true);
  });
});

test("becomes a shadow catcher", () => {
  const { material, takeTypes } = createMaterial();
  material.opacityConfig.texture = new TestTexture();
  // Discards the TEXTURE change of the line above, so that the one expected below is the clearing
  // of the opacity slot.
  takeTypes();
  material.setAsDefaultShadowCatcher();
  expect(takeTypes()).toEqual([SETTINGS, COLOR, TEXTURE, SETTINGS, SETTINGS, SETTINGS]);
  expect(material).toMatchObject({ shadowCatcher: true, opacityFromRGB: true, doubleSided: false });
  expect([material.roughnessValueExp.input, material.opacityConfig.texture]).toEqual(["100", null]);
  expect(material.lightMapBakerSettings.useUV0).toBe(true);
});

test("takes opacity from colours for want of an alpha channel", () => {
  const material = new MaterialPBR();
  expect(material.useOpacityFromRGB()).toBe(false);
  const texture = new TestTexture();
  material.opacityConfig.texture = texture;
  // The test texture starts out without a useful alpha channel, which is enough to switch to the
  // colours while the flag is off.
  expect(material.useOpacityFromRGB()).toBe(true);
  texture.setAlphaType(AlphaType.GRAY_SCALE);
  expect(material.useOpacityFromRGB()).toBe(false);
  // The flag wins over the alpha channel that the texture now has.
  material.opacityFromRGB = true;
  expect(material.useOpacityFromRGB()).toBe(true);
});

test("a colour replaces a broken input, even if it rounds to the colour that is still shown", () => {
  const material = new MaterialPBR();
  material.baseColor = new Vector3(0.5, 0, 0);
  // Five digits are no colour, so the text is broken while 128, 0, 0 stays on show. The next
  // assignment rounds to just that colour, as 0.5 * 255 = 127.5 becomes 128, and a setter that
  // compared colours alone would leave the broken text in place.
  material.baseColorInput = "#80000";
  material.baseColor = new Vector3(0.5, 0, 0);
  expect(material.baseColorInput).toBe("#800000");
});
