/*
 * Exercises SVG objects from markup to mesh, material and rendered picture, including cropping,
 * layer order, pivot edits, broken files and use under modifiers. Most cases wrap some markup in a
 * small drawing, wait until the object is ready, and then inspect its baked parts or its render
 * tasks. The picture tests draw the same file with the engine and with the browser and compare the
 * pixels. All tests share one renderer, whose own loading must finish before the first of them
 * starts.
 */
import { afterEach, beforeAll, describe, expect, it, vi } from "vitest";
import { blobToDataUrl } from "../../core/files/binary";
import { Box3, Matrix4, Vector3 } from "../../core/math";
import { GeometryBake } from "../../core/model/geometryBake";
import { hasSampleFiles, readSampleFile } from "../../core/testing/sampleFiles";
import { countOpenEdges, getVolume, rounded } from "../../geometry/testing/measures";
import { ImportManager } from "../../import/importManager";
import { TestProject } from "../../loading/testing/testProject";
import type { MaterialPBR } from "../../materials/materialPbr";
import { Bevel } from "../../modifiers/bevel/bevel";
import { LinearCloner } from "../../modifiers/cloners/linearCloner";
import { Twist } from "../../modifiers/deformers/twist";
import { BooleanOperator } from "../../modifiers/mesh/boolean/booleanOperator";
import { Symmetry } from "../../modifiers/mesh/symmetry/symmetry";
import { getObjectBounds, wrap } from "../../modifiers/testing/testModifiers";
import { createTestRenderer, TestImage, TestStage } from "../../render/testing/testRenderer";
import { collectTasks } from "../../scene/testing/testRenderScene";
import { loadImageFromUrl } from "../../textures/image/pixelBuffers";
import { SVGObject } from "./svgObject";
import type { SVGObjectSettings } from "./svgObjectSettings";
import { SVGShapes } from "./svgShapes";

const renderer = createTestRenderer();
beforeAll(() => renderer.ltcLoadPromise);
afterEach(() => void vi.restoreAllMocks());

/**
 * The view box puts the document's (50, 50) on the object's origin, with y turned over; the
 * expected coordinates below rest on that.
 */
const drawing = (content: string) =>
  new Blob([`<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 100 100">${content}</svg>`], {
    type: "image/svg+xml",
  });
/**
 * Sits in the top left corner of the drawing, so in the object it spans -50 to -41 in x and 41 to
 * 50 in y.
 */
const SQUARE = '<rect width="9" height="9"/>';

/**
 * The handler is connected in the same turn in which the data is set. SVGGeometry starts its work
 * in a later microtask, so its warnings are not missed.
 */
function create(file: Blob, settings: Partial<SVGObjectSettings> = {}) {
  const [object, warnings] = [new SVGObject(), [] as string[]];
  Object.assign(object.settings, { data: new SVGShapes(file, "Drawing"), ...settings });
  object.sigError.connect(({ text }) => warnings.push(text));
  return { object, warnings };
}

async function load(content: string, settings?: Partial<SVGObjectSettings>): Promise<SVGObject> {
  const { object } = create(drawing(content), settings);
  await object.waitTillReady();
  return object;
}

const getParts = (object: SVGObject) =>
  GeometryBake.flatten(object.createBakedGeometries({})).map(({ original }) => original);
/**
 * Six numbers: the least x, y and z, then the greatest.
 */
const toArray = ({ min, max }: Box3) => rounded([...min, ...max]);

it("builds a fill as a sheet and, with depth, as a solid", async () => {
  const object = await load('<rect x="10" y="10" width="30" height="20" opacity="0.5" fill-opacity="0.5"/>');
  const [part] = getParts(object);
  // The two opacities multiply to 0.25. In x, 10 to 40 becomes -40 to -10; in y, 10 to 30 becomes
  // 40 down to 20. The sheet lies at the object's own z offset of 0.2.
  expect([part.name, part.getMaterial()?.opacity, toArray(object.getBBox(new Box3()))]).toEqual([
    "Rectangle",
    0.25,
    [-40, 20, 0.2, -10, 40, 0.2],
  ]);
  // The solid must hold 30 * 20 * 10 = 6000 and reach 0.2 + 10 in z. No open edges means that it
  // is closed.
  object.settings.depth = 10;
  await object.waitTillReady();
  const solid = getParts(object)[0].vGeometry!;
  expect([object.getBBox(new Box3()).max.z, getVolume(solid), countOpenEdges(solid)]).toEqual([
    expect.closeTo(10.2),
    expect.closeTo(6000, 1),
    0,
  ]);
});

