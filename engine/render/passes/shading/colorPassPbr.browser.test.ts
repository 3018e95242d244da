/*
 * Renders small scenes with the whole renderer and compares single pixels with values worked out
 * by hand. The helpers strip a scene down to one term: a black stage for lamps, a white
 * environment for energy checks, a matt material for diffuse light and a glowing one for colours
 * that no light changes. Positions convert to pixels by one fixed scale, on which nearly all the
 * expectations rely. The renderer and the highlight mode outlive a test, so a test that changes
 * the mode has to put it back.
 */
import { describe, expect, it } from "vitest";
import { Color, Matrix4, Vector2, Vector3, Vector4 } from "../../../core/math";
import { createSphere } from "../../../geometry/builders/sphere";
import { BackgroundType } from "../../../materials/environment/bgOptions";
import { AlphaMode } from "../../../materials/materialEnums";
import type { MaterialPBR } from "../../../materials/materialPbr";
import { DirectionalLight } from "../../../scene/lights/directionalLight";
import type { Light } from "../../../scene/lights/light";
import { PointLight } from "../../../scene/lights/pointLight";
import { RectangleLight } from "../../../scene/lights/rectangleLight";
import { SpotLight } from "../../../scene/lights/spotLight";
import { HDRImageTexture } from "../../../textures/hdr/hdrImageTexture";
import { encodeRGBEImage } from "../../../textures/hdr/rgbe";
import { WrapMode } from "../../../textures/settings/textureConfig";
import { isSamplerType } from "../../gl/uniform";
import { createEnvironment, createTestRenderer, type Point, TestStage } from "../../testing/testRenderer";
import { expectNear } from "../testing/images";
import { aim, ball, block, createTexture, FLOOR_POSITION, floor, linearAt, pbr } from "../testing/scenes";
import { ColorPassPBR } from "./colorPassPbr";

const renderer = createTestRenderer();
// The table decides which variant the lights use, so it has to be there before the first test
// draws.
await renderer.ltcLoadPromise;
/**
 * With radiance 1 from all sides, a white matt surface simply shows the intensity of the
 * environment.
 */
const white = await createEnvironment(() => [1, 1, 1], 32);

/** Seen from above without perspective, 4 units to a pixel, over black and without any reflections. */
function createStage(): TestStage {
  // 260 units over 65 pixels make 4 to a pixel. The odd size puts the centre of pixel 32 on the
  // origin, so a point at x appears in pixel 32 + x / 4: 80 lands in pixel 52.
  const stage = new TestStage(renderer, 65).lookAt([0, 0, 500], [0, 0, 0], { halfHeight: 130 });
  stage.settings.background.backgroundColor = new Color(0, 0, 0);
  stage.settings.twoRendererSettings.renderSettings.fresnelIntensity = 0;
  return stage;
}

/**
 * One half leaves headroom: a surface that returned more light than it gets would read above 0.5
 * instead of being clipped at 1.
 */
async function createLitStage(intensity = 0.5): Promise<TestStage> {
  const stage = createStage();
  await stage.setEnvironment(white);
  stage.settings.background.hdrOptions.intensity = intensity;
  return stage;
}

/**
 * `look` is spread last, so a test can still override the reflectivity.
 */
const matt = (look: Parameters<typeof pbr>[0] = {}) => pbr({ reflectivityValue: 0, ...look });
const glowing = (color: Point, look: Parameters<typeof pbr>[0] = {}) =>
  matt({ color: [0, 0, 0], emissionMultiplier: 1, emissionColor: new Vector3(...color), ...look });

it("keeps the environment of the view while a panel's swatches are drawn", async () => {
  const stage = (await createLitStage()).addMesh(floor(256), pbr());
  const before = linearAt(stage.render(), 32);
  const swatch = createStage();
  // The swatches have no environment of their own. If one of these draws replaced that of the
  // view, the next render of the stage would differ.
  for (let i = 0; i < 50; i++) swatch.draw({ thumbnail: true });
  expectNear(linearAt(stage.render(), 32), before, 0.01);
  // Two black images would agree as well, so this makes sure that there was light to lose.
  expect(before[0]).toBeGreaterThan(0.1);
});

