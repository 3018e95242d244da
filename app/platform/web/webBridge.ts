/*
 * Implements the platform contract for a plain browser tab. GraphQL queries, logout, account
 * deletion and resent verification mails take their origin from `baseUrl`, which follows a flag:
 * the session check sets it, and a logout or a successful e-mail sign-in clears it. The project
 * registry lives in local storage, sign-in opens in a popup watched by a timer, and operations on
 * local archives reject or give a neutral answer.
 */
import { nativeEmailBody, parseNativeAuthResponse } from "../../../shared/auth/native";
import {
  deleteAccountUrl,
  graphqlEndpoint,
  logoutUrl,
  nativeAuthUrl,
  resendVerificationUrl,
} from "../../../shared/auth/urls";
import { isBareIdentifier } from "../../../shared/bareIdentifier";
import type { DownloadedProject } from "../../../shared/downloadedProject";
import { isHttpUrl, mayOpenInBrowser } from "../../../shared/url/external";
import { Listeners } from "../../lib/listeners";
import type { PlatformBridge } from "../platformBridge";
import { getLoginUrl, getPlatformOrigin } from "../platformUrl";
import { createProjectsDb, PROJECTS_KEY } from "../projectsDb";
import { createGraphqlClient } from "./graphqlClient";
import { setScreenWakeLock } from "./screenWakeLock";

const POPUP_NAME = "orbiden-login";
const POPUP_FEATURES = "width=480,height=720,menubar=no,toolbar=no,location=yes,status=no";
const POPUP_WATCH_MS = 500;

const nothing = async (): Promise<void> => {};
/**
 * Still returns an unsubscribe function, so callers can clean up without knowing that no event
 * will come.
 */
const subscribeToNothing = () => () => {};
/**
 * Being async, the function rejects when called and doesn't throw synchronously, so callers handle
 * it like any failed operation.
 */
const unsupported = (message: string) => async (): Promise<never> => {
  throw new Error(message);
};

async function readRegistry(): Promise<DownloadedProject[]> {
  try {
    // A missing key reads as an empty list, and so does a stored value that is not an array.
    const projects: unknown = JSON.parse(localStorage.getItem(PROJECTS_KEY) ?? "[]");
    return Array.isArray(projects) ? projects : [];
  } catch {
    return [];
  }
}

/** The sign-in popup; the only event it reports is that it was closed. */
function loginPopup() {
  const dismissed = new Listeners();
  let popup: Window | null = null;
  let watch: ReturnType<typeof setInterval> | undefined;

  function stopWatching(): void {
    clearInterval(watch);
    popup = null;
  }

  return {
    onDismissed: dismissed.add,
    open(url: string): void {
      // Ends the watch on an earlier popup first. The fixed window name makes the browser reuse
      // that window, and two timers would report one closing twice.
      stopWatching();
      const opened = window.open(url, POPUP_NAME, POPUP_FEATURES);
      if (opened === null) throw new Error("The sign-in window was blocked by the browser.");
      popup = opened;
      // The opener gets no event when the popup closes, so `closed` is polled. The timer stops
      // before listeners are told, so each popup is reported at most once.
      watch = setInterval(() => {
        if (!opened.closed) return;
        stopWatching();
        dismissed.notify();
      }, POPUP_WATCH_MS);
    },
    close(): void {
      const opened = popup;
      // Watching ends before the window closes, so a popup closed by the program is not reported
      // as dismissed. The reference is copied first because stopWatching clears it.
      stopWatching();
      if (opened !== null && !opened.closed) opened.close();
    },
  };
}

