/*
 * Renders small scenes on both WebGL versions and compares single pixels with colours worked out
 * by hand. It covers backgrounds, image copies, flat colours, matcaps and baked shadows. In the
 * flat stage one unit is one pixel and the origin lies at the middle of a 64-pixel image, so pixel
 * x has its centre at x + 0.5 - 32 units.
 */
import { describe, expect, it } from "vitest";
import { Color, Matrix4 } from "../../../core/math";
import { BackgroundType } from "../../../materials/environment/bgOptions";
import { MaterialMatcap } from "../../../materials/materialMatcap";
import { beginMeshTask } from "../../../scene/meshTask";
import { BLEND } from "../../gl/drawState";
import { bindRenderTarget } from "../../gl/framebuffers";
import { createBothRenderers } from "../../testing/bothRenderers";
import { createEnvironment, TestStage } from "../../testing/testRenderer";
import {
  BLACK,
  BLUE,
  createFlatStage,
  flat,
  GREEN,
  RED,
  square,
  toByte,
  WHITE,
  withMorphTarget,
  withSkin,
} from "../../testing/unlitScenes";
import { expectNear, paint, pixelAt } from "../testing/images";
import { ball, createTexture, pbr } from "../testing/scenes";

/** Red and green on top, blue and white below. */
const quarters = await createTexture(32, (x, y) => [RED, GREEN, BLUE, WHITE][(x >> 4) + 2 * (y >> 4)]);

