/*
 * Checks the grouping of connected objects on plain numbers and on mesh faces.
 */
import { expect, it } from "vitest";
import { makeGrid } from "../testing/testMeshes";
import { getContinuousComponents } from "./connectedComponents";

it("groups what is connected, nearest first", () => {
  const numbers = [5, 1, 9, 2, 3, 8, 5];
  const components = getContinuousComponents(numbers, (n) => [n + 1, n - 1]);
  // The repeated 5 counts once and, without a 4 or 6, stays alone; 9 seeds its group before 8.
  expect(components).toEqual([[5], [1, 2, 3], [9, 8]]);
  const faces = [...makeGrid(2, 2, [1, 2]).facesSet];
  expect(getContinuousComponents(faces, (face) => face.getNeighbours())).toHaveLength(2);
});
