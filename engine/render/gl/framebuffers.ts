/*
 * Turns a combination of render targets, mip and layer into a WebGL framebuffer, built at its
 * first use and found again afterwards. The cache has no table of its own: framebuffers are listed
 * in the targets they attach, and a lookup searches the list of its first target. Binding,
 * blitting and reading pixels go through that lookup and then through the context's state object,
 * which has to see these bindings to keep its record right. Asking for a framebuffer leaves the
 * draw binding as it was.
 */
import type { Vector2Like } from "../../core/math";
import type { PixelRect } from "./glState";
import { LogType, logRender } from "./renderLog";
import type { RenderTargetBase } from "./renderTargets";
import { mipSize } from "./textureMemory";
import type { WebGLContext } from "./webglContext";

type Target = RenderTargetBase;

const STATUS_NAMES: Readonly<Record<number, string>> = {
  36054: "FRAMEBUFFER_INCOMPLETE_ATTACHMENT",
  36055: "FRAMEBUFFER_INCOMPLETE_MISSING_ATTACHMENT",
  36057: "FRAMEBUFFER_INCOMPLETE_DIMENSIONS",
  36061: "FRAMEBUFFER_UNSUPPORTED",
  36182: "FRAMEBUFFER_INCOMPLETE_MULTISAMPLE",
};

/**
 * The framebuffer of one combination of targets. Each of them lists it, and releasing any of them deletes it. Mip and
 * layer apply to the first attachment.
 */
export class CachedFramebuffer {
  readonly framebuffer: WebGLFramebuffer;
  private readonly targets: Target[];

  constructor(
    readonly color0: Target | null,
    readonly color1: Target | null,
    readonly depth: Target | null,
    readonly mip: number,
    readonly layer: number,
  ) {
    // The nulls go but the order stays, so the index of a colour target is also its attachment
    // number, and depth comes last. At least one target has to be given, as the first supplies the
    // context.
    this.targets = [color0, color1, depth].filter((target) => target !== null);
    const { webGL } = this.targets[0];
    const { gl, gl2, state } = webGL;
    // A lookup can come in the middle of other work, so the draw framebuffer of this moment is
    // bound again at the end.
    const previous = state.framebuffer;
    this.framebuffer = gl.createFramebuffer();
    state.bindFramebuffer(this.framebuffer);
    const drawBuffers: number[] = [];
    this.targets.forEach((target, i) => {
      const attachment = target === depth ? getDepthAttachment(target) : gl.COLOR_ATTACHMENT0 + i;
      if (target !== depth) drawBuffers.push(attachment);
      // A colour target at mip 1 or layer 2 still gets its depth target at mip 0 and layer 0. Only
      // a depth target without colour takes the layer itself.
      target.attach(attachment, i === 0 ? mip : 0, i === 0 ? layer : 0);
      target.framebuffers.push(this);
    });
    logFramebufferStatus(webGL);
    // With depth alone the list is empty, which turns colour output off.
    gl2?.drawBuffers(drawBuffers);
    state.bindFramebuffer(previous);
  }

  /**
   * Leaving the lists of all its targets keeps a later lookup from handing out the deleted
   * framebuffer.
   */
  dispose(): void {
    this.targets[0].webGL.state.deleteFramebuffer(this.framebuffer);
    for (const target of this.targets) target.removeFramebuffer(this);
  }
}

/**
 * A format that packs stencil with depth needs the combined attachment point.
 */
function getDepthAttachment({ webGL: { gl, gl2 }, format }: Target): number {
  const hasStencil =
    format === gl.DEPTH_STENCIL || format === gl2?.DEPTH24_STENCIL8 || format === gl2?.DEPTH32F_STENCIL8;
  return hasStencil ? gl.DEPTH_STENCIL_ATTACHMENT : gl.DEPTH_ATTACHMENT;
}

function logFramebufferStatus({ gl }: WebGLContext): void {
  const status = gl.checkFramebufferStatus(gl.FRAMEBUFFER);
  // A lost context fails this check too, whatever the targets are like.
  if (status === gl.FRAMEBUFFER_COMPLETE || gl.isContextLost()) return;
  logRender(`Framebuffer error: ${STATUS_NAMES[status] ?? "Unknown"}`, LogType.ERROR);
}

