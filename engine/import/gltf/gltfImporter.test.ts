/*
 * Imports small glTF files that are built in memory and checks the project that comes out: units
 * and axes, materials, the node tree, skins, morph targets, animations and refused files. A test
 * takes a `TestGltf`, changes its JSON or adds data to it, turns it into a file and hands that to
 * `TestImport`. Expected lengths are mostly in millimetres, while the files state metres. Where
 * time matters, the project is posed at a given second before it is measured.
 */
import { afterEach, expect, test, vi } from "vitest";
import { fakeFetch } from "../../api/testing/fakeFetch";
import { Matrix4 } from "../../core/math";
import { ComponentType } from "../../formats/gltf/constants";
import type { GltfMaterial } from "../../formats/gltf/gltfJson";
import { UV_TYPE } from "../../geometry/geometry";
import type { MaterialPBR } from "../../materials/materialPbr";
import type { SpotLight } from "../../scene/lights/spotLight";
import { TestGltf } from "../testing/testGltf";
import { geometryOf, materialOf, TestImport } from "../testing/testImport";
import { GltfImporter } from "./gltfImporter";

// Some tests replace `AbortSignal.timeout` or `console.warn`, which would otherwise stay replaced
// for the tests after them.
afterEach(() => vi.restoreAllMocks());

/**
 * Makes one primitive per material, so that the results can be compared with the input in the same
 * order.
 */
async function importMaterials(materials: GltfMaterial[]): Promise<MaterialPBR[]> {
  const gltf = new TestGltf();
  gltf.json.materials = materials;
  gltf.json.meshes[0].primitives = materials.map((_, material) => ({ ...gltf.primitive, material }));
  return (await TestImport.of(gltf.toGlb())).meshes.map(materialOf);
}

test("metres and Y-up become millimetres and Z-up, in both forms of the file", async () => {
  const gltf = new TestGltf();
  for (const file of [
    gltf.toGlb(),
    gltf.toGltf(`data:;base64,${btoa(String.fromCharCode(...gltf.bytes))}`),
  ]) {
    const project = await TestImport.of(file);
    expect(project.outline()).toBe("chair");
    // A point (x, y, z) becomes (1000x, -1000z, 1000y). The minus sign belongs to a rotation;
    // merely swapping the two axes would mirror the model.
    expect(project.points()).toEqual([
      [1000, 0, 0],
      [0, 0, 2000],
      [0, -3000, 0],
    ]);
  }
});

test("a GLB file that is shorter than it states, but complete", async () => {
  const gltf = new TestGltf();
  // Raises a stored length by 4 without adding any bytes. A negative offset counts back from the
  // start of the binary data, so -8 is the length of the binary chunk, and 8 is the length of the
  // whole file.
  const stateLength = async (offset: number) => {
    const bytes = new Uint8Array(await gltf.toGlb().arrayBuffer());
    const view = new DataView(bytes.buffer);
    const position = offset < 0 ? bytes.length - gltf.bytes.length + offset : offset;
    view.setUint32(position, view.getUint32(position, true) + 4, true);
    return bytes;
  };
  const binaryChunkLength = -8;
  const withOwnBytes = await stateLength(binaryChunkLength);
  const uri = `data:;base64,${btoa(String.fromCharCode(...gltf.bytes))}`;
  Object.assign(gltf.json, { buffers: [{ uri, byteLength: gltf.bytes.length }] });
  // Cuts off the binary chunk with its 8 header bytes, while the header still states the old
  // length and 4 more. That is acceptable because the only buffer now has its own URI.
  const withoutBinaryChunk = (await stateLength(8)).slice(0, -8 - gltf.bytes.length);
  for (const bytes of [withOwnBytes, withoutBinaryChunk])
    expect((await TestImport.of(new File([bytes], "chair.glb"))).outline()).toBe("chair");
});

