/*
 * Runs clipping, text, CAD import and splats through a real renderer in the browser, where the
 * other parts of the engine take part as well. The tests share one renderer and one sky. Most
 * views go through photograph, which frames the objects by their bounds, saves the image and
 * returns how much of it they fill, so a test can tell a drawn object from an empty view. Tests
 * that need sample files are left out when there are none.
 */
import { beforeAll, describe, expect, it, vi } from "vitest";
import { Box3, Vector3 } from "../core/math";
import { hasSampleFiles, readSampleFile } from "../core/testing/sampleFiles";
import { getVolume } from "../geometry/testing/measures";
import { ImportManager } from "../import/importManager";
import { TestProject } from "../loading/testing/testProject";
import { glowing, pbr } from "../render/testing/testModels";
import { createEnvironment, createTestRenderer, TestStage } from "../render/testing/testRenderer";
import type { Plugin } from "../scene/plugin/plugin";
import { QeltFont } from "../ui/model/qeltFont";
import { NurbsObject } from "./cad/nurbsObject";
import { WebAssemblyModuleOcct } from "./cad/occtModule";
import { whenMeshed } from "./cad/testing/whenMeshed";
import { ClippingPlane } from "./clipping/clippingPlane";
import { PrimitiveSphere } from "./primitives/primitiveSphere";
import { createTestFont } from "./text/testing/testFont";
import { Text3D } from "./text/text3D";
import { type StoredTextSettings, Text3DSettings } from "./text/text3DSettings";

const renderer = createTestRenderer();
/**
 * Grey light that is uneven on purpose of contrast: 0.1 at v = 1, and up to 0.1 + 1.6 * 2 = 3.3 at
 * v = 0 and u = 0.25.
 */
const sky = createEnvironment(
  (u, v) => [1, 1, 1].map(() => 0.1 + 1.6 * (1 - v) ** 2 * (1 + Math.sin(2 * Math.PI * u))) as never,
);
// Holds the tests back until the renderer has finished this load.
beforeAll(() => renderer.ltcLoadPromise);

/**
 * One box is handed from object to object and grown by each, placed by its matrix, so the result
 * encloses them all.
 */
const measure = (objects: readonly Plugin[]) =>
  objects.reduce((box, object) => object.getBBox(box, object.getMatrix()), new Box3());

/** Saves a lit view of the objects, and returns the share of the image that they cover. */
async function photograph(
  name: string,
  objects: readonly Plugin[],
  from = new Vector3(0.6, -1, 0.7),
  size = 256,
): Promise<number> {
  const box = measure(objects);
  // The distance of the camera follows from the diagonal of the box: a cube with sides of 10 has a
  // diagonal of 17.3 and is seen from 23.4 away.
  const [center, reach] = [box.getCenter(new Vector3()), box.getSize(new Vector3()).length()];
  const stage = new TestStage(renderer, size).lookAt(
    from
      .setLength(1.35 * reach)
      .add(center)
      .toArray(),
    center.toArray(),
  );
  await stage.setEnvironment(await sky);
  // Taken after the environment is set and before the objects are added, so that the objects are
  // what differs between the two images.
  const empty = stage.render();
  for (const object of objects) stage.add(object);
  const image = await stage.renderStill(3, 3);
  await image.save(name);
  // Compares single channel values, not whole pixels, and ignores differences of up to 8, so
  // slight deviations in the background don't count as covered.
  return image.data.filter((value, i) => Math.abs(value - empty.data[i]) > 8).length / image.data.length;
}

const importInto = ({ loader, library }: TestProject, file: File) =>
  new ImportManager(loader, library).import([file]);
const getCadObjects = ({ library }: TestProject) =>
  library.getAllRecursive().filter((object) => object instanceof NurbsObject);

it("cuts its target open and caps it, and leaves other objects whole", async () => {
  const [target, other, plane] = [new PrimitiveSphere(), new PrimitiveSphere(), new ClippingPlane()];
  // With the default radius both sizes are 100. The second sphere touches the first at its side,
  // and the plane cuts at z = 50, through the middle of both.
  const { x: width, z: height } = target.getLocalSize();
  for (const sphere of [target, other]) sphere.setActiveMaterial(null, glowing([0, 0, 1]));
  other.setPosition(new Vector3(width, 0, 0));
  plane.setPosition(new Vector3(0, 0, height / 2));
  plane.setActiveMaterial(null, glowing([1, 0, 0]));
  plane.settings.targetSelection = target;
  const stage = new TestStage(renderer)
    .lookAt([0, 0, 500], [0, 0, 0], { halfHeight: 2 * width })
    .add(target)
    .add(other)
    .add(plane);
  // The spheres glow blue and the plane red, so red means that the cap of a cut is seen from
  // above. Pixel 32 looks at the target and pixel 48 at the other sphere. Each call renders anew
  // and so picks up the latest settings.
  const isRed = (x: number) => stage.render().at(x, 32)[0] > 200;
  expect([isRed(32), isRed(48)]).toEqual([true, false]);
  // Without a target the plane cuts both spheres.
  plane.settings.targetSelection = null;
  expect([isRed(32), isRed(48)]).toEqual([true, true]);
  // The cap now takes the blue of the sphere it closes.
  plane.settings.useTargetMaterial = true;
  expect(isRed(32)).toBe(false);
});

