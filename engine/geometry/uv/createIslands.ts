import { flood } from "../polygonMesh/connectedComponents";
import type { TextureGeometry } from "../polygonMesh/textureGeometry";
import { Island } from "./island";
import type { IslandsIntersectionDetail } from "./islandOverlap";

/** Cuts a UV mesh into its connected pieces, in the order of their first vertices. */
export function createIslands(textureGeometry: TextureGeometry, detail: IslandsIntersectionDetail): Island[] {
  const rest = new Set(textureGeometry.verticesSet);
  const islands: Island[] = [];
  for (const vertex of textureGeometry.verticesSet) {
    if (!rest.has(vertex)) continue;
    const island = new Island(flood(rest, (other) => other.getNeighbours(), vertex));
    island.initStructures(detail);
    islands.push(island);
  }
  return islands;
}
