import { afterAll, describe, expect, it } from "vitest";
import { Matrix4 } from "../../../core/math";
import { createCylinder } from "../../../geometry/builders/cylinder";
import { pbr } from "../../testing/testModels";
import { createEnvironment, createTestRenderer, type TestImage, TestStage } from "../../testing/testRenderer";

const BAR = { height: 380, radiusSegments: 24, closeEnds: false };
const renderer = createTestRenderer();
afterAll(() => renderer.dispose());

/** How many pixels are far brighter than the same place, and all around it, in the reference. */
function countSpecks(image: TestImage, reference: TestImage): number {
  let count = 0;
  for (let y = 1; y < image.height - 1; y++) {
    for (let x = 1; x < image.width - 1; x++) {
      const around = [-1, 0, 1].flatMap((dy) => [-1, 0, 1].map((dx) => reference.at(x + dx, y + dy)[0]));
      if (image.at(x, y)[0] > Math.max(...around) + 40) count++;
    }
  }
  return count;
}

describe("polished bars a few pixels thick, under a small lamp", () => {
  it("glitter no more in a moving frame than in a still", async () => {
    const stage = new TestStage(renderer, 128);
    await stage.setEnvironment(
      await createEnvironment((_, v) => (Math.abs(v - 0.22) < 0.02 ? [30, 30, 30] : [0.1, 0.1, 0.1]), 256),
    );
    for (let i = 0; i < 9; i++) {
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
    const moving = stage.render();
    const still = await stage.renderStill();
    await moving.beside(still).save("thinMirrors");
    expect(countSpecks(moving, still)).toBeLessThan(5);
  });
});