describe.each(await createBothRenderers())("WebGL $version", ({ version, renderer }) => {
  it("shows the default background, or none", () => {
    const stage = new TestStage(renderer);
    expectNear(stage.render().at(), [239, 239, 239, 255], 1);
    stage.settings.background.type = BackgroundType.NONE;
    expect(stage.render().at()).toEqual([0, 0, 0, 0]);
  });

  it.each([
    // The pixels (4, 28), (28, 28) and (60, 4) of a view twice as wide as the image.
    ["fill", 1, [RED, RED, WHITE]],
    ["cover", 1, [RED, RED, WHITE]],
    ["contain", 1, [BLACK, RED, BLACK]],
    ["fill", 2, [RED, GREEN, WHITE]],
  ] as const)("fits a background image with %s, repeated %i times", (fit, repeatX, colors) => {
    // The view is 64 by 32 and the image is square. "contain" fills only columns 16 to 47, so
    // columns 4 and 60 stay black. Repeated twice, the image takes 32 columns, and column 28 moves
    // from its red half into its green one.
    const stage = new TestStage(renderer, 64, 32);
    const { background } = stage.settings;
    Object.assign(background, { type: BackgroundType.IMAGE, backgroundColor: new Color(0, 0, 0) });
    Object.assign(background.imageOptions, { image: quarters, fit }).mapping.repeatXExp.cachedValue = repeatX;
    const image = stage.render();
    expect([image.at(4, 28), image.at(28, 28), image.at(60, 4)]).toEqual(colors);
  });

  it("shows the environment at its intensity, and lays its lower half on the ground", async () => {
    const stage = new TestStage(renderer).lookAt([0, -2000, 100], [0, 0, 100]);
    const { background } = stage.settings;
    // Blue fills the upper half, green the band below the horizon, and red the rest down to the
    // nadir.
    await stage.setEnvironment(
      await createEnvironment((_, v) => (v < 0.5 ? [0, 0, 1] : v < 0.8 ? [0, 1, 0] : [1, 0, 0])),
    );
    background.type = BackgroundType.HDR_ENVIRONMENT;
    background.hdrOptions.intensity = 0.5;
    expectNear(stage.render().at(32, 60), [0, 0, toByte(0.5), 255], 2);
    stage.lookAt([0, -2000, 100]);
    background.hdrOptions.projected = true;
    expectNear(stage.render().at(32, 31), [toByte(0.5), 0, 0, 255], 4); // the origin shows the nadir
    // Lower in the picture the ground is nearer to the camera and away from the origin, so it
    // shows the green band instead of the nadir.
    expectNear(stage.render().at(32, 2), [0, toByte(0.5), 0, 255], 4);
  });

  it("copies an image, blended or not", () => {
    const { webGL, passes } = renderer;
    const color = paint(webGL, "vec4(0.8, 0.0, 0.0, 0.25)");
    // "over" weights by the source alpha: 0.8 * 0.25 = 0.2 and 0.4 * 0.75 = 0.3. The target's
    // alpha is only scaled, 0.6 * 0.75 = 0.45. "additive" sums without weights, so alpha is 0.25 +
    // 0.6 = 0.85.
    for (const [blend, expected] of [
      [null, [0.8, 0, 0, 0.25]],
      [BLEND.over, [0.2, 0.3, 0, 0.45]],
      [BLEND.additive, [0.8, 0.4, 0, 0.85]],
    ] as const) {
      // Painted anew for each case, since the copy changes it.
      const target = paint(webGL, "vec4(0.0, 0.4, 0.0, 0.6)");
      bindRenderTarget(target);
      passes.passthrough.render({ color, blend });
      expectNear(pixelAt(target), expected, 0.006);
    }
  });

  it("hides opaque flat colours by depth, but not transparent ones, and keeps mirrored faces", () => {
    const stage = createFlatStage(renderer);
    // Mirrored in x and single-sided: it would vanish if the winding ignored the negative
    // determinant.
    stage.addMesh(
      square(8),
      Object.assign(flat([1, 0, 0]), { doubleSided: false }),
      new Matrix4().makeScale(-1, 1, 1).setPosition(0, 0, 50),
    );
    stage.addMesh(square(16), flat([0, 1, 0]));
    // Lies behind both opaque squares and still has to show.
    stage.addMesh(square(4), flat([0, 0, 1], 0.5), [0, 0, -50]);
    // Turned away from the camera and single-sided, so it has to be culled.
    stage.addMesh(
      square(30),
      Object.assign(flat([1, 1, 1]), { doubleSided: false }),
      new Matrix4().makeRotationX(Math.PI),
    );
    const image = stage.render();
    // Half blue over red. Further out, the pixels lie 6.5, 12.5 and 24.5 units from the middle: on
    // the red square, on the green one beyond it, and where only the culled white square reaches.
    expectNear(image.at(), [toByte(0.5), 0, toByte(0.5), 255], 1);
    expect([38, 44, 56].map((x) => image.at(x))).toEqual([RED, GREEN, BLACK]);
  });

  it("fades a flat colour with the distance from its origin, whatever its opacity", () => {
    // The pixels lie about 5.5, 15.5 and 25.5 units from the origin: before the fade, halfway
    // through it, since (15.5 - 10.5) / 10 = 0.5, and past its end. Full white at the first shows
    // that the opacity of 0.1 has no effect here.
    const material = Object.assign(flat([1, 1, 1], 0.1), { fading: true, fadingFrom: 10.5, fadingTo: 20.5 });
    const image = createFlatStage(renderer).addMesh(square(32), material).render();
    expectNear(
      [37, 47, 57].map((x) => image.at(x)[0]),
      [255, toByte(0.5), 0],
      2,
    );
  });

  it("takes a matcap's colour from the side that the normal points to", () => {
    const stage = createFlatStage(renderer).addMesh(ball(30), new MaterialMatcap(quarters));
    const image = stage.render();
    // Each pixel lies up or down and left or right of the ball's middle, and so takes the matching
    // quarter of the image.
    expect([image.at(20, 44), image.at(44, 44), image.at(20, 20), image.at(44, 20)]).toEqual([
      RED,
      GREEN,
      BLUE,
      WHITE,
    ]);
  });

  it("skins and morphs matcaps, and leaves skinned flat colours out", () => {
    const stage = createFlatStage(renderer);
    const at = (y: number) => ({ jointMatrices: [new Matrix4().makeTranslation(20, y, 0)] });
    stage.addMesh(withSkin(square(4)), new MaterialMatcap(), [0, 0, 0], at(20));
    stage.addMesh(withSkin(square(4)), flat([1, 1, 1]), [0, -20, 0], at(-20));
    // Half the weight of a 40-unit target moves the square 20 units, from column 32 to column 52.
    stage.addMesh(withMorphTarget(square(4), 40), new MaterialMatcap(), [0, 0, 0], { morphWeights: [0.5] });
    const image = stage.render();
    // The flat square appears neither at its joint's place nor at its own, so it is left out
    // altogether, not drawn unskinned.
    expect([image.at(52, 52), image.at(52, 12), image.at(32, 12)]).toEqual([WHITE, BLACK, BLACK]);
    // Morphing takes effect on WebGL 2 only; on WebGL 1 the square stays in the middle.
    expect([image.at(52, 32), image.at()]).toEqual(version === 2 ? [WHITE, BLACK] : [BLACK, WHITE]);
  });

  it.each([
    [0, 1, 0.5],
    [0.25, 0.75, 0.5],
    [0.4, 0.4, 1],
  ])(
    "darkens the background by a baked shadow between the levels %f and %f",
    async (blackPoint, whitePoint, lit) => {
      const material = pbr({ color: [0, 0, 0], lightmapEnabled: true });
      // Four vertical bands of 16 texels: two black, one at half light, one white. The plane
      // covers the whole view, so columns 8, 40 and 56 fall in the first, third and fourth band.
      material.lightmapConfig.texture = await createTexture(64, (x) => [
        ...Array(3).fill([0, 0, toByte(0.5), 255][x >> 4]),
        255,
      ]);
      const stage = createFlatStage(renderer).add((scene) => {
        scene.addBakedShadowCatcher(beginMeshTask(new Matrix4(), square(32)), material, {
          blackPoint,
          whitePoint,
        });
      });
      stage.settings.background.backgroundColor = new Color(1, 1, 1);
      const image = stage.render();
      // Half light stays 0.5 with the first two pairs of levels. With both levels at 0.4 it lies
      // above the hard edge and leaves the white background untouched.
      expectNear(
        [8, 40, 56].map((x) => image.at(x)[0]),
        [0, toByte(lit), 255],
        2,
      );
    },
  );
});