it.each([0, 5, -5])("crops to the view box at depth %i", async (depth) => {
  // The outer square spans -50 to 30 in x and 10 to 90 in y, and the hole -20 to 10 and 40 to 60.
  // Cut at x = 0, they leave 30 * 80 - 10 * 20 = 2200, or 11,000 at a depth of 5. The cut also
  // runs through the hole, so the new walls must close around it.
  const ring = '<path fill-rule="evenodd" d="M-50 10H30V90H-50zM-20 40H10V60H-20z"/>';
  const [{ vGeometry: mesh }, ...outside] = getParts(
    await load(`${ring}<circle cx="200" r="9"/>`, { depth }),
  );
  // The circle lies wholly outside and must give no part. The cut edge at document x = 0 is -50 in
  // the object.
  expect([outside, mesh!.getBoundaryBox().min.x]).toEqual([[], expect.closeTo(-50)]);
  if (depth === 0) expect(mesh!.getSurfaceArea()).toBeCloseTo(2200, 1);
  else expect([getVolume(mesh!), countOpenEdges(mesh!)]).toEqual([expect.closeTo(11_000, 1), 0]);
});

it("keeps groups, names strokes and stacks the layers", async () => {
  // The path has neither fill nor stroke and the inner group is empty, so only the circle yields
  // parts here, one for its fill and one for its stroke.
  const pair = '<g><circle id="dot" r="5" stroke="red"/><g/><path fill="none" d="M0 0h5v5z"/></g>';
  const object = await load(`${pair}<a>${SQUARE}</a><g><g>${SQUARE}</g>${SQUARE}</g>`);
  // Element 14 of a column-major matrix is the translation in z. The object's z offset is part of
  // the mesh itself, which is why the heights start at 0.
  const getHeights = () => collectTasks(object).map(({ worldMatrix }) => worldMatrix.elements[14]);
  expect([getParts(object).map(({ name }) => name), getHeights()]).toEqual([
    ["dot", "dot - Stroke", "Rectangle", "Rectangle"],
    [0, 1, 2, 3],
  ]);
  // Heights now count the groups around a part: the circle's fill and stroke share one group, the
  // next square is inside two, and the last is inside one.
  object.settings.layerOffsetType = "structure";
  await object.waitTillReady();
  expect([object.hasShapesWithTreeStructure(), getHeights()]).toEqual([true, [1, 1, 2, 1]]);
  // A drawing without groups can't be offset by structure, so loading it changes the settings.
  expect((await load(SQUARE, { layerOffsetType: "structure" })).settings).toMatchObject({
    layerOffsetType: "visibility",
    layerOffset: 0,
  });
});

it("is drawn, measured and baked in one place after pivot edits", async () => {
  // The two squares coincide except for their layers, 7 apart, so a route that ignored the layer
  // height would give other bounds.
  const object = await load(SQUARE + SQUARE, { layerOffset: 7 });
  object.setPosition(new Vector3(5, 6, 7));
  object.setScale(new Vector3(2, 2, 2));
  object.applyMatrixOnSubObjects(new Matrix4().makeRotationX(1).setPosition(3, 0, 0));
  // Each call extends the box that it is given, so the reduction ends with the bounds of all the
  // parts in world space.
  const drawn = collectTasks(object).reduce(
    (box, { geometry, worldMatrix }) => geometry.getBoundaryBox(box, worldMatrix),
    new Box3(),
  );
  expect(toArray(object.getBBox(new Box3(), object.getMatrix()))).toEqual(toArray(drawn));
  // Whether the inner transform is baked into the mesh or left to the matrix, the two together
  // must put the part in the same place.
  for (const bakeSubobjectTransformation of [false, true]) {
    const leaves = GeometryBake.flatten(object.createBakedGeometries({ bakeSubobjectTransformation }));
    expect(
      toArray(
        leaves.reduce(
          (box, { original, matrix }) => original.vGeometry!.getBoundaryBox(box, matrix),
          new Box3(),
        ),
      ),
    ).toEqual(toArray(drawn));
  }
});

