/*
 * Writes PBR materials as networks of UsdPreviewSurface shaders below the prim "Mat". For each
 * material, `findTextureShaders` first settles which slots have a texture that matters.
 * `getSurfaceInputs` then connects the surface to those shaders or writes constants, and
 * `buildTexture` writes the shaders themselves. The two meet only through paths made of a
 * texture's `primName` and kind, so a change to that naming has to be made in both.
 */
import { toDeg } from "../../core/math/mathHelpers";
import { GAMMA } from "../../formats/gltf/constants";
import { UV_TYPE } from "../../geometry/geometry";
import type { ExportData, ProcessedTexture } from "../model/exportData";
import {
  type ExportColor,
  ExportMaterialDataPBR,
  type ExportTextureConfig,
  getOffsetFromBottom,
} from "../model/exportMaterialData";
import { getWrapMode, makeNameSafe, vectorToString } from "./usdText";
import type { Line, USDWriter } from "./usdWriter";

export interface UsdTexture extends ProcessedTexture {
  /** "T_0", "T_1" and so on. */
  readonly primName: string;
  /** In the package. */
  readonly path: string;
}

/** The kinds of texture shaders: the input that each feeds from which of its outputs, and whether it holds colours. */
const KINDS = {
  diffuse: { input: "color3f inputs:diffuseColor", output: "rgb", isColor: true },
  metalness: { input: "float inputs:metallic", output: "b", isColor: false },
  roughness: { input: "float inputs:roughness", output: "g", isColor: false },
  emissive: { input: "color3f inputs:emissiveColor", output: "rgb", isColor: true },
  normal: { input: "normal3f inputs:normal", output: "rgb", isColor: false },
  occlusion: { input: "float inputs:occlusion", output: "r", isColor: false },
} as const;
type Kind = keyof typeof KINDS;

/**
 * Metalness and roughness sit in the blue and green of one image, as in glTF, so a shader for
 * either declares both outputs, though the surface connects to just one.
 */
const OUTPUTS = {
  r: ["float outputs:r"],
  g: ["float outputs:g", "float outputs:b"],
  b: ["float outputs:g", "float outputs:b"],
  rgb: ["float3 outputs:rgb"],
} as const;

interface TextureShader {
  readonly kind: Kind;
  readonly slot: ExportTextureConfig;
  readonly texture: UsdTexture;
  /** The image times `scale` plus `bias` is the value. */
  readonly scale: readonly number[];
  readonly bias: readonly number[];
  /** Multiplies the alpha, which is only an output when this is above 0. */
  readonly opacity: number;
}

/**
 * The number is the place in the map, so materials and package have to use the same result. The
 * file extension is the second half of the MIME type: a second texture of type "image/png" gets
 * "textures/T_1.png".
 */
export function nameTextures(textures: ExportData["textures"]): Map<string, UsdTexture> {
  return new Map(
    Array.from(textures, ([id, texture], i) => [
      id,
      { ...texture, primName: `T_${i}`, path: `textures/T_${i}.${texture.mimeType.split("/")[1]}` },
    ]),
  );
}

/** Only PBR materials are written; each is numbered by its place among all. */
export function buildMaterials(
  writer: USDWriter,
  materials: ExportData["materials"],
  textures: ReadonlyMap<string, UsdTexture>,
): void {
  // Avoids an empty "Mat" prim.
  if (materials.length === 0) return;
  writer.beginBlock('def "Mat"');
  for (const [index, material] of materials.entries())
    if (material instanceof ExportMaterialDataPBR) buildMaterial(writer, material, `M_${index}`, textures);
  writer.closeBlock();
  writer.appendLine();
}

