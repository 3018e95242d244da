/*
 * Compares a directly rendered frame with a still of the same stage, so that thin, curved or bumpy
 * reflective surfaces can't gain bright specks that the still lacks. countGlitter renders both,
 * saves them side by side and lets countSpecks count the pixels that stand out; the cases put a
 * limit on that count. The glass and outline cases need no still, as they check the extremes of
 * the values in a single frame. One renderer serves all cases, while each builds a stage of its
 * own.
 */
import { afterAll, describe, expect, it } from "vitest";
import { Matrix4 } from "../../../core/math";
import { createCylinder } from "../../../geometry/builders/cylinder";
import { glowing, pbr, pixelTexture, sphere, square } from "../../testing/testModels";
import { createEnvironment, createTestRenderer, type TestImage, TestStage } from "../../testing/testRenderer";

const BAR = { height: 380, radiusSegments: 24, closeEnds: false };
const renderer = createTestRenderer();
afterAll(() => renderer.dispose());

/** How many pixels are far brighter than the same place, and all around it, in the reference. */
function countSpecks(image: TestImage, reference: TestImage, difference: number): number {
  let count = 0;
  // The outermost pixels are left out, because their neighbourhood would reach beyond the image.
  for (let y = 1; y < image.height - 1; y++) {
    for (let x = 1; x < image.width - 1; x++) {
      // The brightest of the nine reference pixels sets the bar, so an edge that has moved by one
      // pixel doesn't count. Only red is read; with a peak of 100 and a difference of 40, 141
      // counts and 140 doesn't.
      const around = [-1, 0, 1].flatMap((dy) => [-1, 0, 1].map((dx) => reference.at(x + dx, y + dy)[0]));
      if (image.at(x, y)[0] > Math.max(...around) + difference) count++;
    }
  }
  return count;
}

/** How many pixels shine in a moving frame but not in a still. */
async function countGlitter(stage: TestStage, name: string, difference: number): Promise<number> {
  const moving = stage.render();
  const still = await stage.renderStill();
  // Saved before the caller's assertion, so a failing case leaves its pictures as well.
  await moving.beside(still).save(name);
  return countSpecks(moving, still, difference);
}

describe("under a small lamp", () => {
  const stageUnderLamp = async () => {
    const stage = new TestStage(renderer, 128);
    // The lamp is a band from v = 0.20 to 0.24, 300 times as bright as the rest.
    await stage.setEnvironment(
      await createEnvironment((_, v) => (Math.abs(v - 0.22) < 0.02 ? [30, 30, 30] : [0.1, 0.1, 0.1]), 256),
    );
    return stage;
  };

  it("polished bars a few pixels thick glitter no more in a moving frame than in a still", async () => {
    const stage = await stageUnderLamp();
    for (let i = 0; i < 9; i++) {
      // Radii run from 4 to 8 and each bar is tilted a little more than the last, so their edges
      // cross the pixel grid differently.
      const radius = 4 + i / 2;
      const bar = createCylinder({ ...BAR, radiusTop: radius, radiusBottom: radius });
      const place = new Matrix4()
        .makeRotationZ(0.05 + i / 60)
        .multiply(new Matrix4().makeRotationY(Math.PI / 2));
      stage.addMesh(
        bar,
        pbr({ roughness: 0.1, color: [0.2, 0.2, 0.2] }),
        place.setPosition(-190, 40 * (i - 4.5), 0),
      );
    }
    expect(await countGlitter(stage, "thinMirrors", 40)).toBeLessThan(5);
  });

  it("small lacquered balls sparkle no more in a moving frame than in a still", async () => {
    const stage = await stageUnderLamp();
    const lacquer = pbr({ color: [0.2, 0.2, 0.2], clearcoat: 1, clearcoatRoughness: 0 });
    // Eight rows of eight, with radii from 12 to just under 20; at a spacing of 48 the balls don't
    // touch.
    for (let i = 0; i < 64; i++)
      stage.addMesh(sphere(12 + i / 8, 48), lacquer, [48 * (i % 8) - 170, 48 * (i >> 3) - 170, 0]);
    expect(await countGlitter(stage, "smallBalls", 70)).toBeLessThan(10);
  });

  it("few ribs of a normal map are white in a moving frame and grey in a still", async () => {
    const stage = await stageUnderLamp();
    const steel = pbr({ roughness: 0.1, metalness: 1, color: [0.3, 0.3, 0.3] });
    // One sine wave spans the 32 texels, with red from 38 to 218; repeated 12 times it makes 12
    // ribs.
    steel.normalConfig.texture = pixelTexture(32, 32, (x) => [
      128 + 90 * Math.sin((Math.PI * x) / 16),
      128,
      128,
      255,
    ]);
    steel.normalScaleExp.cachedValue = 1;
    steel.globalMapping.repeatXExp.cachedValue = 12;
    stage.addMesh(square(380), steel, new Matrix4().makeRotationZ(0.3));
    expect(await countGlitter(stage, "ribbedMirror", 100)).toBeLessThan(50); // of nine hundred
  });
});

