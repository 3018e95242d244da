/*
 * Checks that materials keep their content over saving and loading, and that nodes of older
 * versions and retired kinds become the right PBR material. The fixtures add up to a full node of
 * version 4, which cases spread and then override where they differ. Three tests go through both
 * directions, a table reads one node per row, and the last two look at how a slot finds its
 * texture.
 */
import { afterEach, expect, it, vi } from "vitest";
import { Vector3 } from "../../core/math";
import { MaterialPBR } from "../../materials/materialPbr";
import { ImageTexture } from "../../textures/still/imageTexture";
import { DataDeserializerHelper } from "../data/dataDeserializerHelper";
import { changeEveryField, getFieldValues } from "../testing/everyField";
import { asStored, NO_DEPENDENCIES } from "../testing/testNodes";
import { MaterialSerializer } from "./materialSerializer";

afterEach(() => vi.restoreAllMocks());

const serializer = new MaterialSerializer();
/**
 * Their ids match their positions, so slot(0) refers to "t0" and slot(1) to "t1".
 */
const textures = ["t0", "t1"].map((id) => new ImageTexture(null, "Wood", id));
const PNG = new Uint8Array([0x89, 0x50, 0x4e, 0x47]);

/**
 * Reads a partial node as type 4, which requires a pbrMaterial block; rows about other kinds
 * override the type. Both binaries have the same content, so that index 0 and index 1 each find
 * one.
 */
const read = (
  node: object,
  nodeDependencies: unknown[] = textures,
  dataDeserializerHelper = new DataDeserializerHelper(),
) =>
  serializer.deserialize({
    id: "id",
    instanceId: "instance",
    node: asStored({ type: 4, name: "Oak", ...NO_DEPENDENCIES, ...node }),
    nodeDependencies,
    binaryDependencies: [PNG, PNG],
    dataDeserializerHelper,
  });

/**
 * Builds a slot of the current layout. The formula "1 + 2" must come back as text and not as 3.
 * The UV set is a parameter because occlusion and lightmap use the second one, and the serializer
 * writes it by the name of the slot.
 */
const slot = (imageDependencyIdx: number, uv = "texCoords") => ({
  version: 2,
  imageDependencyIdx,
  wrapping: 1,
  uv,
  mapping: {
    repeatX: "2",
    repeatY: "1 + 2",
    offsetX: "0.5",
    offsetY: "0",
    rotation: "90",
    objectFit: "contain",
  },
  postprocessing: { hue: 0.5, saturation: 2, brightness: 3, contrast: 4, invert: true },
});
const BAKER = {
  unwrap: true,
  useUV0: true,
  resolution: "512",
  quality: "CUSTOM",
  sampleCount: 8,
  denoiser: false,
};

/**
 * The keys are in the order of writing, as the first test compares text. Rows that lower the
 * version keep all these keys, which shows that a reader ignores those that the version did not
 * have.
 */
const PBR = {
  version: 4,
  globalTextureMapping: { repeatX: "4", repeatY: "5", offsetX: "6", offsetY: "7", rotation: "45" },
  metallicFactor: "10 * 3",
  reflectivityFactor: 0.1,
  roughnessFactor: "70",
  occlusionFactor: 0.2,
  emissionFactor: "150",
  alphaMode: 1,
  alphaCutoff: 0.3,
  doubleSided: true,
  normalFactor: "80",
  lightmapStrength: 2,
  lightmapEnabled: false,
  opacityFromRGB: false,
  baseColorFactor: [1, 0.2, 0],
  baseColorFactorInput: "#ff3300",
  emissionColor: [0, 0.4, 1],
  emissionColorInput: "#ffffff",
  refract: 0.4,
  IOR: 1.5,
  refractAbsorptionDepth: 11,
  refractAbsorptionColor: [0.1, 0.2, 0.3],
  thicknessIntensity: 12,
  subsurface: 0.5,
  subsurfaceRadius: 13,
  subsurfaceColor: [0, 1, 0],
  subsurfaceColorInput: "#00ff00",
  clearcoat: 0.6,
  clearcoatReflectivity: 0.7,
  clearcoatRoughness: 0.8,
  clearcoatTint: [0.4, 0.5, 0.6],
  iridescenceIntensity: 0.9,
  heightScale: 14,
  heightBias: 15,
  shadowCatcher: true,
  baseColorTextureConfig: slot(0),
  emissiveTextureConfig: slot(1),
  opacityConfig: slot(0),
  normalTextureConfig: slot(1),
  occlusionTextureConfig: slot(0, "texCoords1"),
  metallicTextureConfig: slot(1),
  reflectivityTextureConfig: slot(0),
  roughnessTextureConfig: slot(1),
  lightmapTextureConfig: slot(0, "texCoords1"),
  iridescenceTextureConfig: slot(1),
  thicknessTextureConfig: slot(0),
  heightTextureConfig: slot(1),
  ambientOcclussionMapBakerSettings: { ...BAKER, radius: 16 },
  lightMapBakerSettings: BAKER,
};

