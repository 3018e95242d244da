import { create } from "zustand";
import type { AuthUser } from "../../shared/auth/knownUsers";
import type { SessionUser } from "../../shared/auth/session";
import { readAuthSnapshot, writeAuthSnapshot } from "./authSnapshot";

interface AuthStore {
  readonly user: AuthUser | null;
  /** The app's screens may be shown. */
  readonly isAuthenticated: boolean;
  /** The first session check hasn't finished. */
  readonly isLoading: boolean;
  /** The last user didn't sign out: the platform has ended the session. */
  readonly hasExpired: boolean;
  /** A session of the platform that is held at a gate. */
  readonly pendingSession: SessionUser | null;
  /** The hosted page that the user must visit to pass the gate. */
  readonly hostedGateUrl: string | null;
  setUser(user: AuthUser): void;
  setPendingSession(session: SessionUser | null, url?: string): void;
  /** Signs in the last user without asking the platform; null when there is none. */
  bootstrapOfflineAuth(): AuthUser | null;
  clearAuth(hasExpired?: boolean): void;
  setLoading(isLoading: boolean): void;
}

/** The signed-in user, or the session that is held at a gate. */
export const useAuthStore = create<AuthStore>((set) => ({
  user: null,
  isAuthenticated: false,
  isLoading: true,
  hasExpired: false,
  pendingSession: null,
  hostedGateUrl: null,
  setUser(user) {
    writeAuthSnapshot(user);
    set({ user, isAuthenticated: true, pendingSession: null, hostedGateUrl: null });
  },
  setPendingSession: (pendingSession, url) =>
    set({ pendingSession, hostedGateUrl: (pendingSession && url) ?? null }),
  bootstrapOfflineAuth() {
    const user = readAuthSnapshot();
    if (user) set({ user, isAuthenticated: true });
    return user;
  },
  clearAuth(hasExpired = false) {
    writeAuthSnapshot(null);
    set({ user: null, isAuthenticated: false, hasExpired });
  },
  setLoading: (isLoading) => set({ isLoading }),
}));
