/*
 * Tests reading, changing and writing splats, first on small files built in memory and then on
 * sample files. Helpers put together PLY headers and bodies, so a case states only what is special
 * about it. Positions, scales and colours are compared directly, but orientations of transformed
 * or exported splats through their covariances, because different quaternions can describe the
 * same splat. The last group sends whole files through import, saving, loading and export.
 */
import { describe, expect, it } from "vitest";
import { Box3, Matrix4, Quaternion, Vector3 } from "../../core/math";
import { hasSampleFiles, readSampleFile } from "../../core/testing/sampleFiles";
import { exportToPly } from "../../export/splat/exportToPly";
import { REQUIRED_PROPERTIES } from "../../formats/splat/constants";
import { rounded } from "../../geometry/testing/measures";
import { TestProject } from "../../loading/testing/testProject";
import { GaussianSplatObject } from "../../objects/splats/gaussianSplatObject";
import { allocateSplats, type SplatData } from "../../objects/splats/splatData";
import { ImportManager } from "../importManager";
import { SplatImporter } from "./splatImporter";

/**
 * Copies the bytes, since a small Buffer may be a window into a larger shared one.
 */
const parse = (bytes: Buffer, kind?: string) =>
  new SplatImporter().importFromBuffer(new Uint8Array(bytes), kind);
const declare = (element: string, type: string, names: readonly string[]) => [
  `element ${element}`,
  ...names.map((name) => `property ${type} ${name}`),
];
/**
 * The comment has two letters that take two bytes each in UTF-8, so an offset counted in
 * characters would fall two bytes short. A body is written from its whole underlying buffer, so it
 * must not be a partial view.
 */
const ply = (format: string, lines: string[], body: ArrayBufferView | string = "", end = "\n") =>
  Buffer.concat([
    Buffer.from(["PLY", `format ${format} 1.0`, "comment größe", ...lines, "end_header", ""].join(end)),
    typeof body === "string" ? Buffer.from(body) : Buffer.from(body.buffer),
  ]);

const [HALF_ROOT] = rounded([Math.SQRT1_2]);
/**
 * Whole numbers, so that the same row also fits the short type. The last four give the colour
 * bytes 128, 255, 0 and 128: zero lands in the middle, while 9 and -9 end up at the limits.
 */
const ROW = [1, 2, 3, -1, -2, -3, 1, 0, 0, 0, 0, 9, -9, 0];
const vertex = (count: number | string, type = "float") =>
  declare(`vertex ${count}`, type, REQUIRED_PROPERTIES);
/**
 * The sixteen letters bring a chunk row to 18 floats, or 72 bytes. 300 splats need more than one
 * chunk.
 */
const compressed = (chunks: number) => [
  ...declare(`chunk ${chunks}`, "float", ["min_x", "max_x", ..."abcdefghijklmnop"]),
  ...declare("vertex 300", "uint", ["packed_position", "packed_rotation", "packed_scale", "packed_color"]),
];

// The leading 7 belongs to the camera and must not end up in the splat. Windows line breaks, tabs
// and swapped bytes vary how the same row is written.
it.each([
  ["text", ply("ascii", vertex(1), ROW.join(" "))],
  [
    "text after another element",
    ply("ascii", [...declare("camera 1", "float", ["f"]), ...vertex(1)], `7\r\n${ROW.join("\t")}`, "\r\n"),
  ],
  [
    "floats after another element",
    ply(
      "binary_little_endian",
      [...declare("camera 1", "float", ["f"]), ...vertex(1)],
      Float32Array.of(7, ...ROW),
      "\r\n",
    ),
  ],
  [
    "big-endian shorts",
    ply(
      "binary_big_endian",
      vertex(1, "short"),
      Uint8Array.from(Buffer.from(Int16Array.from(ROW).buffer).swap16()),
    ),
  ],
])("reads a PLY file of %s", (_, bytes) => {
  const { positions, scales, rotations, colors, shBands } = parse(bytes);
  expect([[...positions, ...scales, ...rotations], [...colors], shBands]).toEqual([
    ROW.slice(0, 10),
    [128, 255, 0, 128],
    0,
  ]);
});

// Full bands take 9, 24 and 45 coefficients over the three colour channels, so 44 is one short of
// the third band.
it.each([
  [8, 0],
  [9, 1],
  [44, 2],
  [45, 3],
])("takes %i coefficients as %i bands", (count, bands) => {
  const rest = Array.from({ length: count }, (_, k) => `f_rest_${k}`);
  // There is no body, so the single row is read as zeros; only the header matters here.
  expect(parse(ply("ascii", declare("vertex 1", "float", [...REQUIRED_PROPERTIES, ...rest]))).shBands).toBe(
    bands,
  );
});