it("warns once of each thing that it can't import", async () => {
  // The matrix has the determinant 1 * 1 - 1 * 1 = 0, which flattens the circles onto a line.
  // There are two of them, so a warning per element would show up as a third entry.
  const { object, warnings } = create(
    drawing(`<text>a</text>${'<circle r="5" transform="matrix(1 1 1 1 0 0)"/>'.repeat(2)}`),
  );
  await object.waitTillReady();
  expect(warnings).toEqual([
    expect.stringContaining("elliptical arc"),
    expect.stringContaining("Unsupported objects in SVG"),
  ]);
});

/**
 * Each group uses the one before it ten times, so the twelfth stands for 10^12 squares although
 * the markup is short.
 */
const multiplying = Array.from(
  { length: 12 },
  (_, i) => `<g id="g${i + 1}">${`<use href="#g${i}"/>`.repeat(10)}</g>`,
).join("");

it.each([
  ["no drawing", new Blob(["\x89PNG"]), "can't be shown"],
  ["broken markup", drawing("<g><path"), "unexpected error"],
  ["references that multiply", drawing(`<g id="g0">${SQUARE}</g>${multiplying}`), "unexpected error"],
])("fails on a file with %s", async (_, file, text) => {
  const { object, warnings } = create(file);
  // The failure has to reach those who wait for the object as well as the error signal, which gets
  // exactly one message, and nothing may be left to draw.
  await expect(object.waitTillReady()).rejects.toThrow();
  expect([warnings, collectTasks(object)]).toEqual([[expect.stringContaining(text)], []]);
});

it("leaves out elements without usable data, and finds gradients anywhere", async () => {
  // One path has a doubled comma, one lacks a command, the polygon has no points, and the polyline
  // holds a single number of 200,000 digits. None of them may take the two good rectangles down
  // with it.
  const broken = `<path d="M 1,,2"/><path d="1 2"/><polygon/><polyline points="${"1".repeat(200_000)}"/>`;
  const stops = '<stop stop-color="red"/><stop offset="1" stop-color="red"/>';
  // The radial gradient has no stops of its own and refers to the linear one for them, so its
  // texture comes out red only if that gradient is copied along with it.
  const gradients = `<g><linearGradient id="a">${stops}</linearGradient></g><defs/><defs><radialGradient id="b" href="#a"/></defs>`;
  const object = await load(`${broken}${gradients}<rect id="c" width="9" height="9" fill="url(#a)"/>
    <style>.d { fill: url(#b) }</style><rect id="d" class="d" x="20" width="9" height="9"/>`);
  // Both stops are red, so the first pixel speaks for the whole texture.
  const parts = getParts(object).map((part) => {
    const { texture } = (part.getMaterial() as MaterialPBR).colorConfig;
    return [part.name, ...texture!.getTextureImageData().data.slice(0, 4)];
  });
  expect(parts).toEqual([
    ["c", 255, 0, 0, 255],
    ["d", 255, 0, 0, 255],
  ]);
});

