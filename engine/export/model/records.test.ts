/*
 * Checks the building blocks of the export on small hand-made records and materials: cloning,
 * baking of texture repeats, moving textures between UV sets, naming of image files, and the
 * choice between packing a texture and writing it as it is. The texture tests first convert a
 * material, which fills the map of sources, and then pass both on, in the same order as the real
 * export.
 */
import { expect, test } from "vitest";
import { Vector3 } from "../../core/math";
import { UV_TYPE } from "../../geometry/geometry";
import { makeMaterial, makeTexture } from "../../loading/testing/everyKind";
import { MaterialPBR } from "../../materials/materialPbr";
import { box } from "../../render/testing/testModels";
import { Camera } from "../../scene/cameras/camera";
import { createExportCameraData } from "../../scene/cameras/exportCameraData";
import { ExportMeshData } from "../../scene/plugin/exportObjectData";
import type { QeltTexture } from "../../textures/qeltTexture";
import { TestTexture } from "../../textures/testing/testTexture";
import { DestinationAR } from "../exportSettings";
import { bakeTextureTransformation } from "./bakeRecords";
import { convertMaterialToExportData } from "./convertMaterial";
import { ExportMaterialDataPBR, type ExportTextureConfig } from "./exportMaterialData";
import { packMaterialTextures } from "./packMaterialTextures";
import { processTextures } from "./processTextures";

test("a clone of a mesh record shares only the geometry and the material", () => {
  const mesh = new ExportMeshData("id", "Door", box(1), makeMaterial("Oak"), new Vector3(1, 2, 3));
  // These fields aren't set through the constructor, so they get values here that a clone could
  // easily miss.
  Object.assign(mesh, { parent: 4, children: [5], morphWeights: [0.5] });
  const clone = mesh.clone();
  // Compares contents only, so it would also pass if the arrays were shared. The identity check
  // below tells the two cases apart.
  expect(clone).toEqual(mesh);
  const keys = ["geometry", "material", "position", "children", "morphWeights"] as const;
  expect(keys.filter((key) => clone[key] === mesh[key])).toEqual(["geometry", "material"]);
});

test("a clone of a camera record has its lens and pose", () => {
  const camera = createExportCameraData(new Camera());
  const clone = camera.clone();
  expect(clone).toEqual(camera);
  // The last entry shows that the quaternion is a separate object, so turning the clone leaves the
  // first record as it was.
  expect([clone.isPerspective(), clone.isOrthographic(), clone.quaternion === camera.quaternion]).toEqual([
    true,
    false,
    false,
  ]);
});

test("a texture's repeats are baked into copies of the geometry and the material", () => {
  const [geometry, oak] = [box(1), makeMaterial("Oak", makeTexture("grain"))];
  oak.colorConfig.mapping.repeatXExp.cachedValue = 3;
  const mesh = new ExportMeshData("id", "Door", geometry, oak);
  // The clone shares geometry and material with the mesh, so it would show it if baking wrote into
  // them instead of into copies.
  const original = mesh.clone();
  bakeTextureTransformation([mesh]);
  const describe = (record: ExportMeshData) => {
    // U and V alternate in the array, so the even positions are the U values. Their range tells
    // how often the texture repeats across the box.
    const us = record.geometry?.uvs.get(UV_TYPE.TEXCOORD0)?.filter((_, i) => i % 2 === 0) ?? [];
    return [Math.max(...us) - Math.min(...us), (record.material as MaterialPBR).colorConfig.mapping.repeatX];
  };
  // Before, U spans 1 and the material repeats 3 times; afterwards U spans 3 and the material
  // repeats once. The product stays 3, so the look doesn't change.
  expect([original, mesh].map(describe)).toEqual([
    [1, 3],
    [3, 1],
  ]);
});

test("all textures can be moved to the first UV set", () => {
  const material = new ExportMaterialDataPBR();
  material.lightmapConfig = { textureId: "light", uv: UV_TYPE.TEXCOORD1 } as ExportTextureConfig;
  material.setAllTexturesToUV1();
  // What the method calls UV1 is `TEXCOORD0`, the first set.
  expect([UV_TYPE.TEXCOORD0, UV_TYPE.TEXCOORD1].map((uv) => material.hasTextureOnUVs(uv))).toEqual([
    true,
    false,
  ]);
});

test("textures get files of their own, even where file systems ignore the case of names", async () => {
  const material = new MaterialPBR();
  const slots = [material.colorConfig, material.ambientOcclusionConfig, material.lightmapConfig];
  for (const [i, name] of ["Baked", "baked", "baked"].entries()) slots[i].texture = new TestTexture({ name });
  const sources = new Map<string, QeltTexture>();
  const data = convertMaterialToExportData(material, sources, DestinationAR.NONE);
  // With no size limit and full quality the files pass through without being decoded or encoded
  // again, which leaves the names as the only thing under test.
  const files = await processTextures([data], sources, {
    maxSize: -1,
    qualityLevel: 1,
    bakeValue: false,
    combineColorOpacity: false,
    combineMetalRough: false,
    getTextureCache: () => undefined,
  });
  // "baked" clashes with "Baked" once both are in lower case and becomes "baked 1". The third
  // texture continues from that result and gets "baked 2".
  expect(Array.from(files.values(), ({ name }) => name)).toEqual(["Baked", "baked 1", "baked 2"]);
});

// The number is the brightness set on the metalness slot alone. At 1 its filters still equal those
// of the roughness slot, so one untouched file serves both; at 0.5 they differ, and the channels
// have to be combined into a new image.
test.each([
  ["the same filters stays one file", 1, { packed: 0, separate: 1 }],
  ["filters of their own is packed", 0.5, { packed: 1, separate: 0 }],
])("a texture for metalness and roughness with %s", async (_, brightness, expected) => {
  const material = new MaterialPBR();
  // Both slots hold the very same texture object, so only the filters can make them differ.
  material.metalnessConfig.texture = material.roughnessConfig.texture = new TestTexture({ name: "Worn" });
  material.metalnessConfig.filters.brightness = brightness;
  const sources = new Map<string, QeltTexture>();
  const data = convertMaterialToExportData(material, sources, DestinationAR.NONE);
  const { packed, separate } = await packMaterialTextures([data], sources, {
    maxSize: -1,
    qualityLevel: 1,
    bakeValue: false,
    combineColorOpacity: true,
    combineMetalRough: true,
    // The stub returns an empty blob in place of a packed image, which is enough because only the
    // numbers of entries are compared.
    getTextureCache: () => ({ saveChannels: async () => new Blob() }),
  });
  expect({ packed: packed.size, separate: separate.length }).toEqual(expected);
});
