/*
 * Reads exported files with three's loaders and measures the result, so that tests can compare it
 * with the scene. The extension of the first file selects a loader, and its model is brought to
 * common units and axes before triangles, bounds and material names are taken from it. Material
 * values are measured separately, by sampling a pixel of each texture. USD files can also go
 * through a second reader, for which their layers are first merged into one text.
 */
import { strToU8 } from "fflate";
import {
  AnimationMixer,
  Box3,
  type Color,
  Group,
  LoadingManager,
  type Material,
  Mesh,
  type MeshPhongMaterial,
  type MeshStandardMaterial,
  type Object3D,
  type Texture,
  Vector3,
} from "three";
import { ColladaLoader } from "three/examples/jsm/loaders/ColladaLoader.js";
import { DRACOLoader } from "three/examples/jsm/loaders/DRACOLoader.js";
import { FBXLoader } from "three/examples/jsm/loaders/FBXLoader.js";
import { GLTFLoader } from "three/examples/jsm/loaders/GLTFLoader.js";
import { MTLLoader } from "three/examples/jsm/loaders/MTLLoader.js";
import { OBJLoader } from "three/examples/jsm/loaders/OBJLoader.js";
import { STLLoader } from "three/examples/jsm/loaders/STLLoader.js";
import { USDLoader } from "three/examples/jsm/loaders/USDLoader.js";
import startUsdReader from "tinyusdz/tinyusdz.js";
import { vi } from "vitest";
import { getExtensionFromFileName } from "../../core/files/fileNames";
import { NamedBlob } from "../../core/files/files";
import { type Measures, readUsdLayers } from "./testExport";

type Reader = (files: readonly NamedBlob[], manager: LoadingManager) => Promise<Object3D>;

const readGltf: Reader = async ([{ blob }], manager) => {
  const draco = new DRACOLoader().setDecoderPath("/node_modules/three/examples/jsm/libs/draco/gltf/");
  const loading = new GLTFLoader(manager).setDRACOLoader(draco).parseAsync(await blob.arrayBuffer(), "");
  // Disposes of the decoder after a failure too, as its workers would otherwise live on.
  const { scene, animations } = await loading.finally(() => draco.dispose());
  // The clips are put on the scene, where readWithThree picks them up.
  return Object.assign(scene, { animations });
};

const readUsd: Reader = async ([{ blob }]) => new USDLoader().parse(await blob.arrayBuffer());

/** With the millimetres per unit of what each returns, and whether y is up there. */
const READERS: Record<string, [read: Reader, scale: number, isYUp: boolean]> = {
  glb: [readGltf, 1000, true],
  gltf: [readGltf, 1000, true],
  usdz: [readUsd, 1000, true],
  usda: [readUsd, 1000, true],
  dae: [async ([{ blob }]) => new ColladaLoader().parse(await blob.text(), "")!.scene, 1000, true],
  stl: [async ([{ blob }]) => new Mesh(new STLLoader().parse(await blob.arrayBuffer())), 1, false],
  fbx: [async ([{ blob }], manager) => new FBXLoader(manager).parse(await blob.arrayBuffer(), ""), 1, true],
  obj: [
    async ([obj, mtl], manager) =>
      new OBJLoader()
        .setMaterials(new MTLLoader(manager).parse(await mtl.blob.text(), ""))
        .parse(await obj.blob.text()),
    1,
    true,
  ],
};

/** Reads exported files with three's loaders, into millimetres with z up. */
export async function readWithThree(files: readonly NamedBlob[]): Promise<Object3D> {
  // The main file has to come first, and for OBJ the MTL second. An extension that isn't listed
  // throws here.
  const [read, scale, isYUp] = READERS[getExtensionFromFileName(files[0].name)];
  // Loaders ask for images by file name, perhaps percent-encoded. A name among the exported files
  // leads to its blob, and other URLs pass unchanged.
  const manager = new LoadingManager().setURLModifier((url) => {
    const file = files.find(({ name }) => name === decodeURIComponent(url));
    return file ? URL.createObjectURL(file.blob) : url;
  });
  const model = await read(files, manager);
  // The scale and turn go on a group around the model, so they don't replace a transform of its
  // own. The clips move up too, as measureModel plays those of the root.
  const root = Object.assign(new Group().add(model), { animations: model.animations });
  root.scale.setScalar(scale);
  root.rotation.x = isYUp ? Math.PI / 2 : 0;
  return root;
}

export function listMeshes(root: Object3D): Mesh<Mesh["geometry"], Material>[] {
  return root.getObjectsByProperty("isMesh", true) as Mesh<Mesh["geometry"], Material>[];
}

/** With skins and morph targets, and at a time of the animations if one is given. */
export function measureModel(root: Object3D, time?: number): Measures {
  // Compared with undefined, as 0 is a valid time.
  if (time !== undefined) {
    const mixer = new AnimationMixer(root);
    for (const clip of root.animations) mixer.clipAction(clip).play();
    mixer.setTime(time);
  }
  // Comes after the mixer has moved the objects and before vertices are read, as skins and bounds
  // both use the world matrices.
  root.updateMatrixWorld(true);
  const measures: Measures = { triangles: 0, bounds: new Box3(), materials: new Set() };
  const point = new Vector3();
  for (const mesh of listMeshes(root)) {
    const { index, attributes } = mesh.geometry;
    const count = attributes.position?.count ?? 0;
    // Without an index, each three positions form a triangle; with one, 36 indices make 12
    // triangles.
    measures.triangles += (index?.count ?? count) / 3;
    for (let i = 0; i < count; i++)
      measures.bounds.expandByPoint(mesh.getVertexPosition(i, point).applyMatrix4(mesh.matrixWorld));
    // A mesh has one material or an array of them; flat() makes both a plain list.
    for (const { name } of [mesh.material].flat()) measures.materials.add(name);
  }
  return measures;
}