test("a buffer at a web address, whose server may fail or fall silent", async () => {
  const gltf = new TestGltf();
  const respond = vi.fn<() => Response | Promise<Response>>();
  fakeFetch(respond);
  const load = () => TestImport.of(gltf.toGltf("https://files.test/chair.bin"));
  respond.mockReturnValueOnce(new Response(gltf.bytes));
  expect((await load()).outline()).toBe("chair");

  // The response itself arrives in order and fails only when its body is read, so this covers the
  // receiving and not the request.
  const cutOff = new ReadableStream({ start: (stream) => stream.error(new TypeError("network error")) });
  respond.mockReturnValueOnce(new Response(cutOff));
  await expect(load()).rejects.toThrow("network error");

  // The signal has already run out, and the promise below never settles, so nothing but the
  // timeout can end this load.
  vi.spyOn(AbortSignal, "timeout").mockReturnValue(AbortSignal.abort(new Error("too late")));
  respond.mockReturnValueOnce(new Promise(() => {}));
  await expect(load()).rejects.toThrow("too late");
});

test("factors and extensions of a material", async () => {
  const gltf = new TestGltf();
  gltf.primitive.material = 0;
  gltf.json.materials = [
    {
      pbrMetallicRoughness: { baseColorFactor: [0.5, 0.25, 1, 0.5], roughnessFactor: 0.3 },
      emissiveFactor: [-1e-9, 1, 0],
      alphaMode: "MASK",
      extensions: {
        KHR_materials_volume: { thicknessFactor: 0.002 },
        KHR_materials_transmission: { transmissionFactor: 1 },
      },
    },
  ];
  const material = materialOf((await TestImport.of(gltf.toGlb())).meshes[0]);
  // 0.7297 is 0.5 ^ (1 / 2.2) and 0.5325 is 0.25 ^ (1 / 2.2): the factors are linear in the file
  // and gamma-encoded in the material.
  expect(material.baseColor.toArray()).toEqual([expect.closeTo(0.7297, 2), expect.closeTo(0.5325, 2), 1]);
  // The tiny negative red must end as 0. Raised to a fractional power as it is, it would give NaN.
  expect(material.emissionColor.toArray()).toEqual([0, 1, 0]);
  // The metalness of 1 and the IOR of 1.5 are glTF's defaults, as the file states neither. The
  // thickness of 0.002 metres becomes 2 millimetres.
  expect(material).toMatchObject({
    metalnessValue: 1,
    roughnessValue: 0.3,
    thicknessValue: 2,
    refract: 1,
    IOR: 1.5,
    alphaMode: 1,
  });
  expect(material.opacityExp.value).toBe(0.5);
});

test("glass without an attenuation distance absorbs nothing", async () => {
  const attenuationColor = [0.5, 0, 0];
  const materials = await importMaterials(
    [{ attenuationColor }, { attenuationColor, attenuationDistance: 0.01 }].map((KHR_materials_volume) => ({
      extensions: { KHR_materials_volume, KHR_materials_transmission: { transmissionFactor: 1 } },
    })),
  );
  // In glTF a missing distance means an infinite one, which is a depth of 0 here. The distance of
  // 0.01 metres becomes 10 millimetres.
  expect(materials.map(({ refractAbsorptionDepth }) => refractAbsorptionDepth)).toEqual([0, 10]);
  // The y is the green part, which is 0 in the file's colour. The 1 shows that the colour isn't
  // taken over without a distance.
  expect(materials.map(({ refractAbsorptionColor }) => refractAbsorptionColor.y)).toEqual([1, 0]);
});

test("the opacity of a material counts only in a mode that uses it", async () => {
  const colors = [
    { pbrMetallicRoughness: { baseColorFactor: [1, 1, 1, 0.5] } },
    { extensions: { KHR_materials_pbrSpecularGlossiness: { diffuseFactor: [1, 1, 1, 0.5] } } },
  ];
  // A missing mode means OPAQUE in glTF, so the first two must give the same result.
  const modes = [undefined, "OPAQUE", "MASK", "BLEND"] as const;
  const materials = await importMaterials(
    colors.flatMap((color) => modes.map((alphaMode) => ({ ...color, alphaMode }))),
  );
  // The first four values belong to the metallic-roughness colour, the last four to the
  // specular-glossiness one.
  expect(materials.map(({ opacity }) => opacity)).toEqual([1, 1, 0.5, 0.5, 1, 1, 0.5, 0.5]);
});

