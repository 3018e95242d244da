/*
 * Builds small FBX files in memory, sends them through the whole import and checks what comes out:
 * points, layers, materials, images, skins, animations and warnings. Many expectations are worked
 * out by hand, while the skin and pivot tests compare with a simpler file that must look the same.
 * The last test calls the curve helpers directly. Points are compared after the change of units
 * and axes, so one file unit counts as 10 at the default factor, and the file's Y comes out as Z.
 */
import { afterEach, expect, test, vi } from "vitest";
import { Matrix4 } from "../../core/math";
import { UV_TYPE } from "../../geometry/geometry";
import { record, records, TestFbx } from "../testing/testFbx";
import { geometryOf, materialOf, TestImport } from "../testing/testImport";
import { interpolateRotations, joinCurves } from "./fbxCurves";

/**
 * Every layer claims to be indexed, so normals and UVs must bring an index array or are skipped.
 * Material layers don't need one.
 */
const layer = (name: string, mapping: string, arrays: Record<string, number[]>) =>
  record(
    name,
    [0],
    records({ MappingInformationType: mapping, ReferenceInformationType: "IndexToDirect", ...arrays }),
  );

// Gives console.warn back even after a failed test, so that no spy swallows the warnings of the
// next one.
afterEach(() => vi.restoreAllMocks());

// The text and the binary writer each get a case. A factor of 100 moves the corner 100 times as
// far out.
test.for([
  ["toText", 1, [10, -30, 1000]],
  ["toBinary", 100, [1000, -3000, 100000]],
] as const)("units and axes: %s with the factor %i", async ([write, UnitScaleFactor, corner]) => {
  const fbx = new TestFbx();
  Object.assign(fbx.settings, { UnitScaleFactor });
  fbx.addMesh("Box");
  const project = await TestImport.of(fbx[write]());
  expect([project.outline(), project.points()[0]]).toEqual(["Box", corner]);
});

test("a root with an uneven scale stays where the file has it", async () => {
  const fbx = new TestFbx();
  fbx.addMesh("Box", { "Lcl Scaling": [1, 2, 3], GeometricTranslation: [1, 0, 0] });
  // Against the plain corner [10, -30, 1000], X gains 10 from the geometric translation, the
  // file's Z is scaled by 3 to -90 and its Y by 2 to 2000.
  expect((await TestImport.of(fbx.toText())).points()[0]).toEqual([20, -90, 2000]);
});

test("a model that is scaled to nothing stays in its place", async () => {
  const fbx = new TestFbx();
  fbx.addMesh("Box", { "Lcl Translation": [5, 0, 0], "Lcl Scaling": [0, 0, 0] });
  const project = await TestImport.of(fbx.toText());
  // All three corners collapse onto the translation, 5 units of 10 each.
  expect(project.points()).toEqual(Array(3).fill([50, 0, 0]));
});

test("polygons are split by material and keep their layers", async () => {
  const warn = vi.spyOn(console, "warn").mockImplementation(() => {});
  const fbx = new TestFbx();
  // A quad and two triangles over four points. The last 0 has no closing negative index after it,
  // so it belongs to no polygon and must be ignored.
  const geometry = {
    Vertices: [0, 0, 0, 1, 0, 0, 1, 1, 0, 0, 1, 0],
    PolygonVertexIndex: [0, 1, 2, -4, 0, 1, -3, 0, 2, -4, 0],
  };
  // The normals lack the index array they claim to have, which costs the layer and gives the
  // warning. The UV index -1 leaves the fourth point unmapped.
  const model = fbx.addMesh("Box", {}, geometry, [
    layer("LayerElementMaterial", "ByPolygon", { Materials: [1, 0, 1] }),
    layer("LayerElementNormal", "ByVertice", { Normals: [1, 0, 0] }),
    layer("LayerElementUV", "ByVertice", { UV: [0.5, 0.25], UVIndex: [0, 0, 0, -1] }),
  ]);
  // The order of linking numbers the materials: Red is 0 and Blue is 1. The layer [1, 0, 1] thus
  // gives polygons 0 and 2 to Blue.
  fbx.add("Material", "Red", "", model, { DiffuseColor: [1, 0, 0] }, records({ ShadingModel: "Lambert" }));
  fbx.add("Material", "Blue", "", model);
  const { meshes } = await TestImport.of(fbx.toBinary());
  // Blue comes first because polygon 0 uses it. Its quad keeps triangles 0 and 1 in one group, and
  // its triangle follows as 2.
  expect(meshes.map((mesh) => [materialOf(mesh).getName(), geometryOf(mesh).triangulations])).toEqual([
    ["Blue", [[0, 1], [2]]],
    ["Red", [[0]]],
  ]);
  expect([materialOf(meshes[1]).baseColor.toArray(), materialOf(meshes[1]).roughnessValue]).toEqual([
    [1, 0, 0],
    1,
  ]);
  // Numbers 8 to 11 are the UVs of corners 4 and 5, the end of the quad's second triangle. The
  // unmapped point gets zeros, its neighbour keeps its values.
  expect([...geometryOf(meshes[0]).uvs.get(UV_TYPE.TEXCOORD0)!.subarray(8, 12)]).toEqual([0.5, 0.25, 0, 0]);
  expect(warn.mock.calls).toEqual([["Error when loading normals, skipping."]]);
});

