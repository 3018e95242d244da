import type { SessionUser } from "../../shared/auth/session";

/** The stored fields of the signed-in user. */
export type AuthUser = Pick<SessionUser, "id" | "username" | "picture">;

const SNAPSHOT_KEY = "orbiden_auth_snapshot";
const OWNER_KEY = "orbiden_downloads_owner";

/** The last signed-in user, who may use the app while the platform is unreachable. Holds no secret. */
export function readAuthSnapshot(): AuthUser | null {
  try {
    const { user, isAuthenticated } = JSON.parse(localStorage.getItem(SNAPSHOT_KEY) ?? "{}");
    if (isAuthenticated !== true || !user.id) return null;
    return { id: user.id, username: user.username, picture: user.picture };
  } catch {
    return null;
  }
}

/** Stores or clears the user. Without storage the app still works, but not offline. */
export function writeAuthSnapshot(user: AuthUser | null): void {
  try {
    if (user?.id) {
      const { id, username, picture } = user;
      const snapshot = { user: { id, username, picture }, isAuthenticated: true };
      localStorage.setItem(SNAPSHOT_KEY, JSON.stringify(snapshot));
    } else localStorage.removeItem(SNAPSHOT_KEY);
  } catch {
    // storage is full or blocked
  }
}

/** The id of the user whose downloads this device keeps, also after the session has expired. */
export function readDownloadsOwner(): string | null {
  try {
    return localStorage.getItem(OWNER_KEY);
  } catch {
    return null;
  }
}

export function writeDownloadsOwner(userId: string | null): void {
  try {
    if (userId === null) localStorage.removeItem(OWNER_KEY);
    else localStorage.setItem(OWNER_KEY, userId);
  } catch {
    // storage is full or blocked
  }
}
