/*
 * Checks the mean on the corners of a unit cube, and that an empty list throws.
 */
import { expect, it } from "vitest";
import { Vector3 } from "../../core/math";
import { makeCubeMesh } from "../testing/testMeshes";
import { getVerticesCenter } from "./getVerticesCenter";

it("finds the middle of vertices", () => {
  expect(getVerticesCenter(makeCubeMesh().verticesSet)).toEqual(new Vector3(0.5, 0.5, 0.5));
  expect(() => getVerticesCenter([])).toThrow("no vertices provided");
});