it("engraved lines of dark metal are no brighter in a moving frame than in a still", async () => {
  const stage = new TestStage(renderer, 128);
  await stage.setEnvironment(await createEnvironment((u, v) => (v > 0.2 && u < 0.4 ? [8, 8, 8] : [0, 0, 0])));
  const steel = pbr({ roughness: 0.05, metalness: 1 });
  // Two texels lean one way and two the other, 82 to either side of the flat 128, which makes a
  // groove.
  steel.normalConfig.texture = pixelTexture(32, 32, (x) => [x < 2 ? 210 : x < 4 ? 46 : 128, 128, 128, 255]);
  steel.normalScaleExp.cachedValue = 1;
  steel.globalMapping.repeatXExp.cachedValue = 8;
  stage.addMesh(square(380), steel, new Matrix4().makeRotationZ(0.3));
  expect(await countGlitter(stage, "engravedMetal", 60)).toBeLessThan(500); // of two thousand in the lines
});

describe("where all around is equally bright", () => {
  const waves = pixelTexture(32, 32, (x) => [128 + 80 * Math.sin((Math.PI * x) / 16), 128, 128, 255]);

  it.each([
    ["clear", 0, {}],
    ["lacquered", 0, { clearcoat: 0.2 }],
    ["frosted", 0.3, { roughness: 0.3 }],
    ["embossed", 1, {}],
  ])("%s glass is invisible up to its edges", async (name, normalScale, look) => {
    const stage = new TestStage(renderer, 128);
    await stage.setEnvironment(await createEnvironment(() => [0.5, 0.5, 0.5]));
    // 0.73 is about 0.5 to the power of 1 / 2.2, and 0.73 times 255 is about 186, so the square
    // behind the glass matches the environment.
    stage.addMesh(square(800), glowing([0.73, 0.73, 0.73]), [0, 0, -200]);
    const glass = pbr({ roughness: 0, refract: 1, IOR: 1.5, ...look });
    glass.normalConfig.texture = waves;
    glass.normalScaleExp.cachedValue = normalScale;
    glass.globalMapping.repeatXExp.cachedValue = 4;
    for (let i = 0; i < 9; i++)
      stage.addMesh(sphere(12 + 4 * i, 48), glass, [100 * (i % 3) - 100, 100 * Math.floor(i / 3) - 100, 0]);
    await stage.nextFrame();
    const image = stage.render();
    await image.save(`${name}Glass`);
    // Drops alpha, the fourth of every four values.
    const colors = image.data.filter((_, i) => i % 4 < 3);
    expect(Math.min(...colors)).toBeGreaterThan(175); // of 186
    expect(Math.max(...colors)).toBeLessThan(190);
  });
});

it("the slit between a drink and its glass is no brighter in a moving frame than in a still", async () => {
  const stage = new TestStage(renderer, 128);
  await stage.setEnvironment(await createEnvironment((_, v) => (v < 0.5 ? [9, 9, 9] : [0, 0, 0])));
  const disc = (radius: number, height: number) =>
    createCylinder({ radiusTop: radius, radiusBottom: radius, height, radiusSegments: 96, closeEnds: true });
  const black = glowing([0, 0, 0]);
  stage.addMesh(square(4000), black, [0, 0, -9]);
  stage.addMesh(disc(168, 6), pbr({ refract: 1, roughness: 0, IOR: 1.5 }));
  // One unit smaller in radius than the glass, so a ring one unit wide stays open around it.
  stage.addMesh(disc(167, 90), black, [0, 0, 7]);
  stage.lookAt([0, -900, 300], [0, 0, 0], { fov: 26 });
  expect(await countGlitter(stage, "slit", 40)).toBeLessThan(20); // of sixty
});

it("bright things before a bright reflection have no dark outlines in a moving frame", async () => {
  const stage = new TestStage(renderer, 128);
  await stage.setEnvironment(await createEnvironment(() => [3, 3, 3]));
  const glass = pbr({ refract: 1, roughness: 0, reflectivityValue: 0.5 });
  stage.addMesh(square(800), glass);
  stage.addMesh(square(80), glass, [-60, 0, 50]);
  stage.addMesh(sphere(40), glowing([1, 1, 1]), [60, 0, 50]);
  await stage.nextFrame();
  const image = stage.render();
  await image.save("brightOutlines");
  // Alpha is included here, so it has to be above 250 too.
  expect(Math.min(...image.data)).toBeGreaterThan(250);
});