it("imports, saves, loads and bakes a hostile file without running it", async () => {
  // The markup calls this function from a script and from several event attributes, so a single
  // recorded call means that something in the file was run.
  const ran = vi.fn();
  vi.stubGlobal("svgScriptRan", ran);
  const scripts =
    '<script>svgScriptRan()</script><image href="x:" onerror="svgScriptRan()"/><animate onbegin="svgScriptRan()" dur="1s"/>';
  const paint =
    '<defs><pattern id="p" width="1" height="1"><rect width="9" height="9" onload="svgScriptRan()"/></pattern></defs>';
  // The group contains a use of itself, which must not expand without end, and its path breaks off
  // in the middle of a line command. The root declares neither a namespace nor a view box.
  const file = `<svg onload="svgScriptRan()">${scripts}${paint}<g id="a"><use href="#a"/><path d="M0 0L5"/></g><rect width="9" height="9" fill="url(#p)"/></svg>`;
  const source = new TestProject();
  // The drawing passes through import, saving, reopening and baking, so that each stage gets to
  // handle the same markup.
  await new ImportManager(source.loader, source.library).import([new File([file], "hostile.svg")]);
  const project = await TestProject.open(await source.pack());
  await project.get("hostile").waitTillReady();
  project.library.bake([project.get("hostile")]);
  // Load, error and animation events fire asynchronously, so they get time to do so before the
  // calls are counted.
  await new Promise((resolve) => setTimeout(resolve, 100));
  expect([project.outline(), ran.mock.calls]).toEqual([expect.stringContaining("Rectangle"), []]);
  // Paint textures are created at a resolution of 256, so 2048 shows that it was raised
  // afterwards.
  expect(
    project.library.textures.getAll().map((texture) => [texture.getName(), texture.resolution]),
  ).toContainEqual(["hostile - Rectangle", 2048]);
  // Restoring the mocks after each test doesn't remove a stubbed global.
  vi.unstubAllGlobals();
});

describe("seen from the front, agrees with the browser", () => {
  const SIZE = 192;
  const gradient = (attributes: string) =>
    `<linearGradient ${attributes}><stop stop-color="#f80"/><stop offset="1" stop-color="#04f"/></linearGradient>`;
  // The paints cover both gradient units under a transform. In the first winding path the second
  // square runs against the first and the third runs with it, so the winding counts are 1, 0 and 1
  // from the outside in: a ring around a filled square. The arcs are rotated, mirrored, stretched
  // and skewed, the cases in which the loader's own arcs are replaced.
  const OWN = {
    paints: `<defs>${gradient('id="a" x2="0" y2="1"')}${gradient('id="b" gradientUnits="userSpaceOnUse" x2="40" y2="30"')}</defs>
      <rect x="25" y="-5" width="60" height="25" transform="rotate(20)" fill="url(#a)"/>
      <rect width="40" height="30" transform="translate(8 60)" style="fill:url('#b')"/>
      <circle cx="75" cy="75" r="15" fill="none" stroke="url(#b)" stroke-width="8"/>`,
    windings: `<path d="M5 5h40v40H5zM10 10v30h30V10zM18 18h14v14H18z"/><path fill="teal" d="M55 5h30v30H55zM70 20v25h25V20z"/>
      <path fill="purple" d="M5 55h18v40H5zM9 60v30h10V60zM27 55v40h18V55zM31 60h10v30H31z"/>
      <path fill="olive" d="M75 52l14 44-37-27h46l-37 27z"/>`,
    arcs: `<g transform="translate(50 50) rotate(-56.3) scale(1.1)"><path fill="red" d="M0-30a30 30 0 0 0 0 60A15 15 0 0 0 0 0z"/></g>
      <path transform="scale(-1 .5)" fill="blue" d="M-10 10a25 10 30 0 0-30 30z"/>
      <path transform="skewX(-30)" fill="purple" d="M55 95a15 12 0 1 1 20 0z"/>
      <polyline points="60 90 75 70 90 90" fill="none" stroke="green" stroke-width="6" stroke-linecap="round" stroke-linejoin="round"/>`,
  };
  const SAMPLES = [
    "icon_gear",
    "icon_bicycle",
    "flag_ca",
    "flag_kr",
    "fill-rule_evenodd",
    "rect_rounded-rect",
    "path_M-A",
    "style_class-selector",
  ];

  async function drawWithEngine(file: Blob): Promise<Uint8Array> {
    // A small gap keeps overlapping parts from lying in the same plane, where their order would be
    // undecided.
    const { object } = create(file, { layerOffset: 0.05 });
    await object.waitTillReady();
    // Unlit, so that the colours are the file's.
    for (const part of getParts(object)) {
      const material = part.getMaterial() as MaterialPBR;
      // Read before the assignment below turns the base colour black.
      const emissionColor = material.colorConfig.texture ? new Vector3(1, 1, 1) : material.baseColor;
      Object.assign(material, {
        emissionColor,
        emissionMultiplier: 1,
        baseColor: new Vector3(),
      }).colorConfig.texture = null;
    }
    const { width, height } = object.settings.data!.getElement()!.viewBox.baseVal;
    // Half the larger side makes that side fill the picture: a drawing of 100 by 50 covers all 192
    // pixels across and 96 of them upwards.
    const stage = new TestStage(renderer, SIZE).lookAt([0, 0, 100], [0, 0, 0], {
      halfHeight: Math.max(width, height) / 2,
    });
    return (await stage.add(object).renderStill(8)).data;
  }

  // The canvas is first filled with the engine's background, so that transparent areas and soft
  // edges blend with the same colour in both pictures.
  async function drawWithBrowser(file: Blob, background: readonly number[]): Promise<Uint8ClampedArray> {
    const context = new OffscreenCanvas(SIZE, SIZE).getContext("2d")!;
    context.fillStyle = `rgb(${background.slice(0, 3)})`;
    context.fillRect(0, 0, SIZE, SIZE);
    context.setTransform(1, 0, 0, -1, 0, SIZE); // bottom row first
    const image = await loadImageFromUrl(
      await blobToDataUrl(new Blob([file], { type: "image/svg+xml" })),
      "drawing",
    );
    // A drawing of 100 by 50 becomes 96 pixels high and starts 48 from the edge, which centres it
    // as in the engine's view.
    const height = (SIZE * image.height) / image.width;
    context.drawImage(image, 0, (SIZE - height) / 2, SIZE, height);
    return context.getImageData(0, 0, SIZE, SIZE).data;
  }

  // The sample drawings join in only where their files are present; the ones defined above always
  // run.
  it.each([...Object.keys(OWN), ...(hasSampleFiles ? SAMPLES : [])])("on %s", async (name) => {
    const file =
      name in OWN ? drawing(OWN[name as keyof typeof OWN]) : await readSampleFile(`svg/${name}.svg`);
    // An empty stage is rendered just to read the background colour from it.
    const [ours, theirs] = [
      await drawWithEngine(file),
      await drawWithBrowser(file, new TestStage(renderer, SIZE).render().at()),
    ];
    // Saved before the comparison, so the two pictures can be looked at when it fails.
    await new TestImage(new Uint8Array([...theirs, ...ours]), SIZE, 2 * SIZE).save(`svg-${name}`);
    // Skips alpha and counts a channel only if it is off by more than 90 of 255, which leaves room
    // for different edge smoothing. Of the 3 * 192 * 192 = 110,592 values, at most 221 may differ
    // that much.
    const differing = ours.filter((value, i) => i % 4 < 3 && Math.abs(value - theirs[i]) > 90).length;
    expect(differing / (3 * SIZE ** 2)).toBeLessThan(0.002);
  });
});

