/*
 * Connects the requests of the page with the host's services. `bridgeHandlers` builds a table of
 * closures over the services, grouped as in `DesktopApi`, and `dispatchCall` finds an entry in
 * such a table by two names and calls it. The table keeps no state of its own; that stays in the
 * services. Many entries are async only so that a synchronous service call also returns a promise,
 * and a throw becomes a rejection.
 */
import type { DesktopApi } from "../shared/desktopApi";
import { isHttpUrl } from "../shared/url/external";
import type { AuthCallback } from "./authCallback";
import type { ExternalUrls } from "./externalUrls";
import type { KeepAwake } from "./keepAwake";
import type { MainWindow } from "./mainWindow";
import type { PlatformApi } from "./services/api";
import type { SignInService } from "./services/auth";
import type { DownloadedRegistry } from "./services/database";
import type { ProjectFiles } from "./services/files";
import type { KnownUsersFile } from "./services/knownUsers";
import { getSyncedDownloadedProjects } from "./services/syncDownloadedRegistry";

type Groups = Omit<DesktopApi, "platform" | "hasSystemTitleBar">;

/** One function for each request that the page's bridge object can send. */
export type BridgeHandlers = {
  /**
   * Names that begin with `on` are left out, so the table needs no entry for them. The pattern
   * would also drop a request with a name such as `once`.
   */
  readonly [Group in keyof Groups]: Omit<Groups[Group], `on${string}`>;
};

/** Dispatches one call of the page. Only own properties of the handlers can be called. */
export async function dispatchCall(
  handlers: object,
  group: string,
  method: string,
  args: readonly unknown[],
): Promise<unknown> {
  // Reading the descriptor skips inherited names, so `constructor` or `toString` finds nothing,
  // and a getter yields undefined without being run.
  const own = (owner: object, name: string) => Object.getOwnPropertyDescriptor(owner, name)?.value;
  // An unknown group falls back to an empty object and so ends in the same error as an unknown
  // method.
  const operation = own(own(handlers, group) ?? {}, method);
  if (!operation) throw new Error(`The host has no operation ${group}.${method}`);
  // The function is called without its group as `this`, so a handler must not depend on `this`.
  return operation(...args);
}

export interface BridgeServices {
  readonly mainWindow: MainWindow;
  readonly keepAwake: KeepAwake;
  readonly signIn: SignInService;
  readonly authCallback: AuthCallback;
  readonly api: PlatformApi;
  readonly files: ProjectFiles;
  readonly registry: DownloadedRegistry;
  readonly knownUsers: KnownUsersFile;
  readonly externalUrls: ExternalUrls;
}

export function bridgeHandlers(services: BridgeServices): BridgeHandlers {
  const { externalUrls, mainWindow, keepAwake, signIn, authCallback, api, files, registry, knownUsers } =
    services;
  return {
    auth: {
      checkSession: () => signIn.checkSession(),
      logout: () => signIn.logout(),
      deleteAccount: (accountId) => signIn.deleteAccount(accountId),
      openSystemBrowser: (target) => authCallback.openSystemBrowser(target),
      nativeEmail: (request) => signIn.nativeEmailAuth(request),
      checkGate: () => signIn.checkGate(),
      resendVerification: () => signIn.resendVerification(),
      openHostedPage: async (url) => {
        // Any other URL is dropped silently: the call still resolves.
        if (isHttpUrl(url)) await externalUrls.openExternalUrl(url);
      },
    },
    api: {
      graphql: (query, variables) => api.graphqlRequest(query, variables),
      probeReachable: () => api.probeReachable(),
    },
    files: {
      downloadProject: (projectId, url) => files.downloadProject(projectId, url),
      fetchProjectBuffer: (url) => files.fetchProjectBuffer(url),
      cancelProjectBuffer: async () => files.cancelProjectBuffer(),
      deleteProject: (projectId, storedPath) => files.deleteProject(projectId, storedPath),
      readLocalProjectBase64ByViewerUrl: (viewerUrl) => files.readLocalProjectBase64ByViewerUrl(viewerUrl),
      localArchiveHasUnboundVariableCustomizers: (storedPath) =>
        files.localArchiveHasUnboundVariableCustomizers(storedPath),
      localArchiveMissingSnapshotCustomizers: (storedPath, snapshotUrls) =>
        files.localArchiveMissingSnapshotCustomizers(storedPath, snapshotUrls),
      clearAllLocalDownloads: async () => {
        // Downloads are cancelled before the files are removed, so that a running one is told to
        // stop first. The registry comes last: if the removal throws, its entries stay.
        files.cancelDownloads();
        files.removeAllProjectFilesInDirectory();
        registry.clearAll();
      },
    },
    system: {
      openExternal: (url) => externalUrls.openExternalUrl(url),
      // Repeated requests to stay awake share one blocker, so a single `false` ends them all.
      setKeepAwake: async (enabled) => keepAwake.set(enabled),
    },
    db: {
      getAll: async () => getSyncedDownloadedProjects(registry, files),
      upsert: async (project) => registry.upsert(project),
      remove: async (projectId) => registry.remove(projectId),
      getKnownUsers: async () => knownUsers.read(),
      setKnownUsers: async (users) => knownUsers.write(users),
    },
    viewer: {
      setFullscreen: (enabled) => mainWindow.requestFullScreen(enabled),
      // Without a window the answer is false, not an error.
      getFullscreen: async () => mainWindow.current?.isFullScreen() ?? false,
    },
    windowControls: {
      minimize: async () => mainWindow.current?.minimize(),
      toggleMaximize: async () => {
        const window = mainWindow.current;
        // With no window the condition is undefined, and the else branch then does nothing either.
        if (window?.isMaximized()) window.unmaximize();
        else window?.maximize();
      },
      close: async () => mainWindow.current?.close(),
      isMaximized: async () => mainWindow.current?.isMaximized() ?? false,
    },
  };
}