describe("lights", () => {
  const FROM: Point = [300, 0, 400];
  // The light is 500 units from the origin, in the direction (0.6, 0, 0.8).
  const axis = new Vector3(...FROM).normalize();

  /** Of a small flat source at `FROM`. */
  function formFactor(area: number, point: Vector3, normal: Vector3, facesPoint: boolean): number {
    // Projected area over π times the squared distance. A sphere shows the same disk to every
    // side, while a flat source also shrinks by the cosine at its own end. A sphere of radius 20,
    // faced straight on from 500 units, gives 400π / (π · 250000) = 0.0016.
    const toLight = new Vector3(...FROM).sub(point);
    const direction = toLight.clone().normalize();
    return (
      (area * Math.max(normal.dot(direction), 0) * (facesPoint ? 1 : direction.dot(axis))) /
      (Math.PI * toLight.lengthSq())
    );
  }

  // The sun has no distance: its share is the squared sine of an angular radius of 3 degrees,
  // about 0.00274, times the cosine at the surface.
  it.each<[string, Light, (point: Vector3, normal: Vector3) => number]>([
    [
      "sun",
      aim(new DirectionalLight(), FROM, { intensity: 2 }),
      (_, normal) => Math.sin(Math.PI / 60) ** 2 * Math.max(normal.dot(axis), 0),
    ],
    [
      "point light",
      aim(new PointLight(), FROM, { intensity: 4 }),
      (point, normal) => formFactor(Math.PI * 400, point, normal, true),
    ],
    [
      "spot light",
      aim(new SpotLight(), FROM, { intensity: 1 }),
      (point, normal) => formFactor(Math.PI * 9, point, normal, false),
    ],
    [
      "rectangle",
      aim(new RectangleLight(), FROM, { intensity: 1, size: new Vector2(20, 10) }),
      (point, normal) => formFactor(200, point, normal, false),
    ],
  ])("shades a sphere under a %s by its form factor", (_, light, share) => {
    const image = createStage().add(light).addMesh(ball(100), matt()).render();
    // Multiples of 4 fall on whole pixels. At -96 the normal is turned away from the light (-0.576
    // + 0.224 is below 0), so that point has to be black.
    for (const x of [-96, -40, 0, 40, 80]) {
      const point = new Vector3(x, 0, Math.sqrt(100 ** 2 - x ** 2));
      expectNear(
        linearAt(image, 32 + x / 4),
        [light.getLuminance() * share(point, point.clone().normalize())],
        0.012,
      );
    }
  });

  it.each([4, 5])("adds up %i lights of a kind, whose loop may be written out", (count) => {
    const stage = createStage().addMesh(floor(), matt(), FLOOR_POSITION);
    let expected = 0;
    for (let i = 1; i <= count; i++) {
      // The intensities all differ, so leaving out one light and counting another twice can't
      // cancel out.
      const light = aim(new DirectionalLight(), FROM, { intensity: i / 10 });
      stage.add(light);
      expected += light.getLuminance() * Math.sin(Math.PI / 60) ** 2 * axis.z;
    }
    expectNear(linearAt(stage.render(), 32), [expected], 0.012);
  });

  it("integrates a large rectangle, which shines to one side only", () => {
    const light = aim(new RectangleLight(), [0, 0, 100], {
      size: new Vector2(200, 200),
      intensity: (Math.PI * 40000) / 1e6,
    });
    const stage = createStage().add(light).addMesh(floor(), matt(), FLOOR_POSITION);
    const image = stage.addMesh(block(20), matt(), [80, 0, 120]).render();
    // The floor under the centre is half a side away from the square, which gives a form factor of
    // about 0.554, or 195 after a gamma of 2.2. Pixel 52 shows the block at x = 80, which lies
    // behind the light.
    expectNear([image.at()[0], image.at(52)[0]], [195, 0], 1);
  });

  it("fades a spot between its cones", () => {
    const render = (coneWidthDegreesInner: number, coneWidthDegreesOuter: number) => {
      const light = aim(new SpotLight(), [0, 0, 200], {
        intensity: 0.3,
        coneWidthDegreesInner,
        coneWidthDegreesOuter,
      });
      return createStage().add(light).addMesh(floor(), matt(), FLOOR_POSITION).render();
    };
    // Dividing by the wide cone cancels distance and angle of incidence, which leaves the cone's
    // own falloff.
    const [narrow, wide] = [render(10, 30), render(70, 80)];
    const [inner, outer] = [Math.cos(Math.PI / 18), Math.cos(Math.PI / 6)];
    // The point 80 units out, seen from a height of 200, is 21.8 degrees off the axis, between the
    // cones of 10 and 30. That makes t about 0.474 and the squared smooth step about 0.29. The
    // other two pixels lie at 4.6 and 31.8 degrees, inside and outside of both cones.
    const t = (Math.cos(Math.atan(80 / 200)) - inner) / (outer - inner);
    const shares = [36, 52, 63].map((x) => linearAt(narrow, x)[0] / linearAt(wide, x)[0]);
    expectNear(shares, [1, (1 - t * t * (3 - 2 * t)) ** 2, 0], 0.015);
  });

  it("gives a face whose normals point straight away from the viewer its highlight", () => {
    const face = block(100, 100, 1);
    const { normals } = face;
    // Only every third number is a z; flipping it turns the large face away from the camera and
    // towards the sun behind it.
    normals?.forEach((value, i) => {
      if (i % 3 === 2) normals[i] = -value;
    });
    const sun = aim(new DirectionalLight(), [0, 0, -100], { intensity: 1 });
    const stage = createStage()
      .add(sun)
      .addMesh(face, pbr({ roughness: 0.5 }));
    stage.settings.twoRendererSettings.renderSettings.fresnelIntensity = 1;
    // The first view is exactly parallel to the normals, where a vector built from the two may
    // vanish; the second is off by a tenth of a degree. The highlight can hardly change over so
    // little.
    const [straight, tilted] = [0, 1].map((x) =>
      linearAt(stage.lookAt([x, 0, 500], [0, 0, 0], { halfHeight: 130 }).render()),
    );
    expectNear(straight, tilted, 0.01);
  });
});