it("unpacks compressed rows between the bounds of their chunk", () => {
  // The first 36 integers make room for two chunk rows and the other 1200 for 300 splats. As 36 is
  // a multiple of 4, the pattern starts afresh at the first splat.
  const body = new Uint32Array(36 + 1200).map((_, i) => [0xffffffff, 0, 0, 0xff008040][i % 4]);
  const bounds = (min: number, max: number) => [min, min, min, max, max, max];
  // Writes the bounds over the start of the same buffer, as position, scale and colour for each
  // chunk.
  new Float32Array(body.buffer).set([
    ...bounds(-1, 1),
    ...bounds(-4, 0),
    ...bounds(0, 1),
    ...bounds(0, 10),
    ...bounds(0, 0),
    ...bounds(0, 0),
  ]);
  const { positions, rotations, scales, colors } = parse(ply("binary_little_endian", compressed(2), body));
  // These positions belong to splats 255 and 256, the last of one chunk and the first of the next,
  // so the maximum changes from 1 to 10. A packed scale of 0 gives the minimum, -4.
  expect([...positions.subarray(765, 771), scales[0], ...colors.subarray(0, 4)]).toEqual([
    1, 1, 1, 10, 10, 10, -4, 255, 0, 128, 64,
  ]);
  // Zero bits make the first component the largest and the others minus the root of one half.
  // Their squares add up to 1.5, so the first is held at 0.
  expect(rounded(rotations.subarray(0, 4))).toEqual([0, -HALF_ROOT, -HALF_ROOT, -HALF_ROOT]);
});

// Each case has one defect. The 5000 bytes are more than the 4872 that one chunk and 300 splats
// need, so the missing chunk is what gets reported; two vertex rows need 112 bytes and find 100.
it.each([
  [Buffer.from("ply\nelement vertex 1"), "Invalid PLY file: missing end_header"],
  [Buffer.from("obj\nend_header\n"), "Invalid PLY file: missing PLY magic number"],
  [ply("ascii", compressed(2)), "Compressed PLY format only supports binary_little_endian, got: ascii"],
  [ply("binary_little_endian", compressed(1), new Uint8Array(5000)), "1 chunks don't cover 300 splats"],
  [ply("ascii", []), "PLY file does not contain vertex element"],
  [
    ply("ascii", declare("vertex 1", "float", [..."xyz"])),
    "missing required Gaussian splat properties: scale_0, scale_1,",
  ],
  [ply("zip", vertex(1)), "Unsupported PLY format: zip"],
  [ply("binary_little_endian", vertex(1, "half")), "Unknown PLY property type: half"],
  [ply("binary_little_endian", vertex(2), new Uint8Array(100)), "too short for 2 vertex rows"],
  [ply("ascii", vertex(4e9)), "too short for 4000000000 vertex rows"],
  [ply("ascii", vertex("many")), "element vertex has no count"],
])("refuses damaged file %#", (bytes, message) => expect(() => parse(bytes)).toThrow(message));

it("reads .splat records", () => {
  // The last four bytes hold the rotation, where 128 stands for 0. The scale of 0 is raised to
  // 1e-8 before its logarithm is taken, which keeps it finite.
  const { scales, rotations } = parse(Buffer.alloc(32).fill(128, 28), "splat");
  expect([scales[0], ...rotations]).toEqual([Math.fround(Math.log(1e-8)), 0, 0, 0, 0]);
  expect(() => parse(Buffer.alloc(33), "splat")).toThrow(
    "Invalid .splat file: buffer size (33) is not a multiple of 32",
  );
});

it("exports a splat in the file's frame", async () => {
  const splats = allocateSplats(1);
  splats.positions[2] = 100;
  splats.rotations[0] = 1;
  splats.colors.set([128, 128, 128, 255]);
  const blob = exportToPly(splats, new Matrix4());
  // One splat has 14 floats, so the last 56 bytes are its row and everything before is the header.
  expect(await blob.slice(0, -56).text()).toBe(
    ["ply", "format binary_little_endian 1.0", ...vertex(1), "end_header\n"].join("\n"),
  );
  // A height of 100 becomes -1 on the second axis, and a scale of 1 becomes 0.01, whose logarithm
  // is -4.605. Full opacity would be infinite in this form, so a large finite number is expected.
  expect(rounded(new Float32Array(await blob.slice(-56).arrayBuffer()))).toEqual([
    0,
    -1,
    0,
    -4.605,
    -4.605,
    -4.605,
    HALF_ROOT,
    HALF_ROOT,
    0,
    0,
    0.007,
    0.007,
    0.007,
    13.816,
  ]);
});

/** The covariances, which don't depend on the signs of quaternions and axes. */
function getCovariances({ numSplats, rotations, scales }: SplatData, matrix = new Matrix4()): number[] {
  return Array.from({ length: Math.min(numSplats, 200) }, (_, i) => {
    // The splat data puts w first, whereas the Quaternion constructor takes it last.
    const [w, x, y, z] = rotations.subarray(4 * i);
    const scale = new Vector3(...scales.subarray(3 * i, 3 * i + 3).map(Math.exp));
    // Builds the splat's scaled axes as a matrix, applies the transform and drops its translation,
    // which has no bearing on the shape.
    const axes = new Matrix4()
      .compose(new Vector3(), new Quaternion(x, y, z, w).normalize(), scale)
      .premultiply(matrix)
      .setPosition(0, 0, 0);
    // The clone has to be made before transpose changes the axes in place. A matrix times its own
    // transpose stays the same when an axis is flipped.
    return axes.clone().multiply(axes.transpose()).elements;
  }).flat();
}

