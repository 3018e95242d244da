import type { Unsubscribe } from "../../shared/desktopApi";

/**
 * The desktop shell: everything that the host needs of the machine and of the window that shows the app page.
 * The host is written against this interface alone, so that another shell can take the place of the one here.
 */
export interface HostShell {
  readonly app: ShellApp;
  readonly session: ShellSession;
  createWindow(options: WindowOptions): ShellWindow;
  /** Opens a web address in the user's own browser. */
  openExternal(url: string): Promise<void>;
  /** Keeps the display awake until the blocker of the answered id is stopped. */
  startDisplaySleepBlocker(): number;
  stopDisplaySleepBlocker(id: number): void;
}

export interface ShellApp {
  /** The folder of everything that the app keeps for the user. */
  readonly userData: string;
  /** Whether the host runs under a general program that is given the app as an argument. */
  readonly usesLauncher: boolean;
  whenReady(): Promise<void>;
  /** Closes the window and ends the process. */
  quit(): Promise<void>;
  /** Adds a switch for the page's browser; only before the first window. */
  appendSwitch(name: string): void;
  /** False when another instance runs; it is then told this process's command line. */
  requestSingleInstanceLock(): Promise<boolean>;
  /** Sets the picture that stands for the app on the desktop. */
  setIcon(path: string): void;
  /** Makes the system open links of a scheme with this app, started by its own program unless one is given. */
  setDefaultProtocolClient(scheme: string, execPath?: string, args?: readonly string[]): void;
  on<Event extends keyof ShellAppEvents>(event: Event, listener: ShellAppEvents[Event]): Unsubscribe;
}

export interface ShellAppEvents {
  secondInstance(argv: readonly string[]): void;
  /** A link that the system hands to the running app itself, as macOS does. */
  openUrl(url: string): void;
  /** The user called for the app while it runs. */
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
   * Runs in the page before its own scripts. Only the function's text gets there: it may use its argument and
   * the page's globals, and nothing of the module around it.
   */
  readonly preload: (channel: PageChannel) => void;
  /** Answers the page's calls; a rejection reaches the page with its message. */
  readonly onCall: (group: string, method: string, args: readonly unknown[]) => Promise<unknown>;
  /** Keys that never reach the page. */
  readonly keyCommands: readonly KeyCommand[];
  /** Whether the page may go to an address by itself. */
  readonly mayNavigate: (url: string) => boolean;
}

/** The page's end of the line to the host. */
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
  readonly run: () => void;
}

export interface ShellWindow {
  loadUrl(url: string): Promise<void>;
  loadFile(path: string): Promise<void>;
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
  /** The page asked for a new window; it never gets one. */
  newWindow(url: string): void;
  loadFailed(code: number, description: string, url: string): void;
  pageProcessGone(reason: string, exitCode: number): void;
}

export interface SchemeResponse {
  readonly status: number;
  readonly headers?: Readonly<Record<string, string>>;
  /** A text, or a file that the shell streams; its name tells the content type when the headers don't. */
  readonly body: string | { readonly file: string };
}

export interface ShellSession {
  /**
   * Names URL schemes that count as secure, take relative references, and may be fetched and streamed across
   * origins. Only before the shell is ready.
   */
  declarePrivilegedSchemes(schemes: readonly string[]): void;
  handleScheme(scheme: string, handler: (url: string) => Promise<SchemeResponse>): void;
  /** The address to load in place of one of the app's own files, or null to let it pass. */
  onBeforeRequest(redirect: (url: string) => string | null): void;
  /** Headers to add to what the app's own page is made of. */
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
  /** Whether the session's cookies go with the request and those of the answer are kept. */
  readonly credentials: "include" | "omit";
  readonly redirect?: "follow" | "manual";
  readonly signal?: AbortSignal;
}

/** Sends requests with the session's cookies. Rejects only when no answer arrives. */
export interface HttpClient {
  fetch(url: string, request: HttpRequest): Promise<HttpResponse>;
}

/** The part of the Fetch standard's response that the host reads. */
export type HttpResponse = Pick<
  Response,
  "status" | "statusText" | "ok" | "headers" | "body" | "text" | "json"
>;