it.each([
  ["twist", () => wrap(new Twist(), [], { angle: 0 })],
  ["bevel", () => new Bevel()],
  ["boolean", () => new BooleanOperator()],
  ["cut symmetry", () => wrap(new Symmetry(), [], { cutAndMerge: true })],
])("keeps its colours in a cloned %s, which follows its depth", async (_, createModifier) => {
  const content =
    '<rect width="60" height="20" fill="red"/><path d="M9 40h60v30" fill="none" stroke="blue" stroke-width="9"/>';
  const { object } = create(drawing(content), { depth: 10, layerOffset: 0 });
  const cloner = wrap(new LinearCloner(), wrap(createModifier(), object), { count: 2 });
  // Before the drawing has loaded, the modifiers have to cope with an object that has no meshes,
  // and nothing is drawn.
  expect(collectTasks(cloner)).toEqual([]);
  await cloner.waitTillReady();
  const [red, blue] = getParts(object).map((part) => part.getMaterial());
  // Two clones of two parts give four tasks, grouped by part, and each must still carry the
  // material of the part it came from.
  expect(collectTasks(cloner).map((task) => task.facesMaterial)).toEqual([red, red, blue, blue]);
  // The modifiers hold results made from the old meshes, so this checks that a new depth reaches
  // them.
  object.settings.depth = 20;
  await cloner.waitTillReady();
  // Entry 5 is the greatest z. With no layer offset, both parts start at 0.2 and end at 0.2 + 20.
  expect(getObjectBounds(cloner)[5]).toBeCloseTo(20.2);
});
