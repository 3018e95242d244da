import type { Matrix4 } from "../../core/math";
import type { MaterialPBR } from "../../materials/materialPbr";
import type { GlRenderScene } from "../scene/glRenderScene";
import type { RenderTrianglesItemPBR } from "../scene/renderItems";

type Item = RenderTrianglesItemPBR;

/**
 * Sorts by material, so that passes switch programs and textures rarely. Without depth peeling, transparent items go
 * from back to front instead, in one list and without subsurface scattering.
 */
export function sortItems(scene: GlRenderScene, viewMatrix: Matrix4, depthPeeling: boolean): void {
  sortByMaterial(scene.opaqueTrianglePBR);
  sortByMaterial(scene.opaqueTrianglePBRSSS);
  sortByMaterial(scene.opaqueTriangleBakedShadowCatchers);
  if (depthPeeling) {
    sortByMaterial(scene.transparentTrianglePBR);
    sortByMaterial(scene.transparentTrianglePBRSSS);
    return;
  }
  moveAll(scene.transparentTrianglePBRSSS, scene.transparentTrianglePBR);
  moveAll(scene.transparentClippingPlanesPBRSSS, scene.transparentClippingPlanesPBR);
  const view = viewMatrix.elements;
  for (const item of scene.transparentTrianglePBR) {
    const world = item.worldMatrix.elements;
    item.distance = -(view[2] * world[12] + view[6] * world[13] + view[10] * world[14] + view[14]);
  }
  scene.transparentTrianglePBR.sort(farthestFirst);
}

const farthestFirst = (a: Item, b: Item) => b.distance - a.distance;
const byId = ({ databaseId: a }: MaterialPBR, { databaseId: b }: MaterialPBR) => (a < b ? -1 : a > b ? 1 : 0);

function moveAll<T>(from: T[], to: T[]): void {
  for (const element of from) to.push(element);
  from.length = 0;
}

const runs = new Map<MaterialPBR, { next: number }>();

/** A stable counting sort: only the materials are compared, and scenes have far fewer of those than items. */
function sortByMaterial(items: Item[]): void {
  if (items.length < 2) return;
  for (const { material } of items) {
    const run = runs.get(material);
    if (run === undefined) runs.set(material, { next: 1 });
    else run.next++;
  }
  let start = 0;
  for (const material of [...runs.keys()].sort(byId)) {
    const run = runs.get(material)!; // one of its keys
    const length = run.next;
    run.next = start;
    start += length;
  }
  for (const item of items.slice()) items[runs.get(item.material)!.next++] = item;
  runs.clear();
}
