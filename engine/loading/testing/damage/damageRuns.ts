import { test } from "vitest";
import type { ArchiveMutator } from "./archiveMutator";
import type { Outcome } from "./useSteps";

/** `VITE_DAMAGE_RUNS=1000` makes the long run, and `VITE_DAMAGE_SEED` names its first seed. */
const { VITE_DAMAGE_RUNS, VITE_DAMAGE_SEED = 0 } = import.meta.env;
const MUTATIONS_PER_RUN = 10;

/** One test for each seed, which damages the archives in turn. A failure lists the damage. */
export function testRandomDamage(
  quickRuns: number,
  archives: readonly (() => Promise<ArchiveMutator>)[],
  use: (file: File) => Promise<Outcome>,
): void {
  const mutators: Promise<ArchiveMutator>[] = [];
  const length = Number(VITE_DAMAGE_RUNS ?? quickRuns);
  test.for(Array.from({ length }, (_, i) => Number(VITE_DAMAGE_SEED) + i))("seed %i", async (seed) => {
    const index = seed % archives.length;
    mutators[index] ??= archives[index]();
    const mutator = await mutators[index];
    const mutations = mutator.pick(seed, MUTATIONS_PER_RUN);
    await use(new File([mutator.apply(mutations)], "damaged.qelt3")).catch((cause) => {
      throw new Error(mutations.map((mutation) => mutator.describe(mutation)).join("\n"), { cause });
    });
  });
}
