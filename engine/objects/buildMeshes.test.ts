/*
 * Checks that building stops with an error once a scene exceeds its budget of triangles or meshes.
 * Each object is passed together with its descendants, as buildMeshes doesn't look for children
 * itself.
 */
import { expect, it, vi } from "vitest";
import { FILE_LIMITS } from "../core/limits/fileBudget";
import { LinearCloner } from "../modifiers/cloners/linearCloner";
import { cubeAt, wrap } from "../modifiers/testing/testModifiers";
import type { Plugin } from "../scene/plugin/plugin";
import { buildMeshes } from "./buildMeshes";

const { signal } = new AbortController();
const build = (...objects: Plugin[]) =>
  buildMeshes(
    objects.flatMap((object) => object.getChildrenAndThisRecursive()),
    signal,
  );

/**
 * Reports 18,000,000 triangles, 0.6 of the limit, without having them: one such mesh fits and two
 * don't.
 */
function heavyCube() {
  const cube = cubeAt(2);
  cube.geometry.getStats = () => ({ vertexCount: 0, edgeCount: 0, faceCount: 0.6 * FILE_LIMITS.triangles });
  return cube;
}

it("counts the triangles of a shared mesh once, and refuses scenes with too many", async () => {
  const cube = heavyCube();
  // The 50 clones show one geometry, so they pass. The second cube below has its own and brings
  // the sum to 36,000,000.
  await build(wrap(new LinearCloner(), cube, { count: 50 }));
  await expect(build(cube, heavyCube())).rejects.toThrow("The scene has more than 30,000,000 triangles");
});

it("refuses many modifiers that each make what one may", { timeout: 30_000 }, async () => {
  const log = vi.spyOn(console, "error").mockImplementation(() => {});
  const cloners = Array.from({ length: 40 }, () => wrap(new LinearCloner(), cubeAt(2), { count: 1e9 }));
  await expect(build(...cloners)).rejects.toThrow("The scene has more than 500,000 meshes");
  // Most cloners have no pieces, which shows that the loop ended early instead of failing after
  // all the work.
  expect(cloners.filter(({ pieces }) => pieces.length > 0).length).toBeLessThan(10);
  log.mockRestore();
});