test("images embedded under one name stay apart", async () => {
  const fbx = new TestFbx();
  const material = fbx.add("Material", "", "", fbx.addMesh("Box"));
  for (const [i, property] of ["DiffuseColor", "NormalMap"].entries()) {
    const texture = fbx.add("Texture", "", "", null);
    fbx.link(texture, material, property);
    // The file name is the same for both; the single byte 0 or 1 tells the contents apart.
    const video = { RelativeFilename: "color.png", Content: Uint8Array.of(i) };
    fbx.add("Video", "", "Clip", texture, {}, records(video));
  }
  const { colorConfig, normalConfig } = materialOf((await TestImport.of(fbx.toBinary())).meshes[0]);
  const images = [colorConfig, normalConfig].map(({ texture }) => texture?.getBlob()?.text());
  expect(await Promise.all(images)).toEqual(["\0", "\x01"]);
});

test("images of types that can't be shown are told apart from missing ones", async () => {
  const fbx = new TestFbx();
  const material = fbx.add("Material", "", "", fbx.addMesh("Box"));
  // The first path is written with a backslash but must match the file given below with a slash.
  // That file is there yet can't be shown, while the second is absent.
  for (const RelativeFilename of ["maps\\wood.tga", "gone.png"]) {
    const texture = fbx.add("Texture", "", "", null);
    fbx.link(texture, material, "DiffuseColor");
    fbx.add("Video", "", "Clip", texture, {}, records({ RelativeFilename }));
  }
  const project = new TestImport();
  const warnings: string[] = [];
  project.library.sigImportWarning.connect(({ text }) => warnings.push(text));
  await project.manager.import([fbx.toBinary(), new File(["?"], "maps/wood.tga")]);
  expect(warnings).toEqual([
    "Importer could not find following files:<br />gone.png",
    "Importer can't read following images:<br />wood.tga",
  ]);
});

test("comments may stand between the numbers of an array", async () => {
  const fbx = new TestFbx();
  fbx.addMesh("Box");
  // The inserted comments contain a brace, a comma and a digit, which would end the array or add a
  // number if they were read as data.
  const text = (await fbx.toText().text()).replaceAll(",100,", ", ; the second }, 7\n100 ; and more\n,");
  expect((await TestImport.of(new File([text], "b.fbx"))).points()[0]).toEqual([10, -30, 1000]);
});

test("a point keeps its four largest weights", async () => {
  const warn = vi.spyOn(console, "warn").mockImplementation(() => {});
  const fbx = new TestFbx();
  // The model's number plus one is its geometry, which is where the parser looks for deformers.
  const skin = fbx.add("Deformer", "", "Skin", fbx.addMesh("Box") + 1);
  // Sixteenths are exact in floating point, so the weights can be compared without a tolerance.
  for (const weight of [1, 4, 2, 4, 1, 3]) {
    const arrays = { Indexes: [0], Weights: [weight / 16], TransformLink: new Matrix4().toArray() };
    fbx.add("Model", "Bone", "LimbNode", fbx.add("Deformer", "", "Cluster", skin, {}, records(arrays)));
  }
  const [mesh] = (await TestImport.of(fbx.toText())).meshes;
  // Joints 1 and 3 tie at 4/16 and stay in file order, then come 5 with 3/16 and 2 with 2/16.
  // Joints 0 and 4 are cut.
  expect([...geometryOf(mesh).joints!.subarray(0, 4)]).toEqual([1, 3, 5, 2]);
  // All six joints stay in the skin although this point uses four, and the excess is reported
  // once.
  expect([mesh.skinJoints.length, geometryOf(mesh).jointWeights![0], warn.mock.calls.length]).toEqual([
    6, 0.25, 1,
  ]);
});

