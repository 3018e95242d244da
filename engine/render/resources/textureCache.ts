/*
 * Turns texture assets into GPU textures and shares them between requests. A request becomes a
 * key, from the asset, its filters and its type, and a version, from the asset's revision. Where
 * both match an entry, that entry is returned; otherwise the image is uploaded, drawn through a
 * shader if channels must be packed or a side must grow, given its mipmaps and stored. The byte
 * count grows with each stored entry and shrinks when the entry is disposed of, and it decides
 * whether new keys are admitted. Requests that can't be served yet get a one-texel placeholder, so
 * callers have a texture to bind either way.
 */
import { FRAME_LIMITS } from "../../core/limits/frameBudget";
import { HDRData } from "../../core/math/hdrData";
import { createBlobFromImageData, createEmptyImageData } from "../../textures/image/pixelBuffers";
import type { QeltTexture } from "../../textures/qeltTexture";
import {
  type Channel,
  type Channels,
  type FilteredTexture,
  TextureSource,
  TextureType,
} from "../../textures/settings/textureChannels";
import type { WrapMode } from "../../textures/settings/textureConfig";
import type { TextureFilterSettings } from "../../textures/settings/textureFilterSettings";
import { NO_TESTS } from "../gl/drawState";
import { withTemporaryFramebuffer } from "../gl/framebuffers";
import { GL_WRAP_MODES } from "../gl/samplerSet";
import { ShaderProgram } from "../gl/shaderProgram";
import { mipChainMemorySize } from "../gl/textureMemory";
import { createClampedTexture, createDataTexture } from "../gl/textures";
import type { WebGLContext } from "../gl/webglContext";
import { AgingCache, type CacheEntry } from "./agingCache";
import fragment from "./channelCombine.glsl?raw";

const TEXTURE_UNUSED_FRAME_LIMIT = 50;

export interface GPUTexture {
  readonly texture: WebGLTexture;
  readonly width: number;
  readonly height: number;
  /** The bytes encode HDR colours. */
  readonly rgbe: boolean;
}

interface TextureCacheEntry extends GPUTexture, CacheEntry {
  /** Of the assets that it was made from. */
  readonly version: string;
}

/**
 * The order matters: the sampler at position i reads the source of output channel i.
 */
const SAMPLERS = ["uTextureR", "uTextureG", "uTextureB", "uTextureA"] as const;
const UNIFORMS = [...SAMPLERS, "uSources", "uMultipliers"] as const;
/**
 * The identity packing: with one image bound to all four samplers, it comes out unchanged except
 * for its size.
 */
const RGBA: Channels = [
  { source: TextureSource.Red },
  { source: TextureSource.Green },
  { source: TextureSource.Blue },
  { source: TextureSource.Alpha },
];

/**
 * The GPU copies of texture assets, plain or packed from several, kept for as long as they are used. A texture
 * keeps the wrapping of the request that built it; on WebGL 2 the sampler decides anyway.
 */
export class TextureCache {
  private readonly entries = new AgingCache<string, TextureCacheEntry>(TEXTURE_UNUSED_FRAME_LIMIT);
  private readonly shader: ShaderProgram<(typeof UNIFORMS)[number]>;
  private readonly white: GPUTexture;
  private readonly flatNormal: GPUTexture;
  /**
   * Two placeholders of one texel, four bytes each.
   */
  private placeholderBytes = 8;
  /**
   * Changed only in `store` and by the `dispose` of the entries made there, which takes off the
   * same number that was added.
   */
  private usedBytes = 0;

  constructor(private readonly webGL: WebGLContext) {
    this.shader = new ShaderProgram(webGL, { fragment, uniforms: UNIFORMS });
    this.white = this.createPlaceholder([255, 255, 255, 255]);
    // Under the usual decoding, 2c - 1, this is (0, 0, 1) to within 0.004: a normal that leaves
    // the surface as it is.
    this.flatNormal = this.createPlaceholder([127, 127, 255, 255]);
  }

  getWhiteTexture(): WebGLTexture {
    return this.white.texture;
  }

  getNormalTexture(): WebGLTexture {
    return this.flatNormal.texture;
  }

  getUsedMemory(): number {
    return this.placeholderBytes + this.usedBytes;
  }