/** What a material shows at the corner of its textures, in display values. */
export interface MaterialValues {
  readonly color: number[];
  readonly opacity: number;
  readonly emission: number[];
  readonly metalness?: number;
  readonly roughness?: number;
  readonly occlusion?: number;
}

/** Reads a material of three. The colours of some formats are linear. */
export async function measureMaterial(
  material: MeshPhongMaterial & Partial<MeshStandardMaterial>,
  isLinear: boolean,
): Promise<MaterialValues> {
  // Without a texture the sample is white, which leaves the factors as they are.
  const sample = async (map: Texture | null | undefined) => {
    if (!map) return [1, 1, 1, 1];
    // The image may still be loading when the model is ready, and has no width until then.
    await vi.waitUntil(() => (map.image as HTMLImageElement | null)?.width);
    const context = new OffscreenCanvas(1, 1).getContext("2d")!;
    // The canvas is one pixel in size, so only the top left pixel of the image lands on it.
    context.drawImage(map.image as HTMLImageElement, 0, 0);
    return Array.from(context.getImageData(0, 0, 1, 1).data, (value) => value / 255);
  };
  /** What three ignores of a USD texture. */
  const adjust = async (map: Texture | null | undefined, channel: number) => {
    // The defaults change nothing. With a scale of 2 and a bias of -1, a sample of 0.5 becomes 0.
    const { scale = [1, 1, 1, 1], bias = [0, 0, 0, 0] } = map?.userData ?? {};
    return (await sample(map))[channel] * scale[channel] + bias[channel];
  };
  const { map, emissiveMap, emissiveIntensity = 1, aoMap, aoMapIntensity = 1 } = material;
  const multiply = async (color: Color, texture: Texture | null) => {
    const texel = await sample(texture);
    // Only the factor is converted, as the canvas already gives display values: a linear 0.218
    // becomes about 0.5 before it is multiplied by the texel.
    return color.toArray().map((value, i) => value ** (isLinear ? 1 / 2.2 : 1) * texel[i]);
  };
  // Metalness is read from blue, roughness from green and occlusion from red, as three does. The
  // intensity weakens occlusion: a sample of 0.4 at intensity 0.5 gives 1 - 0.5 · 0.6 = 0.7. The
  // alpha of the map counts only for a transparent material.
  return {
    color: await multiply(material.color, map),
    opacity: material.opacity * (material.transparent ? await adjust(map, 3) : 1),
    emission: await multiply(material.emissive.clone().multiplyScalar(emissiveIntensity), emissiveMap),
    ...(material.metalness !== undefined && {
      metalness: material.metalness * (await adjust(material.metalnessMap, 2)),
      roughness: (material.roughness ?? 1) * (await adjust(material.roughnessMap, 1)),
      occlusion: 1 - aoMapIntensity * (1 - (await adjust(aoMap, 0))),
    }),
  };
}

/**
 * Holds the promise, so that the reader is started once and later calls share it.
 */
let usdReader: ReturnType<typeof startUsdReader> | undefined;

/** The main layer with the geometries pasted in: neither reader carries a skin across a reference. */
export async function flattenUsd(files: readonly NamedBlob[]): Promise<NamedBlob> {
  const layers = await readUsdLayers(files);
  // Relies on the main layer being the first entry.
  const [main] = Object.values(layers);
  // The first replacement swaps each reference for the content of its layer. The second repeats
  // the skeleton relation of the main layer in front of each joint list, where `$&` puts the
  // matched text back.
  const text = main
    .replace(/prepend references = @\.\/(.*?)@.*([^{]*\{)/g, (_, path: string, head: string) => {
      // `head` ends with the opening brace of the referring prim, so what stands between the outer
      // braces of the layer lands directly inside that prim.
      const layer = layers[path];
      return head + layer.slice(layer.indexOf("{") + 1, layer.lastIndexOf("}"));
    })
    .replaceAll("uniform token[] skel:joints", `${/rel skel:skeleton.*/.exec(main)}\n$&`);
  return new NamedBlob(new Blob([text]), "scene.usda");
}

/** Reads a package with a strict USD reader, which throws for wrong syntax and types. */
export async function countUsdTriangles(files: readonly NamedBlob[]): Promise<number> {
  usdReader ??= startUsdReader();
  const stage = new (await usdReader).TinyUSDZLoaderNative();
  const { blob, name } = await flattenUsd(files);
  // It refuses the metadata that only Apple's viewer knows.
  const text = (await blob.text()).replace("preferredIblVersion = 1", "");
  if (!stage.loadFromBinary(strToU8(text), name)) throw new Error(stage.error());
  // Dividing by 3 takes the faces to be triangles; a quad would count as 4/3.
  const counts = Array.from(
    { length: stage.numMeshes() },
    (_, i) => stage.getMesh(i).faceVertexIndices.length / 3,
  );
  return counts.reduce((sum, count) => sum + count, 0);
}
