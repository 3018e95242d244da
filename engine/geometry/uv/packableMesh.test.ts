/*
 * Takes a flat square ring with a front and a back through the whole round: conversion to a mesh
 * with a face per triangle, packing, and copying the UVs back. Lost hole corners or merged sides
 * would show in the scales or the places of the triangles.
 */
import { expect, it, vi } from "vitest";
import { Matrix4, Quaternion, Vector3 } from "../../core/math";
import { UV_TYPE } from "../geometry";
import { makeGeometry } from "../testing/testGeometries";
import { boxProject } from "./bufferProjections";
import { takePackedUVs, toPackableMesh } from "./packableMesh";
import { IslandInitOptions, packRects } from "./packRects";

const SET = UV_TYPE.TEXCOORD1;

it("keeps polygons whole that have holes and lie back to back", () => {
  vi.spyOn(console, "log").mockImplementation(() => {});
  const corners = [0, 1, 2, 3].map((i) => [i === 1 || i === 2 ? 1 : -1, i < 2 ? -1 : 1] as const);
  const points = [3, 1].flatMap((size) => corners.map(([x, y]) => [size * x, size * y, 0] as const));
  // Each side of the ring gives two triangles between the outer corners 0 to 3 and the inner
  // corners 4 to 7; the last side wraps round to corner 0. The same 24 indices in reverse order
  // face the other way.
  const front = corners.flatMap((_, i) => {
    const next = (i + 1) % 4;
    return [i, next, next + 4, i, next + 4, i + 4];
  });
  const numbers = [0, 1, 2, 3, 4, 5, 6, 7];
  const ring = makeGeometry(points, [...front, ...front.toReversed()], [numbers, numbers.map((i) => i + 8)]);
  ring.createVertexIndices();
  boxProject(ring, new Vector3(), new Quaternion(), new Vector3(1, 1, 1), SET);

  const mesh = toPackableMesh(ring, SET);
  packRects([mesh], [new Matrix4()], new IslandInitOptions());
  takePackedUVs(ring, mesh, SET);

  const uvs = ring.uvs.get(SET)!;
  const getArea = (values: Float32Array, width: number, triangle: number) => {
    const [a, b, c] = [0, 1, 2].map((i) => values.subarray(width * (3 * triangle + i)));
    return Math.abs((b[0] - a[0]) * (c[1] - a[1]) - (c[0] - a[0]) * (b[1] - a[1]));
  };
  const scales = [...numbers, ...numbers.map((i) => i + 8)].map(
    (triangle) => getArea(uvs, 2, triangle) / getArea(ring.vertices, 3, triangle),
  );
  expect(scales).toEqual(scales.map(() => expect.closeTo(scales[0], 5)));
  const [frontVs, backVs] = [uvs.subarray(0, 48), uvs.subarray(48)].map((part) =>
    part.filter((_, i) => i % 2),
  );
  // Both islands have equal square bounds, and the widest strip tried is 1.32 * √2 = 1.87 of them
  // wide, too narrow for two. They end up stacked, so v alone tells them apart.
  expect(Math.max(...frontVs)).toBeLessThan(Math.min(...backVs));
});