test("a skin without a bind pose stays where its clusters say the mesh was", async () => {
  const fbx = new TestFbx();
  const mesh = fbx.addMesh("Box", { "Lcl Translation": [5, 0, 0] });
  const still = await TestImport.of(fbx.toText());
  // TransformLink times Transform is a move by (0, 2, 0) + (5, -2, 0) = (5, 0, 0), the mesh's own
  // translation, so the skin must change nothing.
  const cluster = records({
    Indexes: [0, 1, 2],
    Weights: [1, 1, 1],
    Transform: new Matrix4().makeTranslation(5, -2, 0).toArray(),
    TransformLink: new Matrix4().makeTranslation(0, 2, 0).toArray(),
  });
  const deformer = fbx.add("Deformer", "", "Cluster", fbx.add("Deformer", "", "Skin", mesh + 1), {}, cluster);
  fbx.add("Model", "Bone", "LimbNode", deformer, { "Lcl Translation": [0, 2, 0] });
  expect((await TestImport.of(fbx.toText())).points()).toEqual(still.points());
});

test.for([
  ["that no bones move", false],
  ["below its only bone", true],
])("a skinned mesh %s stands as without its skin, also when it is reopened", async ([, hasBone]) => {
  const createFile = (hasSkin: boolean) => {
    const fbx = new TestFbx();
    const rotation = { "Lcl Rotation": [30, 40, 0] };
    // The same rotation sits on the mesh or on the bone above it, so in both cases the mesh has to
    // appear turned just once.
    const mesh = fbx.addMesh("Box", hasBone ? {} : rotation);
    const hip = hasBone ? fbx.add("Model", "Hip", "LimbNode", 0, rotation) : null;
    if (hip) fbx.link(mesh, hip);
    if (!hasSkin) return fbx.toText();
    const skin = fbx.add("Deformer", "", "Skin", mesh + 1);
    // Without a hip the two clusters have no bone at all, and each gets a fixed one in the mesh.
    // Hence the two joints expected at the end.
    for (const indices of hip ? [[0, 1, 2]] : [[0, 2], [1]]) {
      const matrix = new Matrix4().toArray();
      const cluster = records({
        Indexes: indices,
        Weights: indices.map(() => 1),
        Transform: matrix,
        TransformLink: matrix,
      });
      const id = fbx.add("Deformer", "", "Cluster", skin, {}, cluster);
      if (hip) fbx.link(hip, id);
    }
    return fbx.toText();
  };
  const still = await TestImport.of(createFile(false));
  const skinned = await TestImport.of(createFile(true));
  const reopened = new TestImport();
  // Packing and loading again shows whether the added bones and bind matrices survive being saved.
  await reopened.load(await skinned.pack());
  expect([skinned.points(), reopened.points()]).toEqual([still.points(), still.points()]);
  expect(reopened.meshes[0].skinJoints).toHaveLength(hasBone ? 1 : 2);
});

/**
 * The values differ between the axes, so that mixed-up axes would show.
 */
const REST = { T: [1, 2, 3], R: [10, 20, 30], S: [1, 2, 3] };
/**
 * The sets take splitAtPivots through different cases: translations on both sides of the scale,
 * pivots that cancel between turn and scale, and no scaling pivot at all.
 */
const PIVOTS = {
  both: {
    RotationPivot: [5, 0, 1],
    ScalingPivot: [0, 7, 2],
    RotationOffset: [1, 1, 0],
    PreRotation: [0, 40, 15],
    RotationOrder: 3,
  },
  equal: { RotationPivot: [5, 0, 1], ScalingPivot: [5, 0, 1] },
  rotation: { RotationPivot: [5, 0, 1] },
};