it.each(["Inter", ...(hasSampleFiles ? ["SedgwickAveDisplay-Regular.ttf", "EBGaramond12-Regular.otf"] : [])])(
  "draws text in %s",
  async (name) => {
    const font = name === "Inter" ? createTestFont() : new QeltFont(await readSampleFile(`fonts/${name}`));
    const styles: StoredTextSettings[] = [
      { textAlign: "JUSTIFY", curveSegments: 8 },
      { textAlign: "CENTER", amount: 4, bevelSettings: { size: 0.8, segments: 3, thickness: 1.5 } },
      { textAlign: "CENTER", amount: 4, contourOffset: 1 },
    ];
    // The backslash keeps the dollar sign and braces in the text instead of letting the template
    // evaluate them, while \n is a real line break. The texts are stacked downwards at z = 0, -110
    // and -220.
    const texts = styles.map((style, i) => {
      const text = new Text3D(
        new Text3DSettings().applySettings(style, font),
        `Bögen & Ça \${4*2}%\nQ ñ 中 é`,
      );
      text.setPosition(new Vector3(0, 0, -110 * i));
      text.setActiveMaterial(null, pbr({ color: [0.9, 0.45, 0.15], roughness: 0.35 }));
      return text;
    });
    // The bounds that photograph frames the view by depend on the finished letters.
    for (const text of texts) await text.waitTillReady();
    expect(await photograph(`text-${name}`, texts, new Vector3(0.25, -1, 0.25), 512)).toBeGreaterThan(0.03);
  },
);

// The contents are nothing at all, bytes that aren't CAD data, and a STEP file that breaks off in
// the middle of an entity.
it.each([
  ["empty.step", ""],
  ["noise.igs", "\x01\x02 no IGES\n".repeat(50)],
  ["cut.stp", "ISO-10303-21;\nHEADER;\nENDSEC;\nDATA;\n#1=CARTESIAN_POINT('',(0.,"],
])("refuses the CAD file %s", async (name, content) => {
  const project = new TestProject();
  await expect(importInto(project, new File([content], name))).rejects.toThrow("file can't be read");
  // A refused file must not leave a partly imported object in the project.
  expect(project.outline()).toBe("");
});

it("bakes a text into meshes where its letters were, and counts what it draws", async () => {
  const project = new TestProject();
  const text = project.add(
    new Text3D(new Text3DSettings().applySettings({}, createTestFont()), "Hi"),
    "Sign",
  );
  text.setPosition(new Vector3(1, 2, 3));
  await text.waitTillReady();
  // Both are read before the bake, which puts a group of meshes in the place of the text. The
  // count is 2, one mesh for each letter.
  const [before, [, , , meshCount]] = [measure([text]), text.getStats()];
  const after = measure(project.library.bake([text]));
  expect([meshCount, project.outline()]).toEqual([2, "Sign - baked(Sign - H, Sign - i)"]);
  // The distances between the old and new corners are added up, so neither corner may have moved.
  expect(after.min.distanceTo(before.min) + after.max.distanceTo(before.max)).toBeCloseTo(0);
});

describe.runIf(hasSampleFiles)("sample files", () => {
  it.each([
    ["cube.step", 1, [0, 0, 0, 10, 10, 10]],
    ["cube.iges", 1, [0, 0, 0, 10, 10, 10]],
    ["featuretype.STEP", 1, [-63.5, -31.75, 0, 63.5, 31.75, 34.925]],
    ["abstract_pca.step", 2, [90, 60, -0.41148, 135, 85, 2]],
    ["cube_hole.step", 1, [0, 0, 0, 50.8, 25.4, 25.4]],
  ])("imports %s, and loads it again without meshing", async (name, count, bounds) => {
    const source = new TestProject();
    await importInto(source, await readSampleFile(`cad/${name}`));
    await Promise.all(getCadObjects(source).map(whenMeshed));
    // One binary for each part and one more: a single cube gives 2.
    expect((await source.save()).binaries).toHaveLength(1 + count);

    // Watches the mesher from here on, after the import has done its own meshing, so that a call
    // made while loading would show up.
    const meshing = vi.spyOn(await WebAssemblyModuleOcct.get(), "stepCreateMesh");
    const parts = getCadObjects(await TestProject.open(await source.pack()));
    const { min, max } = measure(parts);
    expect([parts.length, ...min, ...max]).toEqual([
      count,
      ...bounds.map((value) => expect.closeTo(value, 1)),
    ]);
    expect(await photograph(`cad-${name}`, parts)).toBeGreaterThan(0.05);
    if (name === "cube.step") expect(getVolume(parts[0].getGeometryForSerializer()!)).toBeCloseTo(1000);
    // Checked after the photograph, so drawing the loaded parts mustn't mesh them either.
    expect(meshing).not.toHaveBeenCalled();

    const countTriangles = () => parts[0].getGeometryForSerializer()!.getFacesLength();
    const before = countTriangles();
    // A smaller angle asks for a finer mesh and takes one call of the mesher, which the spy passes
    // on. Flat faces gain nothing from it, so the triangles are compared for the cube with a hole.
    parts[0].settings.angularDeflectionDegrees = 4;
    parts[0].updateGeometry();
    await whenMeshed(parts[0]);
    expect(meshing).toHaveBeenCalledOnce();
    if (name === "cube_hole.step") expect(countTriangles()).toBeGreaterThan(before);
    // Gives the module its own function back, so the next case starts counting from zero.
    meshing.mockRestore();
  });

  it.each(["spot_10k.splat", "playbot_31k.compressed.ply"])("draws %s", async (name) => {
    const { objects } = await importInto(new TestProject(), await readSampleFile(`ply/${name}`));
    // The view is photographed again and again for up to 50 seconds, until the splats cover more
    // than 5 percent of it.
    await expect.poll(() => photograph(`splats-${name}`, objects), { timeout: 50_000 }).toBeGreaterThan(0.05); // once it is sorted
  });
});
