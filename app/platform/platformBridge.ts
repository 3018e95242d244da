import type { GateProbeResult } from "../../shared/auth/gateProbe";
import type { KnownUsers } from "../../shared/auth/knownUsers";
import type { NativeAuthRequest, NativeAuthResult } from "../../shared/auth/native";
import type { SessionUser } from "../../shared/auth/session";
import type { CallbackError, LoginTarget } from "../../shared/auth/urls";
import type { DesktopApi, Unsubscribe } from "../../shared/desktopApi";
import type { DownloadedProject } from "../../shared/downloadedProject";

export interface SavedCredential {
  readonly username: string;
  readonly password: string;
}

/** Sends one GraphQL document and returns the parsed body, GraphQL errors included. */
export type GraphqlRequest = (
  query: string,
  variables?: Readonly<Record<string, unknown>>,
) => Promise<unknown>;

export type SocialAuthRequest = Omit<NativeAuthRequest, "email" | "password">;

/**
 * Everything that differs between the desktop, a phone and a plain browser. One adapter implements it in each; it
 * is chosen when the page starts. Unsupported members are absent, not stubbed: callers test for them.
 */
export interface PlatformBridge {
  /** Must resolve before anything else is called. */
  init(): Promise<void>;
  /** Deletes every stored archive and empties the registry. */
  clearAllLocalProjectDownloads(): Promise<void>;

  readonly auth: {
    /** Null when nobody is signed in or the platform can't be reached. */
    checkSession(): Promise<SessionUser | null>;
    logout(): Promise<void>;
    deleteAccount(accountId: string): Promise<void>;
    launchLogin(options?: { readonly target?: LoginTarget }): Promise<void>;
    closeLogin(): Promise<void>;
    /** Calls back with `true` after a link that confirms an e-mail address, which may leave nobody signed in. */
    onSessionEstablished(callback: (isUncertain?: boolean) => void): Unsubscribe;
    onAuthError(callback: (code: CallbackError) => void): Unsubscribe;
    onLoginSurfaceDismissed(callback: () => void): Unsubscribe;
    nativeEmail?(request: NativeAuthRequest): Promise<NativeAuthResult>;
    nativeApple?(request: SocialAuthRequest): Promise<NativeAuthResult>;
    nativeGoogle?(request: SocialAuthRequest): Promise<NativeAuthResult>;
    checkGate?(): Promise<GateProbeResult>;
    resendVerification(): Promise<void>;
    openHostedPage(url: string): Promise<void>;
    requestSavedPassword?(): Promise<SavedCredential | null>;
    savePassword?(credential: SavedCredential): Promise<void>;
  };

  readonly api: {
    readonly graphql: GraphqlRequest;
    /** Whether the platform responds at all, whatever the status. */
    probeReachable(): Promise<boolean>;
  };

  readonly files: {
    /** Stores the archive and returns its path, kept as the record's `localFilePath`. */
    downloadProject(projectId: string, url: string): Promise<string>;
    /** Returns a temporary URL from which the viewer reads the archive; the registry is unchanged. */
    downloadProjectForViewing(url: string, signal: AbortSignal): Promise<string>;
    deleteProject(projectId: string, storedPath?: string): Promise<void>;
    getLocalViewerUrl(projectId: string, storedPath?: string): Promise<string>;
    readLocalProjectBase64ByViewerUrl?(viewerUrl: string): Promise<string>;
    localArchiveHasUnboundVariableCustomizers(storedPath: string): Promise<boolean>;
    localArchiveMissingSnapshotCustomizers(
      storedPath: string,
      snapshotUrls: readonly string[],
    ): Promise<boolean>;
    releaseTemporaryViewerProjects(): Promise<void>;
  };

  readonly db: {
    getDownloadedProjects(): Promise<DownloadedProject[]>;
    upsertProject(project: DownloadedProject): Promise<void>;
    removeProject(projectId: string): Promise<void>;
  };

  readonly system: {
    openExternal(url: string): Promise<void>;
    setKeepAwake(enabled: boolean): Promise<void>;
    /** Gets each URL that the user has to open by hand. */
    onBrowserMissing?(callback: (url: string) => void): Unsubscribe;
    /** Gets, for each file that the page saves, the name of its folder, or null if it was not saved. */
    onFileSaved?(callback: (folder: string | null) => void): Unsubscribe;
  };

  /** Stores at once who uses the device; the browser writes the page's own storage late, which a power cut undoes. */
  readonly knownUsers?: {
    /** Null if none were ever stored. */
    read(): Promise<KnownUsers | null>;
    write(users: KnownUsers): Promise<void>;
  };

  /** Desktop only. */
  readonly desktopExtras?: Pick<DesktopApi, "platform" | "hasSystemTitleBar" | "windowControls" | "viewer">;

  /** Phone only: the device's network status. */
  readonly networkStatus?: {
    subscribe(listener: () => void): Unsubscribe;
    getSnapshot(): boolean;
  };
}
