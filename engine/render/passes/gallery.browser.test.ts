// Each effect off and on, side by side in `e2e/shots/effect-*.png`.

import { describe, expect, it } from "vitest";
import { Matrix4, Vector3 } from "../../core/math";
import { hasSampleFiles } from "../../core/testing/sampleFiles";
import { createTorus } from "../../geometry/builders/sphere";
import { BackgroundType } from "../../materials/environment/bgOptions";
import { DirectionalLight } from "../../scene/lights/directionalLight";
import type { Light } from "../../scene/lights/light";
import { PointLight } from "../../scene/lights/pointLight";
import { RectangleLight } from "../../scene/lights/rectangleLight";
import { SpotLight } from "../../scene/lights/spotLight";
import { createTestRenderer, loadSampleEnvironment, SHOT_SCALE, TestStage } from "../testing/testRenderer";
import { aim, ball, block, createTexture, FLOOR_POSITION, floor, pbr } from "./testing/scenes";

/**
 * All three grow with the shot scale. At a scale of 2 the images are 384 by 256 pixels and a still
 * takes 4 frames.
 */
const [WIDTH, HEIGHT, FRAMES] = [192 * SHOT_SCALE, 128 * SHOT_SCALE, 2 * SHOT_SCALE];

const renderer = createTestRenderer();
/**
 * Null without the sample files. The suite is skipped in that case, which is why createStillLife
 * may assert that it is present.
 */
const environment = hasSampleFiles ? await loadSampleEnvironment("noon_grass_1k", 128) : null;
const torus = createTorus({ ringRadius: 36, tubeRadius: 14, tubeSegments: 24, ringSegments: 48 });

/** Four by four domes. Green points to the top of the image. */
const studs = await createTexture(128, (x, y) => {
  // Each dome covers 32 texels, and 128 / 32 makes four in a row. Texels 0 to 31 map to -0.97 to
  // 0.97, with the zero between the two middle texels, so the dome is symmetric.
  const [u, v] = [x, y].map((texel) => ((texel % 32) - 15.5) / 16);
  // The 0.6 is a squared radius, so a dome reaches out to about 0.77 and the rest stays flat at
  // (128, 128, 255). Inside, the tilt grows with the distance from the centre: u = 0.5 gives a red
  // of 191.5.
  const slope = u * u + v * v < 0.6 ? 127 : 0;
  return [128 + u * slope, 128 - v * slope, 255, 255];
});

/**
 * Builds a new stage and new materials for each test, because the effects change them in place.
 * The renderer, the environment and the torus are shared by all tests and should stay unchanged.
 */
async function createStillLife() {
  const stage = new TestStage(renderer, WIDTH, HEIGHT).lookAt([120, -380, 170], [0, 0, 30], { fov: 35 });
  const materials = {
    floor: pbr({ color: [0.8, 0.8, 0.8], roughness: 0.6 }),
    ball: pbr({ color: [0.9, 0.35, 0.25], roughness: 0.3 }),
    block: pbr({ color: [0.3, 0.5, 0.9], roughness: 0.5 }),
    ring: pbr({ color: [1, 0.85, 0.55], roughness: 0.2, metalness: 1 }),
  };
  stage.addMesh(floor(1200), materials.floor, FLOOR_POSITION);
  stage.addMesh(ball(), materials.ball, [0, -20, 50]);
  stage.addMesh(block(60, 60, 120), materials.block, [-110, 70, 60]);
  // The height of 50 is the ring radius plus the tube radius, 36 + 14, at which a standing ring
  // just reaches z = 0.
  stage.addMesh(torus, materials.ring, new Matrix4().makeRotationX(Math.PI / 2).setPosition(115, 20, 50));
  await stage.setEnvironment(environment!);
  // Waiting here keeps the first still from depending on whether this load has finished.
  await renderer.ltcLoadPromise;
  stage.settings.background.hdrOptions.intensity = 0.7;
  const { background, postprocessOptions: post, twoRendererSettings: effects } = stage.settings;
  background.type = BackgroundType.HDR_ENVIRONMENT;
  effects.renderSettings.FXAA = true;
  // Scaled like the image, so that shadow texels keep their size relative to the picture.
  effects.renderSettings.shadowMapSize = 512 * SHOT_SCALE;
  return { stage, materials, effects, post, sky: background.hdrOptions };
}
type StillLife = Awaited<ReturnType<typeof createStillLife>>;

/** Sets a scene up, and returns what switches the effect on. */
type Effect = (scene: StillLife) => () => unknown;

/**
 * The light is added during setup and is therefore in both images, which leaves the PCSS flag as
 * the only difference. The light object itself is created once, when the table of effects is
 * built.
 */
function softShadows(light: Light, intensity: number): Effect {
  return ({ stage, effects, sky }) => {
    stage.add(aim(light, [-220, -120, 260], { intensity }, true));
    // Down from 0.7 in createStillLife, so that the sky does not drown the shadow of the light.
    sky.intensity = 0.15;
    return () => (effects.pcssSettings.enabled = true);
  };
}

/**
 * Part of the setup of several effects. It must run before the first still, or the added sun would
 * itself count as a change.
 */
function withSun({ stage, sky }: StillLife): void {
  stage.add(aim(new DirectionalLight(), [-220, -120, 260], { intensity: 2 }, true));
  sky.intensity = 0.5;
}

