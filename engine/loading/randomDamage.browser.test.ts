/*
 * Damages archives at random in a real browser and has useInViewer try each one. The archives are
 * the sample projects and one built with every kind of node, and console warnings and errors are
 * silenced meanwhile.
 */
import { afterEach, beforeEach, describe, vi } from "vitest";
import { ArchiveMutator } from "./testing/damage/archiveMutator";
import { testRandomDamage } from "./testing/damage/damageRuns";
import { useInViewer } from "./testing/damage/useInViewer";
import { buildEveryKind } from "./testing/everyKind";

const SAMPLES = import.meta.glob<string>("../../localPlatform/sample/projects/*.qelt3", {
  query: "?url",
  import: "default",
  eager: true,
});

const getEveryKind = async () => new ArchiveMutator(await buildEveryKind().pack());
const getSample = async (url: string) =>
  new ArchiveMutator(new Uint8Array(await (await fetch(url)).arrayBuffer()));

beforeEach(() => {
  for (const method of ["warn", "error"] as const) vi.spyOn(console, method).mockImplementation(() => {});
});
afterEach(() => vi.restoreAllMocks());

describe("a viewer refuses a damaged archive with a message, or draws, saves and exports it", () => {
  // Each sample is paired with the built archive, so three samples give six entries.
  const archives = Object.values(SAMPLES).flatMap((url) => [getEveryKind, () => getSample(url)]);
  testRandomDamage(2, archives, useInViewer);
});
