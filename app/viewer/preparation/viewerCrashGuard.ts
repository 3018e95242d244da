import { isIosPhoneShell } from "../../platform/shellKind";

/**
 * Counts, across app restarts, the attempts at a project that its page didn't survive, so that one that crashes or
 * hangs the page isn't loaded forever.
 */

const KEY_PREFIX = "qelt-native-viewer-guard:";
const WINDOW_MS = 120_000;
const ATTEMPT_LIMIT = 3;

export const getCrashGuardMessage = (): string =>
  `This project crashed the ${isIosPhoneShell() ? "iOS viewer" : "viewer"} multiple times in a row. It may be too heavy or contain invalid data.`;

interface Attempts {
  readonly count: number;
  readonly firstAttemptAt: number;
}

/** The attempts of the current time window; none when the record is absent, unreadable or expired. */
export function readViewerCrashGuard(projectId: string): Attempts {
  const now = Date.now();
  try {
    const stored = JSON.parse(localStorage.getItem(KEY_PREFIX + projectId) ?? "{}");
    const count = typeof stored.count === "number" ? stored.count : 0;
    const firstAttemptAt = typeof stored.firstAttemptAt === "number" ? stored.firstAttemptAt : now;
    if (now - firstAttemptAt <= WINDOW_MS) return { count, firstAttemptAt };
  } catch {
    // An unreadable record counts as none.
  }
  return { count: 0, firstAttemptAt: now };
}

export const isViewerCrashGuardBlocked = (projectId: string): boolean =>
  readViewerCrashGuard(projectId).count >= ATTEMPT_LIMIT;

export function recordViewerCrashGuardAttempt(projectId: string): { count: number; isBlocked: boolean } {
  const now = Date.now();
  const before = readViewerCrashGuard(projectId);
  const count = before.count + 1;
  const record = {
    count,
    firstAttemptAt: before.count === 0 ? now : before.firstAttemptAt,
    lastAttemptAt: now,
  };
  try {
    localStorage.setItem(KEY_PREFIX + projectId, JSON.stringify(record));
  } catch {
    // Without storage the project just loads.
  }
  return { count, isBlocked: count >= ATTEMPT_LIMIT };
}

export function clearViewerCrashGuard(projectId: string): void {
  try {
    localStorage.removeItem(KEY_PREFIX + projectId);
  } catch {
    // Without storage there is no record.
  }
}