// The light is 0.5 from everywhere, so a reading is 0.5 times the share that the surface returns,
// whatever way it faces.
describe("in a white furnace", () => {
  // Single scattering loses more of the light the rougher the metal is; none may be gained.
  it.each([
    [0, 1],
    [0.5, 0.91],
    [1, 0.32],
  ])("a white metal of roughness %f returns %f", async (roughness, share) => {
    const stage = (await createLitStage()).addMesh(ball(100), pbr({ metalness: 1, roughness }));
    stage.settings.twoRendererSettings.renderSettings.fresnelIntensity = 1;
    const image = stage.render();
    expectNear(linearAt(image), [0.5 * share], 0.015);
    // Runs from -96 to 96 across the ball, so that grazing angles near the rim are covered too.
    for (let x = 8; x <= 56; x++) expect(linearAt(image, x)[0]).toBeLessThan(0.51);
  });

  it("a clear coat reflects its share and tints what is below", async () => {
    const coat = {
      clearcoat: 1,
      clearcoatReflectivity: 0.2,
      clearcoatRoughness: 0,
      clearcoatTint: new Vector3(1, 1, 0),
    };
    const stage = (await createLitStage()).addMesh(ball(100), pbr({ metalness: 1, roughness: 0, ...coat }));
    // The coat reflects 0.2 and lets 0.8 through, once on the way in and once on the way out,
    // which leaves 0.64 for the metal. The yellow tint takes all of the blue, so only the coat's
    // own 0.2 remains there.
    expectNear(linearAt(stage.render()), [0.5 * (0.2 + 0.64), 0.5 * (0.2 + 0.64), 0.5 * 0.2], 0.01);
  });

  it("a geometry without UVs, and so without tangents, is lit like any other", async () => {
    const bare = createSphere({ radius: 100, widthSegments: 16, heightSegments: 8 });
    expectNear(linearAt((await createLitStage()).addMesh(bare, matt()).render()), [0.5], 0.01);
  });

  it("a normal map darkens where it bends away, also on a mirrored item", async () => {
    const material = matt();
    // Red 230 decodes to x = 205 / 255, about 0.80, and green to nearly 0.
    material.normalConfig.texture = await createTexture(2, () => [230, 128, 200, 255]);
    material.normalScaleExp.cachedValue = 1;
    const stage = (await createLitStage()).addMesh(block(60), material, [-60, 0, 0]);
    // A negative scale reverses the winding and the handedness of the tangents. Both blocks still
    // have to come out equally dark.
    const image = stage
      .addMesh(block(60), material, new Matrix4().makeScale(-1, 1, 1).setPosition(60, 0, 0))
      .render();
    // The z that belongs to this x is about 0.59, so the result is 0.5 · 0.80, about 0.40 instead
    // of the 0.5 of a flat surface.
    const bent = 0.5 * (0.5 + 0.5 * Math.sqrt(1 - (205 / 255) ** 2));
    expectNear([linearAt(image, 17)[0], linearAt(image, 47)[0]], [bent, bent], 0.01);
  });
});

