import type { Unsubscribe } from "../../shared/desktopApi";

/**
 * The desktop shell: everything that the host needs of the machine and of the window that shows the app page.
 * The host is written against this interface alone, so that another shell can take the place of the one here.
 */
export interface HostShell {
  readonly app: ShellApp;
  readonly session: ShellSession;
  createWindow(options: WindowOptions): ShellWindow;
  /** Opens an http(s) URL in the system browser; rejects with a `BrowserStartError` when there is none. */
  openExternal(url: string): Promise<void>;
  /** Keeps the display awake until the blocker with the returned id is stopped. */
  startDisplaySleepBlocker(): number;
  stopDisplaySleepBlocker(id: number): void;
}

export class BrowserStartError extends Error {
  /** The URL as a browser on this machine would open it. */
  constructor(readonly url: string) {
    super("No browser could be started");
  }
}

export interface ShellApp {
  /** The app's user-data folder. */
  readonly userData: string;
  /** Whether the host runs as a script of a general runtime, not as its own executable. */
  readonly usesLauncher: boolean;
  whenReady(): Promise<void>;
  /** Closes the window and ends the process. */
  quit(): Promise<void>;
  /** Adds a switch for the page's browser; only before the first window. */
  appendSwitch(name: string): void;
  /** False if another instance is running; that instance then receives this process's command line. */
  requestSingleInstanceLock(): Promise<boolean>;
  /** Sets the app's desktop icon. */
  setIcon(path: string): void;
  /** Registers this app, or the given command, as the handler of a URL scheme. */
  setDefaultProtocolClient(scheme: string, execPath?: string, args?: readonly string[]): void;
  on<Event extends keyof ShellAppEvents>(event: Event, listener: ShellAppEvents[Event]): Unsubscribe;
}

export interface ShellAppEvents {
  secondInstance(argv: readonly string[]): void;
  /** A link that the system hands to the running app itself, as macOS does. */
  openUrl(url: string): void;
  /** The user activated the running app. */
  activate(): void;
  windowAllClosed(): void;
}

export interface WindowOptions {
  readonly width: number;
  readonly height: number;
  readonly minWidth: number;
  readonly minHeight: number;
  readonly backgroundColor: string;
  /** What the window shows of its own title bar: nothing, or only macOS's buttons inside the page. */
  readonly titleBar: "hidden" | "hiddenInset";
  /**
   * Runs in the page before its own scripts. Only the function's source is injected: it may use its argument and
   * the page's globals, but nothing from its module.
   */
  readonly preload: (channel: PageChannel) => void;
  /** Handles the page's calls; a rejection reaches the page with its message. */
  readonly onCall: (group: string, method: string, args: readonly unknown[]) => Promise<unknown>;
  /** How long the page may block before it counts as unresponsive. */
  readonly unresponsiveAfterMs: number;
  /** Keys that never reach the page. */
  readonly keyCommands: readonly KeyCommand[];
  /** Whether the page may navigate to a URL. */
  readonly mayNavigate: (url: string) => boolean;
}

/** The page's end of the connection to the host. */
export interface PageChannel {
  /** The operating system as the host's runtime names it. */
  readonly platform: string;
  /** True when the shell can't hide the system's title bar. */
  readonly hasSystemTitleBar: boolean;
  call<Result>(group: string, method: string, ...args: readonly unknown[]): Promise<Result>;
  on<Value>(event: string, callback: (value: Value) => void): Unsubscribe;
}

export interface KeyCommand {
  /** As `KeyboardEvent.key` names it, in either case. */
  readonly key: string;
  /** Modifiers that must be down; others may be. */
  readonly modifiers?: readonly ("meta" | "alt")[];
  readonly whileFullScreen?: boolean;
  /** The page gets the key as well. */
  readonly passesThrough?: boolean;
  readonly run: () => void;
}

export interface ShellWindow {
  loadUrl(url: string): Promise<void>;
  loadFile(path: string): Promise<void>;
  /** Ends the page's process, even one that hangs. */
  endPageProcess(): void;
  /** Loads the previous page of the window's history, or the first one, in a new process if need be. Resolves when it starts. */
  goBack(): Promise<void>;
  /** Pushes an event to the page. */
  send(event: string, value?: unknown): void;
  restore(): void;
  focus(): void;
  minimize(): void;
  maximize(): void;
  unmaximize(): void;
  isMinimized(): boolean;
  isMaximized(): boolean;
  setFullScreen(enabled: boolean): void;
  isFullScreen(): boolean;
  isDestroyed(): boolean;
  close(): void;
  toggleDevTools(): void;
  on<Event extends keyof ShellWindowEvents>(event: Event, listener: ShellWindowEvents[Event]): Unsubscribe;
}

export interface ShellWindowEvents {
  enterFullScreen(): void;
  leaveFullScreen(): void;
  maximize(): void;
  unmaximize(): void;
  resize(): void;
  closed(): void;
  startLoading(): void;
  /** The user has clicked or pressed a key. */
  gesture(): void;
  /** The page requested a new window; the shell never opens one. */
  newWindow(url: string): void;
  /**
   * A file of the page is saved in the folder of this name, usually the user's downloads; null if it is not: the disk may
   * be full, or the user has cancelled the dialog that asks for a folder.
   */
  fileSaved(folder: string | null): void;
  loadFailed(code: number, description: string, url: string): void;
  unresponsive(): void;
  pageProcessGone(reason: string, exitCode: number): void;
}

export interface SchemeResponse {
  readonly status: number;
  readonly headers?: Readonly<Record<string, string>>;
  /** A string, or a file to stream; its extension gives the content type if the headers don't. */
  readonly body: string | { readonly file: string };
}

export interface ShellSession {
  /**
   * Names URL schemes that count as secure, take relative references, and may be fetched and streamed across
   * origins. Only before the shell is ready.
   */
  declarePrivilegedSchemes(schemes: readonly string[]): void;
  handleScheme(scheme: string, handler: (url: string) => Promise<SchemeResponse>): void;
  /** Returns the URL to load instead of one of the app's files, or null to leave the request unchanged. */
  onBeforeRequest(redirect: (url: string) => string | null): void;
  /** Returns the headers to add to responses for the app's files. */
  onResponseHeaders(addHeaders: (url: string) => Readonly<Record<string, string>>): void;
  setPermissionHandler(grants: (permission: string) => boolean): void;
  readonly http: HttpClient;
  readonly cookies: CookieStore;
}

export interface CookieStore {
  /** The cookies of a domain and of everything under it. */
  get(filter: { readonly domain: string }): Promise<readonly ShellCookie[]>;
  remove(url: string, name: string): Promise<void>;
}

export interface ShellCookie {
  readonly name: string;
  readonly domain: string;
  readonly path?: string;
  readonly secure: boolean;
}

export interface HttpRequest {
  readonly method?: "GET" | "HEAD" | "POST";
  readonly headers?: Readonly<Record<string, string>>;
  readonly body?: string;
  /** Whether the session's cookies go with the request and those of the response are kept. */
  readonly credentials: "include" | "omit";
  /** False to send the session's cookies and keep none of the response. */
  readonly keepsCookies?: boolean;
  readonly redirect?: "follow" | "manual";
  readonly signal?: AbortSignal;
}

/** Sends requests with the session's cookies. Rejects only when no response arrives. */
export interface HttpClient {
  fetch(url: string, request: HttpRequest): Promise<HttpResponse>;
}

/** The part of the Fetch standard's response that the host reads. */
export type HttpResponse = Pick<
  Response,
  "status" | "statusText" | "ok" | "headers" | "body" | "text" | "json"
>;