it("writes a material as it was read", () => {
  const node = {
    type: 4,
    name: "Oak",
    opacity: "50",
    ...NO_DEPENDENCIES,
    nodeDependencies: ["t0", "t1"],
    instanceId: "instance",
    pbrMaterial: PBR,
  };
  const material = read(node);
  // The inputs are percentages: "10 * 3" gives 0.3 and "150" gives 1.5. The base colour input is
  // still the default, because with a texture in the slot the stored input goes to the slot.
  expect(material).toMatchObject({
    opacity: 0.5,
    metalnessValue: 0.3,
    roughnessValue: 0.7,
    emissionMultiplier: 1.5,
    baseColorInput: "#efefef",
  });
  // For the same reason the stored factor is found as the tint of the slot.
  expect(material.colorConfig.colorValue).toEqual(new Vector3(1, 0.2, 0));
  // Twelve slots refer to two textures, so the list of dependencies must come out with two entries
  // and no repeats.
  expect(JSON.stringify(serializer.serialize(material), null, 1)).toBe(JSON.stringify(node, null, 1));
});

it("saves a new material the same after loading it", () => {
  const node = serializer.serialize(new MaterialPBR("id", "instance"));
  // The default of 0.9372 is a rounded form of "#efefef", since 239 / 255 is about 0.93725.
  // Evaluating the input while loading would change the number, and the second save would differ
  // from the first.
  expect(node.pbrMaterial).toMatchObject({
    baseColorFactor: [0.9372, 0.9372, 0.9372],
    roughnessFactor: "20",
    opacityFromRGB: false,
  });
  expect(serializer.serialize(read(node))).toEqual(node);
});

// Names no fields itself: a property that the two helpers cover but the serializer leaves out
// shows up as a difference after loading.
it("stores every field of a material", () => {
  const material = new MaterialPBR();
  changeEveryField(material);
  expect(getFieldValues(read(serializer.serialize(material)))).toEqual(getFieldValues(material));
});

