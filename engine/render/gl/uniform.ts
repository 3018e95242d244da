import type { Matrix3, Matrix4 } from "../../core/math";
import { TextureTarget } from "./renderTargets";
import { getScratchFloat32Array } from "./scratchArrays";
import type { WebGLContext } from "./webglContext";

type Upload = (gl: WebGLRenderingContext, location: WebGLUniformLocation, values: never) => void;
type Layout = readonly [components: number, isFloat: boolean, upload: Upload];

const INT: Layout = [1, false, (gl, at, values) => gl.uniform1iv(at, values)];
const IVEC2: Layout = [2, false, (gl, at, values) => gl.uniform2iv(at, values)];
const IVEC3: Layout = [3, false, (gl, at, values) => gl.uniform3iv(at, values)];
const IVEC4: Layout = [4, false, (gl, at, values) => gl.uniform4iv(at, values)];

/** By the GL constant of the type: float to vec4, mat2 to mat4, int to ivec4, bool to bvec4. */
const LAYOUTS: Readonly<Record<number, Layout>> = {
  5126: [1, true, (gl, at, values) => gl.uniform1fv(at, values)],
  35664: [2, true, (gl, at, values) => gl.uniform2fv(at, values)],
  35665: [3, true, (gl, at, values) => gl.uniform3fv(at, values)],
  35666: [4, true, (gl, at, values) => gl.uniform4fv(at, values)],
  35674: [4, true, (gl, at, values) => gl.uniformMatrix2fv(at, false, values)],
  35675: [9, true, (gl, at, values) => gl.uniformMatrix3fv(at, false, values)],
  35676: [16, true, (gl, at, values) => gl.uniformMatrix4fv(at, false, values)],
  5124: INT,
  35667: IVEC2,
  35668: IVEC3,
  35669: IVEC4,
  35670: INT,
  35671: IVEC2,
  35672: IVEC3,
  35673: IVEC4,
};

const TEXTURE_2D = 0xde1;
const TEXTURE_CUBE_MAP = 0x8513;
const TEXTURE_2D_ARRAY = 0x8c1a;

/** The texture target of each sampler type: plain, shadow, signed and unsigned. */
const SAMPLER_TARGETS: Readonly<Record<number, number>> = {
  35678: TEXTURE_2D,
  35682: TEXTURE_2D,
  36298: TEXTURE_2D,
  36306: TEXTURE_2D,
  35680: TEXTURE_CUBE_MAP,
  36293: TEXTURE_CUBE_MAP,
  36289: TEXTURE_2D_ARRAY,
  36292: TEXTURE_2D_ARRAY,
};

export function isSamplerType(type: number): boolean {
  return type in SAMPLER_TARGETS;
}

export interface ActiveUniform {
  readonly location: WebGLUniformLocation;
  readonly type: number;
  /** The length of an array, else 1. */
  readonly size: number;
  /** The texture unit of a sampler. */
  readonly unit: number;
}

/**
 * One uniform of one program, to be set while that program is current. It keeps its value and uploads only changes.
 * Setting a uniform that the program doesn't use does nothing.
 */
export class Uniform {
  readonly active: boolean;
  private readonly location: WebGLUniformLocation | null;
  /** As in the program, where all start at 0. Integers are held as floats too, which keeps the loops monomorphic. */
  private readonly values: Float32Array;
  private readonly integers: Int32Array | null;
  private readonly upload: Upload;
  private readonly unit: number;
  private readonly textureTarget: number;

  constructor(
    private readonly webGL: WebGLContext,
    info: ActiveUniform | null,
  ) {
    const type = info?.type ?? 0;
    const [components, isFloat, upload] = LAYOUTS[type] ?? INT;
    this.active = info !== null;
    this.location = info?.location ?? null;
    this.values = new Float32Array(components * (info?.size ?? 0));
    this.integers = isFloat ? null : new Int32Array(this.values.length);
    this.upload = upload;
    this.unit = info?.unit ?? 0;
    this.textureTarget = SAMPLER_TARGETS[type] ?? 0;
    if (this.textureTarget !== 0) this.set(this.unit);
  }

  /** A scalar or a vector; components that the type doesn't have are ignored. */
  set(x: number | boolean, y = 0, z = 0, w = 0): void {
    const { length } = this.values;
    if (length === 0) return;
    let changed = this.store(0, +x);
    if (length > 1) changed = this.store(1, y) || changed;
    if (length > 2) changed = this.store(2, z) || changed;
    if (length > 3) changed = this.store(3, w) || changed;
    if (changed) this.flush();
  }

  setVector(vector: {
    readonly x: number;
    readonly y: number;
    readonly z?: number;
    readonly w?: number;
  }): void {
    if (this.active) this.set(vector.x, vector.y, vector.z, vector.w);
  }

  setMatrix(matrix: Readonly<Matrix3 | Matrix4>): void {
    if (this.storeAll(matrix.elements)) this.flush();
  }

  /** An array of matrices, or a sampler that reads them from a texture. */
  setMatrices(matrices: readonly Matrix4[]): void {
    if (this.textureTarget !== 0) {
      this.bind(this.webGL.matrixTextures.get(matrices));
      return;
    }
    const packed = getScratchFloat32Array(16 * matrices.length);
    for (let i = 0; i < matrices.length; i++) packed.set(matrices[i].elements, 16 * i);
    this.setArray(packed);
  }

  /** Fills an array from its start. Surplus values are ignored. */
  setArray(source: ArrayLike<number>): void {
    const count = Math.min(source.length, this.values.length);
    let changed = false;
    for (let i = 0; i < count; i++) changed = this.store(i, source[i]) || changed;
    if (changed) this.flush();
  }

  /** Binds what a sampler uniform reads. Without a sampler object, the texture's own parameters apply. */
  bind(source: WebGLTexture | TextureTarget | null | undefined, sampler: WebGLSampler | null = null): void {
    if (!this.active) return;
    const { state } = this.webGL;
    const texture = source instanceof TextureTarget ? source.texture : source;
    state.bindTexture(this.unit, this.textureTarget, texture ?? null);
    state.bindSampler(this.unit, sampler);
  }

  private store(index: number, value: number): boolean {
    if (this.values[index] === Math.fround(value)) return false;
    this.values[index] = value;
    return true;
  }

  private storeAll(source: readonly number[]): boolean {
    const { values } = this;
    const count = Math.min(source.length, values.length);
    let i = 0;
    while (i < count && values[i] === Math.fround(source[i])) i++;
    if (i >= count) return false;
    for (; i < count; i++) values[i] = source[i];
    return true;
  }

  private flush(): void {
    this.integers?.set(this.values);
    this.upload(this.webGL.gl, this.location!, (this.integers ?? this.values) as never);
  }
}
