/*
 * Measures the work for one frame of a grid of clones and for one step of a twist on a million
 * triangles. The clone part compares two grid sizes, to show whether the cost for each clone stays
 * the same, and then estimates the memory allocated for each. The twist part runs against a plain
 * loop over an indexed mesh that applies the same formula and recomputes the normals.
 */
import { BufferAttribute, BufferGeometry, Matrix4, Vector3 } from "../engine/core/math";
import { createBox } from "../engine/geometry/builders/box";
import { GridCloner } from "../engine/modifiers/cloners/gridCloner";
import { Twist } from "../engine/modifiers/deformers/twist";
import { RenderScene } from "../engine/render/scene/renderScene";
import { BufferObject } from "../engine/scene/meshes/bufferObject";
import { compareTimes } from "./support/compareTimes";
import { makeGeometry, makeTorus } from "./support/torus";

type Report = (name: string, value: string) => void;

/** Both sides collect as many clones in a round, so that disturbances hit them alike. */
const CLONES_PER_ROUND = 80_000;

export async function run(report: Report): Promise<void> {
  await measureClones(report);
  await measureTwist(report);
}

/** Returns a function that collects one frame of a cube of clones. They move, so every frame places them anew. */
function createFrame(layers: number): () => void {
  const cloner = new GridCloner();
  // The same count goes along all three axes, so 20 layers make 8,000 clones.
  cloner.settings.count = new Vector3().setScalar(layers);
  cloner.setChild(new BufferObject(createBox({ width: 1, height: 1, depth: 1 })));
  const scene = new RenderScene();
  const options = { renderModeActive: true };
  const parentMatrix = new Matrix4();
  return () => {
    // Element 12 is the x translation of a column-major matrix.
    parentMatrix.elements[12]++;
    scene.init(options);
    cloner.collectRenderTasks(scene, parentMatrix, null);
  };
}

async function measureClones(report: Report): Promise<void> {
  const counts = [8000, 1000];
  const frames = counts.map((count) => createFrame(Math.cbrt(count)));
  const [many, few] = await compareTimes(
    frames.map((frame, side) => () => {
      // Ten frames of 8,000 clones or eighty of 1,000 both make 80,000.
      for (let done = 0; done < CLONES_PER_ROUND; done += counts[side]) frame();
    }),
    40,
  );
  // Both times cover equally many clones, so the factor 8 turns their ratio into one between
  // single frames. Linear cost gives 8.
  report("collect 8,000 clones against 1,000", ((8 * many) / few).toFixed(2));
  // A round holds ten large frames, so 50 ms for a round would be 5 ms for a frame.
  report("collect 8,000 clones", `${((many * 8000) / CLONES_PER_ROUND).toFixed(2)} ms`);

  // A few frames, so that garbage would still be there.
  (globalThis as { gc?(): void }).gc?.();
  const before = process.memoryUsage().heapUsed;
  for (let i = 0; i < 5; i++) frames[0]();
  report(
    "allocated for each clone",
    `${((process.memoryUsage().heapUsed - before) / (5 * 8000)).toFixed(1)} bytes`,
  );
}

/** One step of a slider. The peer's mesh is indexed: it moves each vertex once, where ours has six corners. */
async function measureTwist(report: Report): Promise<void> {
  const torus = makeTorus(1_000_000);
  const child = new BufferObject(makeGeometry(torus));
  child.setPosition(new Vector3(0, 0, 100));
  const twist = new Twist();
  twist.setChild(child);
  twist.resetBBox();

  // The loop reads from this untouched copy and writes to the other. Reading its own output would
  // add each turn to the one before.
  const source = new BufferAttribute(new Float32Array(torus.positions), 3);
  const moved = source.clone();
  const peer = new BufferGeometry().setAttribute("position", moved).setIndex(torus.indices);
  const point = new Vector3();
  const [ours, theirs] = await compareTimes(
    [
      () => {
        twist.settings.angle++;
        twist.updateResult();
      },
      () => {
        // Degrees become radians and are spread over 200 units of height. At 90 degrees a unit
        // turns by 0.00785, so a vertex at z = 0, lifted by 100 like our child, turns by 45
        // degrees.
        const anglePerUnit = (twist.settings.angle * Math.PI) / 180 / 200;
        for (let i = 0; i < source.count; i++) {
          const { x, y, z } = point.fromBufferAttribute(source, i);
          const cos = Math.cos(anglePerUnit * (z + 100));
          const sin = Math.sin(anglePerUnit * (z + 100));
          moved.setXYZ(i, x * cos - y * sin, x * sin + y * cos, z);
        }
        peer.computeVertexNormals();
      },
    ],
    9,
  );
  report("twist 1,000,000 triangles against three", (ours / theirs).toFixed(2));
  report("twist 1,000,000 triangles", `${ours.toFixed(0)} ms`);
}
