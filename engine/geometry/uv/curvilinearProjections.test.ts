/*
 * Checks the cylindrical and spherical projections on a closed ring of eight quads whose UV
 * coordinates can be worked out by hand. The ring is turned and moved off the origin, then
 * projected with that same centre and orientation, so its UVs must come out as if it had never
 * moved.
 */
import { expect, it } from "vitest";
import { Quaternion, Vector3 } from "../../core/math";
import { UV_TYPE } from "../geometry";
import type { StructuredGeometry } from "../polygonMesh/structuredGeometry";
import { TextureGeometry } from "../polygonMesh/textureGeometry";
import { makeMesh, type Point } from "../testing/testMeshes";
import { cylindricalProjectStructured, sphericalProjectStructured } from "./structuredProjections";

/** A ring of quads around the z axis, from -1 to 1 in height. */
function makeRing(count: number): StructuredGeometry {
  const points = Array.from({ length: 2 * count }, (_, i): Point => {
    // The half step keeps the vertices off angle 0, so the last quad straddles the seam instead of
    // ending on it.
    const angle = (2 * Math.PI * ((i >> 1) + 0.5)) / count;
    return [Math.cos(angle), Math.sin(angle), i % 2 === 0 ? -1 : 1];
  });
  const loops = Array.from({ length: count }, (_, i) =>
    [0, 2, 3, 1].map((step) => (2 * i + step) % points.length),
  );
  const mesh = makeMesh(points, loops);
  mesh.atomicAddTextureGeometry(UV_TYPE.TEXCOORD0, new TextureGeometry());
  return mesh;
}

it("wraps faces around a cylinder or a sphere, whole across the seam", () => {
  const center = new Vector3(3, 0, 0);
  const orientation = new Quaternion().setFromAxisAngle(new Vector3(1, 0, 0), Math.PI / 2);
  // On the cylinder, height 1 gives (1 / 2) * 0.5 + 0.5 = 0.75. On the sphere, radius 1 and height
  // 1 make a latitude of 45 degrees, which is also 0.75.
  for (const [project, low, high] of [
    [cylindricalProjectStructured, 0.25, 0.75],
    [sphericalProjectStructured, 0.25, 0.75],
  ] as const) {
    const mesh = makeRing(8);
    for (const vertex of mesh.verticesSet) vertex.applyQuaternion(orientation).add(center);
    project(mesh, mesh.facesSet, center, orientation, 2);
    const uvs = Array.from(mesh.facesSet, (face) => face.getAssociatedFace(UV_TYPE.TEXCOORD0)!.vertices);
    uvs.forEach((corners, i) => {
      // For the last face this gives 0.9375 and 1.0625: u runs on past 1 instead of falling back
      // to 0.0625.
      const [left, right] = [(i + 0.5) / 8, (i + 1.5) / 8];
      const expected = [
        [left, low],
        [right, low],
        [right, high],
        [left, high],
      ];
      corners.forEach(({ x, y }, k) => {
        expect([x - expected[k][0], y - expected[k][1]].every((error) => Math.abs(error) < 1e-9)).toBe(true);
      });
    });
    // Only the seam has UV vertices of its own on both sides.
    expect(mesh.getTextureGeometry(UV_TYPE.TEXCOORD0)!.verticesSet.size).toBe(18);
  }
});
