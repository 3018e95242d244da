/*
 * Measures in a browser page how fast a GLB is imported against three's GLTFLoader, once with
 * large textures and once with bare triangles. Both files are built in memory before anything is
 * timed, each with ten toruses that share one material. The lines come back as pairs of name and
 * value.
 */
import { GLTFLoader } from "three/examples/jsm/loaders/GLTFLoader.js";
import { TestGltf } from "../../engine/import/testing/testGltf";
import { TestImport } from "../../engine/import/testing/testImport";
import { compareTimes } from "../support/compareTimes";
import { makeTorus } from "../support/torus";

const MESHES = 10;
const IMAGE_SIZE = 2048;

/** Smooth colours with some grain, which compress about as a photograph does. */
async function createImage(seed: number, type: string): Promise<Uint8Array> {
  const image = new ImageData(IMAGE_SIZE, IMAGE_SIZE);
  for (let i = 0; i < image.data.length; i++) {
    // Four bytes make a pixel, so byte 8197 is channel 1 of the pixel at x = 1, y = 1.
    const [x, y] = [(i >> 2) % IMAGE_SIZE, Math.floor((i >> 2) / IMAGE_SIZE)];
    // Alpha is opaque, and the colours stay between 28 and 231, so nothing is clipped. Seed 0
    // gives all three channels the same wave, other seeds shift them apart.
    image.data[i] =
      i % 4 === 3
        ? 255
        : 128 + 100 * Math.sin(x / 90 + seed * (i % 4)) * Math.cos(y / 70) + 3 * Math.random();
  }
  const canvas = new OffscreenCanvas(IMAGE_SIZE, IMAGE_SIZE);
  canvas.getContext("2d")?.putImageData(image, 0, 0);
  return new Uint8Array(await (await canvas.convertToBlob({ type })).arrayBuffer());
}

async function createGlb(triangles: number, isTextured: boolean): Promise<File> {
  const { positions, uvs, indices } = makeTorus(triangles / MESHES);
  const gltf = new TestGltf();
  const { json } = gltf;
  // Every mesh adds its own accessors, so nothing is shared between them and a reader has to go
  // through all the data. The normals are just scaled positions, which fill the attribute without
  // following the surface.
  json.meshes = Array.from({ length: MESHES }, () => {
    const attributes = {
      POSITION: gltf.add("VEC3", positions),
      NORMAL: gltf.add(
        "VEC3",
        positions.map((value) => value / 400),
      ),
      TEXCOORD_0: gltf.add("VEC2", uvs),
    };
    return {
      primitives: [{ attributes, indices: gltf.add("SCALAR", Uint32Array.from(indices)), material: 0 }],
    };
  });
  json.nodes = json.meshes.map((_, mesh) => ({ mesh }));
  json.scenes = [{ nodes: [...json.nodes.keys()] }];
  // Every primitive refers to material 0, so one has to exist even without textures.
  json.materials = [{ pbrMetallicRoughness: {} }];
  if (isTextured) {
    json.images = [];
    // The position in this list is both the seed and the index of the texture: 0 is the base
    // colour, 1 metallic and roughness, 2 the normal map.
    for (const [seed, mimeType] of ["image/jpeg", "image/jpeg", "image/png"].entries())
      json.images.push({ mimeType, bufferView: gltf.addView(await createImage(seed, mimeType)) });
    json.textures = json.images.map((_, source) => ({ source }));
    const pbrMetallicRoughness = { baseColorTexture: { index: 0 }, metallicRoughnessTexture: { index: 1 } };
    json.materials = [{ pbrMetallicRoughness, normalTexture: { index: 2 } }];
  }
  return gltf.toGlb();
}

/** From the file to a scene with decoded images. */
export async function measureImports(): Promise<[name: string, value: string][]> {
  const files = {
    "import a GLB": await createGlb(100_000, true),
    "import 1,000,000 bare triangles": await createGlb(1_000_000, false),
  };
  const lines: [string, string][] = [];
  for (const [name, file] of Object.entries(files)) {
    // Waits for the textures too, since three's loader also resolves only once its images are
    // loaded.
    const importOurs = async () => (await TestImport.of(file)).library.getTextures().awaitTextureLoad();
    const importTheirs = async () => new GLTFLoader().parseAsync(await file.arrayBuffer(), "");
    const [ours, theirs] = await compareTimes([importOurs, importTheirs], 5);
    lines.push([`${name} against three`, (ours / theirs).toFixed(2)], [name, `${ours.toFixed(0)} ms`]);
  }
  return lines;
}
