/*
 * Tests loading files into a running viewer in a real browser: framing once CAD meshes exist,
 * raising models onto the ground, undoing an import that exceeds the scene's limits, and uploading
 * geometry ahead of the first frame. Each test calls `loadProject` first and then imports into the
 * scene this leaves.
 */
import { afterEach, expect, it, vi } from "vitest";
import { FILE_LIMITS } from "../../core/limits/fileBudget";
import { Box3 } from "../../core/math";
import { hasSampleFiles, readSampleFile } from "../../core/testing/sampleFiles";
import { TestGltf } from "../../import/testing/testGltf";
import { TestProject } from "../../loading/testing/testProject";
import { cubeAt } from "../../modifiers/testing/testModifiers";
import { PrimitiveSphere } from "../../objects/primitives/primitiveSphere";
import { BufferObject } from "../../scene/meshes/bufferObject";
import { TestApp, toArchive } from "../testing/testApp";

afterEach(() => vi.restoreAllMocks());

it.runIf(hasSampleFiles)("frames a CAD file once it is meshed", async () => {
  const viewer = new TestApp();
  await viewer.app.loadProject();
  const files = await readSampleFile("cad/abstract_pca.step"); // far from the origin
  await viewer.app.loadExternalProject({ files, fitToView: true, preventAnimation: true });
  const [model] = viewer.app.library.objects;
  // Checked before `settle`: the load itself has to wait for the meshes, or the fit would have
  // nothing to frame.
  expect(model.getBBox(new Box3()).isEmpty()).toBe(false);
  await viewer.settle();
  const { x, y } = viewer.locate(model.getName());
  expect(Math.hypot(x - 80, y - 60)).toBeLessThan(2);
});

/** Under the ground, in the one joint of its own skin. */
function createSkinned(): TestGltf {
  const gltf = new TestGltf([1, -1, 0, 0, -2, 0, 0, -1, 3]);
  const { json, primitive } = gltf;
  Object.assign(primitive.attributes, {
    JOINTS_0: gltf.add(
      "VEC4",
      Uint8Array.from({ length: 12 }, () => 0),
    ),
    WEIGHTS_0: gltf.add("VEC4", [1, 0, 0, 0, 1, 0, 0, 0, 1, 0, 0, 0]),
  });
  const identity = [1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1];
  json.skins = [{ joints: [0], inverseBindMatrices: gltf.add("MAT4", identity) }];
  // Node 0 is both the joint and the parent of the mesh node, so raising the model must not move
  // the vertices twice.
  json.nodes = [{ children: [1] }, { mesh: 0, skin: 0 }];
  return gltf;
}

function createAnimated(): TestGltf {
  const gltf = new TestGltf([1, -1, 0, 0, -2, 0, 0, -1, 3]);
  gltf.animate(0, "translation", [0, 1], [0, 0, 0, 4, 0, 0]);
  return gltf;
}

it.for([
  ["skinned", createSkinned, 0],
  ["animated", createAnimated, 4000],
] as const)("raises a model that is %s to the ground as a whole", async ([, create, shift]) => {
  const { app } = new TestApp();
  await app.loadProject();
  await app.loadExternalProject({ files: create().toGlb(), moveSceneToCenterOnZ: true });
  // Sets every animated field to its value at time 1, where the translation has moved the model by
  // 4 m; the skinned model has no keys.
  for (const animation of app.library.animations.getAll())
    for (const [object, values] of animation.getValues(1))
      for (const [path, value] of values) object.setStateField(path, value as number);
  const { min, max } = app.library
    .getAllRecursive()
    .filter((object) => object instanceof BufferObject)
    .reduce((box, mesh) => mesh.getBBox(box, mesh.getMatrix()), new Box3());
  // glTF is Y-up in metres, the scene Z-up in millimetres, so (0, -2, 0) lands at z = -2000 and
  // (0, -1, 3) at (0, -3000, -1000). Raised by 2000, the box spans z from 0 to 1000.
  const corners = [shift, -3000, 0, shift + 1000, 0, 1000];
  expect([...min, ...max]).toEqual(corners.map((value) => expect.closeTo(value, 1)));
});

it("takes out what an import adds beyond what a scene may have", async () => {
  const { app } = new TestApp();
  await app.loadProject();
  app.renderer.startRenderLoop();
  const cube = cubeAt(2);
  // Reports twice the allowed triangles without building them.
  cube.geometry.getStats = () => ({ vertexCount: 0, edgeCount: 0, faceCount: 2 * FILE_LIMITS.triangles });
  const other = cubeAt(2);
  const load = async () => {
    // Goes through an import of its own that completes within the outer one, so the outer failure
    // must leave it in place.
    await app.runImport(async () => void app.library.add(other, null)); // one that runs meanwhile
    app.library.add(cube, null);
  };
  await expect(app.runImport(load)).rejects.toThrow("The scene has more than 30,000,000 triangles");
  expect(app.library.objects.map((object) => object === other)).toEqual([true]);
  expect(app.renderer.loop.isRunning).toBe(true);
});

it("uploads the meshes of a project before its first frame", async () => {
  const project = new TestProject();
  project.add(new PrimitiveSphere());
  const viewer = new TestApp();
  await viewer.app.loadProject();
  const upload = vi.spyOn(WebGL2RenderingContext.prototype, "bufferData");
  // Counts uploads above 100,000 bytes, which leaves out small buffers and calls that pass only a
  // size, whose `byteLength` is undefined.
  const countLarge = () =>
    upload.mock.calls.filter(([, data]) => (data as Float32Array).byteLength > 1e5).length;
  const counts: number[] = [];
  viewer.app.sigSceneLoaded.connect(() => counts.push(countLarge()));
  await viewer.app.loadExternalProject({ files: await toArchive(project) });
  await viewer.settle();
  // One large upload by the time of the signal, and still one after the frames that follow.
  expect([...counts, countLarge()]).toEqual([1, 1]);
});
