/*
 * Checks when the cache may hand out its stored copy again and when it must build a new one or
 * drop it. Reuse shows as object identity, so the tests compare references rather than contents.
 */
import { expect, it } from "vitest";
import { Matrix4 } from "../core/math";
import type { Geometry } from "./geometry";
import { StructuredGeometry } from "./polygonMesh/structuredGeometry";
import { makeSquare } from "./testing/testGeometries";
import { GeometryWithAdditionalTransformCache } from "./transformCache";

it("keeps one copy for a geometry, its revision and the matrix", () => {
  const cache = new GeometryWithAdditionalTransformCache<Geometry>();
  const geometry = makeSquare();
  const moved = new Matrix4().makeTranslation(1, 0, 0);
  const copy = cache.getGeometry(geometry, moved);
  expect([copy === geometry, copy.getBBox().min.x]).toEqual([false, 1]);
  // A cloned matrix gets the same copy, since matrices are compared by value.
  expect(cache.getGeometry(geometry, moved.clone())).toBe(copy);

  const changes: [string, () => void][] = [
    ["revision", () => geometry.markTransformed()],
    ["id", () => geometry.setDatabaseId("other")],
    ["matrix", () => moved.setPosition(1 + 1e-12, 0, 0)],
  ];
  for (const [name, change] of changes) {
    const former = cache.getGeometry(geometry, moved);
    change();
    const next = cache.getGeometry(geometry, moved);
    expect(next === former, name).toBe(false);
    expect(cache.getGeometry(geometry, moved), name).toBe(next);
  }
  expect(cache.getGeometry(new StructuredGeometry(), moved)).toBeInstanceOf(StructuredGeometry);
});

it("returns the geometry itself for the identity and lets the copy go", () => {
  const cache = new GeometryWithAdditionalTransformCache<Geometry>();
  const geometry = makeSquare();
  // Fills the cache first; otherwise the emptied fields checked below would merely be their
  // initial values.
  cache.getGeometry(geometry, new Matrix4().makeScale(2, 2, 2));
  expect(cache.getGeometry(geometry, new Matrix4())).toBe(geometry);
  expect([cache.geometry, cache.id, cache.revision]).toEqual([null, "", 0]);
});
