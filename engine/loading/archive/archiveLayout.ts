/** How the names of an archive's entries begin. */
export const Prefix = { BINARY: "binaries/", NODE: "nodes/", SHARED: "shared" } as const;

/** The form of an archive's node entries: "qelt3", "qeltexport" and "project" files, in this order. */
export const LoadType = { REPO: 0, LEGACY_LOCAL_2: 1, LEGACY_LOCAL_1: 2 } as const;
export type LoadType = (typeof LoadType)[keyof typeof LoadType];

/** The project that a binary named "shared:<project>:<file>" was taken from; null for other binaries. */
export function getSharedProjectId(binaryName: string): string | null {
  const [prefix, projectId] = binaryName.split(":");
  return prefix === Prefix.SHARED ? (projectId ?? null) : null;
}
