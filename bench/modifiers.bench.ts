/*
 * Measures two modifiers: whether the time of a bevel grows in step with the number of faces, and
 * what the boolean operator costs beyond the manifold library that does the same subtraction
 * alone. Meshes and modules are prepared first, so that the timed tasks hold only the computation.
 * Both results are the time of the first task over that of the second.
 */
import loadManifold from "manifold-3d";
import { Matrix4 } from "../engine/core/math";
import { createSphere } from "../engine/geometry/builders/sphere";
import { makeMesh } from "../engine/geometry/testing/testMeshes";
import { Bevel } from "../engine/modifiers/bevel/bevel";
import { WebAssemblyModuleBoolean } from "../engine/modifiers/mesh/boolean/booleanModule";
import { BooleanOperator } from "../engine/modifiers/mesh/boolean/booleanOperator";
import { indexMesh, VERTEX_SIZE } from "../engine/modifiers/mesh/indexedMesh";
import type { Modifier } from "../engine/modifiers/modifier";
import { meshAt, wrap } from "../engine/modifiers/testing/testModifiers";
import { compareTimes } from "./support/compareTimes";

/** A closed ring with a square section, along which four sharp edges run: every face has two of them. */
function makeRing(faceCount: number) {
  // Four points make one step around the ring, so the face count has to be a multiple of four. The
  // radius grows with the steps, which keeps a step about 6.28 long at the inner edge for any
  // size.
  const steps = faceCount / 4;
  const points = Array.from({ length: faceCount }, (_, i) => {
    const angle = (2 * Math.PI * (i >> 2)) / steps;
    const radius = steps + [0, 10, 10, 0][i % 4];
    return [radius * Math.cos(angle), radius * Math.sin(angle), [0, 0, 10, 10][i % 4]] as const;
  });
  // Wraps around the ring and around the section. With 2,500 steps, step 2,500 is step 0 again,
  // and side 4 is side 0.
  const at = (step: number, side: number) => 4 * (step % steps) + (side % 4);
  const loops = points.map((_, i) => [
    at(i >> 2, i),
    at((i >> 2) + 1, i),
    at((i >> 2) + 1, i + 1),
    at(i >> 2, i + 1),
  ]);
  return makeMesh(points, loops);
}

function recompute(modifier: Modifier): () => void {
  return () => {
    // Set before each call, so that a result kept from the round before can't stand in for the
    // work.
    modifier.needsUpdate = true;
    modifier.updateResult();
  };
}

/** Two spheres with normals and UVs, of nearly the most triangles that an operator takes. */
async function getBooleanTasks(): Promise<(() => void)[]> {
  const sphere = createSphere({ radius: 50, widthSegments: 220, heightSegments: 110, createUVs: true });
  const offset = [30, 20, 10] as const;
  // Loads the module ahead, so that the first round doesn't pay for it.
  await WebAssemblyModuleBoolean.get();
  const operator = recompute(wrap(new BooleanOperator(), [meshAt(sphere, offset), meshAt(sphere)]));

  const library = await loadManifold();
  library.setup();
  const meshes = [new Matrix4(), new Matrix4().makeTranslation(...offset)].map((matrix) => {
    const { vertices, indices } = indexMesh(sphere, matrix);
    const mesh = new library.Mesh({ numProp: VERTEX_SIZE, vertProperties: vertices, triVerts: indices });
    // Joins vertices that share a position but differ in normal or UV. Without that the seams
    // would count as open edges, and the library would refuse the mesh as not manifold.
    mesh.merge();
    return mesh;
  });
  const alone = () => {
    const [a, b] = meshes.map((mesh) => new library.Manifold(mesh));
    const difference = a.subtract(b);
    // The library puts off the work of a subtraction until its result is asked for, so this call
    // is what makes it happen.
    difference.getMesh();
    // These objects live in WebAssembly memory, which the garbage collector doesn't free.
    for (const solid of [a, b, difference]) solid.delete();
  };
  return [operator, alone];
}

export async function run(report: (name: string, value: string) => void): Promise<void> {
  const compare = async (name: string, tasks: readonly (() => void)[], rounds: number) => {
    const [first, second] = await compareTimes(tasks, rounds);
    report(name, `${(first / second).toFixed(2)} (${first.toFixed(0)} ms against ${second.toFixed(0)} ms)`);
  };
  const bevelRing = (faceCount: number) => recompute(wrap(new Bevel(), meshAt(makeRing(faceCount))));

  // Four times the faces give a ratio of about 4 if the cost is linear.
  await compare("bevel 40,000 faces against 10,000", [bevelRing(40_000), bevelRing(10_000)], 3);
  await compare("boolean against the library alone", await getBooleanTasks(), 5);
}
