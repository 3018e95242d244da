/*
 * Creates the textures and renderbuffers that passes draw into, and only when they are needed.
 * Attaching a target to the bound framebuffer asks for its storage, which is allocated at the
 * current size if it is missing and counted in the context's `renderTargetMemory`. A change of
 * size, layers or samples goes through `dispose`, which also drops the framebuffers built on the
 * old storage, so that the next attach starts afresh. The base class does this bookkeeping, and
 * the subclasses supply the GL calls.
 */
import type { CachedFramebuffer } from "./framebuffers";
import { LogType, logRender } from "./renderLog";
import { mipLevelCount, mipSize, textureMemorySize } from "./textureMemory";
import { createClampedTexture } from "./textures";
import type { WebGLContext } from "./webglContext";

/**
 * An image to draw into. Its storage is allocated when it is first attached, and comes back in the same way after
 * `dispose`, which keeps the size.
 */
export abstract class RenderTargetBase {
  /** The framebuffers that attach this target. They go with its storage. */
  readonly framebuffers: CachedFramebuffer[] = [];
  protected pWidth = 1;
  protected pHeight = 1;
  /**
   * Remembered from the allocation, so that `dispose` subtracts exactly what was added, and 0 when
   * there is no storage.
   */
  private bytes = 0;

  constructor(
    readonly webGL: WebGLContext,
    readonly format: number,
  ) {}

  get width(): number {
    return this.pWidth;
  }

  get height(): number {
    return this.pHeight;
  }

  /** Attaches the storage to the bound framebuffer. */
  abstract attach(attachment: number, mip: number, layer: number): void;
  protected abstract deleteStorage(): void;

  /** Another size releases the storage. */
  resize(width: number, height: number): void {
    if (width === this.pWidth && height === this.pHeight) return;
    // The old storage can't serve another size. Nothing is allocated here, so several resizes
    // before the next attach cost no GL memory.
    this.dispose();
    this.pWidth = width;
    this.pHeight = height;
  }

  dispose(): void {
    // Each framebuffer's `dispose` has to take itself out of this list, for which
    // `removeFramebuffer` is there; otherwise the loop wouldn't end. Going by the last element
    // avoids iterating over a list that shrinks.
    while (this.framebuffers.length > 0) this.framebuffers[this.framebuffers.length - 1].dispose();
    this.deleteStorage();
    this.webGL.renderTargetMemory -= this.bytes;
    this.bytes = 0;
  }

  removeFramebuffer(framebuffer: CachedFramebuffer): void {
    const index = this.framebuffers.indexOf(framebuffer);
    // Without the check, an index of -1 would make `splice` remove the last framebuffer instead.
    if (index >= 0) this.framebuffers.splice(index, 1);
  }

  protected get hasArea(): boolean {
    return this.pWidth > 0 && this.pHeight > 0;
  }

  /**
   * Call it once per allocation: it replaces `bytes`, so a second call without `dispose` between
   * them would leave the first amount in the total for good. `copies` multiplies the size of one
   * image, as for the layers of an array.
   */
  protected countMemory(levels: number, copies: number): void {
    this.bytes = textureMemorySize(this.webGL, this.format, this.pWidth, this.pHeight, levels) * copies;
    this.webGL.renderTargetMemory += this.bytes;
  }
}

export interface TextureTargetOptions {
  readonly mipmaps?: boolean;
  /** The texture's own filter, which applies where no sampler is bound. */
  readonly linearFilter?: boolean;
}

/** A target that shaders can read. */
export abstract class TextureTarget extends RenderTargetBase {
  readonly mipmaps: boolean;
  protected pTexture: WebGLTexture | null = null;
  private readonly linearFilter: boolean;

  constructor(webGL: WebGLContext, format: number, options: TextureTargetOptions = {}) {
    super(webGL, format);
    this.mipmaps = options.mipmaps ?? false;
    this.linearFilter = options.linearFilter ?? false;
  }

  /** Null while there is no storage. */
  get texture(): WebGLTexture | null {
    return this.pTexture;
  }

  get mipmapCount(): number {
    return this.mipmaps ? mipLevelCount(this.pWidth, this.pHeight) : 1;
  }

  /** Null for a target without area. */
  getOrCreateTexture(): WebGLTexture | null {
    // An existing texture is returned as it is. A target with a width or height of 0 stays without
    // one, and the next call tries again.
    if (this.pTexture === null && this.hasArea) this.allocate();
    return this.pTexture;
  }

  protected abstract allocate(): void;

  protected createTexture(target: number): void {
    const { gl } = this.webGL;
    const filter = this.linearFilter ? gl.LINEAR : gl.NEAREST;
    // Chosen only with mipmaps, as a filter that reads mip levels makes a texture without them
    // incomplete. Magnification takes the plain filter in both cases.
    const mipFilter = this.linearFilter ? gl.LINEAR_MIPMAP_LINEAR : gl.NEAREST_MIPMAP_NEAREST;
    this.pTexture = createClampedTexture(this.webGL, this.mipmaps ? mipFilter : filter, filter, target);
  }

  protected deleteStorage(): void {
    if (this.pTexture !== null) this.webGL.gl.deleteTexture(this.pTexture);
    this.pTexture = null;
  }
}

export class RenderTarget2D extends TextureTarget {
  attach(attachment: number, mip: number): void {
    const { gl } = this.webGL;
    // For a target without area the texture is null, which detaches whatever was at this
    // attachment point.
    gl.framebufferTexture2D(gl.FRAMEBUFFER, attachment, gl.TEXTURE_2D, this.getOrCreateTexture(), mip);
  }

