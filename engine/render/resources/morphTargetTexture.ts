import type { QeltBufferGeometry } from "../../geometry/triangleArrays/bufferGeometry";
import { createClampedTexture } from "../gl/textures";
import type { WebGLContext } from "../gl/webglContext";

/**
 * The morph targets of a geometry as a float texture array, for WebGL 2. Texel i of layer `target * stride` moves the
 * position of corner i; with normals, the next layer moves its normal.
 */
export class MorphTargetTexture {
  /** The number of render calls since its last use. */
  unusedCounter = 0;
  readonly texture: WebGLTexture;
  readonly width: number;
  readonly height: number;
  readonly morphTargetCount: number;
  readonly hasNormals: boolean;
  readonly stride: number;

  constructor(
    private readonly webGL: WebGLContext,
    geometry: QeltBufferGeometry,
  ) {
    const { morphTargets } = geometry;
    const count = geometry.getVerticesLength();
    const width = Math.max(Math.ceil(Math.sqrt(count)), 1);
    const height = Math.max(Math.ceil(count / width), 1);
    this.width = width;
    this.height = height;
    this.morphTargetCount = morphTargets.length;
    this.hasNormals = morphTargets.some(({ normals }) => normals?.length);
    this.stride = this.hasNormals ? 2 : 1;

    const layers = morphTargets.flatMap(({ positions, normals }) =>
      [positions, normals].slice(0, this.stride),
    );
    const texels = new Float32Array(4 * width * height * layers.length);
    layers.forEach((offsets, layer) => {
      if (!offsets) return;
      const end = Math.min(offsets.length, 3 * count);
      for (let from = 0, to = 4 * width * height * layer; from < end; from += 3, to += 4) {
        for (let i = 0; i < 3; i++) texels[to + i] = offsets[from + i];
      }
    });

    const gl = webGL.gl2!;
    const target = gl.TEXTURE_2D_ARRAY;
    this.texture = createClampedTexture(webGL, gl.NEAREST, gl.NEAREST, target);
    webGL.state.setUnpackFlipY(false);
    gl.texImage3D(target, 0, gl.RGBA32F, width, height, layers.length, 0, gl.RGBA, gl.FLOAT, texels);
  }

  dispose(): void {
    this.webGL.gl.deleteTexture(this.texture);
  }
}