test.for(Object.entries(PIVOTS))(
  "with %s pivots, every clip ends where a still model with its values stands",
  async ([, pivots]) => {
    const create = ({ T, R, S }: typeof REST) => {
      const fbx = new TestFbx();
      fbx.addMesh("Box", { ...pivots, "Lcl Translation": T, "Lcl Rotation": R, "Lcl Scaling": S });
      return fbx;
    };
    // Each string is a clip and each letter an attribute it animates. Several clips in one file
    // check that a node split for one of them still poses rightly in the others.
    for (const clips of [["T"], ["R"], ["S"], ["TS"], ["R", "R"], ["T", "R", "S", "TRS"]]) {
      const fbx = create(REST);
      for (const clip of clips) {
        fbx.startClip(clip);
        for (const attribute of clip)
          fbx.animate(1, attribute, {
            X: [
              [0, 1],
              [1, 50],
            ],
          });
      }
      for (const [i, clip] of clips.entries()) {
        const end = structuredClone(REST);
        // The clips run X from 1 to 50, so the still model gets 50 on the first axis of each
        // animated attribute and rest values elsewhere.
        for (const attribute of clip) end[attribute as keyof typeof REST][0] = 50;
        const [animated, still] = [
          await TestImport.of(fbx.toText()),
          await TestImport.of(create(end).toText()),
        ];
        // A precision of 0 allows a difference below 0.5, small beside coordinates in which one
        // file unit is 10.
        const expected = still
          .points()
          .flat()
          .map((value) => expect.closeTo(value, 0));
        expect(animated.pose(1, animated.animations[i]).points().flat(), `${clip} of ${clips}`).toEqual(
          expected,
        );
      }
    }
  },
);

test("blend shapes with keys at different times are joined; a clip at rest gives no animation", async () => {
  const fbx = new TestFbx();
  const blendShape = fbx.add("Deformer", "", "BlendShape", fbx.addMesh("Box") + 1);
  fbx.startClip("Morph");
  // The channels reach 100 at different times, so at time 1 the first is at 1 and the second,
  // halfway, at 0.5.
  for (const end of [1, 2]) {
    const channel = fbx.add(
      "Deformer",
      `Shape ${end}`,
      "BlendShapeChannel",
      blendShape,
      {},
      records({ DeformPercent: 25 }),
    );
    fbx.add("Geometry", "", "Shape", channel, {}, records({ Indexes: [1], Vertices: [4, 0, 0] }));
    fbx.animate(channel, "DeformPercent", {
      DeformPercent: [
        [0, 0],
        [end, 100],
      ],
    });
  }
  fbx.startClip("Still");
  // The keys equal the rest position, so the track is left out, and the clip, then without
  // channels, is dropped.
  fbx.animate(1, "T", {
    X: [
      [0, 0],
      [1, 0],
    ],
  });
  const project = await TestImport.of(fbx.toText());
  // Each shape moves the point by 4 units, of which 25 percent is 1. Two shapes at 10 per unit add
  // 20 to the 10 it has at rest.
  expect([project.animations.length, project.points()[1]]).toEqual([1, [30, 0, 0]]);
  expect(project.pose(1).meshes[0].morphWeights).toEqual([1, 0.5]);
});

test("curves are joined at all their times, and long turns are halved", () => {
  const { values } = joinCurves(
    [{ times: [0, 1], values: [0, 4] }, { times: [0.5], values: [7] }, undefined],
    [9, 8, 6],
  );
  // Three values for each of the times 0, 0.5 and 1. The second curve gives its default 8 before
  // its only key and 7 from there on; the missing third curve gives 6 throughout.
  expect([...values]).toEqual([0, 8, 6, 2, 7, 6, 4, 7, 6]);
  // The turn is cut at 180 degrees, which a steady turn of 270 reaches after 180 / 270 = 2/3 of
  // the time.
  expect(interpolateRotations({ times: [0, 1], values: [0, 270] })).toEqual({
    times: [0, 2 / 3, 1],
    values: [0, 180, 270],
  });
  expect(() => interpolateRotations({ times: [0, 1], values: [0, 1e30] })).toThrow("implausibly");
});