  protected allocate(): void {
    const { webGL, mipmapCount, format, width, height } = this;
    // The storage calls below work on the bound texture, so this has to come first and leave the
    // new texture bound.
    this.createTexture(webGL.gl.TEXTURE_2D);
    if (webGL.gl2) webGL.gl2.texStorage2D(webGL.gl.TEXTURE_2D, mipmapCount, format, width, height);
    else allocateMipLevels(webGL, mipmapCount, format, width, height);
    this.countMemory(mipmapCount, 1);
  }
}

/** WebGL 2 only. */
export class RenderTarget2DArray extends TextureTarget {
  private pLayers = 1;

  get layers(): number {
    return this.pLayers;
  }

  override resize(width: number, height: number, layers = this.pLayers): void {
    // The base class compares only width and height, so a change of layers has to release the
    // storage here. If the size changes too, `dispose` runs twice, and the second run finds
    // nothing left to release.
    if (layers !== this.pLayers) this.dispose();
    this.pLayers = layers;
    super.resize(width, height);
  }

  attach(attachment: number, mip: number, layer: number): void {
    const gl = this.webGL.gl2!;
    gl.framebufferTextureLayer(gl.FRAMEBUFFER, attachment, this.getOrCreateTexture(), mip, layer);
  }

  protected override get hasArea(): boolean {
    return super.hasArea && this.pLayers > 0;
  }

  protected allocate(): void {
    const gl = this.webGL.gl2!;
    this.createTexture(gl.TEXTURE_2D_ARRAY);
    gl.texStorage3D(
      gl.TEXTURE_2D_ARRAY,
      this.mipmapCount,
      this.format,
      this.width,
      this.height,
      this.pLayers,
    );
    // This limit belongs to the texture and not to a sampler, so even a mipmapping sampler stays
    // at level 0.
    if (!this.mipmaps) gl.texParameteri(gl.TEXTURE_2D_ARRAY, gl.TEXTURE_MAX_LEVEL, 0);
    this.countMemory(this.mipmapCount, this.pLayers);
  }
}

export class RenderbufferTarget extends RenderTargetBase {
  private pRenderbuffer: WebGLRenderbuffer | null = null;

  /** 0 samples is plain storage. */
  constructor(
    webGL: WebGLContext,
    format: number,
    private pSamples = 0,
  ) {
    super(webGL, format);
  }

  get renderbuffer(): WebGLRenderbuffer | null {
    return this.pRenderbuffer;
  }

  get samples(): number {
    return this.pSamples;
  }

  /** At most what the device offers. */
  setSampleCount(samples: number): void {
    // The capped value is compared and stored: where the limit is 4, asking for 8 gives 4, and
    // asking for 8 again returns early and keeps the storage.
    const capped = Math.min(samples, this.webGL.gl_maxSamples);
    if (capped === this.pSamples) return;
    this.dispose();
    this.pSamples = capped;
  }

  getOrCreateRenderbuffer(): WebGLRenderbuffer | null {
    if (this.pRenderbuffer !== null || !this.hasArea) return this.pRenderbuffer;
    const { gl, gl2 } = this.webGL;
    const { samples, format, width, height } = this;
    this.pRenderbuffer = gl.createRenderbuffer();
    gl.bindRenderbuffer(gl.RENDERBUFFER, this.pRenderbuffer);
    // Multisampled renderbuffers need WebGL 2; with WebGL 1 the storage is plain whatever
    // `samples` says.
    if (gl2 && samples > 0)
      gl2.renderbufferStorageMultisample(gl.RENDERBUFFER, samples, format, width, height);
    else gl.renderbufferStorage(gl.RENDERBUFFER, format, width, height);
    this.countMemory(1, samples);
    return this.pRenderbuffer;
  }

  attach(attachment: number): void {
    const { gl } = this.webGL;
    gl.framebufferRenderbuffer(gl.FRAMEBUFFER, attachment, gl.RENDERBUFFER, this.getOrCreateRenderbuffer());
  }

  protected deleteStorage(): void {
    if (this.pRenderbuffer !== null) this.webGL.gl.deleteRenderbuffer(this.pRenderbuffer);
    this.pRenderbuffer = null;
  }
}

/** WebGL 1: gives the bound texture empty levels. */
function allocateMipLevels(
  { gl }: WebGLContext,
  levels: number,
  format: number,
  width: number,
  height: number,
) {
  // WebGL 1 wants the same unsized layout as internal format and as format, so a packed format is
  // told by its type: `RGB565` becomes `RGB` with `UNSIGNED_SHORT_5_6_5`.
  const packed: Record<number, [format: number, type: number]> = {
    [gl.RGB565]: [gl.RGB, gl.UNSIGNED_SHORT_5_6_5],
    [gl.RGBA4]: [gl.RGBA, gl.UNSIGNED_SHORT_4_4_4_4],
    [gl.RGB5_A1]: [gl.RGBA, gl.UNSIGNED_SHORT_5_5_5_1],
  };
  const bytes: number[] = [gl.RGB, gl.RGBA, gl.LUMINANCE_ALPHA, gl.LUMINANCE, gl.ALPHA];
  // Any other format is logged, and the texture gets no levels.
  if (!(format in packed) && !bytes.includes(format)) {
    logRender("Unsupported texture format", LogType.ERROR);
    return;
  }
  const [layout, type] = packed[format] ?? [format, gl.UNSIGNED_BYTE];
  for (let mip = 0; mip < levels; mip++) {
    gl.texImage2D(
      gl.TEXTURE_2D,
      mip,
      layout,
      mipSize(width, mip),
      mipSize(height, mip),
      0,
      layout,
      type,
      null,
    );
  }
}