  /** A placeholder while the asset loads, or if there is none or no room. */
  getTexture(
    texture: QeltTexture | null,
    filters: TextureFilterSettings | null,
    type: TextureType,
    wrapping: WrapMode,
  ): GPUTexture {
    const placeholder = type === TextureType.NormalMap ? this.flatNormal : this.white;
    // A null texture yields undefined here and takes the same way out as one that is still
    // loading.
    if (!texture?.isReady()) return placeholder;
    const image = { texture, filters, type };
    const key = getKey(image);
    const version = `${texture.getRevision()}`;
    const found = this.find(key, version);
    // A refusal isn't remembered, so the next request tries again and succeeds once enough bytes
    // have been freed.
    if (found || !this.hasRoom(key)) return found ?? placeholder;
    return this.store(key, version, [image], this.uploadWhole(image), wrapping);
  }

  /** One texture whose channels come from up to four assets, as large as the largest. White while any of them loads. */
  combineTextures(channels: Channels, wrapping: WrapMode): GPUTexture {
    let key = "";
    let version = "";
    for (const channel of channels) {
      // Compared with false, not negated: a channel without a texture gives undefined and must not
      // hold up the others.
      if (channel.texture?.isReady() === false) return this.white;
      // A missing multiplier is written as 1, so both spellings share an entry. Source and
      // multiplier belong in the key because they are baked into the packed pixels.
      key += `${getKey(channel)};${channel.source};${channel.multiplier ?? 1};`;
      // A channel without a texture adds the constant text "undefined;", which leaves the version
      // stable.
      version += `${channel.texture?.getRevision()};`;
    }
    const found = this.find(key, version);
    if (found || !this.hasRoom(key)) return found ?? this.white;
    return this.store(key, version, channels, this.pack(channels), wrapping);
  }

  /**
   * The three colour channels name the same image, so `pack` uploads it once for all of them.
   */
  combineTexturesRGB_A({ texture, filters, type }: FilteredTexture, alpha: Channel, wrapping: WrapMode) {
    const channel = (source: TextureSource) => ({ texture, filters, type, source });
    const { Red, Green, Blue } = TextureSource;
    return this.combineTextures([channel(Red), channel(Green), channel(Blue), alpha], wrapping);
  }

  /** Packs channels into an image file, as `combineTextures` does, and keeps nothing on the GPU. */
  async saveChannels(channels: Channels, mimeType: string, quality: number): Promise<Blob> {
    if (channels.some(({ texture }) => texture?.isReady() === false))
      return this.saveTexture(this.white, mimeType, quality);
    const packed = this.pack(channels);
    try {
      // Needs no await: `saveTexture` reads the pixels synchronously, before it returns its
      // promise, so the deletion below comes after the read. An await put ahead of `readPixels`
      // would break this.
      return this.saveTexture(packed, mimeType, quality);
    } finally {
      this.webGL.gl.deleteTexture(packed.texture);
    }
  }

  /** Reads a texture back as an image file. */
  async saveTexture(
    { texture, width, height }: GPUTexture,
    mimeType = "image/png",
    quality = 1,
  ): Promise<Blob> {
    const { gl } = this.webGL;
    const pixels = new Uint8Array(width * height * 4);
    this.withAttached(texture, () => gl.readPixels(0, 0, width, height, gl.RGBA, gl.UNSIGNED_BYTE, pixels));
    const image = createEmptyImageData(width, height);
    const rowBytes = 4 * width;
    for (let row = 0; row < height; row++) {
      // `readPixels` delivers the bottom row first, while image data starts at the top. With a
      // height of 3, row 0 goes to row 2 and row 1 stays.
      image.data.set(pixels.subarray(row * rowBytes, (row + 1) * rowBytes), (height - 1 - row) * rowBytes);
    }
    return createBlobFromImageData(image, mimeType, quality);
  }

  /**
   * A hit in `find` sets an entry's counter back to 0, so what is requested between two calls
   * starts afresh.
   */
  updateUnusedCounters(): void {
    this.entries.age();
  }

  /** The placeholders stay, but no longer count. */
  releaseResources(): void {
    this.entries.clear();
    this.placeholderBytes = 0;
  }

  dispose(): void {
    this.releaseResources();
    this.shader.dispose();
    // The placeholders live outside the cache, so clearing the entries doesn't reach them.
    for (const { texture } of [this.white, this.flatNormal]) this.webGL.gl.deleteTexture(texture);
  }