describe("materials", () => {
  it("takes the diffuse light of static lights from the lightmap", async () => {
    const material = matt({ lightmapStrength: 0.5 });
    // 186 is one half after a gamma of 2.2. With a strength of 0.5 the lightmap yields 0.25.
    material.lightmapConfig.texture = await createTexture(2, () => [186, 186, 186, 255]);
    const sun = aim(new DirectionalLight(), [0, 0, 100], { intensity: Math.PI / 2 });
    const stage = createStage().add(sun).addMesh(floor(), material);
    expectNear(linearAt(stage.render()), [0.25], 0.01);
    // A static sun counts as baked and adds nothing; a dynamic one adds its 0.5 to the 0.25 of the
    // lightmap.
    sun.settings.dynamic = true;
    expectNear(linearAt(stage.render()), [0.75], 0.015);
  });

  it("decodes an RGBE lightmap before it interpolates", async () => {
    // In RGBE both values have the same mantissa, with exponents of -3 and 3. Blending the encoded
    // bytes halfway would give 0.5, while blending the decoded values gives 2.03, or 0.41 after
    // the strength of 0.2.
    const texels = [0.0625, 4, 0.0625, 4].flatMap((value) => [value, value, value, 1]);
    const texture = new HDRImageTexture(
      encodeRGBEImage({ data: new Float32Array(texels), width: 2, height: 2 }),
    );
    const material = matt({ lightmapStrength: 0.2 });
    material.lightmapConfig.texture = texture;
    await texture.load();
    const image = createStage().addMesh(floor(256), material).render();
    expectNear([linearAt(image, 16)[0], linearAt(image, 32)[0]], [0.2 * (4.0625 / 2), 0.8], 0.015);
  });

  it("tints reflections by the iridescence ramp", async () => {
    const material = pbr({ metalness: 1, roughness: 0, iridescenceIntensity: 0.5 });
    material.iridescenceConfig.texture = await createTexture(2, () => [255, 0, 255, 255]);
    const image = (await createLitStage()).addMesh(ball(100), material).render();
    // The ramp has no green, and an intensity of one half takes half of it away: 0.5 becomes 0.25.
    expectNear(linearAt(image), [0.5, 0.25, 0.5], 0.01);
  });

  it("cuts a masked item out of the depth too", async () => {
    const material = glowing([1, 0, 0], { alphaMode: AlphaMode.MASK });
    // 120 and 135 lie just below and just above one half of 255, so one half of the item is cut
    // and the other stays solid.
    material.opacityConfig.texture = await createTexture(16, (_, y) => [255, 255, 255, y < 8 ? 120 : 135]);
    const stage = createStage()
      .addMesh(floor(200), material, [0, 0, 50])
      .addMesh(floor(), glowing([0, 1, 0]));
    const image = stage.render();
    // Sorted, because it doesn't matter which half of the texture is on top. Had the depth pass
    // kept the cut half, the green floor behind it would be hidden.
    expect([image.at(32, 20), image.at(32, 44)].sort()).toEqual([
      [0, 255, 0, 255],
      [255, 0, 0, 255],
    ]);
  });

  it("fades to one half at ln 2 over the density", () => {
    const stage = createStage().addMesh(floor(), glowing([1, 1, 1]), FLOOR_POSITION);
    // The camera is 500 units above the floor and fading starts at 400, so the light fades over
    // 100 units: exp(-ln 2) = 0.5.
    Object.assign(stage.settings.twoRendererSettings.fadingSettings, {
      enabled: true,
      nearPlane: 400,
      density: Math.LN2 / 100,
    });
    expectNear(linearAt(stage.render()), [0.5], 0.01);
  });

  it("absorbs along the way to the back face", async () => {
    // The block is 60 thick, twice the absorption depth, so each channel is squared: 1 stays 1,
    // the green of 0.5 (after gamma) becomes 0.25, and 0 stays 0.
    const glass = matt({
      roughness: 0,
      refract: 1,
      refractAbsorptionColor: new Vector3(1, 0.5 ** (1 / 2.2), 0),
      refractAbsorptionDepth: 30,
    });
    const stage = createStage()
      .addMesh(floor(), glowing([1, 1, 1]), FLOOR_POSITION)
      .addMesh(block(60), glass, [0, 0, 100]);
    expectNear(linearAt(await stage.renderStill(1, 4)), [1, 0.25, 0], 0.01);
  });

  it.each([
    [false, [0.5, 0, 0.5]],
    [true, [1, 0, 1]],
  ])("highlights one of two items, additively: %s", (additive, color) => {
    const material = glowing([1, 0, 0]);
    // The w of 0.5 mixes red and blue by halves. The additive mode keeps the red and puts the blue
    // on top.
    const stage = createStage().addMesh(block(40), material, [-60, 0, 0], {
      highlight: new Vector4(0, 0, 1, 0.5),
    });
    ColorPassPBR.setHighlightMode(additive);
    expect(ColorPassPBR.getHighlightMode()).toBe(additive);
    const image = stage.addMesh(block(40), material, [60, 0, 0]).render();
    // The mode is static and would carry over to later tests. It is reset ahead of the colour
    // check, so a failure there can't leave it on.
    ColorPassPBR.setHighlightMode(false);
    expectNear([...linearAt(image, 17), ...linearAt(image, 47)], [...color, 1, 0, 0], 0.01);
  });

  it("shows a colour that has changed since the last frame", () => {
    const material = glowing([1, 0, 0]);
    const stage = createStage().addMesh(floor(), material);
    // This frame gives the renderer a chance to store the old colour, which the next one must not
    // show.
    stage.render();
    material.emissionColor = new Vector3(0, 0, 1);
    expect(stage.render().at()).toEqual([0, 0, 255, 255]);
  });

  it.each([1, 0.5])("stays within 16 samplers with every slot and effect, at opacity %f", async (alpha) => {
    const texture = await createTexture(2, () => [200, 200, 200, 255]);
    const material = pbr({
      alpha,
      clearcoat: 1,
      roughness: 0.1,
      alphaMode: alpha < 1 ? AlphaMode.BLEND : AlphaMode.MASK,
    });
    material.forEachConfig((config) => {
      config.texture = texture;
      config.mapping.repeatXExp.cachedValue = 2;
    });
    // A wrap mode of its own for one slot is a case in which a texture pair may need two samplers.
    material.opacityConfig.wrapping = WrapMode.CLAMP;
    const stage = (await createLitStage())
      .add(aim(new SpotLight(), [0, 0, 300], {}, true))
      .addMesh(ball(100), material);
    const effects = stage.settings.twoRendererSettings;
    for (const effect of [effects.pcssSettings, effects.ssaoSettings, effects.ssrSettings])
      effect.enabled = true;
    effects.renderSettings.orderIndependentTransparencyForOpacity = true;
    // The item has to be drawn, and brightly enough to show that its program works; counting
    // samplers alone wouldn't tell.
    expect((await stage.renderStill(1, 3)).at()[0]).toBeGreaterThan(50);

    const { gl } = renderer.webGL;
    // Read after rendering, since the shader is picked for the item while it is drawn.
    const { program } = stage.renderScene.glScene.pbrLists.flat()[0].data.colorShader!;
    const uniforms = Array.from(
      { length: gl.getProgramParameter(program, gl.ACTIVE_UNIFORMS) },
      (_, i) => gl.getActiveUniform(program, i)!,
    );
    // The limit is that of the fragment program. The height map displaces vertices, so it isn't
    // counted.
    expect(
      uniforms.filter(({ type, name }) => isSamplerType(type) && name !== "sHeightMap").length,
    ).toBeLessThanOrEqual(16);
  });
});

