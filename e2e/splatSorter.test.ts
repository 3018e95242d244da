import { build, type Rolldown } from "vite";
import { expect, it } from "vitest";
import type * as splatSorter from "../engine/render/passes/splats/splatSorter";
import { TestEnvironment } from "./testEnvironment";

declare const sorting: typeof splatSorter;

it("sorts splats in a bundled worker, under the window's content policy", async () => {
  const lib = {
    entry: "engine/render/passes/splats/splatSorter.ts",
    name: "sorting",
    formats: ["iife" as const],
  };
  const bundles = await build({
    configFile: false,
    publicDir: false,
    logLevel: "warn",
    build: { lib, write: false },
  });
  const [{ code }] = (bundles as Rolldown.RolldownOutput[])[0].output;

  const env = await TestEnvironment.open();
  try {
    const { page } = await env.startApp();
    await page.evaluate(`${code}; globalThis.sorting = sorting;`);
    const orders = await page.evaluate(
      () =>
        new Promise((resolve) => {
          const orders: number[][] = [];
          const centers = new Float32Array([0, 0, -10, 0, 0, -30, 0, 0, -20]);
          const sorter = new sorting.GaussianSplatSorterManager(centers, (order) => {
            if (orders.push([...order]) === 2) resolve(orders);
            else sorter.setCamera({ x: 0, y: 0, z: -50 }, { x: 0, y: 0, z: -1 });
          });
          sorter.setCamera({ x: 0, y: 0, z: 0 }, { x: 0, y: 0, z: 1 });
        }),
    );
    expect(orders).toEqual([
      [1, 2, 0],
      [0, 2, 1],
    ]);
    expect(page.workers().map((worker) => new URL(worker.url()).protocol)).toEqual(["blob:"]);
  } finally {
    await env.close();
  }
});
