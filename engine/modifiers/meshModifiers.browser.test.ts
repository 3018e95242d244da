/*
 * Renders fifteen modifier setups into one image, a grid of five by three cells, and checks that
 * red shows near the middle of each cell. The helpers build painted solids and boolean pairs; the
 * test waits for each object, centres it in its cell by its bounding box and then samples the
 * rendered pixels. The image is also saved, so that the shapes can be judged by eye.
 */
import fontUrl from "@fontsource/inter/files/inter-latin-600-normal.woff?url";
import { expect, it } from "vitest";
import { Box3, Euler, Matrix4, Vector3 } from "../core/math";
import type { BakedShape } from "../core/model/geometryBake";
import { createCylinder } from "../geometry/builders/cylinder";
import { createTorus } from "../geometry/builders/sphere";
import { Text3D } from "../objects/text/text3D";
import { Text3DSettings } from "../objects/text/text3DSettings";
import { box, pbr, type RGB, sphere } from "../render/testing/testModels";
import { createEnvironment, createTestRenderer, TestStage } from "../render/testing/testRenderer";
import type { Plugin } from "../scene/plugin/plugin";
import { QeltFont } from "../ui/model/qeltFont";
import { Bevel } from "./bevel/bevel";
import { BooleanOperator } from "./mesh/boolean/booleanOperator";
import { Simplify } from "./mesh/simplify/simplify";
import { SmoothNormals } from "./mesh/smoothNormals";
import { SubdivisionSurface } from "./mesh/subdivisionSurface";
import { Symmetry } from "./mesh/symmetry/symmetry";
import { meshAt, wrap } from "./testing/testModifiers";

/**
 * CELL is in scene units and PIXELS in image pixels: both measure the side of one cell. COLUMNS *
 * ROWS has to cover the list of objects, or the last ones fall outside the picture.
 */
const [COLUMNS, ROWS, CELL, PIXELS] = [5, 3, 170, 240];
const RED: RGB = [0.85, 0.2, 0.15];
const BLUE: RGB = [0.2, 0.4, 0.9];

function paint<Kind extends Plugin>(object: Kind, color = RED): Kind {
  object.setActiveMaterial(null, pbr({ color, roughness: 0.3 }));
  return object;
}

const solid = (geometry: BakedShape, position?: [number, number, number], color?: RGB) =>
  paint(meshAt(geometry, position), color);
const rod = () =>
  createCylinder({ radiusTop: 25, radiusBottom: 25, height: 200, radiusSegments: 32, closeEnds: true });
const torus = () =>
  createTorus({ ringRadius: 42, tubeRadius: 18, tubeSegments: 32, ringSegments: 64, createUVs: true });

function combine(operation: string, operand: Plugin, separateByMaterial = false): Plugin {
  const operator = wrap(new BooleanOperator(), [operand, solid(box(90))], { separateByMaterial });
  operator.refreshChildrenOperator(operand.databaseId, operation);
  return operator;
}

/**
 * The torus reaches 42 + 18 = 60 from its centre, so with the centre at x = -30 it crosses the
 * plane x = 0 and overlaps its own mirror image.
 */
function tilted(): Plugin {
  const object = solid(torus(), [-30, 0, 0]);
  object.setEuler(new Euler(0, 0.6, 0));
  return object;
}

it("draws every kind, with the modules loaded under a policy that forbids eval", async () => {
  const policy = {
    httpEquiv: "Content-Security-Policy",
    content: "script-src 'self' 'unsafe-inline' 'wasm-unsafe-eval'",
  };
  // The policy governs only what runs after it is inserted, so it has to be in the page before
  // waitTillReady loads the modules. It lets WebAssembly compile, but not eval run.
  document.head.append(Object.assign(document.createElement("meta"), policy));
  const font = new QeltFont(await (await fetch(fontUrl)).blob());
  const text = paint(
    new Text3D(new Text3DSettings().applySettings({ fontSize: 100, amount: 25 }, font), "Rg"),
  );
  const objects = [
    wrap(new Bevel(), solid(box(90)), { amount: 15, segments: 0 }),
    wrap(new Bevel(), solid(box(90)), { amount: 20, segments: 3 }),
    wrap(new Bevel(), text, { amount: 2.5, segments: 2 }),
    wrap(new Bevel(), combine("Subtract", solid(box(90), [45, -45, 45])), { amount: 6, segments: 2 }),
    wrap(new Bevel(), combine("Subtract", solid(rod(), [0, 0, -60])), { amount: 4, segments: 2 }),
    combine("Subtract", solid(sphere(57), undefined, BLUE), true),
    combine("Intersection", solid(sphere(60), undefined, BLUE), true),
    combine("Union", solid(sphere(35), [25, -25, 30], BLUE)),
    wrap(new SubdivisionSurface(), combine("Subtract", solid(box(90), [45, -45, 45])), { level: 3 }),
    wrap(new SmoothNormals(), solid(sphere(55, 16)), { angle: 0 }),
    wrap(new Symmetry(), tilted()),
    wrap(new Symmetry(), tilted(), { cutAndMerge: true }),
    wrap(new Simplify(), solid(torus()), { numOfVertices: 0.95 }),
    wrap(new Simplify(), solid(torus()), { numOfVertices: 0.95, newImpl: false }),
    wrap(new SubdivisionSurface(), solid(box(120)), { level: 3 }),
  ];

  const stage = new TestStage(createTestRenderer(), COLUMNS * PIXELS, ROWS * PIXELS);
  await stage.setEnvironment(
    await createEnvironment((u, v) =>
      Math.hypot(u - 0.6, v - 0.25) < 0.1 ? [7, 7, 7] : [1 - v, 1 - v, 1.05 - v],
    ),
  );
  stage.lookAt([0, -2000, 0], [0, 0, 0], { halfHeight: (ROWS * CELL) / 2 });
  // Cell centres, counted in cells from the bottom left: object 0 gets [0.5, 2.5], in the top row,
  // and object 7 gets [2.5, 1.5], the middle of the grid.
  const cells = objects.map((_, i) => [(i % COLUMNS) + 0.5, ROWS - Math.floor(i / COLUMNS) - 0.5]);
  for (const [i, object] of objects.entries()) {
    await object.waitTillReady();
    // Applied from right to left: the centre of the bounding box goes to the origin, then the
    // object is turned, then moved to its cell. Object 0 ends up at x = (0.5 - 2.5) * 170 = -340
    // and z = 170. The box is that of the result, hence the wait above.
    const matrix = new Matrix4()
      .makeRotationFromEuler(new Euler(0.55, 0, -0.5))
      .setPosition((cells[i][0] - COLUMNS / 2) * CELL, 0, (cells[i][1] - ROWS / 2) * CELL)
      .multiply(new Matrix4().makeTranslation(object.getBBox(new Box3()).getCenter(new Vector3()).negate()));
    stage.add((scene) => object.collectRenderTasks(scene, matrix, null));
  }
  const image = stage.render();
  await image.save("mesh-modifiers");

  // Scans the middle half of the pixel row through the cell's centre, columns 60 to 179 in the
  // first cell. Grey and blue fail the comparison with b, and the 10 keeps out pixels that are
  // nearly black.
  const hasRed = ([x, y]: number[]) =>
    Array.from({ length: PIXELS / 2 }, (_, i) => image.at((x - 0.25) * PIXELS + i, y * PIXELS)).some(
      ([r, , b]) => r > 1.5 * b + 10,
    );
  expect(cells.map(hasRed)).toEqual(cells.map(() => true));
});
