/*
 * Renders each deformer and cloner with its default or exaggerated settings and puts the pictures
 * on one contact sheet. `createKinds` builds the modifiers around orange children, and the test
 * then frames each by its bounds, draws it under a shared sky and checks that enough orange is
 * visible. The loop awaits each render before the next, as all stages share one renderer. The
 * sheet is saved only after every check has passed.
 */
import { expect, it } from "vitest";
import { Box3, Matrix4, Vector3 } from "../core/math";
import { createBox } from "../geometry/builders/box";
import { createCone } from "../geometry/builders/cone";
import type { QeltBufferGeometry } from "../geometry/triangleArrays/bufferGeometry";
import { box, pbr, type RGB, sphere } from "../render/testing/testModels";
import { createEnvironment, createTestRenderer, TestImage, TestStage } from "../render/testing/testRenderer";
import { NullRenderScene } from "../scene/nullRenderScene";
import type { Plugin } from "../scene/plugin/plugin";
import { GridCloner } from "./cloners/gridCloner";
import { LinearCloner } from "./cloners/linearCloner";
import { ObjectCloner } from "./cloners/objectCloner";
import { RadialCloner } from "./cloners/radialCloner";
import { Randomize } from "./cloners/randomize";
import { Bend } from "./deformers/bend";
import { Noise } from "./deformers/noise";
import { SimpleDeform } from "./deformers/simpleDeform";
import { Skew } from "./deformers/skew";
import { SpherifyPlugin } from "./deformers/spherifyPlugin";
import { Stretch } from "./deformers/stretch";
import { Taper } from "./deformers/taper";
import { Twist } from "./deformers/twist";
import { meshAt, wrap } from "./testing/testModifiers";

const [TILE, COLUMNS] = [224, 4];
const ORANGE: RGB = [0.95, 0.45, 0.1];
const BLUE: RGB = [0.15, 0.4, 0.9];

const vec = (x: number, y: number, z: number) => new Vector3(x, y, z);

function paint(geometry: QeltBufferGeometry, color = ORANGE): Plugin {
  const mesh = meshAt(geometry);
  mesh.setActiveMaterial(null, pbr({ color, roughness: 0.4 }));
  return mesh;
}

/**
 * The size is baked into the vertices rather than set as a scale of the mesh. The 16 segments a
 * side matter, because deformers move vertices: a box with corners only would stay straight
 * between its ends.
 */
function block(x: number, y: number, z: number): Plugin {
  const segments = { widthSegments: 16, heightSegments: 16, depthSegments: 16 };
  const geometry = createBox({ width: 1, height: 1, depth: 1, createUVs: true, ...segments });
  geometry.applyMatrix(new Matrix4().makeScale(x, y, z));
  return paint(geometry);
}

function createKinds(): Plugin[] {
  // A function, so that `Randomize` and the bare cloner at the end each get a grid of their own.
  const grid = () => wrap(new GridCloner(), paint(box(30)), { stepOffset: vec(50, 50, 50) });
  const spike = createCone({
    radiusBottom: 9,
    height: 40,
    radiusSegments: 12,
    closeEnds: true,
    createUVs: true,
  });
  return [
    wrap(new Twist(), block(70, 70, 200), { angle: 150 }),
    wrap(new Bend(), block(40, 60, 200), { angle: 120 }),
    wrap(new Taper(), block(100, 100, 160), { strength: 0.7, curvature: 1 }),
    wrap(new Skew(), block(70, 70, 160), { strength: 1, curvature: 1 }),
    wrap(new Stretch(), block(100, 100, 160), { factor: -0.4 }),
    wrap(new SpherifyPlugin(), block(100, 100, 100), { strength: 0.7 }),
    wrap(new Noise(), paint(sphere(80, 96)), { scale: vec(60, 60, 60), amount: vec(6, 6, 6), levels: 2 }),
    wrap(new Randomize(), grid(), { positionIntervals: vec(15, 15, 15), scaleIntervals: vec(0.5, 0.5, 0.5) }),
    wrap(new LinearCloner(), block(60, 22, 6), {
      count: 24,
      stepOffset: vec(0, 20, 8),
      stepRotate: vec(0, 0, 20),
      stepRotatePosition: vec(0, 0, 20),
    }),
    wrap(new RadialCloner(), block(60, 12, 40), { count: 14, keepPositions: false }),
    grid(),
    wrap(new ObjectCloner(), [paint(sphere(70, 16), BLUE), paint(spike)], { vertices: false, faces: true }),
  ];
}

it("draws every deformer and cloner in the colour of its children, with its handle", async () => {
  const renderer = createTestRenderer();
  await renderer.ltcLoadPromise;
  const sky = await createEnvironment((u, v) => {
    // Ranges from 0.15 at v = 1 to 0.15 + 1.5 * 2 = 3.15 at v = 0, where the sine peaks. The
    // uneven light gives the faces different shades.
    const light = 0.15 + 1.5 * (1 - v) ** 2 * (1 + Math.sin(2 * Math.PI * u));
    return [light, light, light];
  });
  const kinds = createKinds();
  // 12 kinds in 4 columns make 896 by 672 pixels. The number of kinds has to stay a multiple of
  // `COLUMNS`: a 13th would add only 56 rows, and its tile wouldn't fit.
  const [width, height] = [TILE * COLUMNS, (TILE * kinds.length) / COLUMNS];
  const sheet = new TestImage(new Uint8Array(4 * width * height), width, height);

  for (const [i, kind] of kinds.entries()) {
    if (kind instanceof SimpleDeform) kind.resetBBox();
    const bounds = kind.getBBox(new Box3());
    const [center, reach] = [bounds.getCenter(new Vector3()), bounds.getSize(new Vector3()).length()];
    // The distance grows with the diagonal of the bounds, so small and large results fill their
    // tiles alike.
    const eye = vec(0.5, -1, 0.55)
      .setLength(1.25 * reach)
      .add(center);
    const stage = new TestStage(renderer, TILE).lookAt(eye.toArray(), center.toArray());
    await stage.setEnvironment(sky);
    stage.add((scene) => {
      // `isHandleShown` is true for a collector without options, so the handles are drawn although
      // nothing is selected. The tasks are passed on to the real scene.
      const withHandles = new NullRenderScene(null);
      withHandles.addMeshTask = (task) => scene.addMeshTask(task);
      kind.collectRenderTasks(withHandles, new Matrix4(), null);
    });
    const { data } = await stage.renderStill(4, 1);
    // Tests the red value of each pixel against its blue one, two places on. Red 200 with blue 60
    // counts, as 200 > 140, while a grey never does. At least 2008 of the 50,176 pixels must pass.
    const orange = data.filter((red, at) => at % 4 === 0 && red > 2 * data[at + 2] + 20);
    expect(orange.length / TILE ** 2, kind.getName()).toBeGreaterThan(0.04);

    // The first kinds get the highest row numbers: tile 0 starts at row 448, tile 5 at row 224 and
    // column 224.
    const [left, bottom] = [TILE * (i % COLUMNS), height - TILE * (1 + Math.floor(i / COLUMNS))];
    for (let y = 0; y < TILE; y++) {
      // Goes row by row, since 896 bytes of a tile's row land in a sheet row of 3584.
      sheet.data.set(data.subarray(4 * TILE * y, 4 * TILE * (y + 1)), 4 * (width * (bottom + y) + left));
    }
  }
  await sheet.save("deformers-and-cloners");
});
