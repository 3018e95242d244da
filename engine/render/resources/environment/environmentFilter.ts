import { Matrix3, type Vector3 } from "../../../core/math";
import { HDRData } from "../../../core/math/hdrData";
import { linearToRGBE } from "../../../textures/hdr/rgbe";
import { NO_TESTS } from "../../gl/drawState";
import { withTemporaryFramebuffer } from "../../gl/framebuffers";
import type { Uniforms } from "../../gl/shaderProgram";
import { ShaderVariants } from "../../gl/shaderVariants";
import { mipChainMemorySize, textureMemorySize } from "../../gl/textureMemory";
import { createClampedTexture, createDataTexture, type TextureData } from "../../gl/textures";
import type { WebGLContext } from "../../gl/webglContext";
import { type EnvironmentSamples, HDR_FILTER_SAMPLES, sampleEnvironment } from "./environmentSamples";
import fragment from "./hdrFilter.glsl?raw";

const DIFFUSE_CUBEMAP_SIZE = 16;
const MIN_SPECULAR_SIZE = 16;

/** From (p, q, 1) on a face to its direction, for +X, -X, +Y, -Y, +Z and -Z as OpenGL orients them. */
const FACES = [
  new Matrix3(0, 0, 1, 0, -1, 0, -1, 0, 0),
  new Matrix3(0, 0, -1, 0, -1, 0, 1, 0, 0),
  new Matrix3(1, 0, 0, 0, 0, 1, 0, 1, 0),
  new Matrix3(1, 0, 0, 0, 0, -1, 0, -1, 0),
  new Matrix3(1, 0, 0, 0, -1, 0, 0, 0, 1),
  new Matrix3(-1, 0, 0, 0, -1, 0, 0, 0, -1),
];

const INPUTS = [
  "sEquirectangularHDR",
  "sEquirectangularPDF",
  "sHdrImportanceSampleDirections",
  "sHalfVectors",
  "sSampleLight",
] as const;
const UNIFORMS = [...INPUTS, "uRoughness", "uMaxIntensity", "uFace"] as const;
type UniformName = (typeof UNIFORMS)[number];

/** An environment as the shading samples it: half floats on WebGL 2, RGBM bytes on WebGL 1. */
export interface EnvironmentCubemap {
  /** The irradiance around each direction, divided by pi. */
  readonly diffuse: WebGLTexture;
  /** Rougher from level to level. */
  readonly specular: WebGLTexture;
  /** The level that is sampled at roughness 1. */
  readonly specularMaxLod: number;
  /** The range of the RGBM encoding. */
  readonly maxIntensity: number;
  /** Towards the strongest light. */
  readonly highestPDFdirection: Vector3;
  readonly sizeInBytes: number;
}

/** Prefilters equirectangular images into cube maps, which the caller owns. */
export class EnvironmentFilter {
  private readonly shaders: ShaderVariants<UniformName>;

  constructor(private readonly webGL: WebGLContext) {
    this.shaders = new ShaderVariants(webGL, { fragment, uniforms: UNIFORMS });
    for (const REFLECTION of [false, true]) this.shaders.compile({ REFLECTION, HDR_FILTER_SAMPLES });
  }

  /** Filters a single pixel: drivers finish a program only when it first draws. */
  warmUp(): void {
    const { diffuse, specular } = this.filter(new HDRData(new Uint8Array([128, 128, 128, 128]), 1, 1), 0);
    this.webGL.gl.deleteTexture(diffuse);
    this.webGL.gl.deleteTexture(specular);
  }

  /** To be called between frames: a host may have drawn with the same context since the last one. */
  filter(image: HDRData, minRoughness: number): EnvironmentCubemap {
    const { webGL } = this;
    webGL.state.reset();
    const { gl, gl2 } = webGL;
    const samples = sampleEnvironment(image);
    const { maxIntensity, highestPDFdirection } = samples;
    const inputs = [image, ...this.encodeSamples(image, samples)].map((data) =>
      createDataTexture(webGL, data),
    );
    const use = (REFLECTION: boolean) => {
      const uniforms = this.shaders.use({ REFLECTION, HDR_FILTER_SAMPLES });
      for (const [i, input] of inputs.entries()) uniforms[INPUTS[i]].bind(input);
      uniforms.uMaxIntensity.set(maxIntensity);
      return uniforms;
    };

    const size = calcSpecularResolution(image.width, webGL.gl_maxTextureSize);
    const levels = Math.log2(size) + 1;
    const roughnesses = Array.from(
      { length: levels },
      (_, k) => minRoughness + ((1 - minRoughness) * k) / (levels - 1),
    );
    // Where shaders can't choose a level, a slightly blurred one has to serve every roughness.
    const hasLevels = gl2 !== null || webGL.gl_ext_shader_texture_lod !== null;
    const diffuse = this.renderCube(use(false), DIFFUSE_CUBEMAP_SIZE, [1]);
    const specular = this.renderCube(
      use(true),
      hasLevels ? size : size / 4,
      hasLevels ? roughnesses : [roughnesses[2]],
    );
    for (const input of inputs) gl.deleteTexture(input);

    const format = gl2?.RGBA16F ?? gl.RGBA;
    const faceBytes =
      textureMemorySize(webGL, format, DIFFUSE_CUBEMAP_SIZE, DIFFUSE_CUBEMAP_SIZE, 1) +
      mipChainMemorySize(webGL, format, size, size);
    const specularMaxLod = levels - 3;
    return {
      diffuse,
      specular,
      specularMaxLod,
      maxIntensity,
      highestPDFdirection,
      sizeInBytes: 6 * faceBytes,
    };
  }

