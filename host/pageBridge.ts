/*
 * Gives the page an object on `window` through which it reaches the host. Requests leave as a
 * group name, a method name and the arguments through `channel.call`, and the page gets back what
 * that call returns. Events travel the other way: the page hands in a callback, `channel.on`
 * registers it, and the page receives an `Unsubscribe`. Separately, a mutation observer watches
 * the document and tells the host once that the splash screen has given way to a real screen.
 */
import type { CallbackError } from "../shared/auth/urls";
import type { DesktopApi, Unsubscribe } from "../shared/desktopApi";
import type { PageChannel } from "./shell/hostShell";

/** The events that the host pushes to the page. */
export interface BridgeEvents {
  sessionEstablished: undefined;
  authError: CallbackError;
  fullscreenChanged: boolean;
  maximizedChanged: boolean;
  /** The URL that no browser was found for. */
  browserMissing: string;
  /** The name of the folder, or null if the file was not saved. */
  fileSaved: string | null;
}

/**
 * Defines `desktopApi`. Runs in the page before its own scripts, as the shell's `preload`: only this function's
 * source is injected.
 */
export function exposeDesktopApi(channel: PageChannel): void {
  // Ties the callback's parameter to the event's entry in `BridgeEvents`. It has to stay inside
  // `exposeDesktopApi`: a helper at module level would be undefined in the page.
  const on = <Event extends keyof BridgeEvents>(
    event: Event,
    callback: (value: BridgeEvents[Event]) => void,
  ): Unsubscribe => channel.on(event, callback);

  // The strings, not the member names, are what is sent to the host, so renaming a member alone
  // leaves the message as it was.
  const desktopApi: DesktopApi = {
    platform: channel.platform,
    hasSystemTitleBar: channel.hasSystemTitleBar,
    auth: {
      checkSession: () => channel.call("auth", "checkSession"),
      logout: () => channel.call("auth", "logout"),
      deleteAccount: (accountId) => channel.call("auth", "deleteAccount", accountId),
      openSystemBrowser: (target) => channel.call("auth", "openSystemBrowser", target),
      nativeEmail: (request) => channel.call("auth", "nativeEmail", request),
      checkGate: () => channel.call("auth", "checkGate"),
      resendVerification: () => channel.call("auth", "resendVerification"),
      openHostedPage: (url) => channel.call("auth", "openHostedPage", url),
      // The wrapper keeps the event's `undefined` value from reaching a callback that takes no
      // argument.
      onSessionEstablished: (callback) => on("sessionEstablished", () => callback()),
      onAuthError: (callback) => on("authError", callback),
    },
    api: {
      graphql: (query, variables) => channel.call("api", "graphql", query, variables),
      probeReachable: () => channel.call("api", "probeReachable"),
    },
    files: {
      downloadProject: (projectId, url) => channel.call("files", "downloadProject", projectId, url),
      fetchProjectBuffer: (url) => channel.call("files", "fetchProjectBuffer", url),
      cancelProjectBuffer: () => channel.call("files", "cancelProjectBuffer"),
      deleteProject: (projectId, storedPath) => channel.call("files", "deleteProject", projectId, storedPath),
      readLocalProjectBase64ByViewerUrl: (viewerUrl) =>
        channel.call("files", "readLocalProjectBase64ByViewerUrl", viewerUrl),
      localArchiveHasUnboundVariableCustomizers: (storedPath) =>
        channel.call("files", "localArchiveHasUnboundVariableCustomizers", storedPath),
      localArchiveMissingSnapshotCustomizers: (storedPath, snapshotUrls) =>
        channel.call("files", "localArchiveMissingSnapshotCustomizers", storedPath, snapshotUrls),
      clearAllLocalDownloads: () => channel.call("files", "clearAllLocalDownloads"),
    },
    system: {
      openExternal: (url) => channel.call("system", "openExternal", url),
      setKeepAwake: (enabled) => channel.call("system", "setKeepAwake", enabled),
      onBrowserMissing: (callback) => on("browserMissing", callback),
      onFileSaved: (callback) => on("fileSaved", callback),
    },
    db: {
      getAll: () => channel.call("db", "getAll"),
      upsert: (project) => channel.call("db", "upsert", project),
      remove: (projectId) => channel.call("db", "remove", projectId),
      getKnownUsers: () => channel.call("db", "getKnownUsers"),
      setKnownUsers: (users) => channel.call("db", "setKnownUsers", users),
    },
    viewer: {
      setFullscreen: (enabled) => channel.call("viewer", "setFullscreen", enabled),
      getFullscreen: () => channel.call("viewer", "getFullscreen"),
      onFullscreenChanged: (callback) => on("fullscreenChanged", callback),
    },
    windowControls: {
      minimize: () => channel.call("windowControls", "minimize"),
      toggleMaximize: () => channel.call("windowControls", "toggleMaximize"),
      close: () => channel.call("windowControls", "close"),
      isMaximized: () => channel.call("windowControls", "isMaximized"),
      onMaximizedChanged: (callback) => on("maximizedChanged", callback),
    },
  };
  // `writable` and `configurable` default to false, so page scripts can read and list `desktopApi`
  // but can't replace or delete it.
  Object.defineProperty(window, "desktopApi", { value: desktopApi, enumerable: true });

  // The page shows a splash screen until its first screen is drawn.
  let wasCovered = false;
  // Reacts to the change from covered to uncovered, because early batches may find no splash
  // screen simply for want of elements. Example: nothing there gives false, `#app-loader` added
  // gives true, its removal gives false, and only then is `firstScreen` sent.
  const observer = new MutationObserver(() => {
    // Going from `#app-loader` to a busy child of `#root` within one batch keeps this true, so it
    // doesn't pass for the first screen.
    const isCovered = document.querySelector("#app-loader, #root > [aria-busy]") !== null;
    if (wasCovered && !isCovered) {
      // Ends the watch before reporting, so a later busy state can't cause a second report.
      observer.disconnect();
      channel.call("startUp", "firstScreen");
    }
    wasCovered = isCovered;
  });
  // `document` exists from the start, whereas `#root` may not be parsed yet.
  observer.observe(document, { childList: true, subtree: true });
}