function buildMaterial(
  writer: USDWriter,
  material: ExportMaterialDataPBR,
  name: string,
  textures: ReadonlyMap<string, UsdTexture>,
): void {
  // Connections are absolute paths, so this has to match the names of the blocks opened here and
  // in `buildMaterials`. It is also why the main prim can't be called "Mat".
  const path = `/Mat/${name}`;
  const shaders = findTextureShaders(material, textures);
  if (material.doubleSided)
    console.warn("THREE.USDZExporter: USDZ does not support double sided materials", material);

  writer.beginBlock(`def Material "${name}"`);
  writer.appendBlock(
    'def Shader "PreviewSurface"',
    [
      'uniform token info:id = "UsdPreviewSurface"',
      material.doubleSided && "uniform bool doubleSided = 1",
      "token outputs:surface",
      "int inputs:useSpecularWorkflow = 0",
      "",
      ...getSurfaceInputs(material, shaders, path),
    ],
    getRole("surface"),
  );
  // The two name inputs are what the readers below connect to, so their names must keep the
  // pattern `frame:`, set, `PrimvarName`.
  writer.appendLines([
    `token outputs:surface.connect = <${path}/PreviewSurface.outputs:surface>`,
    'string inputs:frame:stPrimvarName = "st"',
    'string inputs:frame:st1PrimvarName = "st1"',
  ]);
  for (const shader of shaders) buildTexture(writer, shader, path);
  // Both readers are written whether or not a texture uses them, so a texture can connect to
  // either without a check. Coming after the textures does no harm, as connections go by path.
  for (const set of ["st", "st1"]) {
    writer.appendBlock(`def Shader "uvReader_${set}"`, [
      'uniform token info:id = "UsdPrimvarReader_float2"',
      `string inputs:varname.connect = <${path}.inputs:frame:${set}PrimvarName>`,
      "float2 inputs:fallback = (0.0, 0.0)",
      "float2 outputs:result",
    ]);
  }
  writer.closeBlock();
}

const getRole = (role: string) => ["sdrMetadata = {", `\ttoken role = "${role}"`, "}"];
/**
 * USD takes factors as linear values, so colours are raised to the gamma; 0 and 1 stay as they
 * are.
 */
const toLinear = (color: ExportColor) => color.map((value) => value ** GAMMA);
const thrice = (value: number) => [value, value, value];
const NO_BIAS = thrice(0);

function findTextureShaders(
  material: ExportMaterialDataPBR,
  textures: ReadonlyMap<string, UsdTexture>,
): TextureShader[] {
  const { metallicConfig, roughnessConfig, metallicFactor: metal, roughnessFactor: rough } = material;
  const { normalFactor: bump, occlusionFactor: shade } = material;
  // When one image was packed of both, it is in the metallic slot.
  const roughnessSlot = roughnessConfig?.textureId ? roughnessConfig : metallicConfig;
  // A factor of 0 cancels its texture, so the slot is dropped and the surface gets the constant.
  // Normals map 0 to 1 onto -1 to 1, with x and y weakened by the factor: at 0.5, a texel of 1
  // gives 1 * 1 - 0.5 = 0.5. Occlusion fades towards 1: at 0.4, a black texel gives 0 + 0.6.
  const candidates: [
    Kind,
    ExportTextureConfig | undefined,
    isUsed: boolean,
    scale: readonly number[],
    bias?: readonly number[],
  ][] = [
    ["diffuse", material.baseColorConfig, true, toLinear(material.color)],
    ["metalness", metallicConfig, metal > 0, thrice(metal)],
    ["roughness", roughnessSlot, rough > 0, thrice(rough)],
    ["emissive", material.emissiveConfig, material.emissiveMultiplier > 0, toLinear(material.emissiveFactor)],
    ["normal", material.normalConfig, bump > 0, [2 * bump, 2 * bump, 2], [-bump, -bump, -1]],
    ["occlusion", material.occlusionConfig, shade > 0, thrice(shade), thrice(1 - shade)],
  ];
  return candidates.flatMap(([kind, slot, isUsed, scale, bias = NO_BIAS]) => {
    // A slot whose id isn't in the map counts as having no texture.
    const texture = slot && textures.get(slot.textureId);
    // Alpha is read from the base colour image, so only the diffuse shader can carry an opacity,
    // and only if the material has an opacity slot. An opacity of 0 makes no alpha output; the
    // surface then gets the constant 0.
    const opacity = kind === "diffuse" && material.opacityConfig ? material.opacity : 0;
    return isUsed && texture ? { kind, slot, texture, scale, bias, opacity } : [];
  });
}

