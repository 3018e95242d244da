import type { WebGLContext } from "./webglContext";

/** Creates a clamped texture without storage and leaves it bound for uploads. */
export function createClampedTexture(
  { gl, state }: WebGLContext,
  minFilter: number,
  magFilter: number = minFilter,
  target: number = gl.TEXTURE_2D,
): WebGLTexture {
  const texture = gl.createTexture();
  state.editTexture(texture, target);
  gl.texParameteri(target, gl.TEXTURE_MIN_FILTER, minFilter);
  gl.texParameteri(target, gl.TEXTURE_MAG_FILTER, magFilter);
  gl.texParameteri(target, gl.TEXTURE_WRAP_S, gl.CLAMP_TO_EDGE);
  gl.texParameteri(target, gl.TEXTURE_WRAP_T, gl.CLAMP_TO_EDGE);
  return texture;
}

export interface TextureData {
  readonly width: number;
  readonly height: number;
  /** The first row is the one at v = 0. */
  readonly data: ArrayBufferView | null;
  /** RGBA bytes by default. */
  readonly format?: readonly [internalFormat: number, format: number, type: number];
  /** NEAREST by default. */
  readonly filter?: number;
}

/** A clamped 2D texture of one level. */
export function createDataTexture(webGL: WebGLContext, source: TextureData): WebGLTexture {
  const { gl } = webGL;
  const [internalFormat, format, type] = source.format ?? [gl.RGBA, gl.RGBA, gl.UNSIGNED_BYTE];
  const texture = createClampedTexture(webGL, source.filter ?? gl.NEAREST);
  webGL.state.setUnpackFlipY(false);
  gl.texImage2D(gl.TEXTURE_2D, 0, internalFormat, source.width, source.height, 0, format, type, source.data);
  return texture;
}
