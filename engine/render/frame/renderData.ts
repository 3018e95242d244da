import type { ShaderProgram } from "../gl/shaderProgram";
import type { GeometryBuffer } from "../resources/geometryBuffer";
import type { TextureName } from "../resources/materialTextures";
import type { MorphTargetTexture } from "../resources/morphTargetTexture";

// The GPU data that the renderer attaches to items. The records are pooled, and valid until it prepares another scene.

/** What a run of PBR items is drawn with. */
export class RenderDataPBR {
  /** Slots without a texture read as white, or as a flat normal. */
  readonly textures: { [Name in TextureName]?: WebGLTexture } = {};
  /** Null without one, as is the light map. */
  heightTexture: WebGLTexture | null = null;
  lightmapTexture: WebGLTexture | null = null;
  lightmapWidth = 0;
  lightmapHeight = 0;
  lightmapRGBE = true;

  /** Whether the material has textures that the shaders need UVs and tangents for. */
  textured = false;
  // Whether the two slots that share a texture need their own UVs and samplers.
  separateColorOpacity = false;
  separateNormalReflectivity = false;
  separateRoughnessMetalness = false;
  separateEmissionThickness = false;
  aoUvTransformation = false;
  lightmapUvTransformation = false;

  morph: MorphTargetTexture | null = null;
  /** The variant of the colour pass; null until it is compiled. */
  colorShader: ShaderProgram<string> | null = null;
}

export class RenderDataFlatColor {
  geometryBuffer!: GeometryBuffer;
}

export class RenderDataMatcap {
  geometryBuffer!: GeometryBuffer;
  matcapTexture: WebGLTexture | null = null;
  morph: MorphTargetTexture | null = null;
}
