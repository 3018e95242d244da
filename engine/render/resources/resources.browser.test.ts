/*
 * Runs the resource caches and the BRDF table on real GPU contexts, once for WebGL 2 and once for
 * WebGL 1, and reads results back as pixels. The tests of one version share a context but build
 * their own caches. `sample` reads 2D textures and `lookUp` cubemaps through small shaders, which
 * checks what a draw would see rather than what was uploaded. Ageing is driven by calling
 * `updateUnusedCounters` in loops, and the change and disposal of images by their signals and
 * methods.
 */
import { describe, expect, it, onTestFinished } from "vitest";
import { FRAME_LIMITS } from "../../core/limits/frameBudget";
import { Vector3 } from "../../core/math";
import type { QeltTexture } from "../../textures/qeltTexture";
import { TextureType } from "../../textures/settings/textureChannels";
import { WrapMode } from "../../textures/settings/textureConfig";
import { RenderDataPBR } from "../frame/renderData";
import type { WebGLContext } from "../gl/webglContext";
import { createTestContext, drawFragment, readPixels } from "../testing/testContext";
import { box, pbr, pixelTexture } from "../testing/testModels";
import { createEnvironment } from "../testing/testRenderer";
import { CubemapCache } from "./environment/cubemapCache";
import { GeometryCache } from "./geometryCache";
import { createIntegratedBRDF } from "./lookupTables";
import { setMaterialTextures } from "./materialTextures";
import { TextureCache } from "./textureCache";
import { TriangleSlot } from "./vertexData";

function sample(webGL: WebGLContext, texture: WebGLTexture | null, u = 0.5, v = 0.5): number[] {
  const shader = `DECL_OUTPUT_COLOR
    uniform sampler2D sTexture;
    void main() { OUTPUT_COLOR = texture2D(sTexture, vec2(${u}, ${v})); }`;
  return drawFragment(webGL, shader, texture).map((value) => Math.round(255 * value));
}