/** The adapter of a plain web page: no local archives, and a session that the browser's cookies carry. */
export function webBridge(): PlatformBridge {
  // Tries the page's own origin first, and switches to the production origin if only that knows the session.
  let productionFallback = false;
  const baseUrl = () => (productionFallback ? getPlatformOrigin() : "");

  // Follows the flag, since the endpoint is worked out at each request. The next two clients are
  // each tied to one origin, so a session check can ask both whatever the flag says.
  const client = createGraphqlClient(fetch, () => graphqlEndpoint(baseUrl()));
  const ownOriginClient = createGraphqlClient(fetch, () => graphqlEndpoint(""));
  const productionClient = createGraphqlClient(fetch, () => graphqlEndpoint(getPlatformOrigin()));
  const post = (url: string): Promise<Response> => fetch(url, { method: "POST", credentials: "include" });

  const popup = loginPopup();
  const registry = createProjectsDb(readRegistry, async (projects) =>
    localStorage.setItem(PROJECTS_KEY, JSON.stringify(projects)),
  );

  return {
    init: nothing,
    clearAllLocalProjectDownloads: registry.clearAllProjects,
    auth: {
      async checkSession() {
        const ownUser = await ownOriginClient.checkSession();
        const user = ownUser ?? (await productionClient.checkSession());
        // Set anew by each check: no user here but one at production turns it on, while a user
        // here, or none at either, turns it off.
        productionFallback = ownUser === null && user !== null;
        return user;
      },
      async logout() {
        // The address is built before the flag is cleared, so the request reaches the origin that
        // knew the session. A network failure does not make logout reject.
        await post(logoutUrl(baseUrl())).catch(() => {});
        productionFallback = false;
      },
      async deleteAccount(accountId) {
        // The id becomes part of the address of a destructive request, so it is checked before
        // anything is sent.
        if (!isBareIdentifier(accountId)) {
          throw new Error("Refusing an account id that is not a bare identifier");
        }
        const { ok, status } = await post(deleteAccountUrl(baseUrl(), accountId));
        if (!ok) throw new Error(`Account deletion failed: ${status}`);
      },
      // The sign-in address does not depend on the fallback flag: it is relative on localhost and
      // uses the production origin elsewhere.
      launchLogin: async (options) => popup.open(getLoginUrl({ target: options?.target })),
      closeLogin: async () => popup.close(),
      onSessionEstablished: subscribeToNothing,
      onAuthError: subscribeToNothing,
      onLoginSurfaceDismissed: popup.onDismissed,
      async nativeEmail(request) {
        let response: Response;
        try {
          response = await fetch(nativeAuthUrl("", "email", request.authType), {
            method: "POST",
            credentials: "include",
            headers: { "Content-Type": "application/json" },
            body: JSON.stringify(nativeEmailBody(request)),
          });
        } catch {
          return { ok: false, code: "network" };
        }
        // The sign-in went to the page's own origin, so after a success later requests must go
        // there too.
        if (response.ok) productionFallback = false;
        return parseNativeAuthResponse(response.status, await response.json().catch(() => null));
      },
      async resendVerification() {
        const { ok, status } = await post(resendVerificationUrl(baseUrl()));
        if (!ok) throw new Error(`Resending the verification email failed: ${status}`);
      },
      async openHostedPage(url) {
        // Leaves the current page for the hosted one, whereas openExternal opens a new tab.
        if (isHttpUrl(url)) window.location.assign(url);
      },
    },
    api: { graphql: client.graphql, probeReachable: client.probeReachable },
    files: {
      downloadProject: unsupported("File downloads are not supported in web mode"),
      downloadProjectForViewing: unsupported(
        "Temporary local project downloads are not supported in web mode",
      ),
      deleteProject: unsupported("File deletion is not supported in web mode"),
      getLocalViewerUrl: unsupported("Local viewer URLs are not supported in web mode"),
      // With no local archives there is nothing to find, so these checks answer false where the
      // file operations above reject.
      localArchiveHasUnboundVariableCustomizers: async () => false,
      localArchiveMissingSnapshotCustomizers: async () => false,
      releaseTemporaryViewerProjects: nothing,
    },
    db: {
      getDownloadedProjects: registry.getDownloadedProjects,
      upsertProject: registry.upsertProject,
      removeProject: registry.removeProject,
    },
    system: {
      async openExternal(url) {
        if (mayOpenInBrowser(url)) window.open(url, "_blank", "noopener,noreferrer");
      },
      setKeepAwake: setScreenWakeLock,
    },
  };
}
