/*
 * Imports a stubbed STEP file and checks that its material becomes double-sided when the mesh has
 * open edges and stays one-sided when the mesh is closed. The kernel is replaced by a stub that
 * returns one shape and a small mesh, so the file's content plays no part.
 */
import { afterEach, expect, it, vi } from "vitest";
import { NurbsObject } from "../../objects/cad/nurbsObject";
import {
  type CadMesh,
  type CadShape,
  type OcctModule,
  WebAssemblyModuleOcct,
} from "../../objects/cad/occtModule";
import { file, TestImport } from "../testing/testImport";

afterEach(() => vi.restoreAllMocks());

/** A tetrahedron, or its first faces. */
function createMesh(faceCount: number): CadMesh {
  // In the full tetrahedron each edge has two faces. Without the last face, 2-0-3, its three edges
  // keep one face each, which leaves the surface open.
  const faces = [0, 2, 1, 0, 1, 3, 1, 2, 3, 2, 0, 3].slice(0, 3 * faceCount);
  const triangles = Array.from({ length: faceCount }, (_, i) => {
    const corners = faces.slice(3 * i, 3 * i + 3);
    return [...corners, ...corners, ...corners];
  });
  const positions = [0, 0, 0, 9, 0, 0, 0, 9, 0, 0, 0, 9];
  return { positions, normals: positions, uvs: [0, 0, 1, 0, 0, 1, 1, 1], indices: triangles };
}

it.each([
  ["both sides of an open surface", 3, true],
  ["the outside of a closed one", 4, false],
])("shows %s", async (_, faceCount, isDoubleSided) => {
  const shape: CadShape = {
    name: "Sheet",
    translation: [0, 0, 0],
    rotation: [0, 0, 0, 1],
    scale: 1,
    parent: -1,
    shapeData: Uint8Array.of(1),
    shapeDataSizeUncompressed: 1,
    subshapes: 0,
    bbox: [0, 0, 0, 9, 9, 9],
  };
  vi.spyOn(WebAssemblyModuleOcct, "get").mockResolvedValue({
    stepImportCreateShapes: () => true,
    // Shapes at the first call keep the importer out of its polling loop, which would ask for a
    // progress that the stub lacks.
    stepImportGetShapes: () => [shape],
    stepCreateMesh: () => true,
    stepGetMesh: () => createMesh(faceCount),
  } as unknown as OcctModule);
  const { library } = await TestImport.of(file("sheet.step", "ISO-10303-21;"));
  const object = library.getAllRecursive().find((each) => each instanceof NurbsObject);
  await object?.waitForFirstMesh();
  expect(object?.getActiveMaterial()?.doubleSided).toBe(isDoubleSided);
});
