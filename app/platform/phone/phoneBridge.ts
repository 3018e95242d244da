/*
 * Builds the interface through which the app reaches the platform when it runs in the phone shell,
 * joining device plugins, HTTP requests and two sign-in helpers that share one `PlatformRequests`.
 * `init` makes the projects folder, reads the network state and then listens for network changes
 * and for links, which go to the hosted sign-in. GraphQL calls and the session check pass through
 * `readGraphql`, which turns redirects, error statuses and unreadable bodies into errors; the
 * reachability probe skips it. Signing out and deleting an account both end in `forgetSession`.
 */
import { apiError } from "../../../shared/apiError";
import { parseGateProbe } from "../../../shared/auth/gateProbe";
import { readKnownUsers } from "../../../shared/auth/knownUsers";
import { fetchSessionUser } from "../../../shared/auth/session";
import {
  deleteAccountUrl,
  gateProbeUrl,
  graphqlEndpoint,
  isLoginRedirect,
  logoutUrl,
  resendVerificationUrl,
} from "../../../shared/auth/urls";
import { isBareIdentifier } from "../../../shared/bareIdentifier";
import { CONNECTIVITY_PROBE } from "../../../shared/connectivityProbe";
import { parseJson } from "../../../shared/parseJson";
import { isHttpUrl, mayOpenInBrowser } from "../../../shared/url/external";
import { Listeners } from "../../lib/listeners";
import type { PlatformBridge } from "../platformBridge";
import { getPlatformOrigin } from "../platformUrl";
import { DataFolder } from "./dataFolder";
import { HostedSignIn } from "./hostedSignIn";
import { NativeSignIn } from "./nativeSignIn";
import { PROJECTS_FOLDER, phoneFiles } from "./phoneFiles";
import { type BrowserPlugin, isAvailable, type PhoneShell, removeListeners } from "./phoneShell";
import { isSuccess, MAX_CHECK_MS, PlatformRequests, readJsonBody } from "./platformRequests";

const BROWSER_SIGN_OUT_MS = 5000;
const KNOWN_USERS_KEY = "orbiden_known_users";

/** Ends the session that the in-app browser keeps for itself, by visiting the platform's sign-out there. */
async function signOutInAppBrowser(browser: BrowserPlugin): Promise<void> {
  // Replaced by the promise's own `resolve` before the next statement runs, because a promise
  // calls its executor at once. The two events and the timer share it: the first one ends the wait
  // and later ones change nothing.
  let settle = () => {};
  const settled = new Promise<void>((resolve) => {
    settle = resolve;
  });
  // Registered before the browser opens, so that a page which loads quickly isn't missed.
  const registrations = [
    browser.addListener("browserPageLoaded", settle),
    browser.addListener("browserFinished", settle),
  ];
  // Starts before the opening, so the time that takes counts towards the limit.
  const timer = setTimeout(settle, BROWSER_SIGN_OUT_MS);
  try {
    await browser.open({ url: logoutUrl(getPlatformOrigin()), presentationStyle: "fullscreen" });
    await settled;
    await browser.close();
  } finally {
    clearTimeout(timer);
    removeListeners(registrations);
  }
}