function getSurfaceInputs(
  material: ExportMaterialDataPBR,
  shaders: readonly TextureShader[],
  path: string,
): Line[] {
  const { opacity, emissiveMultiplier: multiplier } = material;
  const find = (kind: Kind) => shaders.find((shader) => shader.kind === kind);
  const connect = (input: string, { texture, kind }: TextureShader, output: string) =>
    `${input}.connect = <${path}/${texture.primName}_${kind}.outputs:${output}>`;
  // A texture wins over the value. With neither, the result is false and the line is left out, as
  // for a material without a normal map; a value of 0 is still written.
  const getInput = (kind: Kind, value?: string | number): Line => {
    const { input, output } = KINDS[kind];
    const shader = find(kind);
    return shader ? connect(input, shader, output) : value !== undefined && `${input} = ${value}`;
  };

  const diffuse = find("diffuse");
  const alpha = diffuse?.opacity ? diffuse : undefined;
  // Above 1 the multiplier is damped: 5 gives 1.5, while 0.5 stays 0.5. This affects just the
  // constant colour, as a texture gets its scale from `emissiveFactor`.
  const glow = multiplier > 1 ? 1 + multiplier / 10 : multiplier;
  // A threshold above 0 makes the surface cut out instead of blend, so it is written just for
  // masked materials whose alpha comes from a texture.
  return [
    getInput("diffuse", vectorToString(toLinear(material.color))),
    alpha ? connect("float inputs:opacity", alpha, "a") : `float inputs:opacity = ${opacity}`,
    alpha && material.alphaMode === "MASK" && `float inputs:opacityThreshold = ${material.alphaCutoff}`,
    getInput("metalness", material.metallicFactor),
    getInput("roughness", material.roughnessFactor),
    multiplier > 0 &&
      getInput("emissive", vectorToString(toLinear(material.emissiveColor).map((value) => value * glow))),
    getInput("normal"),
    getInput("occlusion"),
    `float inputs:clearcoat = ${material.clearcoatFactor}`,
    `float inputs:clearcoatRoughness = ${material.clearcoatRoughnessFactor}`,
    `float inputs:ior = ${material.ior}`,
  ];
}

function buildTexture(writer: USDWriter, shader: TextureShader, path: string): void {
  const { kind, slot, texture, scale, bias, opacity } = shader;
  const { isColor, output } = KINDS[kind];
  // Has to run before the block is opened: it may write a shader of its own, which would otherwise
  // end up inside this one, where its path doesn't lead.
  const uvs = buildTextureTransformation(writer, shader, path);
  writer.beginBlock(`def Shader "${texture.primName}_${kind}"`, getRole("texture"));
  writer.appendLines([
    'uniform token info:id = "UsdUVTexture"',
    "float4 inputs:fallback = (0.5,0.5,0.5,1.0)",
  ]);
  // Metalness, normals and the like are plain numbers, which decoding as sRGB would distort.
  writer.appendWithMetadata(`asset inputs:file = @${texture.path}@`, isColor ? [] : ['colorSpace = "Raw"']);
  // The fourth scale applies to alpha: an opacity of 0.5 halves it, and shaders without an opacity
  // use 1 to leave it unchanged.
  writer.appendLines([
    `float2 inputs:st.connect = ${uvs}`,
    `token inputs:sourceColorSpace = "${isColor ? "sRGB" : "raw"}"`,
    `float4 inputs:scale = (${scale.join()},${opacity || 1})`,
    `float4 inputs:bias = (${bias.join()},0)`,
    `token inputs:wrapS = "${getWrapMode(slot.textureWrap)}"`,
    `token inputs:wrapT = "${getWrapMode(slot.textureWrap)}"`,
    ...OUTPUTS[output],
    opacity > 0 && "float outputs:a",
  ]);
  writer.closeBlock();
}

/** Returns the output that has the texture coordinates: that of the reader, unless the slot has a mapping. */
function buildTextureTransformation(writer: USDWriter, { slot, kind }: TextureShader, path: string): string {
  const { scale, offset, rotation } = slot;
  const reader = `<${path}/uvReader_${slot.uv === UV_TYPE.TEXCOORD1 ? "st1" : "st"}.outputs:result>`;
  // A mapping that changes nothing needs no shader in between.
  if (scale.every((value) => value === 1) && [...offset, rotation].every((value) => value === 0))
    return reader;
  // The kind is part of the name because two slots may share an image and yet map it differently.
  const name = `UsdTransform2d_${makeNameSafe(slot.textureId)}_${kind}`;
  // UsdTransform2d takes its angle in degrees, so a quarter turn is written as 90.0000. USD counts
  // v from the bottom of an image and glTF from the top, hence the converted offset.
  writer.appendBlock(
    `def Shader "${name}"`,
    [
      'uniform token info:id = "UsdTransform2d"',
      `float2 inputs:in.connect = ${reader}`,
      `float inputs:rotation = ${toDeg(rotation).toFixed(4)}`,
      `float2 inputs:scale = ${vectorToString(scale)}`,
      `float2 inputs:translation = ${vectorToString(getOffsetFromBottom(slot))}`,
      "float2 outputs:result",
    ],
    getRole("math"),
  );
  return `<${path}/${name}.outputs:result>`;
}
