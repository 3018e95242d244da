import type { ViewerNavState } from "../navigation/viewerNavState";

const ENTRY_KEY = "qelt-viewer-restore";
const VALID_MS = 720 * 60_000;

/** The project to reopen when the page reloads after an XR session on a page of its own. */
export interface ViewerRestoreEntry {
  readonly projectId: string;
  readonly state: ViewerNavState;
  readonly savedAt: number;
}

export function markViewerRestore(projectId: string, state: ViewerNavState): void {
  if (!projectId) return;
  const entry: ViewerRestoreEntry = { projectId, state, savedAt: Date.now() };
  try {
    localStorage.setItem(ENTRY_KEY, JSON.stringify(entry));
  } catch (error) {
    console.warn("[viewerRestore] could not persist the viewer route", error);
  }
}

/** The entry, unless it is malformed or too old. */
export function peekViewerRestore(): ViewerRestoreEntry | null {
  try {
    const { projectId, state = {}, savedAt } = JSON.parse(localStorage.getItem(ENTRY_KEY) ?? "{}");
    if (typeof projectId !== "string" || projectId === "" || typeof savedAt !== "number") return null;
    return Date.now() - savedAt > VALID_MS ? null : { projectId, state, savedAt };
  } catch {
    return null;
  }
}

export function clearViewerRestore(): void {
  try {
    localStorage.removeItem(ENTRY_KEY);
  } catch {
    // Without storage there is no entry.
  }
}
