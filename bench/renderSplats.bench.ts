/*
 * Times the engine's depth sort of a million splats against the built-in sort of a typed array
 * with a comparator. Both take turns on the same centres and directions, and the best of five
 * rounds counts for each.
 */
import { Vector3 } from "../engine/core/math";
import { MersenneTwister } from "../engine/core/math/mersenneTwister";
import { SplatDepthSort } from "../engine/render/passes/splats/splatDepthSort";

const SPLATS = 1_000_000;
const ROUNDS = 5;

function time(job: () => void): number {
  const started = performance.now();
  job();
  return performance.now() - started;
}

export async function run(report: (name: string, value: string) => void): Promise<void> {
  const random = new MersenneTwister(1);
  // Cubing draws the coordinates towards 0, so the splats are spread unevenly: 0.5 becomes 12.5
  // and not 50.
  const centers = Float32Array.from({ length: 3 * SPLATS }, () => 100 * random.randomCoef() ** 3);
  const depthSort = new SplatDepthSort();
  depthSort.setCenters(centers);
  const order = new Uint32Array(SPLATS);
  const depths = new Float32Array(SPLATS);

  const sortBuiltIn = ({ x, y, z }: Vector3) => {
    for (let i = 0; i < SPLATS; i++) {
      depths[i] = x * centers[3 * i] + y * centers[3 * i + 1] + z * centers[3 * i + 2];
      // Starts again from 0, 1, 2 and so on, whatever the other sort left in the shared array. The
      // depths are computed here too, as part of the timed work.
      order[i] = i;
    }
    order.sort((a, b) => depths[a] - depths[b]);
  };

  let [ours, builtIn] = [Infinity, Infinity];
  for (let round = 0; round < ROUNDS; round++) {
    // Each round looks in another direction, so the depths have to be sorted anew.
    const direction = new Vector3(Math.cos(round), Math.sin(round), 0.5).normalize();
    ours = Math.min(
      ours,
      time(() => depthSort.sort(direction, order)),
    );
    builtIn = Math.min(
      builtIn,
      time(() => sortBuiltIn(direction)),
    );
  }
  report("sort 1,000,000 splats", `${ours.toFixed(1)} ms`);
  report("sort 1,000,000 splats against the built-in sort", (ours / builtIn).toFixed(2));
}
