/**
 * Environment files that every project may use and that the platform already stores, so that saves neither upload
 * nor verify them. A file without a row here is hashed and checked like any other.
 */

/** Archive path to SHA-1. */
export const sharedEnvironmentsMapping: ReadonlyMap<string, string> = new Map([
  [
    "shared/aa9b2ed5-6cd6-474f-b993-1d58246d0cdd/008f96d3-efc4-4fdc-9295-77c630df0046",
    "6805cb30a9a4c7077105d075f58ac5b321ee5aa6",
  ],
  [
    "shared/bb337537-a37c-4a37-b964-da66a1c8b218/aadad1fe-1c09-4407-8966-551d222c04ee",
    "39c2b2cb9c0a4800b0f7cab3f01062847b6e275c",
  ],
]);

/** Asset name to SHA-1. */
export const sharedAssetsMapping: ReadonlyMap<string, string> = new Map([
  ["env_autumn_crossing", "7e8f0c11ed6da563924c0278957bf912164e17d3"],
  ["env_venice_sunrise", "51aa682c815035b859ce74165e71c7ab0e8d4b90"],
  ["env_woods", "3868c2b0ed6cea42823e87d5b49a7e3941d600b7"],
]);

const KNOWN_HASHES: ReadonlySet<string> = new Set([
  ...sharedEnvironmentsMapping.values(),
  ...sharedAssetsMapping.values(),
]);

export function isKnownSharedBinaryHash(hash: string): boolean {
  return KNOWN_HASHES.has(hash);
}

export function isSha1Hash(value: string): boolean {
  return /^[0-9a-f]{40}$/.test(value);
}
