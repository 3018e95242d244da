/*
 * Packs small projects into archives and opens them again, to check results that depend on several
 * nodes being read together: settings shared by clones, decals stacked on one target, and library
 * entries made from an older node type. The first test runs through both ways of reading an
 * archive. The second edits the packed nodes to get the older layout.
 */
import { afterEach, expect, it, vi } from "vitest";
import { Matrix4, Vector3 } from "../../core/math";
import { getBounds } from "../../geometry/testing/measures";
import { makeMaterial, makeTexture } from "../../loading/testing/everyKind";
import { TestProject } from "../../loading/testing/testProject";
import type { MaterialPBR } from "../../materials/materialPbr";
import { PrimitiveBox } from "../../objects/primitives/primitiveBox";
import { PrimitiveSphere } from "../../objects/primitives/primitiveSphere";
import { PrimitiveSquarePlane } from "../../objects/primitives/primitiveSquarePlane";
import { ImageTexture } from "../../textures/still/imageTexture";

afterEach(() => vi.restoreAllMocks());

it.each(["load", "import"] as const)(
  "keeps shared settings and stacked decals through %s",
  async (method) => {
    const source = new TestProject();
    // The inner `add` returns the box, so Twin is a clone that shares the settings object of Box.
    source.add(source.add(new PrimitiveBox(), "Box").clone(), "Twin");
    const ball = source.add(new PrimitiveSphere(), "Ball");
    for (const name of ["Lower", "Upper"]) {
      const plane = source.add(new PrimitiveSquarePlane(), name);
      plane.settings.width = plane.settings.depth = 20;
      plane.setPosition(new Vector3(0, 0, 100));
      await plane.onDecalTransformEnd({ object: ball, matrix: new Matrix4() }, null);
    }
    source.library.sortDecals();

    const project = new TestProject();
    await project[method](await source.pack());
    // Only Box is resized but Twin is measured: 20 by 40 by 60 gives x from -10 to 10, y from -20
    // to 20 and z from 0 to 60, so both must still use one settings object.
    project.get<PrimitiveBox>("Box").settings.boxDimensions = new Vector3(20, 40, 60);
    expect(getBounds(project.get<PrimitiveBox>("Twin").geometry)).toEqual([-10, -20, 0, 10, 20, 60]);

    const measure = (from: TestProject, name: string) =>
      getBounds(from.get<PrimitiveSquarePlane>(name).getActiveGeometry());
    expect(measure(project, "Upper")).toEqual(measure(source, "Upper"));
    // The loaded decal knows its target: it sinks onto it when the one below goes.
    project.library.remove(project.get("Lower"));
    project.library.sortDecals();
    expect(measure(project, "Upper")).toEqual(measure(source, "Lower"));
    expect(project.problems).toEqual([]);
  },
);

it("adds the material and the image of a retired image plane to the library", async () => {
  const source = new TestProject();
  const plane = new PrimitiveSquarePlane();
  plane.setActiveMaterial(null, makeMaterial("Print", makeTexture("poster")));
  source.add(plane, "Poster");
  const archive = await source.pack(({ nodes }) => {
    // `map` keeps the order of the two type names, so the plane's node comes first and the image's
    // second.
    const [model, texture] = ["SQUARE_PLANE", "IMAGE"].map(
      (type) => nodes.filter(({ data }) => data.type === type)[0],
    );
    const settings = { version: 4, width: 50, height: 20, imageName: "poster", imageDependencyIdx: 0 };
    // The plane's node now refers to the image's binary itself, which `imageDependencyIdx` 0
    // selects, and no longer to a material.
    Object.assign(model, { nodeDependencies: [], binaryDependencies: texture.binaryDependencies });
    Object.assign(model.data, { type: "IMAGE_PLANE", settings });
  });
  // This promise never settles, so the test also fails if opening a project waits for the image to
  // load.
  vi.spyOn(ImageTexture.prototype, "load").mockReturnValue(new Promise(() => {}));
  const project = await TestProject.open(archive);
  const material = project.get("Poster").getActiveMaterial() as MaterialPBR;
  expect(project.library.materials.getAll()).toEqual([material]);
  expect(project.library.textures.getAll()).toEqual([material.colorConfig.texture]);
  expect(project.problems).toEqual([]);
});