test("tinted glass that shows both sides doesn't absorb all light on the way from a distant background", async () => {
  const tint = { attenuationColor: [0.5, 0, 0], attenuationDistance: 0.01 };
  const materials = await importMaterials(
    [
      [1, 0.02], // a body
      [1, 0], // a sheet
      [0, 0.02], // nothing to see through
    ].map(([transmissionFactor, thicknessFactor]) => ({
      doubleSided: true,
      extensions: {
        KHR_materials_volume: { ...tint, thicknessFactor },
        KHR_materials_transmission: { transmissionFactor },
      },
    })),
  );
  // The body keeps its tint and gives up its second side. The sheet has no inside that could
  // absorb, so it keeps both sides and its colour turns white. The third transmits nothing, so it
  // keeps both settings.
  expect(
    materials.map(({ doubleSided, refractAbsorptionColor }) => [doubleSided, refractAbsorptionColor.y]),
  ).toEqual([
    [false, 0],
    [true, 1],
    [true, 0],
  ]);
});

test("a clear pane shows both sides, although it has a thickness", async () => {
  const [pane] = await importMaterials([
    {
      doubleSided: true,
      extensions: {
        KHR_materials_volume: { thicknessFactor: 0.01 },
        KHR_materials_transmission: { transmissionFactor: 1 },
      },
    },
  ]);
  // Unlike the tinted body in the test above, this one has no attenuation, so there is no
  // absorption that would call for a single side.
  expect(pane.doubleSided).toBe(true);
});

test("an unlit material shows its colour alone, whatever else the file gives it", async () => {
  const gltf = new TestGltf();
  gltf.primitive.material = 0;
  // The data is plain text without base64, so the content of a blob tells which of the two images
  // was used.
  gltf.json.images = [{ uri: "data:image/png,paint" }, { uri: "data:image/png,glow" }];
  gltf.json.textures = [{ source: 0 }, { source: 1 }];
  gltf.json.materials = [
    {
      pbrMetallicRoughness: { baseColorTexture: { index: 0 } },
      emissiveTexture: { index: 1 },
      emissiveFactor: [0, 1, 0],
      extensions: { KHR_materials_unlit: {} },
    },
  ];
  const { emissionConfig, emissionColor } = materialOf((await TestImport.of(gltf.toGlb())).meshes[0]);
  // The base colour texture takes the place of the emissive one, and white factors leave it
  // unchanged. The "glow" image and the green factor must have no effect.
  expect(await emissionConfig.texture?.getBlob()?.text()).toBe("paint");
  expect([emissionConfig.colorValue.toArray(), emissionColor.toArray()]).toEqual([
    [1, 1, 1],
    [1, 1, 1],
  ]);
});

test("the tree: split meshes, skipped meshes, empty groups, lights of meshes and lights used twice", async () => {
  const gltf = new TestGltf();
  const { json, primitive } = gltf;
  // These become meshes 1 and 2. Mode 1 stands for lines, which the importer skips.
  json.meshes.push(
    { name: "Pair", primitives: [primitive, primitive] },
    { name: "Wire", primitives: [{ ...primitive, mode: 1 }] },
  );
  json.extensions = {
    KHR_lights_punctual: {
      lights: [{ type: "odd" }, { type: "spot", name: "Spot", spot: { outerConeAngle: Math.PI / 6 } }],
    },
  };
  const extensions = { KHR_lights_punctual: { light: 1 } };
  json.nodes = [
    { mesh: 2, children: [1] },
    { name: "Kept", mesh: 0, extensions },
    { name: "Body", mesh: 0, children: [3, 4, 5] },
    { mesh: 1 },
    { name: "Empty" },
    { extensions },
    { name: "Lamp", extensions },
  ];
  json.scenes = [{ nodes: [0, 2, 6] }];
  const project = await TestImport.of(gltf.toGlb());
  // Node 0 has no name and takes that of its mesh; although its lines are skipped, it stays as the
  // parent of "Kept". A node with both a mesh and a light becomes a group of the two, and one with
  // several primitives a group of meshes. "Empty" disappears, the unnamed light node is called
  // after its light, and "Lamp" keeps its own name.
  expect(project.outline()).toBe("chair(Wire(Kept(Spot, Kept)), Body(Pair(Pair, Pair), Spot, Body), Lamp)");
  // All the triangle primitives name the same accessors, so `createGeometries` gives them one
  // geometry.
  expect(new Set(project.meshes.map(geometryOf)).size).toBe(1);
  // glTF states the angle in radians, and PI / 6 is 30 degrees.
  expect(project.get<SpotLight>("Lamp").settings.coneWidthDegreesOuter).toBeCloseTo(30);

  const progress = vi.fn();
  await new GltfImporter().importFile([], { file: gltf.toGlb(), name: "chair", extension: "glb" }, progress);
  expect(progress.mock.calls.filter(([, isWarning]) => isWarning).map(([text]) => text)).toEqual([
    "Trying to import LINES. We only support TRIANGLES. Skipping this mesh.",
    'There is no geometry for node "Wire". Skipping this node.',
  ]);
});

