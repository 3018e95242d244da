/*
 * Describes the shape of the parsed JSON for the compiler only; nothing here checks a file at run
 * time. The lists refer to one another by position: scenes lead to nodes, nodes to meshes, and
 * primitives through accessors and buffer views to the bytes in `buffers`. Materials reach their
 * images through `textures`. Since 0 is a valid index, an optional one has to be compared with
 * undefined, not tested for truth.
 */
import type { AccessorType, ComponentType } from "./constants";

// The parts of a glTF 2.0 document that the engine knows. Numbers without a comment are indices into its lists.

export interface GltfJson {
  asset: { version: string; generator?: string };
  extensionsUsed?: string[];
  /**
   * A subset of `extensionsUsed`: a reader that lacks one of these can't show the file properly.
   */
  extensionsRequired?: string[];
  extensions?: { KHR_lights_punctual?: { lights?: GltfLight[] }; QELT_lights?: { lights?: GltfLight[] } };
  scene?: number;
  scenes?: { name?: string; nodes?: number[] }[];
  cameras?: GltfCamera[];
  nodes?: GltfNode[];
  meshes?: GltfMesh[];
  materials?: GltfMaterial[];
  textures?: GltfTexture[];
  samplers?: { wrapS?: number; wrapT?: number }[];
  /**
   * Either `uri` or `bufferView` gives the data; with a buffer view, `mimeType` tells the
   * encoding.
   */
  images?: { uri?: string; bufferView?: number; mimeType?: string }[];
  skins?: { name?: string; joints: number[]; inverseBindMatrices?: number }[];
  animations?: GltfAnimationJson[];
  accessors?: GltfAccessor[];
  bufferViews?: {
    buffer: number;
    byteOffset?: number;
    byteLength: number;
    /**
     * Distance in bytes between the starts of neighbouring elements. Without it they are tightly
     * packed.
     */
    byteStride?: number;
    target?: number;
    /** Encodings of the data. */
    extensions?: object;
  }[];
  /**
   * In a GLB file the first buffer may lack its `uri`; its bytes are then the binary chunk.
   */
  buffers?: { uri?: string; byteLength: number }[];
}

export interface GltfNode {
  name?: string;
  children?: number[];
  mesh?: number;
  skin?: number;
  camera?: number;
  /** Column-major. */
  matrix?: number[];
  translation?: number[];
  /**
   * A quaternion in the order x, y, z, w. A node has either these three parts or a matrix.
   */
  rotation?: number[];
  scale?: number[];
  extensions?: { KHR_lights_punctual?: { light?: number }; QELT_lights?: { light?: number } };
}

export interface GltfMesh {
  name?: string;
  primitives: GltfPrimitive[];
  weights?: number[];
}

/**
 * `Partial` makes each lookup possibly undefined, so a missing attribute has to be handled.
 */
export type GltfAttributes = Partial<Record<string, number>>;

export interface GltfPrimitive {
  attributes: GltfAttributes;
  indices?: number;
  material?: number;
  /**
   * Triangles when absent, not the 0 that stands for points.
   */
  mode?: number;
  targets?: GltfAttributes[];
  /** The attributes are given by their ids in the compressed data. */
  extensions?: { KHR_draco_mesh_compression?: { bufferView: number; attributes: GltfAttributes } };
}

export interface GltfAccessor {
  bufferView?: number;
  byteOffset?: number;
  componentType: ComponentType;
  normalized?: boolean;
  /**
   * Counts elements, not numbers or bytes: 10 elements of type VEC3 with FLOAT components are 30
   * numbers, or 120 bytes when packed.
   */
  count: number;
  type: AccessorType;
  min?: number[];
  max?: number[];
  /** Elements that differ from those in the buffer view, or from zero. */
  sparse?: {
    count: number;
    indices: { bufferView: number; byteOffset?: number; componentType: ComponentType };
    values: { bufferView: number; byteOffset?: number };
  };
}

export interface GltfTexture {
  source?: number;
  sampler?: number;
  extensions?: { EXT_texture_webp?: { source?: number }; EXT_texture_avif?: { source?: number } };
}

export interface GltfTextureInfo {
  index: number;
  /**
   * The number of a UV set, not an index into a list: 1 means the attribute TEXCOORD_1.
   */
  texCoord?: number;
  extensions?: { KHR_texture_transform?: { offset?: number[]; scale?: number[]; rotation?: number } };
}

export interface GltfSpecularGlossiness {
  diffuseFactor?: number[];
  specularFactor?: number[];
  glossinessFactor?: number;
  diffuseTexture?: GltfTextureInfo;
  specularGlossinessTexture?: GltfTextureInfo;
}

export interface GltfMaterial {
  name?: string;
  pbrMetallicRoughness?: {
    baseColorFactor?: number[];
    baseColorTexture?: GltfTextureInfo;
    metallicFactor?: number;
    roughnessFactor?: number;
    metallicRoughnessTexture?: GltfTextureInfo;
  };
  normalTexture?: GltfTextureInfo & { scale?: number };
  occlusionTexture?: GltfTextureInfo & { strength?: number };
  emissiveTexture?: GltfTextureInfo;
  /** Our own addition. */
  lightmapTexture?: GltfTextureInfo & { strength: number; environmentBaked: boolean; srgb: boolean };
  emissiveFactor?: number[];
  doubleSided?: boolean;
  alphaMode?: "OPAQUE" | "MASK" | "BLEND";
  alphaCutoff?: number;
  extensions?: {
    KHR_materials_pbrSpecularGlossiness?: GltfSpecularGlossiness;
    KHR_materials_ior?: { ior?: number };
    KHR_materials_volume?: {
      thicknessFactor?: number;
      thicknessTexture?: GltfTextureInfo;
      attenuationDistance?: number;
      attenuationColor?: number[];
    };
    KHR_materials_transmission?: { transmissionFactor?: number };
    KHR_materials_clearcoat?: { clearcoatFactor?: number; clearcoatRoughnessFactor?: number };
    /**
     * Has no content that matters; its presence alone switches lighting off.
     */
    KHR_materials_unlit?: object;
  };
}

export interface GltfCamera {
  name?: string;
  type: "perspective" | "orthographic";
  perspective?: { aspectRatio: number; yfov: number; zfar: number; znear: number };
  orthographic?: { xmag: number; ymag: number; zfar: number; znear: number };
  extras?: { targetDistance: number };
}

export interface GltfLight {
  name?: string;
  type: string;
  color?: number[];
  intensity?: number;
  range?: number;
  /** In radians. */
  spot?: { innerConeAngle?: number; outerConeAngle?: number };
  rectangle?: { size?: { x: number; y: number } };
}

export interface GltfAnimationJson {
  name?: string;
  /**
   * This `sampler` is an index into the animation's own `samplers` below, not into the document's
   * texture samplers.
   */
  channels: { sampler: number; target: { node?: number; path: string } }[];
  /**
   * Both numbers are accessors: key times and values. With CUBICSPLINE each key has three values,
   * so 10 keys come with 30.
   */
  samplers: { input: number; output: number; interpolation?: string }[];
}