  /** A new version, such as the next image of a video, takes the place of the old one. */
  private hasRoom(key: string): boolean {
    // The size of the new texture isn't known yet, so the last one admitted may carry the total
    // past the limit. A key that is already present passes even then.
    return this.usedBytes <= FRAME_LIMITS.textureBytes || this.entries.get(key) !== undefined;
  }

  private find(key: string, version: string): GPUTexture | null {
    const entry = this.entries.get(key);
    // Covers a missing entry too, whose version is undefined. An outdated entry stays where it is,
    // for `hasRoom` to find and `store` to replace.
    if (entry?.version !== version) return null;
    entry.unusedCounter = 0;
    return entry;
  }

  private store(
    key: string,
    version: string,
    images: readonly FilteredTexture[],
    result: GPUTexture,
    wrapping: WrapMode,
  ): GPUTexture {
    const { gl, gl2 } = this.webGL;
    this.finishTexture(result.texture, wrapping);
    // A set, because one asset may feed several channels but must be connected, and later
    // disconnected, once. Channels without a texture drop out.
    const assets = new Set(images.flatMap(({ texture }) => texture ?? []));
    // Kept in a constant because `disconnect` has to be given the same function as `connect`.
    const remove = () => this.entries.delete(key);
    for (const asset of assets) asset.sigDisposeTexture.connect(remove, this);
    const sizeInBytes = mipChainMemorySize(this.webGL, gl2?.RGBA8 ?? gl.RGBA, result.width, result.height);
    this.usedBytes += sizeInBytes;
    return this.entries.set(key, {
      ...result,
      version,
      unusedCounter: 0,
      dispose: () => {
        this.usedBytes -= sizeInBytes;
        gl.deleteTexture(result.texture);
        for (const asset of assets) asset.sigDisposeTexture.disconnect(remove, this);
      },
    });
  }

  /** One level with nearest filtering, the image's top row at v = 1. */
  private upload({ texture: asset, filters, type }: FilteredTexture): GPUTexture {
    const { gl, state } = this.webGL;
    const filter = filters ? { settings: filters, isNormal: type === TextureType.NormalMap } : null;
    // Callers pass only images that have a texture: `getTexture` returns early without one, and
    // `pack` tests for it.
    const image = asset!.getTextureData(filter);
    const { width, height } = image;
    const texture = createClampedTexture(this.webGL, gl.NEAREST);
    // Must precede `texImage2D`, which applies the flip while it copies. The upload goes to
    // whatever is bound to TEXTURE_2D, here the texture just created.
    state.setUnpackFlipY(true);
    // Only a canvas has `getContext`; other images hand over their raw bytes with explicit sides.
    if ("getContext" in image) gl.texImage2D(gl.TEXTURE_2D, 0, gl.RGBA, gl.RGBA, gl.UNSIGNED_BYTE, image);
    else gl.texImage2D(gl.TEXTURE_2D, 0, gl.RGBA, width, height, 0, gl.RGBA, gl.UNSIGNED_BYTE, image.data);
    return { texture, width, height, rgbe: image instanceof HDRData };
  }

  private uploadWhole(image: FilteredTexture): GPUTexture {
    const source = this.upload(image);
    if (this.fitSize(source.width) === source.width && this.fitSize(source.height) === source.height)
      return source;
    // Reached on WebGL 1 alone: an image of 300 by 200 is redrawn at 512 by 256. The render
    // reports plain colours, so the HDR flag is carried over from the source.
    const enlarged = this.renderToTexture([source, source, source, source], RGBA);
    this.webGL.gl.deleteTexture(source.texture);
    return { ...enlarged, rgbe: source.rgbe };
  }

  private pack(channels: Channels): GPUTexture {
    const sources: (GPUTexture | null)[] = [];
    for (const channel of channels) {
      // Finds the earliest channel with this image. For images A, A, B, A the uploads happen at 0
      // and 2, while 1 and 3 reuse the first; a channel that finds itself has no source yet and
      // uploads.
      const first = channels.findIndex((other) => isSameImage(channel, other));
      sources.push(channel.texture ? (sources[first] ?? this.upload(channel)) : null);
    }
    const packed = this.renderToTexture(sources, channels);
    // The set keeps a shared source from being deleted twice.
    for (const source of new Set(sources)) if (source) this.webGL.gl.deleteTexture(source.texture);
    return packed;
  }

