import type { GateProbeResult } from "./auth/gateProbe";
import type { KnownUsers } from "./auth/knownUsers";
import type { NativeAuthRequest, NativeAuthResult } from "./auth/native";
import type { SessionUser } from "./auth/session";
import type { CallbackError, LoginTarget } from "./auth/urls";
import type { DownloadedProject } from "./downloadedProject";

export type Unsubscribe = () => void;

/** The one object through which the app page reaches the host. Request methods reject with the host's message. */
export interface DesktopApi {
  /** The operating system as the host's runtime names it, for example "darwin" or "win32". */
  readonly platform: string;
  /** True when the window has the system's title bar, so that the page must not draw another. */
  readonly hasSystemTitleBar: boolean;
  readonly auth: {
    checkSession(): Promise<SessionUser | null>;
    logout(): Promise<void>;
    deleteAccount(accountId: string): Promise<void>;
    openSystemBrowser(target?: LoginTarget): Promise<void>;
    nativeEmail(request: NativeAuthRequest): Promise<NativeAuthResult>;
    checkGate(): Promise<GateProbeResult>;
    resendVerification(): Promise<void>;
    openHostedPage(url: string): Promise<void>;
    onSessionEstablished(callback: () => void): Unsubscribe;
    onAuthError(callback: (code: CallbackError) => void): Unsubscribe;
  };
  readonly api: {
    graphql(query: string, variables?: Readonly<Record<string, unknown>>): Promise<unknown>;
    probeReachable(): Promise<boolean>;
  };
  readonly files: {
    downloadProject(projectId: string, url: string): Promise<string>;
    fetchProjectBuffer(url: string): Promise<Uint8Array<ArrayBuffer>>;
    /** Makes the pending calls of `fetchProjectBuffer` reject. */
    cancelProjectBuffer(): Promise<void>;
    deleteProject(projectId: string, storedPath?: string): Promise<void>;
    readLocalProjectBase64ByViewerUrl(viewerUrl: string): Promise<string>;
    localArchiveHasUnboundVariableCustomizers(storedPath: string): Promise<boolean>;
    localArchiveMissingSnapshotCustomizers(
      storedPath: string,
      snapshotUrls: readonly string[],
    ): Promise<boolean>;
    clearAllLocalDownloads(): Promise<void>;
  };
  readonly system: {
    openExternal(url: string): Promise<void>;
    setKeepAwake(enabled: boolean): Promise<void>;
    /** Gets each URL that the user has to open by hand. */
    onBrowserMissing(callback: (url: string) => void): Unsubscribe;
    /** Gets, for each file that the page saves, the name of its folder, or null if it was not saved. */
    onFileSaved(callback: (folder: string | null) => void): Unsubscribe;
  };
  readonly db: {
    getAll(): Promise<DownloadedProject[]>;
    upsert(project: DownloadedProject): Promise<void>;
    remove(projectId: string): Promise<void>;
    /** Null if none were ever stored. */
    getKnownUsers(): Promise<KnownUsers | null>;
    setKnownUsers(users: KnownUsers): Promise<void>;
  };
  readonly viewer: {
    setFullscreen(enabled: boolean): Promise<void>;
    getFullscreen(): Promise<boolean>;
    onFullscreenChanged(callback: (fullscreen: boolean) => void): Unsubscribe;
  };
  readonly windowControls: {
    minimize(): Promise<void>;
    toggleMaximize(): Promise<void>;
    close(): Promise<void>;
    isMaximized(): Promise<boolean>;
    onMaximizedChanged(callback: (maximized: boolean) => void): Unsubscribe;
  };
}
