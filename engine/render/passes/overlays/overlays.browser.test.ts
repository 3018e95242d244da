/*
 * Draws small scenes with both versions of WebGL and compares single pixels or whole rows with
 * what the geometry predicts. The flat stage has 64 by 64 pixels and one world unit per pixel,
 * with the origin in the middle at 32, so expected positions can be worked out by hand. Sizes that
 * end in .5 put an edge on the middle of a pixel, which keeps thin lines from falling between two.
 * `describeLine` turns a row into letters, so that a failure shows the shape that was drawn.
 */
import { describe, expect, it, vi } from "vitest";
import { Color, Matrix4, Vector3, Vector4 } from "../../../core/math";
import { BackgroundType } from "../../../materials/environment/bgOptions";
import { MaterialGrid } from "../../../materials/materialGrid";
import { MaterialLine } from "../../../materials/materialLine";
import type { SpriteLine, SpritePoint } from "../../../scene/renderTasks";
import { Selection } from "../../../scene/selection/selection";
import { OutlineSettings, SelectionRenderItem } from "../../frame/outlineSettings";
import { createBothRenderers } from "../../testing/bothRenderers";
import { box } from "../../testing/testModels";
import type { TestImage } from "../../testing/testRenderer";
import {
  BLACK,
  BLUE,
  createFlatStage,
  flat,
  GREEN,
  polygonSquare,
  RED,
  square,
  toByte,
  WHITE,
} from "../../testing/unlitScenes";
import { expectNear } from "../testing/images";
import { createTexture, pbr } from "../testing/scenes";

const green = (opacity = 1, dashed = false) => new MaterialLine(new Vector3(0, 1, 0), opacity, dashed);
/**
 * The offset of 0.5 places the sprite on the middle of pixel (32, 32), so that odd sizes are
 * symmetric around it.
 */
const sprite = (size: number, round = false): SpritePoint => ({
  position: new Vector3(0.5, 0.5, 0),
  color: new Color(1, 0, 0),
  size,
  round,
});
/**
 * Its height comes from the parent's matrix and not from the end points, so the tests cover that
 * transform as well.
 */
const spriteLine = (y: number, depthTest: boolean): SpriteLine => ({
  v0: new Vector3(-20, 0, 0),
  v1: new Vector3(20, 0, 0),
  parentMatrix: new Matrix4().makeTranslation(0, y, 0),
  width: 6,
  color: new Color(0, 0, 1),
  depthTest,
});

/** A row or a column of pixels, as the letter of each one's brightest channel. */
function describeLine(
  image: TestImage,
  from: number,
  to: number,
  { x, y }: { x?: number; y?: number },
): string {
  // The coordinate that is given stays fixed and the other one runs from `from` up to, but
  // without, `to`.
  return Array.from({ length: to - from }, (_, i) => {
    const color = image.at(x ?? from + i, y ?? from + i).slice(0, 3);
    const max = Math.max(...color);
    // Black is a dot and an even grey or white is "w". In a tie the first channel wins, so yellow
    // counts as "r".
    return max === 0 ? "." : Math.min(...color) === max ? "w" : "rgb"[color.indexOf(max)];
  }).join("");
}