test.each([
  ["with matrices", true],
  ["without any", false],
])("a skin %s and with normalised weights follows its bone", async (_, hasMatrices) => {
  const gltf = new TestGltf();
  // Four joints for each of the 3 vertices, all 0. That is an index into the skin's `joints`, so
  // it means node 1, the bone.
  gltf.primitive.attributes.JOINTS_0 = gltf.add("VEC4", new Uint8Array(12));
  // Puts 255 first among the four weights of a vertex, which is 1 after normalising, so the bone
  // alone moves the mesh.
  gltf.primitive.attributes.WEIGHTS_0 = gltf.add(
    "VEC4",
    new Uint8Array(12).map((_, i) => (i % 4 ? 0 : 255)),
    { normalized: true },
  );
  // Identity matrices are also what glTF assumes when there are none, so both cases must give the
  // same points.
  const inverseBindMatrices = hasMatrices ? gltf.add("MAT4", new Matrix4().toArray()) : undefined;
  gltf.json.skins = [{ joints: [1], inverseBindMatrices }];
  gltf.json.nodes = [{ mesh: 0, skin: 0, children: [1] }, { name: "Bone" }];
  gltf.animate(1, "translation", [0, 2], [0, 0, 0, 4, 0, 0]);
  const project = await TestImport.of(gltf.toGlb());
  // The bone moves 4 metres in 2 seconds, so after 1 second the point at 1 metre is at 1 + 2 = 3.
  expect(project.pose(1).points()[0]).toEqual([3000, 0, 0]);

  const reopened = new TestImport();
  // The skin and the animation must also survive packing and loading: at 2 seconds the point is at
  // 1 + 4 = 5 metres.
  await reopened.load(await project.pack());
  expect(reopened.pose(2).points()[0]).toEqual([5000, 0, 0]);
});

test("a mesh whose UVs are normalised integers has the same as one with floats", async () => {
  const gltf = new TestGltf();
  gltf.primitive.attributes.TEXCOORD_0 = gltf.add("VEC2", Uint8Array.of(0, 0, 255, 0, 51, 255), {
    normalized: true,
  });
  const { meshes } = await TestImport.of(gltf.toGlb());
  // 51 / 255 is 0.2, and v is flipped: the stored pair (51, 255) becomes (0.2, 0), and (0, 0)
  // becomes (0, 1).
  expect(geometryOf(meshes[0]).uvs.get(UV_TYPE.TEXCOORD0)).toEqual(Float32Array.of(0, 1, 1, 1, 0.2, 0));
});

test("a file that needs an extension is refused by its name", async () => {
  const gltf = new TestGltf();
  const name = "EXT_meshopt_compression";
  gltf.json.extensionsRequired = [name];
  // Buffer 1 has no URI and isn't the first, so it loads as an empty array. A view into it reaches
  // past its end, and `getView` then names the view's extension.
  Object.assign(gltf.json.bufferViews[0], { buffer: 1, extensions: { [name]: { buffer: 0 } } });
  gltf.json.buffers = [{ byteLength: gltf.bytes.length }, { byteLength: 36, uri: undefined }];
  await expect(TestImport.of(gltf.toGlb())).rejects.toThrow(name);
});

