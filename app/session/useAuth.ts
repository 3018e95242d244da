import { type QueryClient, useQueryClient } from "@tanstack/react-query";
import { useMemo } from "react";
import { isSignedOutError } from "../../shared/apiError";
import type { AuthUser } from "../../shared/auth/knownUsers";
import { isSignedOut, MINIMAL_SESSION_USER_QUERY, type SessionUser } from "../../shared/auth/session";
import { cancelDownloads } from "../downloads/cancelDownloads";
import { useReportReachable } from "../platform/connection";
import type { PlatformBridge } from "../platform/platformBridge";
import { usePlatform } from "../platform/usePlatform";
import { openKnownUsers, readAuthSnapshot } from "./authSnapshot";
import { useAuthStore } from "./authStore";
import { adoptFormerOwner, claimDownloads, setDownloadsOwner } from "./downloadsOwner";
import { type Gate, pendingGate } from "./gates";

export type SessionCheck =
  /** No session, or no response. */
  | { readonly status: "none" }
  | { readonly status: "gated"; readonly session: SessionUser; readonly gate: Gate }
  /** The platform requires a visit to a hosted page. */
  | { readonly status: "blocked"; readonly session: SessionUser; readonly url: string }
  | { readonly status: "authenticated"; readonly user: AuthUser };

/** "deferred": the platform couldn't be asked, so the current user stays signed in. */
export type SessionVerdict = "valid" | "invalid" | "deferred";

interface Connection {
  readonly isOnline: boolean;
}

const NO_SESSION: SessionCheck = { status: "none" };

/** Users who have passed the hosted gate since the page loaded; it isn't probed for them again. */
const gateClearedUserIds = new Set<string>();
/** Counts sign-outs, so that a check that began before one can't sign its user in again. */
let signOuts = 0;

async function fetchSession({ auth }: PlatformBridge): Promise<SessionCheck> {
  const session = await auth.checkSession();
  if (!session?.id) return NO_SESSION;
  const gate = pendingGate(session);
  if (gate !== null) return { status: "gated", session, gate };
  const { id, username, picture } = session;
  if (auth.checkGate && !gateClearedUserIds.has(id)) {
    const probe = await auth.checkGate();
    if (probe.blocked) return { status: "blocked", session, url: probe.url };
  }
  return { status: "authenticated", user: { id, username, picture } };
}

/** Whether the platform confirms that nobody is signed in. A lookup that fails for any other reason doesn't. */
async function isSessionOver({ api }: PlatformBridge): Promise<boolean> {
  const isOver = api.graphql(MINIMAL_SESSION_USER_QUERY).then(isSignedOut, isSignedOutError);
  return (await api.probeReachable().catch(() => false)) && isOver; // the probe gives up first
}

/** The operations that check and end the user's session; each writes its outcome to the store. */
export function createAuth(
  platform: PlatformBridge,
  queryClient: QueryClient,
  reportReachable: (isReachable: boolean) => void,
) {
  const { setUser, setPendingSession, bootstrapOfflineAuth, clearAuth, setLoading } = useAuthStore.getState();

  async function checkSession(): Promise<SessionCheck> {
    const signOutsBefore = signOuts;
    const check = await fetchSession(platform).catch(() => NO_SESSION);
    if (check.status !== "none") reportReachable(true); // before the first screen chooses by it what to show
    if (check.status === "authenticated" && signOuts === signOutsBefore)
      await claimDownloads(check.user.id, clearLocalData);
    if (signOuts !== signOutsBefore) return NO_SESSION;
    if (check.status === "gated") setPendingSession(check.session);
    if (check.status === "blocked") setPendingSession(check.session, check.url);
    if (check.status === "authenticated") {
      gateClearedUserIds.add(check.user.id);
      setUser(check.user);
    }
    return check;
  }

  /** Resolves to false if the downloads could not be removed: the next check or sign-in tries again. */
  async function clearLocalData(): Promise<boolean> {
    cancelDownloads(queryClient);
    const isCleared = await platform.clearAllLocalProjectDownloads().then(
      () => true,
      () => false,
    );
    if (isCleared) await setDownloadsOwner(undefined);
    queryClient.removeQueries(); // the platform may tell the next user something else
    return isCleared;
  }

  async function revalidateSession({ isOnline }: Connection): Promise<SessionVerdict> {
    if (!isOnline) return "deferred";
    const { user } = useAuthStore.getState();
    // Together, or a network that never answers would hold up the start for the time of both.
    const isReachable = platform.api.probeReachable().catch(() => false);
    const { status } = await checkSession();
    if (status === "authenticated") return "valid";
    if (status === "none" && !(await isReachable)) {
      reportReachable(false);
      return "deferred";
    }
    if (status === "none" && !(await isSessionOver(platform))) return "deferred";
    if (useAuthStore.getState().user !== user) return "deferred"; // a newer check has signed somebody in
    adoptFormerOwner();
    // Later checks find nobody to sign out, and leave the notice of the ended session.
    if (user !== null || readAuthSnapshot() !== null) clearAuth(true);
    return "invalid";
  }

  return {
    checkSession,
    revalidateSession,

    /** The page's first session check. If the platform is unreachable, the last user is signed in. */
    async initSession(connection: Connection): Promise<AuthUser | null> {
      await openKnownUsers(platform);
      const verdict = await revalidateSession(connection);
      if (verdict === "deferred" && bootstrapOfflineAuth() === null) {
        adoptFormerOwner();
        clearAuth();
      }
      setLoading(false);
      return useAuthStore.getState().user;
    },

    async logout(): Promise<void> {
      await clearLocalData();
      await platform.auth.logout();
      signOuts++;
      clearAuth();
      setPendingSession(null);
      gateClearedUserIds.clear();
    },

    async deleteAccount(): Promise<void> {
      const { user } = useAuthStore.getState();
      if (user === null) throw new Error("Cannot delete account without a signed-in user");
      await platform.auth.deleteAccount(user.id);
      signOuts++;
      await clearLocalData();
      clearAuth();
    },
  };
}

export function useAuth() {
  const platform = usePlatform();
  const queryClient = useQueryClient();
  const reportReachable = useReportReachable();
  return useMemo(
    () => createAuth(platform, queryClient, reportReachable),
    [platform, queryClient, reportReachable],
  );
}