  /** WebGL 1 can only repeat and mipmap sides that are powers of two. */
  private fitSize(size: number): number {
    // 300 gives 2 ** 9 = 512, while 256 stays 256.
    return this.webGL.gl2 ? size : 2 ** Math.ceil(Math.log2(size));
  }

  private renderToTexture(sources: readonly (GPUTexture | null)[], channels: Channels): GPUTexture {
    const { webGL } = this;
    // Each side is taken on its own: sources of 512 by 64 and 128 by 256 give 512 by 256. An
    // absent source counts as 1.
    const width = this.fitSize(Math.max(...sources.map((source) => source?.width ?? 1)));
    const height = this.fitSize(Math.max(...sources.map((source) => source?.height ?? 1)));
    const texture = createDataTexture(webGL, { width, height, data: null });
    const uniforms = this.shader.use();
    SAMPLERS.forEach((name, i) => {
      // An absent source reads as 1 in every channel.
      uniforms[name].bind((sources[i] ?? this.white).texture);
    });
    uniforms.uSources.setArray(channels.map(({ source }) => source));
    uniforms.uMultipliers.setArray(channels.map(({ multiplier = 1 }) => multiplier));
    webGL.state.apply(NO_TESTS);
    webGL.state.setViewport(0, 0, width, height);
    this.withAttached(texture, () => webGL.drawFullscreen());
    return { texture, width, height, rgbe: false };
  }

  /**
   * The job has to finish its drawing or reading before it returns, while the texture is still
   * attached.
   */
  private withAttached(texture: WebGLTexture, job: () => void): void {
    const { gl } = this.webGL;
    withTemporaryFramebuffer(this.webGL, () => {
      gl.framebufferTexture2D(gl.FRAMEBUFFER, gl.COLOR_ATTACHMENT0, gl.TEXTURE_2D, texture, 0);
      job();
    });
  }

  /** Gives a texture its mipmaps, filters and wrapping. */
  private finishTexture(texture: WebGLTexture, wrapping: WrapMode): void {
    const { gl, state, gl_maxTextureAnisotropy: anisotropy } = this.webGL;
    const extension = anisotropy > 0 ? this.webGL.gl_ext_texture_filter_anisotropic : null;
    const target = gl.TEXTURE_2D;
    state.editTexture(texture);
    // The minification filters below read the mip levels, so they must exist. On WebGL 1 this
    // needs the sides that `fitSize` has rounded up.
    gl.generateMipmap(target);
    if (extension) gl.texParameterf(target, extension.TEXTURE_MAX_ANISOTROPY_EXT, anisotropy);
    gl.texParameteri(
      target,
      gl.TEXTURE_MIN_FILTER,
      extension ? gl.NEAREST_MIPMAP_LINEAR : gl.LINEAR_MIPMAP_LINEAR,
    );
    gl.texParameteri(target, gl.TEXTURE_MAG_FILTER, gl.LINEAR);
    gl.texParameteri(target, gl.TEXTURE_WRAP_S, GL_WRAP_MODES[wrapping] ?? gl.REPEAT);
    gl.texParameteri(target, gl.TEXTURE_WRAP_T, GL_WRAP_MODES[wrapping] ?? gl.REPEAT);
  }

  private createPlaceholder(texel: number[]): GPUTexture {
    const size = { width: 1, height: 1 };
    return {
      ...size,
      texture: createDataTexture(this.webGL, { ...size, data: Uint8Array.from(texel) }),
      rgbe: false,
    };
  }
}

/**
 * The default type makes a channel that names none share its key with one that says Color.
 */
function getKey({ texture, filters, type = TextureType.Color }: FilteredTexture): string {
  return `${texture?.databaseId ?? ""};${filters?.getFilterString() ?? ""};${type}`;
}

/**
 * Filters are compared by identity here, but by their content in `getKey`; equal settings in two
 * objects cost a second upload, not a wrong result.
 */
function isSameImage(a: FilteredTexture, b: FilteredTexture): boolean {
  return a.texture === b.texture && a.filters === b.filters && a.type === b.type;
}