const EFFECTS: Record<string, Effect> = {
  "soft-shadows-sun": softShadows(new DirectionalLight(), 2.5),
  "soft-shadows-point": softShadows(new PointLight(), 4),
  "soft-shadows-spot": softShadows(new SpotLight(), 1),
  "soft-shadows-rectangle": softShadows(new RectangleLight(), 1),
  "environment-shadow": ({ sky, effects }) => {
    sky.shadowIntensitySingle = 0.8;
    return () => (effects.pcssSettings.enabled = true);
  },
  "ambient-occlusion":
    ({ effects }) =>
    () =>
      (effects.ssaoSettings.enabled = true),
  // The floor becomes a smooth metal before the first still, so the measured change comes from the
  // reflections and not from the new material.
  reflections: ({ effects, materials }) => {
    materials.floor.roughnessValueExp.cachedValue = 0.15;
    materials.floor.metalnessValueExp.cachedValue = 1;
    return () => (effects.ssrSettings.enabled = true);
  },
  subsurface: (scene) => {
    withSun(scene);
    scene.materials.ball.baseColor = new Vector3(0.95, 0.85, 0.75);
    return () =>
      Object.assign(scene.materials.ball, {
        subsurface: 1,
        subsurfaceRadius: 15,
        subsurfaceColor: new Vector3(1, 0.6, 0.5),
      });
  },
  refraction: (scene) => {
    withSun(scene);
    scene.materials.ball.baseColor = new Vector3(1, 1, 1);
    scene.materials.ball.roughnessValueExp.cachedValue = 0.05;
    // Only prepared here and assigned by the returned function. The white colour and the low
    // roughness are already in the first image.
    const glass = {
      refract: 1,
      thicknessValue: 40,
      refractAbsorptionColor: new Vector3(0.7, 0.95, 0.8),
      refractAbsorptionDepth: 100,
    };
    return () => Object.assign(scene.materials.ball, glass);
  },
  "depth-of-field": (scene) => {
    withSun(scene);
    return () => Object.assign(scene.stage.viewport, { dofEnabled: true, dofOffset: 360, dofSize: 150 });
  },
  "blurred-glass": (scene) => {
    withSun(scene);
    scene.effects.pcssSettings.enabled = true;
    scene.materials.block.opacityExp.cachedValue = 0.6;
    // The refracting ball and the block at 0.6 opacity are in both images. Only the depth of field
    // is switched, which makes this a test of how it works together with see-through surfaces.
    Object.assign(scene.materials.ball, { baseColor: new Vector3(1, 1, 1), refract: 1, thicknessValue: 30 });
    return () => Object.assign(scene.stage.viewport, { dofEnabled: true, dofOffset: 300, dofSize: 100 });
  },
  "normal-map": (scene) => {
    withSun(scene);
    const { floor, ball, block } = scene.materials;
    // The texture is assigned in both images, and the switch sets only its scale. The comparison
    // thus counts on a scale that does not start at 1.
    for (const material of [floor, ball, block]) material.normalConfig.texture = studs;
    floor.globalMapping.repeatXExp.cachedValue = floor.globalMapping.repeatYExp.cachedValue = 5;
    floor.globalMapping.rotationExp.cachedValue = 1;
    return () => {
      for (const material of [floor, ball, block]) material.normalScaleExp.cachedValue = 1;
    };
  },
  "clear-coat": (scene) => {
    scene.sky.intensity = 0.2;
    scene.stage.add(aim(new PointLight(), [-100, -200, 160], { intensity: 2, radius: 40 }));
    scene.stage.add(aim(new RectangleLight(), [200, -100, 160], { intensity: 0.5 }));
    // Reaches all four materials, the floor included. The two lights from setup are in both
    // images.
    return () => {
      for (const material of Object.values(scene.materials))
        Object.assign(material, { clearcoat: 1, clearcoatRoughness: 0.02 });
    };
  },
  "projected-ground": (scene) => {
    scene.materials.floor.setAsDefaultShadowCatcher();
    scene.materials.floor.baseColor = new Vector3();
    scene.sky.shadowIntensitySingle = 0.8;
    // Shadows and occlusion are on from the start, so that the projection of the sky is the only
    // thing that differs.
    scene.effects.pcssSettings.enabled = scene.effects.ssaoSettings.enabled = true;
    return () => (scene.sky.projected = true);
  },
  bloom: (scene) => {
    withSun(scene);
    // The multiplier lifts the emission to (1.2, 2.4, 4), well above 1, which gives the bloom
    // strong light to spread. The block glows in both images.
    Object.assign(scene.materials.block, { emissionMultiplier: 4, emissionColor: new Vector3(0.3, 0.6, 1) });
    return () => (scene.post.bloom.enabled = true);
  },
};

describe.skipIf(!hasSampleFiles)("a still life", () => {
  it.each(Object.keys(EFFECTS))("changes with %s, and gets no black pixels", async (name) => {
    const scene = await createStillLife();
    // Runs the setup at once and keeps the switch for later. Whatever an effect does outside its
    // returned function shows up in both stills.
    const switchOn = EFFECTS[name](scene);
    const off = await scene.stage.renderStill(FRAMES, SHOT_SCALE - 1);
    switchOn();
    const on = await scene.stage.renderStill(FRAMES, SHOT_SCALE + 1);
    await off.beside(on).save(`effect-${name}`);

    let [changed, black] = [0, 0];
    for (let i = 0; i < on.data.length; i += 4) {
      // Compares the second channel alone, and differences of up to 3 steps are ignored, so slight
      // noise between two stills does not count as a change.
      if (Math.abs(on.data[i + 1] - off.data[i + 1]) > 3) changed++;
      // A pixel counts only when all three channels are exactly 0, so a very dark shadow with a
      // single 1 in it still passes.
      if (on.data[i] + on.data[i + 1] + on.data[i + 2] === 0) black++;
    }
    // At a shot scale of 1 there are 24576 pixels, so at least 74 of them have to change.
    expect(changed / (WIDTH * HEIGHT)).toBeGreaterThan(0.003);
    expect(black).toBe(0);
  });
});
