/*
 * Exports a test project and reads the result back. `exportScene` yields a list of named blobs,
 * and `validateGltf`, `readGltfJson` and `readUsdLayers` take such a list, relying on its first
 * entry being the main file. `measureScene` goes round the exporters and measures the scene's own
 * baked geometry, which gives numbers to hold an export against.
 */
import { strFromU8, unzipSync } from "fflate";
import { validateBytes } from "gltf-validator";
import type { NamedBlob } from "../../core/files/files";
import { Box3 } from "../../core/math";
import { GeometryBake } from "../../core/model/geometryBake";
import { GLB } from "../../formats/gltf/constants";
import type { GltfJson } from "../../formats/gltf/gltfJson";
import type { TestProject } from "../../loading/testing/testProject";
import { ExportController } from "../exportController";
import { ExportFbxSettings, ExportGltfSettings, ExportSettings, ExportUSDZSettings } from "../exportSettings";
import type { TexturePacker } from "../model/packMaterialTextures";
import type { ExportRequest } from "../model/prepareExport";

export const FORMATS = {
  GLB: new ExportGltfSettings("GLB"),
  glTF: new ExportGltfSettings("GLTF"),
  USDZ: new ExportUSDZSettings(),
  OBJ: new ExportSettings("OBJ"),
  STL: new ExportSettings("STL"),
  DAE: new ExportSettings("DAE"),
  "binary FBX": new ExportFbxSettings("Binary"),
  "text FBX": new ExportFbxSettings("ASCII"),
} as const;

/** Exports all that is visible as "p1", without a camera. Textures need a cache. */
export function exportScene(
  { library }: Pick<TestProject, "library">,
  settings: ExportSettings,
  { cache, ...request }: Partial<ExportRequest> & { cache?: TexturePacker } = {},
): Promise<NamedBlob[]> {
  // The request is spread last, so a caller can replace any of these values, but a key passed as
  // undefined replaces its default too. The cache is split off because the controller gets it
  // through a function.
  return new ExportController(() => cache).export({
    library,
    settings,
    objects: library.exporter.getExportableObjects(),
    camera: null,
    animations: library.animations.getAll(),
    author: "Ada",
    project: "p1",
    projectUuid: "",
    ...request,
  });
}

/** In millimetres, with z up. */
export interface Measures {
  triangles: number;
  readonly bounds: Box3;
  readonly materials: Set<string>;
}

export function measureScene({ library }: Pick<TestProject, "library">): Measures {
  const measures: Measures = { triangles: 0, bounds: new Box3(), materials: new Set() };
  const trees = library.exporter
    .getExportableObjects()
    .flatMap((object) => object.getBakedBufferGeometries({}));
  for (const { original, matrix } of GeometryBake.flatten(trees)) {
    const [geometry, material] = [original.vGeometry, original.getMaterial()];
    // A geometry without a material still counts, since undefined isn't false; only a material
    // that says `exportable: false` leaves it out.
    if (!geometry || geometry.isEmpty() || material?.exportable === false) continue;
    measures.triangles += geometry.getFacesLength();
    geometry.getBoundaryBox(measures.bounds, matrix);
    if (material) measures.materials.add(material.getName());
  }
  return measures;
}

export const bytesOf = async ({ blob }: NamedBlob) => new Uint8Array(await blob.arrayBuffer());

/** The errors that the reference validator finds. */
export async function validateGltf(files: readonly NamedBlob[]): Promise<string[]> {
  // URIs are percent-encoded while blobs bear plain names, so "my%20part.bin" has to be looked up
  // as "my part.bin".
  const externalResourceFunction = (uri: string) =>
    bytesOf(files.find(({ name }) => name === decodeURIComponent(uri))!);
  const { issues } = await validateBytes(await bytesOf(files[0]), { externalResourceFunction });
  return issues.messages
    .filter(({ severity }) => severity === 0)
    .map(({ code, pointer }) => `${code} ${pointer}`);
}

export async function readGltfJson([{ blob, name }]: readonly NamedBlob[]): Promise<GltfJson> {
  if (name.endsWith(".gltf")) return JSON.parse(await blob.text());
  // In a GLB the JSON chunk follows the file header of 12 bytes and its own header of 8, so the
  // text starts at byte 20. The chunk's length is the little-endian number at byte 12. Spaces that
  // pad the chunk don't disturb the parser.
  const start = GLB.HEADER_SIZE + GLB.CHUNK_HEADER_SIZE;
  const length = new DataView(await blob.arrayBuffer()).getUint32(GLB.HEADER_SIZE, true);
  return JSON.parse(await blob.slice(start, start + length).text());
}

/** The text layers of a package by their paths, the main one first. */
export async function readUsdLayers([file]: readonly NamedBlob[]): Promise<Record<string, string>> {
  // The filter spares unpacking the images. The main layer stays first because the exporter packs
  // it first, and an object keeps the order of keys that aren't whole numbers.
  const entries = unzipSync(await bytesOf(file), { filter: ({ name }) => name.endsWith(".usda") });
  return Object.fromEntries(Object.entries(entries).map(([name, bytes]) => [name, strFromU8(bytes)]));
}
