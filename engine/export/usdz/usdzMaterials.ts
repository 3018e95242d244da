import { toDeg } from "../../core/math/mathHelpers";
import { GAMMA } from "../../formats/gltf/constants";
import { UV_TYPE } from "../../geometry/geometry";
import type { ExportData, ProcessedTexture } from "../model/exportData";
import {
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
  readonly factors: readonly number[];
  /** Multiplies the alpha, which is only an output when this is above 0. */
  readonly opacity: number;
}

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
  writer.appendLines([
    `token outputs:surface.connect = <${path}/PreviewSurface.outputs:surface>`,
    'string inputs:frame:stPrimvarName = "st"',
    'string inputs:frame:st1PrimvarName = "st1"',
  ]);
  for (const shader of shaders) buildTexture(writer, shader, path);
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
const toLinear = ({ color }: ExportMaterialDataPBR) => color.map((value) => value ** GAMMA);
/** A packed image is named after its two sources, with "_" for a missing one. */
const hasFirstSource = (texture?: UsdTexture) => texture?.name.split("&")[0] !== "_";

function findTextureShaders(
  material: ExportMaterialDataPBR,
  textures: ReadonlyMap<string, UsdTexture>,
): TextureShader[] {
  const { metallicConfig: packed, metallicFactor, roughnessFactor, normalFactor, occlusionFactor } = material;
  const getTexture = (slot?: ExportTextureConfig) => slot && textures.get(slot.textureId);
  const thrice = (value: number) => [value, value, value];
  const candidates: [Kind, ExportTextureConfig | undefined, isUsed: boolean, factors: readonly number[]][] = [
    ["diffuse", material.baseColorConfig, true, toLinear(material)],
    ["metalness", packed, metallicFactor > 0 && hasFirstSource(getTexture(packed)), thrice(metallicFactor)],
    ["roughness", packed, roughnessFactor > 0 && !!material.roughnessConfig, thrice(roughnessFactor)],
    ["emissive", material.emissiveConfig, material.emissiveMultiplier > 0, material.emissiveFactor],
    ["normal", material.normalConfig, normalFactor > 0, thrice(2 * normalFactor)],
    ["occlusion", material.occlusionConfig, occlusionFactor > 0, thrice(occlusionFactor)],
  ];
  return candidates.flatMap(([kind, slot, isUsed, factors]) => {
    const texture = getTexture(slot);
    const opacity = kind === "diffuse" ? material.opacity : 0;
    return isUsed && slot && texture ? { kind, slot, texture, factors, opacity } : [];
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
  const getInput = (kind: Kind, value?: string | number): Line => {
    const { input, output } = KINDS[kind];
    const shader = find(kind);
    if (shader && (kind !== "diffuse" || hasFirstSource(shader.texture)))
      return connect(input, shader, output);
    return value !== undefined && `${input} = ${value}`;
  };

  const alpha = material.opacityConfig && opacity > 0 ? find("diffuse") : undefined;
  const glow = multiplier > 1 ? 1 + multiplier / 10 : multiplier;
  return [
    getInput("diffuse", vectorToString(toLinear(material))),
    alpha ? connect("float inputs:opacity", alpha, "a") : `float inputs:opacity = ${opacity}`,
    alpha && material.alphaMode === "MASK" && `float inputs:opacityThreshold = ${material.alphaCutoff}`,
    getInput("metalness", material.metallicFactor),
    getInput("roughness", material.roughnessFactor),
    multiplier > 0 &&
      getInput("emissive", vectorToString(material.emissiveColor.map((value) => value * glow))),
    getInput("normal"),
    getInput("occlusion"),
    `float inputs:clearcoat = ${material.clearcoatFactor}`,
    `float inputs:clearcoatRoughness = ${material.clearcoatRoughnessFactor}`,
    `float inputs:ior = ${material.ior}`,
  ];
}

function buildTexture(writer: USDWriter, shader: TextureShader, path: string): void {
  const { kind, slot, texture, factors, opacity } = shader;
  const { isColor, output } = KINDS[kind];
  const uvs = buildTextureTransformation(writer, shader, path);
  writer.beginBlock(`def Shader "${texture.primName}_${kind}"`, getRole("texture"));
  writer.appendLines([
    'uniform token info:id = "UsdUVTexture"',
    "float4 inputs:fallback = (0.5,0.5,0.5,1.0)",
  ]);
  writer.appendWithMetadata(`asset inputs:file = @${texture.path}@`, isColor ? [] : ['colorSpace = "Raw"']);
  writer.appendLines([
    `float2 inputs:st.connect = ${uvs}`,
    `token inputs:sourceColorSpace = "${isColor ? "sRGB" : "raw"}"`,
    `float4 inputs:scale = (${factors.join()},${opacity || 1})`,
    `float4 inputs:bias = ${kind === "normal" ? "(-1,-1,-1,0)" : "(0,0,0,0)"}`,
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
  if (scale.every((value) => value === 1) && [...offset, rotation].every((value) => value === 0))
    return reader;
  const name = `UsdTransform2d_${makeNameSafe(slot.textureId)}_${kind}`;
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