it("bakes a mirroring transform and deletes points, without touching a clone", () => {
  const splats = {
    ...allocateSplats(3),
    shBands: 1,
    shCoefficients: Float32Array.from({ length: 27 }, (_, i) => i),
  };
  splats.positions.set([1, 0, 0, 0, 2, 0, 0, 0, 3]);
  splats.rotations.set([1, 2, 3, 4, 1, 0, 0, 0, 0, 1, 0, 1]);
  splats.scales.set([0, 1, -1]);
  const object = new GaussianSplatObject();
  object.setSplatData(splats);
  object.setBinaryHash("saved");
  const clone = object.clone();
  // A single negative factor makes the transform a mirroring one, which no quaternion can express.
  const matrix = new Matrix4().makeRotationZ(1).scale(new Vector3(-2, 2, 2));
  object.applyMatrixOnSubObjects(matrix);
  // The expected values are computed from the source data after baking, so this also fails if
  // baking wrote into those arrays.
  expect(getCovariances(object.getSplatData()!)).toEqual(
    getCovariances(splats, matrix).map((value) => expect.closeTo(value, 3)),
  );
  // Number 99 doesn't exist and must be ignored. What remains is splat 2, with its height doubled
  // from 3 to 6; the version has gone up twice and the saved hash is cleared.
  object.deleteSplatPoints(new Set([0, 1, 99]));
  expect([
    object.getDataVersion(),
    object.getBinaryHash(),
    object.getSplatData()!.shCoefficients![0],
    object.getBBox(new Box3()).min.z,
  ]).toEqual([2, "", 18, 6]);
  expect([clone.getBinaryHash(), clone.getSplatData()!.positions[8]]).toEqual(["saved", 3]);
});

describe.runIf(hasSampleFiles)("sample files", () => {
  const importInto = async ({ loader, library }: TestProject, file: File) =>
    (await new ImportManager(loader, library).import([file])).objects[0] as GaussianSplatObject;

  it.each([
    ["plant.splat", 113648, 0, [-0.25861, -0.5, -0.30488, 0.25861, 0.5, 0.30488]],
    ["spot_10k.splat", 10000, 0, [-0.2728, -0.49089, -0.49968, 0.2704, 0.49174, 0.49999]],
    ["playbot_31k.compressed.ply", 31000, 0, [-1.0269, -1.0812, -1.0336, 1.0293, 0.043675, 1.0363]],
    ["playbot_3k_sh.ply", 3000, 2, [-1.0234, -1.0776, -1.0286, 1.026, 0.035958, 1.0288]],
    ["minimal.splat", 4, 0, [-1, 0, -1, 0, 0, 0]],
  ])("imports, saves, loads and exports %s", async (name, count, bands, bounds) => {
    const project = new TestProject();
    const imported = await importInto(project, await readSampleFile(`ply/${name}`));
    // Opened in another project from the packed bytes, so what is checked went through saving and
    // loading.
    const object = (await TestProject.open(await project.pack())).get<GaussianSplatObject>(
      imported.getName(),
    );
    const [{ min, max }, splats] = [object.getBBox(new Box3()), object.getSplatData()!];
    expect([splats.numSplats, splats.shBands, ...min, ...max]).toEqual([
      count,
      bands,
      ...bounds.map((value) => expect.closeTo(value, 3)),
    ]);

    // Exported with the object's own matrix and imported again, which should give back the same
    // splat data.
    const again = (
      await importInto(project, new File([exportToPly(splats, object.getMatrix())], "again.ply"))
    ).getSplatData()!;
    // Negated so that NaN counts as a difference. Missing coefficients on both sides compare as
    // two empty lists.
    const differ = (a: ArrayLike<number> = [], b: ArrayLike<number> = []) =>
      a.length !== b.length || Array.from(a).some((value, i) => !(Math.abs(value - b[i]) < 1e-5));
    // Rotations are left out because a quaternion and its negative are the same orientation; the
    // covariances below cover them.
    const changed = (["positions", "scales", "colors", "shCoefficients"] as const).filter((key) =>
      differ(again[key], splats[key]),
    );
    expect([changed, differ(getCovariances(again), getCovariances(splats))]).toEqual([[], false]);
  });

  // These are PLY files too, so only the missing splat properties tell them apart.
  it.each(["mesh_cube_rgb.ply", "mesh_cube_binary.ply"])("refuses the mesh %s", async (name) => {
    await expect(importInto(new TestProject(), await readSampleFile(`ply/${name}`))).rejects.toThrow(
      "missing required Gaussian splat",
    );
  });
});