test("sparse morph targets of a split mesh take the weights of their node", async () => {
  const gltf = new TestGltf();
  // Only vertex 1 is replaced, by an offset of 4 metres upwards. The accessor has no view of its
  // own, so its other vertices are zeros.
  const indices = { bufferView: gltf.addView(Uint8Array.of(1)), componentType: ComponentType.UNSIGNED_BYTE };
  const sparse = { count: 1, indices, values: { bufferView: gltf.addView(Float32Array.of(0, 4, 0)) } };
  gltf.primitive.targets = [
    {},
    { POSITION: gltf.add("VEC3", [], { bufferView: undefined, count: 3, sparse }) },
  ];
  gltf.json.meshes[0].primitives.push(gltf.primitive);
  // Each key holds two weights, one per target: both are 0 at first, then the second rises to 1.
  gltf.animate(0, "weights", [0, 1], [0, 0, 0, 1]);
  const project = await TestImport.of(gltf.toGlb());
  // Half way, the second target has weight 0.5 and lifts the vertex from 2 to 2 + 0.5 * 4 = 4
  // metres. The heights appear twice because the mesh holds the primitive twice.
  expect(
    project
      .pose(0.5)
      .points()
      .map(([, , z]) => z),
  ).toEqual([0, 4000, 0, 0, 4000, 0]);
});

// STEP still holds its first value at 0.5. The LINEAR times are unsorted and name 1 twice; the
// last key wins, for the 9 would give 4.5. The CUBICSPLINE keys hold an in-tangent, a value and an
// out-tangent each, and the out-tangent of 8 adds 8 * 0.125 = 1 half way.
test.for([
  ["STEP", [0, 1], [0, 0, 0, 1, 0, 0], 0],
  ["LINEAR", [1, 0, 1], [9, 0, 0, 0, 0, 0, 1, 0, 0], 0.5],
  ["CUBICSPLINE", [0, 1], [0, 0, 0, 0, 0, 0, 8, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0], 1],
] as const)("%s keys", async ([interpolation, times, values, expected]) => {
  const gltf = new TestGltf();
  gltf.animate(0, "translation", [...times], [...values], interpolation);
  expect((await TestImport.of(gltf.toGlb())).pose(0.5).meshes[0].getPosition().x).toBeCloseTo(expected);
});

test.each([1, 0.01, 1e-5])("an object of scale %d appears from nothing, and grows evenly", async (scale) => {
  // Dividing by the scale makes the object 1 metre high at full scale in every case, so the same
  // heights are expected for all three.
  const gltf = new TestGltf([1, 0, 0, 0, 1, 0, 0, 0, 1].map((value) => value / scale));
  gltf.json.nodes[0].scale = [0, 0, 0];
  gltf.animate(0, "scale", [0, 1, 2], [0, 0, 0, 0, 0, 0, scale, scale, scale]);
  const project = await TestImport.of(gltf.toGlb());
  const atRest = project.bounds().max.z;
  // The scale is 0 up to second 1 and then grows to its full size at second 2. The times 1.5 and
  // 1.504 lie 4 millimetres of growth apart, so a scale that moved in coarse steps would show.
  const heights = [0, 1, 1.5, 1.504, 2].map((time) => project.pose(time).bounds().max.z);
  expect([atRest, ...heights]).toEqual([0, 0, 0, 500, 504, 1000].map((height) => expect.closeTo(height, 0)));
});

test("an animation of an unknown property costs the file its animations, not its meshes", async () => {
  vi.spyOn(console, "warn").mockImplementation(() => {});
  const gltf = new TestGltf();
  gltf.animate(0, "scale", [0], [1, 1, 1]);
  // No entry of `TARGET_PATHS` has this name, so `convertGltfAnimation` throws. The valid scale
  // keys are lost with it, as the empty list below shows.
  gltf.animate(0, "pointer", [0], [1]);
  const project = await TestImport.of(gltf.toGlb());
  expect([project.outline(), project.animations]).toEqual(["chair", []]);
});
