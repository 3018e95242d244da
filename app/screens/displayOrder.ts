import type { Folder, Workspace } from "./queries";

/** An item's place, or null when it has none. */
function placeOf({ ordering }: Folder): number | null {
  const place = ordering === undefined ? Number.NaN : Number(ordering);
  return Number.isNaN(place) ? null : place;
}

/** Items with a place come first, by it. */
function comparePlaces(a: Folder, b: Folder): number {
  const [first, second] = [placeOf(a), placeOf(b)];
  if (first !== null && second !== null) return first - second;
  return Number(first === null) - Number(second === null);
}

export function sortWorkspacesForDisplay(workspaces: readonly Workspace[]): Workspace[] {
  const names = new Intl.Collator(undefined, { sensitivity: "base" }); // too slow to make at start-up
  return [...workspaces].sort((a, b) => comparePlaces(a, b) || names.compare(a.name, b.name));
}

/** Folders without a place keep the order in which the platform lists them. */
export const sortFoldersForDisplay = (folders: readonly Folder[]): Folder[] =>
  [...folders].sort(comparePlaces);
