import type { Matrix4 } from "../../core/math";
import { createDataTexture } from "./textures";
import type { WebGLContext } from "./webglContext";

interface Entry {
  readonly texture: WebGLTexture;
  /** What the texture holds. */
  readonly values: Float32Array;
}

/** Float textures for lists of matrices that are too long for uniforms: a row per matrix, a texel per column. */
export class MatrixTextures {
  /** By the length of the list. */
  private readonly entries = new Map<number, Entry>();

  constructor(private readonly webGL: WebGLContext) {}

  /** The texture holds the matrices until the next call with the same number of them. */
  get(matrices: readonly Matrix4[]): WebGLTexture {
    const { gl, state } = this.webGL;
    const { texture, values } = this.entries.get(matrices.length) ?? this.create(matrices.length);
    let changed = false;
    for (let row = 0; row < matrices.length; row++) {
      const { elements } = matrices[row];
      for (let i = 0; i < 16; i++) changed ||= values[16 * row + i] !== Math.fround(elements[i]);
      if (changed) values.set(elements, 16 * row);
    }
    if (changed) {
      state.editTexture(texture);
      state.setUnpackFlipY(false);
      gl.texSubImage2D(gl.TEXTURE_2D, 0, 0, 0, 4, matrices.length, gl.RGBA, gl.FLOAT, values);
    }
    return texture;
  }

  dispose(): void {
    for (const { texture } of this.entries.values()) this.webGL.gl.deleteTexture(texture);
    this.entries.clear();
  }

  private create(height: number): Entry {
    const { gl, gl2 } = this.webGL;
    const values = new Float32Array(16 * height);
    const format = [gl2?.RGBA32F ?? gl.RGBA, gl.RGBA, gl.FLOAT] as const;
    const texture = createDataTexture(this.webGL, { width: 4, height, data: values, format });
    this.entries.set(height, { texture, values });
    return { texture, values };
  }
}
