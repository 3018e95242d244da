import { Matrix4 } from "../../core/math";
import type { FrameHistory } from "../frame/renderInfo";
import { RenderbufferTarget, RenderTarget2D, RenderTarget2DArray } from "../gl/renderTargets";
import { mipSize } from "../gl/textureMemory";
import type { WebGLContext } from "../gl/webglContext";
import type { TargetSet } from "../rendererBase";
import { type TransparentLayer, TransparentLayers } from "./transparentLayers";

interface TargetSpec {
  readonly format: "DEPTH24_STENCIL8" | "RGBA16F" | "RGBA8" | "RG8" | "R8";
  /** How often the sides are halved. */
  readonly shift?: number;
  readonly mipmaps?: boolean;
  /**
   * "history" carries an image to the next frame, and keeps it across a resize until it receives a new one. "result"
   * follows the size at once. Neither is freed between frames.
   */
  readonly keeps?: "history" | "result";
}

const DEPTH = "DEPTH24_STENCIL8";
const HDR = "RGBA16F";

const TARGETS = {
  /** The opaque depth, with a stencil for the caps of clipping planes. */
  newDepthRT: { format: DEPTH },
  oldDepthRT: { format: DEPTH, keeps: "history" },
  newDepthHalfResRT: { format: DEPTH, shift: 1 },
  oldDepthHalfResRT: { format: DEPTH, shift: 1, keeps: "history" },
  /** View-space normals. */
  rgba1HalfResRT: { format: "RGBA8", shift: 1 },

  /** The image so far, in linear light. */
  hdr1RT: { format: HDR },
  hdr2RT: { format: HDR },
  hdrMips1RT: { format: HDR, mipmaps: true },
  hdrMips2RT: { format: HDR, mipmaps: true },
  /** For a transparent layer that has subsurface scattering, and depth of field or multisampling. */
  subsurfaceRT: { format: HDR },
  /** The read-back image. During a frame, the normals and roughness of reflecting surfaces. */
  rgbaRT: { format: "RGBA8", keeps: "result" },
  /** The sum of the still frames. */
  staticAccumRT: { format: HDR, keeps: "result" },

  r1RT: { format: "R8" },
  r2RT: { format: "R8" },
  r1HalfResRT: { format: "R8", shift: 1 },
  r2HalfResRT: { format: "R8", shift: 1 },
  rg1HalfResRT: { format: "RG8", shift: 1 },
  rg2HalfResRT: { format: "RG8", shift: 1 },

  aoRT: { format: "RG8", shift: 1, keeps: "history" },
  aoAvg1RT: { format: "R8", shift: 3 },
  aoAvg2RT: { format: "R8", shift: 5 },

  oldOpaqueColorRT: { format: HDR, mipmaps: true, keeps: "history" },
  ssrOpaqueRT: { format: HDR, keeps: "history" },
  ssrHelper1RT: { format: HDR, shift: 3 },
  ssrHelper2RT: { format: HDR, shift: 3 },

  /** Both of the nearest transparent layer. */
  oldTransparentDepthRT: { format: DEPTH, keeps: "history" },
  ssrTransparentRT: { format: HDR, keeps: "history" },
  backfaceRT: { format: DEPTH },
} satisfies Record<string, TargetSpec>;

type Name = keyof typeof TARGETS;
const SPECS = Object.entries(TARGETS) as [Name, TargetSpec][];

/** Makes what a field of the same name holds. */
class TargetFactory {
  constructor(private readonly webGL: WebGLContext) {}

  protected create(name: Name): RenderTarget2D {
    const { format, mipmaps }: TargetSpec = TARGETS[name];
    return new RenderTarget2D(this.webGL, this.webGL.gl2![format], { mipmaps });
  }
}

