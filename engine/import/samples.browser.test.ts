/*
 * Imports sample files in a browser and compares the result with figures from the sample list and
 * with what three loads from the same file. Samples are split by path into readable ones, ones
 * that must be refused, and one whose only triangle has no area. For the readable ones, expected
 * boxes are brought into the scene's units and axes before they are compared. Animated samples are
 * posed at several times in both programs.
 */
import { AnimationMixer, LoopOnce } from "three";
import { afterEach, describe, expect, test, vi } from "vitest";
import { Box3, Matrix4, Vector3 } from "../core/math";
import { AppContext } from "../core/settings/appContext";
import { hasSampleFiles, readSampleFile } from "../core/testing/sampleFiles";
import { QeltBufferGeometry } from "../geometry/triangleArrays/bufferGeometry";
import { listSamples, readSample, type Sample } from "./testing/sampleList";
import { geometryOf, TestImport } from "./testing/testImport";
import { loadWithThree } from "./testing/threeLoaders";

/**
 * Each message only has to occur within the text of the error.
 */
const REFUSALS: Record<string, string> = {
  "gltf/features/Mesh_PrimitiveMode_04/Mesh_PrimitiveMode_04.gltf": "There are no valid objects found",
  "fbx/maya_cube_6100_ascii.fbx": "FBX version 6100 is not supported",
  "stl/stl_empty_bin.stl": "No face found",
};

/** The corners of its one triangle lie on a line. */
const WITHOUT_AREA = "obj/number_formats.obj";

const samples = await listSamples(["gltf", "fbx", "obj", "stl"]);
const readable = samples.filter(({ path }) => !(path in REFUSALS) && path !== WITHOUT_AREA);
new AppContext({ origin: "", assetsPath: "/zintara/assets" });

function getSceneMatrix({ path, notes }: Sample): Matrix4 {
  // A note of "unit 10" gives an FBX scale of 100. If the note is missing the scale is NaN, and
  // the comparison of bounds fails instead of passing unnoticed.
  const scale = path.startsWith("gltf")
    ? 1000
    : path.startsWith("fbx")
      ? 10 * Number(/unit (\d+)/.exec(notes)?.[1])
      : 1;
  // A quarter turn about X takes the Y axis to Z.
  const isYUp = !path.startsWith("stl") && !notes.includes("Z up");
  return new Matrix4().makeRotationX(isYUp ? Math.PI / 2 : 0).scale(new Vector3(scale, scale, scale));
}

/** As a fraction of the expected diagonal. */
function getDeviation(box: Box3, expected: Box3): number {
  // The worse of the two corners counts. One that is off by 0.1 in a box with a diagonal of 500
  // gives 2e-4, which is just too much for the test at rest.
  return (
    Math.max(box.min.distanceTo(expected.min), box.max.distanceTo(expected.max)) /
    expected.min.distanceTo(expected.max)
  );
}

// The spy sits on a prototype that the tests share, so it has to go before the next one starts.
afterEach(() => vi.restoreAllMocks());

describe.skipIf(!hasSampleFiles)("files made by others", () => {
  test.for(readable)("$path has its triangles, bounds, images and animations", async (sample) => {
    // The list counts the triangles without area too, which an import removes.
    const readTriangles = new Map<QeltBufferGeometry, number>();
    // Taken before the spy replaces it; otherwise the mock would end up calling itself.
    const { checkValues } = QeltBufferGeometry.prototype;
    vi.spyOn(QeltBufferGeometry.prototype, "checkValues").mockImplementation(function (
      this: QeltBufferGeometry,
      ...args
    ) {
      // Counted before the real method runs, while triangles without area are still there.
      readTriangles.set(this, this.getFacesLength());
      return checkValues.apply(this, args);
    });
    const project = await TestImport.of(...(await readSample(sample)));

    // A mesh whose geometry was never checked makes the sum NaN, which fails. A geometry used by
    // two meshes counts twice.
    expect(project.meshes.reduce((sum, mesh) => sum + readTriangles.get(geometryOf(mesh))!, 0)).toBe(
      sample.triangles,
    );
    expect(
      getDeviation(project.bounds(), sample.box.clone().applyMatrix4(getSceneMatrix(sample))),
    ).toBeLessThan(2e-4);
    expect(project.animations).toHaveLength(Number(/animations: (\d+)/.exec(sample.notes)?.[1] ?? 0));
    const textures = project.library.getTextures().getAll();
    await Promise.all(textures.map((texture) => texture.load()));
    if (/\.(png|jpg)|embedded/.test(sample.path + sample.companions)) expect(textures).not.toHaveLength(0);
  });

  test.for(readable.filter(({ notes }) => notes.includes("animations")))(
    "$path moves as in three",
    async (sample) => {
      const files = await readSample(sample);
      // This first load only lists the clips. Each clip then gets a fresh project and scene, so no
      // pose is left over from the one before.
      for (const [index, clip] of (await loadWithThree(sample.path)).animations.entries()) {
        const [project, { scene, animations }] = [
          await TestImport.of(...files),
          await loadWithThree(sample.path),
        ];
        const mixer = new AnimationMixer(scene);
        mixer.clipAction(animations[index]).setLoop(LoopOnce, 1).play();
        // Clips are matched by name, and by position where no name fits.
        const animation =
          project.animations.find((candidate) => candidate.getName() === clip.name) ??
          project.animations[index];
        // A clip of 2 seconds is compared at 0.26, 0.84 and 1.54 seconds.
        for (const time of [0.13, 0.42, 0.77].map((fraction) => fraction * clip.duration)) {
          mixer.setTime(time);
          // The mixer changes only local transforms, so world matrices must be brought up to date
          // before the box is measured.
          scene.updateMatrixWorld(true);
          // The second argument measures the posed vertices themselves rather than transformed
          // bounding boxes.
          const expected = new Box3().setFromObject(scene, true).applyMatrix4(getSceneMatrix(sample));
          expect(
            getDeviation(project.pose(time, animation).bounds(), expected),
            `${clip.name} at ${time}`,
          ).toBeLessThan(2e-3);
        }
      }
    },
  );

  test.for(samples.filter(({ path }) => path in REFUSALS))("$path is refused", async (sample) => {
    await expect(TestImport.of(...(await readSample(sample)))).rejects.toThrow(REFUSALS[sample.path]);
  });

  test("a file whose only triangle has no area gives nothing", async () => {
    // Silenced and recorded at once: the import is expected to report the empty result on the
    // console, not to throw.
    const error = vi.spyOn(console, "error").mockImplementation(() => {});
    expect((await TestImport.of(await readSampleFile(WITHOUT_AREA))).outline()).toBe("");
    expect(error).toHaveBeenCalledWith(expect.stringContaining("is empty"));
  });
});