describe("deformed meshes", () => {
  /** Every pass that draws meshes is on: where one disagrees with the depth pass, the surface has holes. */
  function render(add: (stage: TestStage, material: MaterialPBR) => void) {
    const stage = createStage().add(
      aim(new DirectionalLight(), [0, 0, 100], { intensity: Math.PI / 2 }, true),
    );
    stage.settings.twoRendererSettings.ssrSettings.enabled = true;
    add(
      stage.addMesh(floor(), matt({ color: [0, 1, 0] }), [0, 0, -100]),
      matt({ color: [1, 0, 0], roughness: 0.1 }),
    );
    const image = stage.render();
    // Lit surfaces read 0.5 under this sun. Doubling and rounding to tenths turns anything from
    // 0.475 to just below 0.525 into exactly 1, so the tests can compare with `toEqual`, and a
    // shadow shows up as 0.
    return (x: number) =>
      linearAt(image, 32 + x / 4)
        .slice(0, 2)
        .map((value) => Math.round(value * 20) / 10);
  }
  const [MESH, LIT_FLOOR] = [
    [1, 0],
    [0, 1],
  ];

  it("morphs only the one of two neighbours that has weights, with its shadow", () => {
    const geometry = block(30);
    // Moves every corner by 40 along x and leaves y and z alone.
    geometry.morphTargets = [{ positions: geometry.vertices.map((_, i) => (i % 3 === 0 ? 40 : 0)) }];
    const at = render((stage, material) => {
      stage
        .addMesh(block(30), material, [-100, 0, 0])
        .addMesh(geometry, material, [-40, 0, 0], { morphWeights: [1] });
      stage.addMesh(geometry, material, [60, 0, 0]);
    });
    // The morphed block has left -40, together with its shadow, and appears at 0. The last one
    // shares its geometry but has no weights: were it to inherit those of its neighbour, it would
    // cover 100 instead of 60.
    expect([-100, -40, 0, 60, 100].map(at)).toEqual([MESH, LIT_FLOOR, MESH, MESH, LIT_FLOOR]);
  });

  it("blends the joints of a skinned mesh", () => {
    const geometry = block(30);
    const corners = geometry.vertices.length / 3;
    // Each corner gets the joints 0, 1, 0, 0 with the weights 0.5, 0.5, 0, 0.
    geometry.joints = Uint16Array.from({ length: 4 * corners }, (_, i) => +(i % 4 === 1));
    geometry.jointWeights = Float32Array.from({ length: 4 * corners }, (_, i) => (i % 4 < 2 ? 0.5 : 0));
    // Halfway between no shift and one of 160 is 80, so the mesh has to appear there and leave the
    // origin free.
    const jointMatrices = [new Matrix4(), new Matrix4().makeTranslation(160, 0, 0)];
    const at = render((stage, material) => stage.addMesh(geometry, material, [0, 0, 0], { jointMatrices }));
    expect([0, 80].map(at)).toEqual([LIT_FLOOR, MESH]);
  });

  it("displaces by the height map", async () => {
    const texture = await createTexture(2, () => [255, 255, 255, 255]);
    const at = render((stage, material) => {
      material.heightConfig.texture = texture;
      // Starts out below the floor at -100, so it is visible only if the map lifts it through.
      // Otherwise both points would show the floor.
      stage.addMesh(block(30), Object.assign(material, { heightScale: 100, heightBias: 20 }), [0, 0, -200]);
    });
    expect([0, 40].map(at)).toEqual([MESH, LIT_FLOOR]);
  });
});