/** The adapter inside the phone shell, which has no host process: the page does the work through plugins. */
export function phoneBridge(shell: PhoneShell): PlatformBridge {
  const plugins = shell.Plugins;
  const origin = getPlatformOrigin();
  const requests = new PlatformRequests(plugins);
  const hostedSignIn = new HostedSignIn(requests, plugins);
  const nativeSignIn = new NativeSignIn(requests, plugins);
  const networkListeners = new Listeners();
  // Assumed until `start` has asked the device, so `getSnapshot` has an answer from the beginning.
  let networkConnected = true;
  let listening = false;
  let initInFlight: Promise<void> | null = null;

  async function start(): Promise<void> {
    await new DataFolder(shell).makeFolder(PROJECTS_FOLDER);
    networkConnected = (await plugins.Network.getStatus()).connected;
    // A repeated `init` refreshes the folder and the network state but must not register the
    // listeners twice. If an earlier step throws, the flag stays false and the next `init` tries
    // again.
    if (listening) return;
    plugins.Network.addListener("networkStatusChange", ({ connected }) => {
      // Set before notifying, since subscribers read the new value through `getSnapshot`.
      networkConnected = connected;
      networkListeners.notify();
    });
    plugins.App.addListener("appUrlOpen", ({ url }) => void hostedSignIn.openPlatformLink(url));
    listening = true;
  }

  const postGraphql = (query: string, variables?: Readonly<Record<string, unknown>>, limitMs?: number) =>
    requests.post(graphqlEndpoint(origin), { query, variables }, limitMs);

  async function readGraphql(...request: Parameters<typeof postGraphql>): Promise<object> {
    const { status, data, url } = await postGraphql(...request);
    const body = readJsonBody(data);
    // By now the redirects have been followed, so an ended session shows only in the final
    // address. This comes before the other checks because the sign-in page can arrive with a
    // success status and would then be reported as an empty payload.
    if (url && isLoginRedirect(origin, url)) throw apiError(302, true);
    // The second argument tells whether the body looks like HTML: text whose first character after
    // any blanks is "<". It is true for " <html>" and false for '{"data":1}' or a parsed object.
    if (!isSuccess(status)) throw apiError(status, typeof data === "string" && /^\s*</.test(data), body);
    if (body === null) throw new Error("API error: empty GraphQL payload");
    return body;
  }

  /** Clears the session from all of the device's stores, continuing past failures. */
  async function forgetSession(): Promise<void> {
    await signOutInAppBrowser(plugins.Browser).catch(() => {});
    await plugins.AuthCookies.clearOrbiden().catch(() => {});
    if (await isAvailable(plugins.GoogleSignIn)) await plugins.GoogleSignIn.signOut().catch(() => {});
    // Both are held in memory. Left there, the ticket could serve the next person's sign-up, and a
    // late listener would be told of a session that is over.
    nativeSignIn.forgetTicket();
    hostedSignIn.forgetConfirmation();
  }

  return {
    init() {
      // Calls that overlap share one promise. It is dropped on success and on failure, so a later
      // call runs `start` again.
      initInFlight ??= start().finally(() => {
        initInFlight = null;
      });
      return initInFlight;
    },
    auth: {
      // A failed query, be it a timeout or an ended session, reaches `fetchSessionUser` as null
      // instead of an exception.
      checkSession: () =>
        fetchSessionUser((query) => readGraphql(query, undefined, MAX_CHECK_MS).catch(() => null)),
      async logout() {
        // Comes before the cookies are cleared, as the server knows the session by them. A failure
        // is ignored, so that signing out works offline too.
        await requests.postOnly(logoutUrl(origin), {}, MAX_CHECK_MS).catch(() => {});
        await forgetSession();
      },
      async deleteAccount(accountId) {
        if (!isBareIdentifier(accountId)) {
          throw new Error("Refusing an account id that is not a bare identifier");
        }
        const { status } = await requests.postOnly(deleteAccountUrl(origin, accountId), {});
        // Unlike in `logout`, a failure is passed on and the session kept, because the account
        // still exists.
        if (!isSuccess(status)) throw new Error(`Account deletion failed: ${status}`);
        await forgetSession();
      },
      launchLogin: (options) => hostedSignIn.launch(options?.target),
      closeLogin: () => hostedSignIn.close(),
      onSessionEstablished: hostedSignIn.onSessionEstablished,
      onAuthError: hostedSignIn.authError.add,
      onLoginSurfaceDismissed: hostedSignIn.surfaceDismissed.add,
      nativeEmail: (request) => nativeSignIn.email(request),
      nativeApple: (request) => nativeSignIn.apple(request),
      nativeGoogle: (request) => nativeSignIn.google(request),
      async checkGate() {
        try {
          const { status, headers } = await requests.head(gateProbeUrl(origin));
          // The lookup is case-sensitive, so both spellings of the header are tried.
          const location = headers.location ?? headers.Location;
          return parseGateProbe({ status, location: typeof location === "string" ? location : null }, origin);
        } catch {
          // A gate that can't be asked doesn't block, or a lost connection would shut the user
          // out.
          return { blocked: false };
        }
      },
      async resendVerification() {
        const { status } = await requests.post(resendVerificationUrl(origin), {});
        if (!isSuccess(status)) throw new Error(`Resending the verification email failed: ${status}`);
      },
      async openHostedPage(url) {
        // Other schemes are ignored without an error.
        if (isHttpUrl(url)) await plugins.Browser.open({ url, presentationStyle: "fullscreen" });
      },
      async requestSavedPassword() {
        if (!(await isAvailable(plugins.SavedCredentials))) return null;
        try {
          const { username, password } = await plugins.SavedCredentials.getPassword();
          // Empty text counts as absent: "ada" with an empty password gives null.
          return username && password ? { username, password } : null;
        } catch {
          return null;
        }
      },
      async savePassword(credential) {
        if (!(await isAvailable(plugins.SavedCredentials))) return;
        await plugins.SavedCredentials.savePassword(credential).catch(() => {});
      },
    },
    api: {
      graphql: (query, variables) => readGraphql(query, variables),
      // Any response means reachable, even a 503. Both outcomes are mapped, so the promise doesn't
      // reject.
      probeReachable: () =>
        postGraphql(CONNECTIVITY_PROBE, undefined, MAX_CHECK_MS).then(
          () => true,
          () => false,
        ),
    },
    ...phoneFiles(shell),
    system: {
      async openExternal(url) {
        if (mayOpenInBrowser(url)) await plugins.Browser.open({ url });
      },
      async setKeepAwake(enabled) {
        await plugins.FullScreen.setKeepAwake({ enabled }).catch(() => {});
      },
    },
    knownUsers: {
      async read() {
        const { value } = await plugins.Preferences.get({ key: KNOWN_USERS_KEY });
        // null means that nothing was stored yet; damaged text gives an empty object instead.
        return value === null ? null : readKnownUsers(parseJson(value));
      },
      write: (users) => plugins.Preferences.set({ key: KNOWN_USERS_KEY, value: JSON.stringify(users) }),
    },
    networkStatus: { subscribe: networkListeners.add, getSnapshot: () => networkConnected },
  };
}
