/*
 * Checks how images get into a project: alone, as the environment, and as textures of glTF, FBX
 * and OBJ models. Most image files are drawn on the spot and handed over together with the model,
 * which refers to them by name. The tests then compare the texture slots of the imported
 * materials. They need a browser, because they build and decode real images through types such as
 * ImageData.
 */
import { expect, test } from "vitest";
import type { PrimitiveSquarePlane } from "../objects/primitives/primitiveSquarePlane";
import { saveHDR } from "../textures/hdr/radiance";
import { encodeRGBEImage } from "../textures/hdr/rgbe";
import { createBlobFromImageData } from "../textures/image/pixelBuffers";
import { WrapMode } from "../textures/settings/textureConfig";
import { records, TestFbx } from "./testing/testFbx";
import { TestGltf } from "./testing/testGltf";
import { file, materialOf, TestImport } from "./testing/testImport";

async function png(name: string, alpha: number, width = 4, height = 4): Promise<File> {
  const image = new ImageData(width, height);
  // This fills all four channels, so one number sets both colour and alpha: 128 gives a half
  // transparent grey, 255 an opaque white.
  image.data.fill(alpha);
  return file(name, await createBlobFromImageData(image, "image/png"));
}

/**
 * Each URI gets its own image, texture, material and primitive, all with the same index. So the
 * imported mesh at an index shows the URI at that index.
 */
function createGltf(...uris: string[]): TestGltf {
  const gltf = new TestGltf();
  const { json, primitive } = gltf;
  json.images = uris.map((uri) => ({ uri }));
  json.textures = uris.map((_, source) => ({ source }));
  json.materials = uris.map((_, index) => ({
    pbrMetallicRoughness: { baseColorTexture: { index } },
    alphaMode: (["BLEND", "OPAQUE", "BLEND"] as const)[index], // the others have none
  }));
  json.meshes[0].primitives = uris.map((_, material) => ({ ...primitive, material }));
  return gltf;
}

test("an image alone becomes a plane, and its texture is reused", async () => {
  const project = await TestImport.of(await png("photo.png", 128, 1024, 512));
  // The pixels are the same and only the name differs, so the single texture expected below shows
  // that content is compared.
  await project.manager.import([await png("again.png", 128, 1024, 512)]);
  // The plane keeps the proportions of the image: 1024 by 512 pixels become 256 by 128.
  expect(project.get<PrimitiveSquarePlane>("photo").settings).toMatchObject({ width: 256, depth: 128 });
  expect(project.library.getTextures().getAll()).toHaveLength(1);
  await expect(project.manager.import([file("broken.png", "no image")])).rejects.toThrow(
    "Image cannot be loaded.",
  );
});

test("a drawing that isn't well-formed is refused like other files", async () => {
  // A comma can't start an attribute name, so this isn't valid XML.
  await expect(TestImport.of(file("logo.svg", "<svg ,/>"))).rejects.toThrow(
    "The file logo.svg is corrupted.",
  );
});

test("an HDR file becomes the environment", async () => {
  // Each of the 16 * 8 pixels has four numbers. The value 2 is brighter than white, which an
  // ordinary 8-bit image couldn't express.
  const image = encodeRGBEImage({ data: new Float32Array(4 * 16 * 8).fill(2), width: 16, height: 8 });
  const { library } = await TestImport.of(file("studio.hdr", saveHDR(image)));
  const { hdrImage, name, thumbnailLink } = library.rendererSettings.background.hdrOptions;
  expect([hdrImage?.getOriginalResolution(), name, thumbnailLink?.slice(0, 14)]).toEqual([
    16,
    "studio",
    "data:image/png",
  ]);
});

test("glTF: equal images share a texture, transparent ones drive the opacity, missing ones leave the slot empty", async () => {
  // The first two have equal pixels, and the third is opaque. The file gone.png is left out on
  // purpose.
  const images = await Promise.all([png("b.png", 128), png("a.png", 128), png("c.png", 255)]);
  const { meshes } = await TestImport.of(
    createGltf("b.png", "a.png", "c.png", "gone.png", "a.png").toGlb(),
    ...images,
  );
  const slots = meshes
    .map(materialOf)
    .map(
      ({ colorConfig, opacityConfig }) =>
        `${colorConfig.texture?.getName()} ${opacityConfig.texture?.getName()}`,
    );
  // In turn: BLEND with a transparent image fills the opacity, OPAQUE ignores the alpha, BLEND
  // with an opaque image needs no opacity map, the missing file leaves both slots empty, and no
  // mode counts as opaque.
  expect(slots).toEqual(["a a", "a undefined", "c undefined", "undefined undefined", "a undefined"]);
});