/** The targets and the temporal history of one view. A target takes memory only once a pass has used it. */
export class FrameBufferSet
  extends TargetFactory
  implements Record<Name, RenderTarget2D>, TargetSet, FrameHistory
{
  newDepthRT = this.create("newDepthRT");
  oldDepthRT = this.create("oldDepthRT");
  newDepthHalfResRT = this.create("newDepthHalfResRT");
  oldDepthHalfResRT = this.create("oldDepthHalfResRT");
  rgba1HalfResRT = this.create("rgba1HalfResRT");
  hdr1RT = this.create("hdr1RT");
  hdr2RT = this.create("hdr2RT");
  hdrMips1RT = this.create("hdrMips1RT");
  hdrMips2RT = this.create("hdrMips2RT");
  subsurfaceRT = this.create("subsurfaceRT");
  rgbaRT = this.create("rgbaRT");
  staticAccumRT = this.create("staticAccumRT");
  r1RT = this.create("r1RT");
  r2RT = this.create("r2RT");
  r1HalfResRT = this.create("r1HalfResRT");
  r2HalfResRT = this.create("r2HalfResRT");
  rg1HalfResRT = this.create("rg1HalfResRT");
  rg2HalfResRT = this.create("rg2HalfResRT");
  aoRT = this.create("aoRT");
  aoAvg1RT = this.create("aoAvg1RT");
  aoAvg2RT = this.create("aoAvg2RT");
  oldOpaqueColorRT = this.create("oldOpaqueColorRT");
  ssrOpaqueRT = this.create("ssrOpaqueRT");
  ssrHelper1RT = this.create("ssrHelper1RT");
  ssrHelper2RT = this.create("ssrHelper2RT");
  oldTransparentDepthRT = this.create("oldTransparentDepthRT");
  ssrTransparentRT = this.create("ssrTransparentRT");
  backfaceRT = this.create("backfaceRT");

  width = 1;
  height = 1;
  currentFrame = 0;
  /** The frames in `staticAccumRT`. */
  staticAccumCount = 0;
  readonly oldViewMatrix = new Matrix4();
  readonly oldProjMatrix = new Matrix4();

  readonly msaaColorRT: RenderbufferTarget;
  readonly msaaDepthRT: RenderbufferTarget;
  /** One layer for each light with a shadow. */
  readonly softShadowsRT: RenderTarget2DArray;
  readonly transparentLayers: TransparentLayers;

  constructor(webGL: WebGLContext) {
    super(webGL);
    const gl = webGL.gl2!;
    this.msaaColorRT = new RenderbufferTarget(webGL, gl[HDR]);
    this.msaaDepthRT = new RenderbufferTarget(webGL, gl[DEPTH]);
    this.softShadowsRT = new RenderTarget2DArray(webGL, gl.R8);
    this.transparentLayers = new TransparentLayers(webGL);
  }

  get readbackRT(): RenderTarget2D {
    return this.rgbaRT;
  }

  /** No target gets smaller than one pixel. */
  resize(width: number, height: number): void {
    if (width === this.width && height === this.height) return;
    this.width = width;
    this.height = height;
    this.staticAccumCount = 0;
    for (const [name, { keeps }] of SPECS) if (keeps !== "history" || this[name].width <= 1) this.fit(name);
    this.msaaColorRT.resize(width, height);
    this.msaaDepthRT.resize(width, height);
    this.softShadowsRT.resize(mipSize(width, 1), mipSize(height, 1));
    this.transparentLayers.resize(width, height);
  }

  /** Brings a target to the current size; for a history target that is about to receive a new image. */
  fit(name: Name): RenderTarget2D {
    const { shift = 0 }: TargetSpec = TARGETS[name];
    this[name].resize(mipSize(this.width, shift), mipSize(this.height, shift));
    return this[name];
  }

  /** Hands the image of one target to another of its kind, without copying. */
  swap(from: Name, to: Name): void {
    [this[from], this[to]] = [this.fit(to), this[from]];
  }

  keepAsTransparentHistory(layer: TransparentLayer): void {
    [layer.depth, this.oldTransparentDepthRT] = [this.fit("oldTransparentDepthRT"), layer.depth];
  }

  /** 0 frees the multisampled targets. */
  setSampleCount(samples: number): void {
    this.msaaColorRT.setSampleCount(samples);
    this.msaaDepthRT.setSampleCount(samples);
  }

  updateTransparentLayerCount(useQueries: boolean): void {
    this.transparentLayers.updateCount(useQueries);
    if (this.transparentLayers.count > 0) return;
    this.ssrTransparentRT.dispose();
    this.oldTransparentDepthRT.dispose();
  }

  releaseTempTextures(): void {
    for (const [name, { keeps }] of SPECS) if (keeps === undefined) this[name].dispose();
    this.msaaColorRT.dispose();
    this.msaaDepthRT.dispose();
    this.softShadowsRT.dispose();
    this.transparentLayers.releaseTempTextures();
  }

  dispose(): void {
    this.releaseTempTextures();
    for (const [name] of SPECS) this[name].dispose();
    this.transparentLayers.dispose();
    this.staticAccumCount = 0;
  }
}