it("lets a shadow catcher show only the shadow, over a transparent background", () => {
  const stage = createStage().add(aim(new DirectionalLight(), [-200, 0, 200], { intensity: 2 }, true));
  stage.settings.background.type = BackgroundType.NONE;
  stage.addMesh(floor(), matt({ color: [0, 0, 0], shadowCatcher: true, alpha: 0.8 }), FLOOR_POSITION);
  const image = stage.addMesh(block(40), matt(), [0, 0, 80]).render();
  // The sun comes in at 45 degrees from the left, so the block 80 units up throws its shadow to x
  // = 80, which is pixel 52. There the catcher has its alpha of 0.8, or 204. Where nothing is
  // shaded it stays fully transparent, and the block itself is opaque.
  expect([image.at(12)[3], image.at(32)[3], image.at(52)[3]]).toEqual([0, 255, 204]);
});

it("closes a clipped solid with a cap, and casts no shadow of what is cut away", () => {
  const stage = createStage().add(aim(new DirectionalLight(), [-200, 0, 200], { intensity: 2 }, true));
  // The solid reaches from 1 to 101 in height, and the plane at 40 cuts off its upper part.
  stage
    .addMesh(floor(), matt({ color: [0, 1, 0] }), FLOOR_POSITION)
    .addMesh(block(40, 40, 100), matt({ color: [1, 0, 0] }), [0, 0, 51]);
  stage.add((scene) =>
    scene.addClippingPlane(new Matrix4().makeTranslation(0, 0, 40), glowing([0, 0, 1]), ["mesh1"]),
  );
  const image = stage.render();
  // At 45 degrees the remaining 40 units shade the floor up to x = 60, while the whole solid would
  // shade it beyond 120. So 0 shows the blue cap, 40 the shadow, and 100 a lit floor that would be
  // dark if the cut part still cast a shadow.
  const isLit = [0, 40, 100].map((x) => linearAt(image, 32 + x / 4).map((value) => +(value > 0.2)));
  expect(isLit).toEqual([
    [0, 0, 1],
    [0, 0, 0],
    [0, 1, 0],
  ]);
});
