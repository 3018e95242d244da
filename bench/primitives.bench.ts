/*
 * Times spheres and decals against their counterparts in three, and subdivision against itself at
 * another size. Inputs are built outside the timed jobs: bestTime receives a function that
 * prepares and returns the job to run. Each comparison is reported as the first time divided by
 * the second, with both times behind it.
 */
import { BufferAttribute, BufferGeometry, Euler, Mesh, SphereGeometry, Vector3 } from "three";
import { DecalGeometry } from "three/examples/jsm/geometries/DecalGeometry.js";
import { createSphere } from "../engine/geometry/builders/sphere";
import { subdivide } from "../engine/geometry/edits/subdivide";
import { makeGrid } from "../engine/geometry/testing/testMeshes";
import { Decal } from "../engine/objects/primitives/decals/decal";
import { WebAssemblyModuleDecals } from "../engine/objects/primitives/decals/decalsModule";
import { PrimitiveSquarePlane } from "../engine/objects/primitives/primitiveSquarePlane";
import { BufferObject } from "../engine/scene/meshes/bufferObject";
import { bestTime } from "./support/bestTime";

export async function run(report: (name: string, value: string) => void): Promise<void> {
  // 30 ms and 40 ms give "0.75 (30 ms against 40 ms)", so below 1 the first is faster.
  const compare = (name: string, first: number, second: number) =>
    report(name, `${(first / second).toFixed(2)} (${first.toFixed(0)} ms against ${second.toFixed(0)} ms)`);

  // The rows at the poles have one triangle per segment and the others two: 500 · (2 · 251 - 2) =
  // 250,000.
  const sphere = { radius: 50, widthSegments: 500, heightSegments: 251, createUVs: true };
  // Three's sphere is expanded with toNonIndexed, so that it too writes out three vertices for
  // each triangle.
  compare(
    "sphere of 250,000 triangles against three",
    bestTime(8, () => () => createSphere(sphere)),
    bestTime(8, () => () => new SphereGeometry(50, 500, 251).toNonIndexed()),
  );

  // A decal of 30 by 30 on the side of a moved sphere.
  const surface = createSphere({ ...sphere, widthSegments: 1000, heightSegments: 501 });
  // The sphere has a radius of 50 around x = 5, so its surface crosses the x axis at 55, where the
  // decal sits. A quarter turn about y points the z axis of the plane along x, out of the surface.
  const [targetPosition, position, orientation] = [
    new Vector3(5, 0, 0),
    new Vector3(55, 0, 0),
    new Euler(0, Math.PI / 2, 0),
  ];
  const [target, plane] = [new BufferObject(surface), new PrimitiveSquarePlane()];
  target.setPosition(targetPosition);
  plane.setPosition(position);
  plane.setEuler(orientation);
  plane.settings.width = plane.settings.depth = 30;
  // Loads the module in advance, so that the decals are timed without it.
  await WebAssemblyModuleDecals.get();
  const mesh = new Mesh(new BufferGeometry());
  // The attributes use the arrays of the surface directly, so both sides project onto the same
  // million triangles.
  mesh.geometry.setAttribute("position", new BufferAttribute(surface.vertices, 3));
  mesh.geometry.setAttribute("normal", new BufferAttribute(surface.normals!, 3));
  // DecalGeometry reads the world matrix as it is. This mesh is in no scene that would update it,
  // so the position is written there directly.
  mesh.matrixWorld.setPosition(targetPosition);
  compare(
    "decal on 1,000,000 triangles against three",
    bestTime(3, () => () => new Decal(plane, null, null, target)),
    bestTime(3, () => () => new DecalGeometry(mesh, position, orientation, new Vector3(30, 30, 30))),
  );

  const measureSubdivision = (rows: number, gridCount = 1) =>
    bestTime(5, () => {
      // New grids for each run, so no run works on what an earlier one has subdivided.
      const grids = Array.from({ length: gridCount }, () => makeGrid(100, rows));
      return () => {
        for (const grid of grids) subdivide(grid);
      };
    });
  const large = measureSubdivision(1000);
  // Ten times the faces: a ratio near 10 means that the cost per face doesn't grow with the mesh.
  compare("subdivide 100,000 faces against 10,000", large, measureSubdivision(100));
  // One small mesh fits into memory that the process has already, and is done before a full garbage collection is due.
  compare("subdivide 100,000 faces against ten meshes of 10,000", large, measureSubdivision(100, 10));
}