// The renderers are created before the tests are collected, and shared by them. A test that
// changes the canvas or spies on the context has to undo it.
describe.each(await createBothRenderers())("WebGL $version", ({ version, renderer }) => {
  it("draws edges and boxes over their faces, and marks open edges on request", () => {
    const stage = createFlatStage(renderer);
    const mesh = polygonSquare(10.5);
    stage.addMesh(mesh, flat([0, 0, 1]), [0, 16, 0], {
      edgesMaterial: new MaterialLine(new Vector3(0, 1, 0)),
    });
    stage.addMesh(square(10.5), null, [-16, -16, 0], { bboxMaterial: green(0.5) });
    stage.addMesh(polygonSquare(10.5), null, [16, -16, 0], {
      edgesMaterial: green(),
      displayEdgeTopologyInfo: true,
    });
    const image = stage.render();
    // The right edge lies at 32 + 10.5 = 42.5, the middle of pixel 42: blue face before it, green
    // line on it, nothing behind.
    expect(describeLine(image, 40, 45, { y: 48 })).toBe("bbg..");
    // Two lines of opacity 0.5 on one another give 0.5 + 0.5 * 0.5 = 0.75.
    expectNear(image.at(26, 16), [0, toByte(0.75), 0], 1); // the top and the bottom of a flat box
    // The box has no face, so its middle stays black. The third square's right edge is open, so it
    // is marked red in place of its material's green.
    expect([image.at(16, 16), image.at(58, 16)]).toEqual([BLACK, RED]);
  });

  it("dashes lines by their length on screen", () => {
    const stage = createFlatStage(renderer);
    stage.resize(400, 400);
    // Half a height of 200 on 400 pixels keeps one unit per pixel.
    stage.lookAt([0, 0, 500], [0, 0, 0], { halfHeight: 200 });
    const image = stage
      .addMesh(polygonSquare(150.5), null, [0, 0, 0], { edgesMaterial: green(1, true) })
      .render();
    // Row 49 holds the lower edge, at 200 - 150.5 = 49.5. The ranges allow for rounding where a
    // dash begins or ends.
    expect(describeLine(image, 100, 130, { y: 49 })).toMatch(/(g{3,4}\.{2,3}){4}/); // a period of 6 pixels
  });

  it("covers a transparent background with lines, vertices and sprites", () => {
    const stage = createFlatStage(renderer);
    stage.settings.background.type = BackgroundType.NONE;
    stage.addMesh(polygonSquare(10.5), null, [0, 0, 0], { edgesMaterial: green(), vertices: true });
    stage
      .add((scene) => scene.addSpritePoint(sprite(5)))
      .add((scene) => scene.addSpriteLine(spriteLine(20, true)));
    const image = stage.render();
    expect([image.at(42, 32), image.at(43, 43), image.at(), image.at(32, 52)]).toEqual([
      GREEN,
      BLACK,
      RED,
      BLUE,
    ]);
    // Where nothing was drawn, alpha has to stay 0.
    expect(image.at(2, 2)).toEqual([0, 0, 0, 0]);
  });

  it("gives square sprites a black border and round ones a white ring, and uploads them once", () => {
    const draw = (point: SpritePoint) => {
      const stage = createFlatStage(renderer).add((scene) => scene.addSpritePoint(point));
      stage.settings.background.backgroundColor = new Color(0, 0, 1);
      return stage.render();
    };
    // Five pixels from 30 to 34: the border takes one on either side and leaves three red.
    expect(describeLine(draw(sprite(5)), 28, 37, { y: 32 })).toBe("bb.rrr.bb");
    const disc = draw(sprite(21, true));
    // The disc has a radius of 10.5. (40, 32) is 8 pixels from the middle and in the ring, while
    // (41, 41) is 12.7 away, outside the disc but inside the square that carries it.
    expect([disc.at(), disc.at(40, 32), disc.at(41, 41)]).toEqual([RED, WHITE, BLUE]);
    const upload = vi.spyOn(renderer.webGL.gl, "bufferSubData");
    // A new stage and a new but equal sprite, so the upload has to be saved by comparing contents
    // and not objects.
    draw(sprite(21, true));
    expect(upload).not.toHaveBeenCalled();
    upload.mockRestore();
  });

  it("draws sprite lines as wide as asked, hidden or not", () => {
    // Nearer to the camera than the lines, and covering the columns from 22 to 41.
    const stage = createFlatStage(renderer).addMesh(square(10), flat([1, 0, 0]), [0, 0, 100]);
    stage
      .add((scene) => scene.addSpriteLine(spriteLine(5, true)))
      .add((scene) => scene.addSpriteLine(spriteLine(-5, false)));
    const image = stage.render();
    // Column 16 is beside the square, so both lines show, six pixels each, around rows 27 and 37.
    expect(describeLine(image, 22, 42, { x: 16 })).toBe("..bbbbbb....bbbbbb..");
    // Column 32 is behind the square. The line at -5 ignores the depth and shows, the one at 5 is
    // hidden.
    expect(describeLine(image, 22, 42, { x: 32 })).toBe("rrbbbbbbrrrrrrrrrrrr");
  });

  it("highlights selected faces, edges and vertices", () => {
    const mesh = polygonSquare(10.5);
    const selection = new Selection();
    selection.addFaces(mesh.facesSet);
    selection.addEdges(mesh.edgesSet);
    selection.addVertices(mesh.verticesSet);
    const task = {
      selection,
      color: new Vector4(1, 0, 0, 0.5),
      parentGeometry: mesh,
      parentTransform: new Matrix4().makeTranslation(10, 0, 0),
    };
    const image = createFlatStage(renderer)
      .add((scene) => scene.addSelectionTask(task))
      .render();
    // The parent's transform moves the square to between 31.5 and 52.5. The face has half the red,
    // the vertex in the corner is opaque in spite of the colour's 0.5, and pixel 28 would be red
    // if the transform were ignored.
    expectNear([image.at(42, 32)[0], image.at(52, 42)[0], image.at(28, 32)[0]], [toByte(0.5), 255, 0], 1);
    // Pixels on the right and the left edge. Their sum has to exceed that of the face alone by 30,
    // so one edge may turn out fainter than the other.
    expect(image.at(52, 32)[0] + image.at(31, 32)[0]).toBeGreaterThanOrEqual(2 * toByte(0.5) + 30);
  });

  // The square ends at pixel 39, so the rim starts at 40. Weights of 0.1 and 0.25 make it 2 and 5
  // pixels wide, 0 leaves none, and an overlay covers the inside and has no rim.
  it.each([
    [0, false, "rrrr........"],
    [0.1, false, "rrrrgg......"],
    [0.25, false, "rrrrggggg..."],
    [0.1, true, "gggg........"],
  ])("outlines with weight %f, or fills (%s), through what lies in front", (weight, overlay, row) => {
    // A red square of the same size in front of the highlighted one, which would hide it if the
    // depth counted.
    const stage = createFlatStage(renderer).addMesh(square(8), flat([1, 0, 0]), [0, 0, 100]);
    const outlines = [
      new OutlineSettings(new Vector4(0, 1, 0, 1), weight, [new SelectionRenderItem(square(8))], [], overlay),
    ];
    expect(describeLine(stage.render({ outlines }), 36, 48, { y: 32 })).toBe(row);
  });

  // The first plane stands across the square and leaves pixels 24 to 31, so the rim also runs
  // along the cut. The box is 16 wide and its cap keeps the full width, from 24 to 39. The last
  // square turns its back to the camera and must leave no trace in the mask.
  it.each([
    ["the rest of a square", square(8), 0, Math.PI / 2, "..gg........gg.........."],
    // WebGL 1 draws no caps.
    ["the cap of a solid", box(16), 0, 0, version === 2 ? "..gg................gg.." : ".".repeat(24)],
    ["no back that isn't drawn", square(8), Math.PI, Math.PI, ".".repeat(24)],
  ])("outlines what clipping planes leave of a mesh: %s", (_, geometry, angle, planeAngle, row) => {
    const item = new SelectionRenderItem(geometry);
    item.worldMatrix.makeRotationY(angle);
    // The sine is 0 without a turn and 1 after half a turn, so just the last case moves its plane,
    // one unit back.
    const plane = new Matrix4().makeRotationY(planeAngle).setPosition(0, 0, -Math.sin(angle / 2));
    const stage = createFlatStage(renderer).addMesh(geometry, pbr(), item.worldMatrix);
    // The cuts are worked out while the scene is collected, so this has to come before they are
    // read.
    stage.add((scene) => scene.addClippingPlane(plane, pbr(), null)).collect();
    item.clippingPlanes = stage.renderScene.glScene.getCuts().get("mesh0")!;
    const outlines = [new OutlineSettings(new Vector4(0, 1, 0, 1), 0.1, [item], [], false)];
    expect(describeLine(stage.render({ outlines }), 20, 44, { y: 32 })).toBe(row);
  });

  it("outlines the visible part of a cut-out, and colours the lines of a layer", async () => {
    const material = pbr();
    // Opaque in the left half and fully transparent in the right one.
    material.opacityConfig.texture = await createTexture(64, (x) => Array(4).fill(x < 32 ? 255 : 0));
    const cutOut = Object.assign(new SelectionRenderItem(square(8)), { material });
    const wire = new SelectionRenderItem(polygonSquare(12.5));
    const outlines = [new OutlineSettings(new Vector4(0, 1, 0, 1), 0.1, [cutOut], [wire], false)];
    // The rim closes around pixels 24 to 31, the opaque half, and ignores the hidden one. The lone
    // letters at 19 and 44 are the wire's edges, at 32 - 12.5 and 32 + 12.5.
    expect(describeLine(createFlatStage(renderer).render({ outlines }), 18, 46, { y: 32 })).toBe(
      ".g..gg........gg..........g.",
    );
  });

  it.each([false, true])("draws grid lines every 100 units, snapped: %s", (snappedView) => {
    // A pixel covers 10 units here, and the shift by 5 puts multiples of 10 on the middles of
    // pixels: column 31 is at x = 400, 36 at 450 and 41 at 500.
    const stage = createFlatStage(renderer).lookAt([405, 5, 500], [405, 5, 0], { halfHeight: 320 });
    const grid = Object.assign(new MaterialGrid(), { snappedView });
    grid.minorLineColorValue.set(1, 0, 0);
    grid.superiorLineColorValue.set(0, 1, 0);
    // A snapped grid expects a square from -1 to 1 on the screen, the other one a piece of the
    // ground.
    const image = stage.addMesh(square(snappedView ? 1 : 5000), grid).render();
    const isLit = (x: number, y: number) => Math.max(...image.at(x, y).slice(0, 3)) > 10;
    // Row 36 is at y = 50, between two horizontal lines, so what is lit there belongs to a
    // vertical one.
    expect([isLit(31, 36), isLit(36, 36), isLit(41, 36)]).toEqual([true, false, true]);
    expect(image.at(36, 31)[1]).toBeGreaterThan(100); // the x axis
  });

  it("draws gizmos over the canvas in display colours, and then the aspect-ratio bars", () => {
    // White over the whole view and nearer to the camera than the gizmos, which have to show all
    // the same.
    const stage = createFlatStage(renderer).addMesh(square(32), flat([1, 1, 1]), [0, 0, 400]);
    stage.draw({ toScreen: true });
    const gizmos = createFlatStage(renderer).addMesh(square(4), flat([0.4, 0, 0]), [-10, 0, 0]);
    gizmos
      .addMesh(square(4), flat([0, 0, 0], 0.5), [10, 0, 0])
      .addMesh(square(4.5), null, [0, 0, 0], { bboxMaterial: green() });
    gizmos.draw(); // collects them
    Object.assign(stage.viewport, { customAspectRatioEnabled: true, customAspectRatio: 2 });
    renderer.renderOverlay({
      scene: gizmos.renderScene.glScene,
      viewport: stage.viewport,
      settings: stage.settings,
    });

    const { gl } = renderer.webGL;
    const read = (x: number, y: number) => {
      const pixel = new Uint8Array(4);
      gl.readPixels(x, y, 1, 1, gl.RGBA, gl.UNSIGNED_BYTE, pixel);
      return [...pixel];
    };
    // The opaque gizmo keeps 0.4 * 255 = 102 without any conversion, half-transparent black over
    // white gives 128, and the box's edge is at 36.5.
    expectNear(
      [...read(22, 32), ...read(42, 32), ...read(36, 32)],
      [102, 0, 0, 255, 128, 128, 128, 255, ...GREEN],
      1,
    );
    // An aspect ratio of 2 on 64 by 64 pixels leaves 32 rows clear, from 16 to 47. The rows next
    // to them are darkened to 204.
    expect([15, 16, 47, 48].map((y) => read(2, y)[0])).toEqual([204, 255, 255, 204]);
  });

  it("draws gizmos over a large canvas as a whole", () => {
    const { gl } = renderer.webGL;
    const size = 1024;
    const stage = createFlatStage(renderer);
    stage.resize(size, size);
    // Standing on a corner, the square has another width in each row up to the middle, so a part
    // that is missing or shifted shows in the counts.
    const tilt = new Matrix4().makeRotationZ(Math.PI / 4);
    const gizmos = stage.addMesh(square(20), flat([1, 0, 0]), tilt).collect();
    // The overlay goes to the canvas itself, which has to match the size of the stage.
    Object.assign(gl.canvas, { width: size, height: size });
    renderer.renderOverlay(gizmos);
    const widths = [255, 500, 511, 512, 530, 768].map((y) => {
      const row = new Uint8Array(4 * size);
      gl.readPixels(0, y, size, 1, gl.RGBA, gl.UNSIGNED_BYTE, row);
      // Counts the pixels whose red, the first of four bytes, is above one half.
      return row.filter((value, i) => i % 4 === 0 && value > 127).length;
    });
    // Back to the size that the other tests of this shared renderer expect.
    Object.assign(gl.canvas, { width: 64, height: 64 });
    // The diamond's corners lie 20 * sqrt(2) units from the middle, and a unit has 16 pixels.
    const reach = 16 * 20 * Math.SQRT2;
    // At 45 degrees each side moves in by one pixel per row. Row 255 is 256.5 from the middle,
    // which gives 2 * (452.5 - 256.5), about 392.
    const expected = [255, 500, 511, 512, 530, 768].map((y) => 2 * (reach - Math.abs(y + 0.5 - size / 2)));
    expectNear(widths, expected, 2);
  });
});
