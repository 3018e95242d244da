import type { Matrix4 } from "../../core/math";
import { UV_TYPE } from "../geometry";
import type { StructuredGeometry } from "../polygonMesh/structuredGeometry";
import { createIslands } from "./createIslands";
import type { Island } from "./island";
import { IslandsIntersectionDetail } from "./islandOverlap";
import { packRectangles } from "./rectanglePacker";

/** How islands are turned before they are packed. */
export const IslandsAlign = { DONT_CHANGE: 0, TO_MIN_AABB: 1, TO_WORLD: 2 } as const;
export type IslandsAlign = (typeof IslandsAlign)[keyof typeof IslandsAlign];

/** Options for packing UV islands, with their defaults. */
export class IslandInitOptions {
  uvType: UV_TYPE = UV_TYPE.TEXCOORD1;
  align: IslandsAlign = IslandsAlign.TO_MIN_AABB;
  /** Whether islands get the areas of their faces in the scene. */
  normalizeAreas = true;
  /** The gap between islands, as a share of about the size that they take up together. */
  separationDistance = 0.003;
  intersectionDetail: IslandsIntersectionDetail = IslandsIntersectionDetail.TRIANGLE;
  /** Whether to take longer for fewer gaps. */
  useModifiedPacker = false;
}

/** The gap between islands for textures of some sizes in pixels. */
export const separationDistanceByImageResolution: ReadonlyMap<number, number> = new Map([
  [128, 4 / 128],
  [256, 8 / 256],
  [512, 10 / 512],
  [1024, 14 / 1024],
  [2048, 16 / 2048],
]);

/** Islands with less area, in the scene or in the texture, keep their size. */
const MIN_AREA = 1e-5;
/** What counts in a small mesh, as a share of the area of all its islands. Files in metres have such meshes. */
const MIN_SCENE_SHARE = 1e-9;
const MIN_UV_SHARE = 1e-4;

const PACKER_NAME = "skyline";

/** Turns the islands of a mesh and gives them their sizes. The matrix places the mesh. */
export function packInitIslands(
  islands: readonly Island[],
  options: Readonly<IslandInitOptions>,
  matrix?: Matrix4 | null,
): void {
  for (const island of islands) {
    if (options.align === IslandsAlign.TO_MIN_AABB) island.alignToMinAABB();
    else if (options.align === IslandsAlign.TO_WORLD) island.alignToWorld();
  }
  if (options.normalizeAreas) normalizeAreas(islands, matrix);
  for (const island of islands) island.initStructures(options.intersectionDetail);
}

function normalizeAreas(islands: readonly Island[], matrix?: Matrix4 | null): void {
  const sceneAreas = islands.map((island) => island.getFaceAreaGeometric(matrix));
  const uvAreas = islands.map((island) => island.getFaceArea());
  const getMinArea = (areas: readonly number[], share: number) =>
    Math.min(MIN_AREA, share * areas.reduce((sum, area) => sum + area, 0));
  const minSceneArea = getMinArea(sceneAreas, MIN_SCENE_SHARE);
  const minUVArea = getMinArea(uvAreas, MIN_UV_SHARE);
  islands.forEach((island, i) => {
    if (sceneAreas[i] > minSceneArea && uvAreas[i] > minUVArea)
      island.scale(Math.sqrt(sceneAreas[i]) / Math.sqrt(uvAreas[i]));
  });
}

/**
 * Lays the UV islands of some meshes side by side in the unit square, so that one texture can cover all of them. The
 * matrices place the meshes.
 */
export function packRects(
  meshes: readonly StructuredGeometry[],
  matrices: readonly Matrix4[],
  options: Readonly<IslandInitOptions>,
): void {
  const startTime = Date.now();
  const uvMeshes = meshes.map((mesh) => mesh.getTextureGeometry(options.uvType)!); // the caller has made them
  const islands = uvMeshes.flatMap((uvMesh, i) => {
    const meshIslands = createIslands(uvMesh, IslandsIntersectionDetail.TRIANGLE);
    packInitIslands(meshIslands, options, matrices[i]);
    return meshIslands;
  });

  const boxArea = islands.reduce((sum, island) => sum + island.getBoxArea(), 0);
  const faceArea = islands.reduce((sum, island) => sum + island.getFaceArea(), 0);
  const fill = options.intersectionDetail === IslandsIntersectionDetail.TRIANGLE ? 0.5 : 0.6;
  const startSize = (Math.sqrt(boxArea) + Math.sqrt(faceArea)) * fill;
  if (!Number.isFinite(startSize)) throw new Error("UVs that are not finite numbers can't be packed");
  if (startSize === 0) return; // nothing but points

  const separation = options.separationDistance * startSize;
  const boxes = islands.map((island) => ({
    w: island.getBoxWidth() + separation,
    h: island.getBoxHeight() + separation,
    x: 0,
    y: 0,
  }));
  const extent = packRectangles(boxes, options.useModifiedPacker);
  const factor = Math.max(extent.w, extent.h) + 2 * separation;
  const margin = separation / factor;
  islands.forEach(({ vertices, min, position }, i) => {
    position.copy(boxes[i]);
    for (const vertex of vertices) {
      vertex.x = (vertex.x + position.x - min.x) / factor + margin;
      vertex.y = (vertex.y + position.y - min.y) / factor + margin;
    }
  });

  console.log("Coverage:", faceArea / factor ** 2);
  console.log("Islands:", islands.length);
  const packer = options.useModifiedPacker ? `${PACKER_NAME} modified` : PACKER_NAME;
  console.log(`Packing time - ${packer}: ${Date.now() - startTime}`);
  for (const uvMesh of uvMeshes) uvMesh.markTransformed();
}
