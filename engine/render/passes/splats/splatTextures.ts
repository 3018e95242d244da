import type { Matrix4 } from "../../../core/math";
import type { DrawnSplats } from "../../../scene/renderTasks";
import { createDataTexture } from "../../gl/textures";
import type { WebGLContext } from "../../gl/webglContext";

/** The splats of one cloud, or of several one after the other, in square textures with a texel for each. WebGL 2 only. */
export class SplatTextures {
  readonly splatCount: number;
  readonly textureWidth: number;
  /** The fourth component is the cloud's place in the list. */
  readonly positionTexture: WebGLTexture;
  readonly scaleTexture: WebGLTexture;
  readonly rotationTexture: WebGLTexture;
  readonly colorTexture: WebGLTexture;
  /** The indices of the splats, from the back to the front. */
  readonly orderTexture: WebGLTexture;
  /** A row of four texels for each cloud. */
  readonly worldMatrixTexture: WebGLTexture;
  private readonly order: Float32Array;
  private readonly worldMatrices: Float32Array;

  constructor(
    private readonly webGL: WebGLContext,
    clouds: readonly DrawnSplats[],
  ) {
    const gl = webGL.gl2!;
    this.splatCount = clouds.reduce((sum, cloud) => sum + cloud.numSplats, 0);
    const width = Math.max(Math.ceil(Math.sqrt(this.splatCount)), 1);
    this.textureWidth = width;
    const square = { width, height: width };
    const format = [gl.RGBA32F, gl.RGBA, gl.FLOAT] as const;

    // Each attribute overwrites all that the one before has left in here.
    const data = new Float32Array(4 * width * width);
    this.positionTexture = createDataTexture(webGL, {
      ...square,
      format,
      data: pack(data, clouds, "positions", 3),
    });
    this.scaleTexture = createDataTexture(webGL, {
      ...square,
      format,
      data: pack(data, clouds, "scales", 3),
    });
    this.rotationTexture = createDataTexture(webGL, {
      ...square,
      format,
      data: pack(data, clouds, "rotations", 4),
    });
    this.colorTexture = createDataTexture(webGL, {
      ...square,
      data: pack(new Uint8Array(data.length), clouds, "colors", 4),
    });

    this.order = new Float32Array(width * width);
    for (let i = 0; i < this.splatCount; i++) this.order[i] = i;
    this.orderTexture = createDataTexture(webGL, {
      ...square,
      format: [gl.R32F, gl.RED, gl.FLOAT],
      data: this.order,
    });
    this.worldMatrices = new Float32Array(16 * clouds.length);
    this.worldMatrixTexture = createDataTexture(webGL, {
      width: 4,
      height: clouds.length,
      format,
      data: this.worldMatrices,
    });
  }

  updateOrderTexture(order: Uint32Array): void {
    const count = Math.min(order.length, this.splatCount);
    this.order.fill(0, count).set(order.subarray(0, count));
    this.upload(this.orderTexture, this.textureWidth, this.textureWidth, this.webGL.gl2!.RED, this.order);
  }

  /** Returns whether any of them has changed. */
  setWorldMatrices(clouds: readonly { readonly worldMatrix: Matrix4 }[]): boolean {
    const stored = this.worldMatrices;
    let isChanged = false;
    for (let i = 0; i < stored.length; i++) {
      const value = Math.fround(clouds[i >> 4].worldMatrix.elements[i & 15]);
      isChanged ||= stored[i] !== value && !Number.isNaN(value);
      stored[i] = value;
    }
    if (isChanged) this.upload(this.worldMatrixTexture, 4, clouds.length, this.webGL.gl.RGBA, stored);
    return isChanged;
  }

  dispose(): void {
    const { positionTexture, scaleTexture, rotationTexture, colorTexture, orderTexture, worldMatrixTexture } =
      this;
    for (const texture of [
      positionTexture,
      scaleTexture,
      rotationTexture,
      colorTexture,
      orderTexture,
      worldMatrixTexture,
    ]) {
      this.webGL.gl.deleteTexture(texture);
    }
  }

  private upload(
    texture: WebGLTexture,
    width: number,
    height: number,
    format: number,
    data: Float32Array,
  ): void {
    const { gl, state } = this.webGL;
    state.editTexture(texture);
    state.setUnpackFlipY(false);
    gl.texSubImage2D(gl.TEXTURE_2D, 0, 0, 0, width, height, format, gl.FLOAT, data);
  }
}

/** Writes a texel for each splat. Attributes of three numbers get their cloud's place as the fourth. */
function pack<Texels extends Float32Array | Uint8Array>(
  texels: Texels,
  clouds: readonly DrawnSplats[],
  attribute: Exclude<keyof DrawnSplats, "numSplats">,
  size: 3 | 4,
): Texels {
  let to = 0;
  clouds.forEach(({ numSplats, [attribute]: values }, slot) => {
    for (let from = 0; from < size * numSplats; from += size) {
      texels[to++] = values[from];
      texels[to++] = values[from + 1];
      texels[to++] = values[from + 2];
      texels[to++] = size === 4 ? values[from + 3] : slot;
    }
  });
  return texels;
}