function lookUp(
  color0: Target | null,
  color1: Target | null,
  depth: Target | null,
  mip: number,
  layer: number,
): WebGLFramebuffer {
  // One list is enough to search, since a framebuffer is in the lists of all its targets. Swapped
  // colour targets count as another combination.
  for (const cached of (color0 ?? depth)!.framebuffers) {
    const hasTargets = cached.color0 === color0 && cached.color1 === color1 && cached.depth === depth;
    if (hasTargets && cached.mip === mip && cached.layer === layer) return cached.framebuffer;
  }
  return new CachedFramebuffer(color0, color1, depth, mip, layer).framebuffer;
}

export function getFramebuffer(target: Target, depth: Target | null = null, mip = 0, layer = 0) {
  return lookUp(target, null, depth, mip, layer);
}

export function getDepthFramebuffer(depth: Target, layer = 0): WebGLFramebuffer {
  return lookUp(null, null, depth, 0, layer);
}

// Binding sets the viewport to the whole target.

export function bindRenderTarget(target: Target, depth: Target | null = null, mip = 0, layer = 0): void {
  bind(getFramebuffer(target, depth, mip, layer), target, mip);
}

/** WebGL 2: two colour outputs. */
export function bindRenderTargetPair(target0: Target, target1: Target, depth: Target | null = null): void {
  bind(lookUp(target0, target1, depth, 0, 0), target0, 0);
}

export function bindDepthTarget(depth: Target, layer = 0): void {
  bind(getDepthFramebuffer(depth, layer), depth, 0);
}

/**
 * The size is that of the mip: a target of 4 by 4 gets a viewport of 2 by 2 at mip 1.
 */
function bind(framebuffer: WebGLFramebuffer, { webGL: { state }, width, height }: Target, mip: number): void {
  state.bindFramebuffer(framebuffer);
  state.setViewport(0, 0, mipSize(width, mip), mipSize(height, mip));
}

/** A part of a framebuffer that someone else owns, such as one eye of an XR session. */
export interface ExternalView {
  readonly framebuffer: WebGLFramebuffer | null;
  readonly viewport: PixelRect;
}

/** Binds the canvas, or the view that takes its place. */
export function bindCanvas(
  { state }: WebGLContext,
  size: Vector2Like,
  view: ExternalView | null = null,
): void {
  state.bindFramebuffer(view?.framebuffer ?? null);
  if (view === null) state.setViewport(0, 0, size.x, size.y);
  else state.setViewport(view.viewport.x, view.viewport.y, view.viewport.width, view.viewport.height);
}

// WebGL 2: copies, and resolves multisampled sources. Bind a target again before drawing.

export function blitColor(from: Target, to: Target): void {
  blit(from, getFramebuffer(from), getFramebuffer(to), from.webGL.gl.COLOR_BUFFER_BIT);
}

export function blitDepth(from: Target, to: Target): void {
  blit(from, getDepthFramebuffer(from), getDepthFramebuffer(to), from.webGL.gl.DEPTH_BUFFER_BIT);
}

/**
 * Copies mip 0 and layer 0 without scaling. Both sides use the source's rectangle, because a
 * multisampled source allows no other, and NEAREST is the only filter that GL takes for depth.
 */
function blit(
  { webGL, width, height }: Target,
  read: WebGLFramebuffer,
  draw: WebGLFramebuffer,
  mask: number,
) {
  if (read === draw) throw new Error("Same fbs");
  webGL.state.bindReadAndDrawFramebuffers(read, draw);
  webGL.gl2!.blitFramebuffer(0, 0, width, height, 0, 0, width, height, mask, webGL.gl.NEAREST);
}

/** Binds a framebuffer for the time of a job, for textures that aren't render targets. */
export function withTemporaryFramebuffer<T>({ gl, state }: WebGLContext, job: () => T): T {
  const previous = state.framebuffer;
  const framebuffer = gl.createFramebuffer();
  state.bindFramebuffer(framebuffer);
  const result = job();
  state.bindFramebuffer(previous);
  state.deleteFramebuffer(framebuffer);
  return result;
}

/** RGBA bytes, bottom row first. `out` is used if it has the right length. Leaves the canvas bound. */
export function readTargetPixels(target: Target, rect: PixelRect, out: Uint8Array | null = null): Uint8Array {
  const { gl, state } = target.webGL;
  const length = rect.width * rect.height * 4;
  // A rectangle of 2 by 2 needs 16 bytes. With any other length `out` stays untouched, so callers
  // have to use the returned array.
  const pixels = out?.length === length ? out : new Uint8Array(length);
  bindRenderTarget(target);
  gl.readPixels(rect.x, rect.y, rect.width, rect.height, gl.RGBA, gl.UNSIGNED_BYTE, pixels);
  state.bindFramebuffer(null);
  return pixels;
}