describe.each([
  ["WebGL 2", false],
  ["WebGL 1", true],
])("%s", (_, webgl1) => {
  const { webGL } = createTestContext({ webgl1 });

  it("has a flat normal for materials without a normal map", () => {
    const textures = new TextureCache(webGL);
    expect(sample(webGL, textures.getNormalTexture())).toEqual([127, 127, 255, 255]);
    textures.dispose();
  });

  it("integrates the BRDF", () => {
    const pixels = readPixels(createIntegratedBRDF(webGL));
    for (const [x, y, ...expected] of [
      [31, 31, 0.7352, 0.0199],
      [16, 48, 0.9704, 0.0014],
      [63, 0, 0.5857, 0.0196],
      [63, 63, 0.3192, 0],
    ]) {
      // Texel (x, y) starts at 4 * (64 * y + x), so (31, 31) starts at 8060. The wider tolerance
      // is for WebGL 1, whose target stores bytes: one step is about 0.0039.
      for (const i of [0, 1]) {
        expect(Math.abs(pixels[4 * (64 * y + x) + i] - expected[i])).toBeLessThan(webgl1 ? 0.004 : 0.002);
      }
    }
  });

  it.each([
    ["colorOpacity", ["color"], [10, 20, 30, 255]],
    ["colorOpacity", ["opacity"], [255, 255, 255, 40]],
    ["colorOpacity", ["color", "opacity"], [10, 20, 30, 80]],
    ["normalReflectivity", [], [127, 127, 255, 255]],
    ["normalReflectivity", ["reflectivity"], [128, 128, 255, 18]],
    ["normalReflectivity", ["normal", "reflectivity"], [10, 20, 30, 58]],
    ["aoRoughnessMetalness", ["roughness", "metalness"], [255, 20, 70, 255]],
    ["emissionThickness", ["emission"], [10, 20, 30, 255]],
    ["emissionThickness", ["thickness"], [255, 255, 255, 18]],
  ] as const)("packs %s from %j", (name, slots, expected) => {
    const [material, data] = [pbr(), new RenderDataPBR()];
    // The first slot gets 10, 20, 30, 40 and the second 50, 60, 70, 80, so an expected value shows
    // its origin: opacity 80 is the alpha of the second image. Alpha is declared not white, or a
    // lone colour image would be used unpacked, with its 40 in place of 255.
    for (const [i, slot] of slots.entries()) {
      const texture = pixelTexture(3, 2, () => [10, 20, 30, 40].map((value) => value + 40 * i));
      texture.hasWhiteAlpha = () => false;
      material[`${slot}Config`].texture = texture;
    }
    setMaterialTextures(data, material, new TextureCache(webGL));
    for (const [i, value] of sample(webGL, data.textures[name] ?? null).entries()) {
      // A packed half may round either way, so one step is allowed there.
      expect(Math.abs(value - expected[i])).toBeLessThanOrEqual(expected[i] === 128 ? 1 : 0);
    }
  });

  it("keeps a packed texture until the 50th call after its last use", () => {
    const [cache, material] = [new TextureCache(webGL), pbr()];
    material.ambientOcclusionConfig.texture = pixelTexture(1024, 512, () => [0, 0, 0, 255]);
    material.roughnessConfig.texture = pixelTexture(256, 256, () => [0, 0, 0, 255]);
    setMaterialTextures(new RenderDataPBR(), material, cache);
    // The packed size follows the larger image: 1024 * 512 * 4 is 2,097,152 bytes, and mip levels
    // add about a third. The other 8 bytes remain after it is freed.
    for (let i = 0; i < 49; i++) cache.updateUnusedCounters();
    expect(cache.getUsedMemory()).toBe(8 + 2_796_200);
    cache.updateUnusedCounters();
    expect(cache.getUsedMemory()).toBe(8);
  });

  it("uploads nothing more once the GPU has no room, but goes on playing what it has", () => {
    const { textureBytes } = FRAME_LIMITS;
    // The limits object is shared with other tests, so the old value has to return even if an
    // expectation fails.
    onTestFinished(() => void Object.assign(FRAME_LIMITS, { textureBytes }));
    FRAME_LIMITS.textureBytes = 100;
    const cache = new TextureCache(webGL);
    const get = (asset: QeltTexture, type: TextureType = TextureType.Color) =>
      cache.getTexture(asset, null, type, WrapMode.CLAMP).texture;
    const [first, second] = [0, 1].map(() => pixelTexture(8, 8, () => [0, 0, 255, 255]));
    // An 8 by 8 image takes at least 256 bytes, more than the limit, yet the first one still goes
    // up. The second then finds no room and gets the placeholder of its type.
    const uploaded = get(first);
    expect([get(second), get(first)]).toEqual([cache.getWhiteTexture(), uploaded]);
    expect(get(second, TextureType.NormalMap)).toBe(cache.getNormalTexture());
    first.textureChanged();
    expect([cache.getWhiteTexture(), uploaded]).not.toContain(get(first));
    first.sigDisposeTexture.emit();
    expect(get(second)).not.toBe(cache.getWhiteTexture());
  });

  it("follows an asset from loading to its disposal, with its top row at v = 1", async () => {
    const cache = new TextureCache(webGL);
    // Two blue rows above two red ones, so an image turned upside down would show red at v = 0.9.
    const asset = pixelTexture(6, 4, (_, y) => (y < 2 ? [0, 0, 255, 255] : [255, 0, 0, 255]));
    const get = () => cache.getTexture(asset, null, TextureType.Color, WrapMode.CLAMP);
    asset.isReady = () => false;
    expect(get().texture).toBe(cache.getWhiteTexture());
    asset.isReady = () => true;
    const first = get();
    // WebGL 1 widens 6 to 8, the next power of two. The second `get` has to return the same entry.
    expect([first.width, first.height, get()]).toEqual([webgl1 ? 8 : 6, 4, first]);
    expect(sample(webGL, first.texture, 0.5, 0.9)).toEqual([0, 0, 255, 255]);

    const context = new OffscreenCanvas(1, 1).getContext("2d")!;
    context.drawImage(await createImageBitmap(await cache.saveTexture(first)), 0, 0);
    expect([...context.getImageData(0, 0, 1, 1).data]).toEqual([0, 0, 255, 255]);

    asset.textureChanged();
    expect(get().texture).not.toBe(first.texture);
    expect(webGL.gl.isTexture(first.texture)).toBe(false);
    asset.sigDisposeTexture.emit();
    expect(cache.getUsedMemory()).toBe(8);
  });

  it("rebuilds a geometry's buffer for a new revision, and frees it after 20 calls without a draw", () => {
    const [cache, geometry] = [new GeometryCache(webGL), box(1)];
    const buffer = cache.getGeometryBuffer(geometry);
    geometry.removeFaces([0]);
    geometry.markTransformed();
    expect(cache.getGeometryBuffer(geometry).getVertexCount()).toBe(geometry.getVerticesLength());
    // Binding restarts the count: two rounds of 19 make 38 calls, beyond the limit of 20, and the
    // buffer is still there. After 20 calls without a bind the cache builds another.
    for (const [calls, isKept] of [
      [19, true],
      [19, true],
      [20, false],
    ] as const) {
      buffer.bindGeometry();
      for (let i = 0; i < calls; i++) cache.updateUnusedCounters();
      expect(cache.getGeometryBuffer(geometry) === buffer).toBe(isKept);
    }
  });

  it("adds tangents to a geometry's buffer when they are first asked for, and keeps them", () => {
    const [cache, geometry] = [new GeometryCache(webGL), box(1)];
    const hasTangents = [false, true, false].map((wanted) => {
      // Marking only before the plain requests separates two cases: the second call must rebuild
      // for tangents at an unchanged revision, and the third must rebuild for the revision and
      // keep them.
      if (!wanted) geometry.markTransformed();
      return TriangleSlot.TANGENT in cache.getGeometryBuffer(geometry, wanted).vertexAttribPointers;
    });
    expect(hasTangents).toEqual([false, true, true]);
  });

  describe("an environment", () => {
    // `range` matters only on WebGL 1, where texels are RGBM. The value is halved in the shader
    // and doubled here, so brightness up to 2 survives an output that stops at 1. `float()` is
    // needed because GLSL ES doesn't turn an integer such as 0 into a float argument by itself.
    const lookUp = (cube: WebGLTexture, direction: string, lod: number, range: number) => {
      const shader = `#include <rgbmCodec>
        DECL_OUTPUT_COLOR
        uniform samplerCube sTexture;
        void main() {
          vec4 texel = textureCubeLod(sTexture, vec3(${direction}), float(${lod}));
          OUTPUT_COLOR = ${webgl1 ? `RGBMToLinear(texel, float(${range}))` : "texel"} / 2.0;
        }`;
      return 2 * drawFragment(webGL, shader, cube)[0];
    };
    const filter = async (...args: Parameters<typeof createEnvironment>) => {
      const [cache, image] = [new CubemapCache(webGL, () => {}), await createEnvironment(...args)];
      await cache.cacheCubemap(image, false);
      return { cache, image, ...cache.getCubemap(image)! };
    };

    it.each([1, 0])("of uniform brightness %i keeps it", async (value) => {
      const { diffuse, specular, specularMaxLod, maxIntensity } = await filter(() => [value, value, value]);
      expect(specularMaxLod).toBe(2);
      // The direction 0, -1, 1 lies on the edge between two cube faces, where a seam would show.
      for (const direction of ["1, 0, 0", "0, -1, 1", "0, 0, -1"]) {
        expect(Math.abs(lookUp(diffuse, direction, 0, maxIntensity) - value)).toBeLessThan(0.06);
        expect(Math.abs(lookUp(specular, direction, 0, maxIntensity) - value)).toBeLessThan(0.03);
      }
    });

    it("keeps its light when other code has used the context", async () => {
      await filter(() => [0, 0, 0]);
      const { gl } = webGL;
      // These calls bypass `webGL.state`. Two zero blend factors alone would turn whatever the
      // filter draws black, so it has to set up the context itself.
      gl.useProgram(null);
      gl.activeTexture(gl.TEXTURE5);
      gl.viewport(0, 0, 1, 1);
      gl.enable(gl.BLEND);
      gl.blendFunc(gl.ZERO, gl.ZERO);
      const { specular, maxIntensity } = await filter(() => [1, 1, 1]);
      webGL.state.reset();
      expect(lookUp(specular, "1, 0, 0", 0, maxIntensity)).toBeCloseTo(1, 1);
    });

    it("has z up and turns clockwise with u", async () => {
      const isLit = (u: number, v: number) => Math.abs(u - 0.25) < 0.06 && Math.abs(v - 0.25) < 0.1;
      const { specular, highestPDFdirection } = await filter((u, v) => [isLit(u, v) ? 1 : 0, 0, 0]);
      // The patch around u = v = 0.25 must land towards -y and 45 degrees up; a cosine above 0.95
      // allows about 18 degrees of error.
      expect(highestPDFdirection.dot(new Vector3(0, -1, 1).normalize())).toBeGreaterThan(0.95);
      // After the lit direction come one half a turn away, one below the horizon and one a quarter
      // turn away. Rounding splits lit from dark at 0.5.
      const values = ["0, -1, 1", "0, 1, 1", "0, -1, -1", "1, 0, 1"].map((to) => lookUp(specular, to, 0, 1));
      expect(values.map(Math.round)).toEqual([1, 0, 0, 0]);
    });

    it("is clamped, and filtered anew after a change", async () => {
      const { cache, image, maxIntensity, diffuse } = await filter((u, v) => [
        u < 0.02 && v < 0.04 ? 50000 : 0,
        0,
        0,
      ]);
      expect(maxIntensity).toBe(32);
      image.sigChange.emit();
      // The cubemap is asked for last, so memory and texture are checked before that request could
      // start any new filtering.
      expect([cache.getUsedMemory(), webGL.gl.isTexture(diffuse), cache.getCubemap(image)]).toEqual([
        0,
        false,
        null,
      ]);
      await expect.poll(() => cache.getCubemap(image)).not.toBeNull();
    });
  });
});
