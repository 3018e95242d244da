/*
 * Builds the sampler objects once, so that passes can choose filtering and wrapping per draw
 * without touching a texture's own parameters. The constructor fills one array per filter through
 * `create`, and the getters and the ready-made fields only look samplers up in them. With a null
 * `gl` the arrays have the same shape but hold nulls.
 */
import { WrapMode } from "../../textures/settings/textureConfig";

type Sampler = WebGLSampler | null;

/** The GL constant of each `WrapMode`. */
export const GL_WRAP_MODES: Readonly<Record<WrapMode, number>> = {
  [WrapMode.REPEAT]: 0x2901,
  [WrapMode.MIRRORED_REPEAT]: 0x8370,
  [WrapMode.CLAMP]: 0x812f,
};

/**
 * A sampler object for every filter and wrap mode. WebGL 1 has none, and textures carry their own parameters there:
 * every sampler of its set is null, so that passes need no branch.
 */
export class SamplerSet {
  // Each by `WrapMode`.
  private readonly anisotropic: Sampler[];
  private readonly trilinear: Sampler[];
  private readonly bilinearMips: Sampler[];
  private readonly bilinear: Sampler[];
  private readonly nearestMips: Sampler[];
  private readonly nearest: Sampler[];
  /**
   * Owns the samplers for `dispose`; the arrays and fields only refer to them.
   */
  private readonly all: WebGLSampler[] = [];

  readonly samplerNearestClampNoMips: Sampler;
  readonly samplerNearestClampMips: Sampler;
  readonly samplerBilinearClampNoMips: Sampler;
  readonly samplerBilinearClampMips: Sampler;
  readonly samplerBilinearRepeatMips: Sampler;
  readonly samplerTrilinearClamp: Sampler;

  constructor(
    private readonly gl: WebGL2RenderingContext | null,
    extension: EXT_texture_filter_anisotropic | null,
    maxAnisotropy: number,
  ) {
    if (extension !== null && maxAnisotropy > 0) {
      this.anisotropic = this.create("NEAREST_MIPMAP_LINEAR", "LINEAR");
      // Only the anisotropic samplers are in `all` at this point. Creating another array earlier
      // would give its samplers anisotropy too.
      for (const sampler of this.all) {
        gl?.samplerParameterf(sampler, extension.TEXTURE_MAX_ANISOTROPY_EXT, maxAnisotropy);
      }
    } else {
      this.anisotropic = this.create("LINEAR_MIPMAP_LINEAR", "LINEAR");
    }
    this.trilinear = this.create("LINEAR_MIPMAP_LINEAR", "LINEAR");
    this.bilinearMips = this.create("LINEAR_MIPMAP_NEAREST", "LINEAR");
    this.bilinear = this.create("LINEAR", "LINEAR");
    this.nearestMips = this.create("NEAREST_MIPMAP_NEAREST", "NEAREST");
    this.nearest = this.create("NEAREST", "NEAREST");

    this.samplerNearestClampNoMips = this.nearest[WrapMode.CLAMP];
    this.samplerNearestClampMips = this.nearestMips[WrapMode.CLAMP];
    this.samplerBilinearClampNoMips = this.bilinear[WrapMode.CLAMP];
    this.samplerBilinearClampMips = this.bilinearMips[WrapMode.CLAMP];
    this.samplerBilinearRepeatMips = this.bilinearMips[WrapMode.REPEAT];
    this.samplerTrilinearClamp = this.trilinear[WrapMode.CLAMP];
  }

  /** Trilinear where anisotropic filtering is missing. */
  getSamplerAnisotropic(wrap: WrapMode): Sampler {
    // A wrap mode without an entry also gives null, and with no sampler bound the texture's own
    // parameters apply.
    return this.anisotropic[wrap] ?? null;
  }

  getSamplerTrilinear(wrap: WrapMode): Sampler {
    return this.trilinear[wrap] ?? null;
  }

  getSamplerBilinear(wrap: WrapMode, mips: boolean): Sampler {
    return (mips ? this.bilinearMips : this.bilinear)[wrap] ?? null;
  }

  getSamplerNearest(wrap: WrapMode, mips: boolean): Sampler {
    return (mips ? this.nearestMips : this.nearest)[wrap] ?? null;
  }

  dispose(): void {
    // `splice(0)` empties the list while handing out its contents, so a second call deletes
    // nothing.
    for (const sampler of this.all.splice(0)) this.gl?.deleteSampler(sampler);
  }

  private create(min: MinFilter, mag: Filter): Sampler[] {
    const { gl } = this;
    // `Object.values` goes through integer keys in ascending order, whatever order they were
    // written in. The result can therefore be indexed by `WrapMode` as long as its values count up
    // from 0.
    return Object.values(GL_WRAP_MODES).map((wrap) => {
      if (gl === null) return null;
      const sampler = gl.createSampler();
      gl.samplerParameteri(sampler, gl.TEXTURE_MIN_FILTER, gl[min]);
      gl.samplerParameteri(sampler, gl.TEXTURE_MAG_FILTER, gl[mag]);
      gl.samplerParameteri(sampler, gl.TEXTURE_WRAP_S, wrap);
      gl.samplerParameteri(sampler, gl.TEXTURE_WRAP_T, wrap);
      this.all.push(sampler);
      return sampler;
    });
  }
}

type Filter = "NEAREST" | "LINEAR";
type MinFilter = Filter | `${Filter}_MIPMAP_${Filter}`;