// A row has a title, the node and the part of the material that must result. The rows with PBR and
// a lower version tell the kinds apart: plain version 3 ignores refraction, subsurface and layers,
// advanced version 2 ignores only the layers and the thickness, and advanced version 3 reads them
// all.
it.each<[string, object, object]>([
  [
    "fractions",
    {
      opacity: 0.25,
      pbrMaterial: { version: 2, metallicFactor: 0.5, roughnessFactor: 1e-9, normalFactor: 0.123456789 },
    },
    {
      opacity: 0.25,
      metalnessValueExp: { input: "50" },
      roughnessValue: expect.closeTo(0),
      normalScaleExp: { input: "12.345679" },
    },
  ],
  [
    "gaps",
    { pbrMaterial: { alphaMode: 2, lightmapStrength: 0, lightmapEnabled: "null" } },
    { alphaMode: 0, lightmapStrength: 1, lightmapEnabled: true, opacityFromRGB: true },
  ],
  [
    "plain PBR of version 3",
    { pbrMaterial: { ...PBR, version: 3 } },
    { refract: 0, subsurface: 0, clearcoat: 0, thicknessValue: 10 },
  ],
  [
    "advanced PBR of version 3",
    { type: 10, pbrMaterial: { ...PBR, version: 3, clearcoat: true } },
    { refract: 0.4, clearcoat: 1, thicknessValue: 12 },
  ],
  [
    "advanced PBR of version 2",
    { type: 10, pbrMaterial: { ...PBR, version: 2 } },
    { refract: 0.4, subsurface: 0.5, clearcoat: 0, heightScale: 1 },
  ],
  [
    "flipped normals",
    { pbrMaterial: { version: 3, normalFlipY: true, normalTextureConfig: { imageDependencyIdx: 0 } } },
    { normalConfig: { filters: { invert: true } } },
  ],
  [
    "switches of other writers",
    {
      pbrMaterial: {
        ...{ version: 3, lightmapEnabled: "false", normalFlipY: "false" },
        normalTextureConfig: { imageDependencyIdx: 0 },
      },
    },
    { lightmapEnabled: false, normalConfig: { filters: { invert: false } } },
  ],
  [
    "a flip that no longer counts",
    { pbrMaterial: { version: 4, normalFlipY: true, normalTextureConfig: { imageDependencyIdx: 0 } } },
    { normalConfig: { filters: { invert: false } } },
  ],
  [
    "colours without slots",
    { pbrMaterial: { baseColorFactor: [1, 0, 0], emissionColor: [0, 0, 0], emissionColorInput: "#0000ff" } },
    { baseColorInput: "#ff0000", emissionColor: { z: 1 } },
  ],
  [
    "the colour image as opacity",
    { pbrMaterial: { ...PBR, version: undefined } },
    { opacityConfig: { texture: null }, thicknessConfig: { wrapping: 1 } },
  ],
  [
    "a first shadow catcher",
    { type: 6, shadowCatcherMaterial: { color: [0, 0, 0], doubleSided: true } },
    { shadowCatcher: true, roughnessValue: 1, baseColorInput: "#000000", doubleSided: false },
  ],
  [
    "a later shadow catcher",
    {
      type: 6,
      shadowCatcherMaterial: {
        version: 1,
        color: [0, 0, 0],
        opacity: 0.5,
        doubleSided: true,
        opacityConfig: slot(1),
      },
    },
    { opacity: 0.5, doubleSided: true, opacityConfig: { texture: { databaseId: "t1" } } },
  ],
  ["an unknown kind", { type: 1, opacity: "30" }, { opacity: 0.3, opacityFromRGB: false }],
])("reads %s", (_, node, expected) => {
  expect(read(node)).toMatchObject(expected);
});

it("makes the textures of old slots from the node's own binaries", () => {
  // In this layout the index points into the binaries of the node itself, not into its node
  // dependencies, and the rotation is in radians.
  const old = {
    version: 1,
    imageName: "bark.png",
    imageDependencyIdx: 1,
    wrapping: 2,
    mapping: { repeatX: 2, repeatY: 2, offsetX: 0, offsetY: 0, rotation: Math.PI },
  };
  const helper = new DataDeserializerHelper();
  // Two slots repeat the same record, as nodes do when one image serves both.
  const pbrMaterial = { version: 1, roughnessTextureConfig: old, metallicTextureConfig: old };
  const { roughnessConfig, metalnessConfig } = read(
    { binaryDependencies: ["a", "b"], pbrMaterial },
    textures,
    helper,
  );
  // Checks identity: the second slot has to get the texture made for the first, not a copy.
  expect(metalnessConfig.texture).toBe(roughnessConfig.texture);
  // The name loses its file extension, and the blob has the type of the image.
  expect([roughnessConfig.texture?.getName(), roughnessConfig.texture?.getBlob()?.type]).toEqual([
    "bark",
    "image/png",
  ]);
  // Math.PI radians are 180 degrees, the unit of the input.
  expect(roughnessConfig.mapping).toMatchObject({ repeatX: 2, rotationExp: { input: "180" } });
  expect(helper.getMaterialChangedVersion()).toBe(true);
});

it("keeps the default of a slot whose dependency is no texture", () => {
  // Silences the warning and records it for the last check.
  const warn = vi.spyOn(console, "warn").mockReturnValue();
  // The dependency is a material. Type 0 has no block to read, so the inner call returns one with
  // default values.
  const material = read({ pbrMaterial: { version: 4, heightTextureConfig: slot(0) } }, [read({ type: 0 })]);
  // The stored slot has wrapping 1, so the 0 shows that the whole slot was dropped and not just
  // its texture.
  expect(material.heightConfig).toMatchObject({ texture: null, wrapping: 0 });
  expect(warn).toHaveBeenCalledWith(
    "deserializeTextureConfig: dependency is not texture-like, skipping",
    "Oak",
  );
});
