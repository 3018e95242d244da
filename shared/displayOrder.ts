interface Positioned {
  readonly ordering?: number | null;
}

/** An item's sort position, or null if it has none. */
function positionOf({ ordering }: Positioned): number | null {
  const position = Number(ordering);
  return Number.isNaN(position) ? null : position;
}

/** Sorts by position; items without one come last. */
function comparePositions(a: Positioned, b: Positioned): number {
  const [first, second] = [positionOf(a), positionOf(b)];
  if (first !== null && second !== null) return first - second;
  return Number(first === null) - Number(second === null);
}

export function sortWorkspacesForDisplay<Workspace extends Positioned & { readonly name: string }>(
  workspaces: readonly Workspace[],
): Workspace[] {
  const names = new Intl.Collator(undefined, { sensitivity: "base" }); // too slow to create at start-up
  return [...workspaces].sort((a, b) => comparePositions(a, b) || names.compare(a.name, b.name));
}

/** Folders without a position keep the order in which the platform lists them. */
export const sortFoldersForDisplay = <Folder extends Positioned>(folders: readonly Folder[]): Folder[] =>
  [...folders].sort(comparePositions);