  dispose(): void {
    this.shaders.dispose();
  }

  /** All inputs but the image, as textures. On WebGL 1, the shader looks up the light of the samples itself. */
  private encodeSamples({ width, height }: HDRData, environment: EnvironmentSamples): TextureData[] {
    const { gl2 } = this.webGL;
    const { densities, samples } = environment;
    const row = { width: HDR_FILTER_SAMPLES, height: 1 };
    const directions = samples.flatMap(({ direction: { x, y, z } }) => [x, y, z, 0]);
    const halfVectors = environment.halfVectors.flatMap(({ x, y, z }) => [x, y, z, 0]);
    if (gl2 !== null) {
      // Full floats: the density of a small sun overflows half floats.
      const format = [gl2.RGBA32F, gl2.RGBA, gl2.FLOAT] as const;
      return [
        { width, height, data: densities, format: [gl2.R32F, gl2.RED, gl2.FLOAT] },
        { ...row, data: Float32Array.from(directions), format },
        { ...row, data: Float32Array.from(halfVectors), format },
        {
          ...row,
          data: Float32Array.from(samples.flatMap(({ light, density }) => [...light, density])),
          format,
        },
      ];
    }
    const rgbe = new Uint8Array(4 * densities.length);
    for (let i = 0; i < densities.length; i++)
      linearToRGBE(densities[i], densities[i], densities[i], rgbe, 4 * i);
    const toByte = (value: number) => Math.round((value * 0.5 + 0.5) * 255);
    return [
      { width, height, data: rgbe },
      { ...row, data: Uint8Array.from(directions, toByte) },
      { ...row, data: Uint8Array.from(halfVectors, toByte) },
    ];
  }

  /** A cube with one level for each roughness. */
  private renderCube(
    uniforms: Uniforms<UniformName>,
    size: number,
    roughnesses: readonly number[],
  ): WebGLTexture {
    const { webGL } = this;
    const { gl, gl2, state } = webGL;
    const minFilter = roughnesses.length > 1 ? gl.LINEAR_MIPMAP_LINEAR : gl.LINEAR;
    // WebGL 1 can't draw into levels above 0, so there each face is copied from a 2D texture.
    const staging = gl2 ? null : createDataTexture(webGL, { width: size, height: size, data: null });
    const cube = createClampedTexture(webGL, minFilter, gl.LINEAR, gl.TEXTURE_CUBE_MAP);
    gl2?.texStorage2D(gl.TEXTURE_CUBE_MAP, roughnesses.length, gl2.RGBA16F, size, size);
    state.apply(NO_TESTS);
    withTemporaryFramebuffer(webGL, () => {
      if (staging) gl.framebufferTexture2D(gl.FRAMEBUFFER, gl.COLOR_ATTACHMENT0, gl.TEXTURE_2D, staging, 0);
      for (const [level, roughness] of roughnesses.entries()) {
        const side = size >> level;
        state.setViewport(0, 0, side, side);
        uniforms.uRoughness.set(roughness);
        for (const [index, axes] of FACES.entries()) {
          const face = gl.TEXTURE_CUBE_MAP_POSITIVE_X + index;
          if (!staging) gl.framebufferTexture2D(gl.FRAMEBUFFER, gl.COLOR_ATTACHMENT0, face, cube, level);
          uniforms.uFace.setMatrix(axes);
          webGL.drawFullscreen();
          if (staging) gl.copyTexImage2D(face, level, gl.RGBA, 0, 0, side, side, 0);
          gl.flush(); // one long batch can trip the GPU's watchdog
        }
      }
    });
    gl.deleteTexture(staging);
    return cube;
  }
}

/** The side of the specular cube's faces. */
export function calcSpecularResolution(imageWidth: number, maxTextureSize: number): number {
  return Math.max(Math.min(2 ** Math.floor(Math.log2(imageWidth / 4)), maxTextureSize), MIN_SPECULAR_SIZE);
}