test("glTF: texture transforms, wrapping and specular-glossiness images", async () => {
  const gltf = createGltf("a.png");
  const diffuseTexture = {
    index: 0,
    extensions: { KHR_texture_transform: { offset: [0.5, 0.25], scale: [2, 3] } },
  };
  // There is no image 9, so the texture can only come from the source of the WebP extension.
  Object.assign(gltf.json, {
    extensionsUsed: ["KHR_texture_transform"],
    textures: [{ source: 9, sampler: 0, extensions: { EXT_texture_webp: { source: 0 } } }],
    samplers: [{ wrapS: 33071, wrapT: 33071 }],
    materials: [
      {
        // They exclude each other, so the first counts.
        extensions: { KHR_materials_pbrSpecularGlossiness: { diffuseTexture }, KHR_materials_unlit: {} },
        alphaMode: "MASK",
      },
    ],
  });
  const { colorConfig, opacityConfig, emissionMultiplier } = materialOf(
    (await TestImport.of(gltf.toGlb(), await png("a.png", 128))).meshes[0],
  );
  // The name proves that the slot holds the converted image and not a.png itself.
  expect([colorConfig.texture?.getName(), colorConfig.wrapping]).toEqual(["convertedBase", WrapMode.CLAMP]);
  // The unlit extension would have set this to 1.
  expect(emissionMultiplier).toBe(0);
  // The image has an alpha of 128 and the mode is MASK, so the converted image also drives the
  // opacity, with the transform of the diffuse texture.
  expect(opacityConfig.mapping).toMatchObject({ offsetX: 0.5, offsetY: 0.25, repeatX: 2, repeatY: 3 });
});

test.for(["toText", "toBinary"] as const)(
  "FBX: embedded and accompanying images, written %s",
  async (write) => {
    const fbx = new TestFbx();
    const material = fbx.add("Material", "", "", fbx.addMesh("Box"));
    const Content = new Uint8Array(await (await png("", 128)).arrayBuffer());
    // One image is embedded as bytes. The other is only a path with a backslash, whose last part
    // has to match the accompanying file.
    const videos = {
      DiffuseColor: { Filename: "in.png", Content },
      NormalMap: { RelativeFilename: "maps\\out.png" },
    };
    for (const [property, video] of Object.entries(videos)) {
      const texture = fbx.add("Texture", property, "", null, {
        Scaling: [2, 0, 1],
        Translation: [0, 0.25, 0],
        WrapModeU: 1,
      });
      fbx.link(texture, material, property);
      fbx.add("Video", "", "Clip", texture, {}, records(video));
    }
    const result = materialOf((await TestImport.of(fbx[write](), await png("out.png", 255))).meshes[0]);
    // The textures carry the names of the FBX texture objects, not those of the image files. The
    // first is found in the opacity slot because its image is half transparent.
    expect([result.opacityConfig, result.normalConfig].map(({ texture }) => texture?.getName())).toEqual([
      "DiffuseColor",
      "NormalMap",
    ]);
    // The scaling of 0 is read as 1. The vertical offset follows from the flipped axis: 1 - 1 -
    // 0.25 = -0.25.
    expect(result).toMatchObject({
      normalScale: 1,
      colorConfig: { wrapping: WrapMode.CLAMP, mapping: { repeatX: 2, repeatY: 1, offsetY: -0.25 } },
    });
  },
);

test("OBJ: maps with options, and blanks that became underscores", async () => {
  const obj = file("a.obj", "v 0 0 0\nv 1 0 0\nv 0 1 0\nusemtl a\nf 1 2 3");
  // The reference has a folder and a blank, while the file given below is called old_wood.png. The
  // two must still be matched.
  const mtl = file(
    "a.mtl",
    "newmtl a\nmap_Kd -clamp on -o 0.5 0.25 0 -s 2 3 tex/old wood.png\nnorm bump.bmp",
  );
  const material = materialOf(
    (await TestImport.of(obj, mtl, await png("old_wood.png", 128), file("bump.bmp", "BM..."))).meshes[0],
  );
  // The content of bump.bmp begins like a bitmap but can't be decoded. Its slot stays empty, and
  // the import succeeds nevertheless.
  expect([material.opacityConfig.texture?.getName(), material.normalConfig.texture]).toEqual([
    "old_wood",
    null,
  ]);
  // The vertical axis is flipped here too: 1 - ((1 - v) * 3 + 0.25) = 3 * v - 2.25, which gives a
  // repeat of 3 and an offset of -2.25.
  expect(material.colorConfig.mapping).toMatchObject({
    offsetX: 0.5,
    offsetY: -2.25,
    repeatX: 2,
    repeatY: 3,
  });
});
