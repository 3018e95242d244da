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
  whenReady(): Promise<void>;
  quit(): void;
  /** Adds a switch for the page's browser; only before the shell is ready. */
  appendSwitch(name: string): void;
  /** False when another instance runs; it is then told this process's command line. */
  requestSingleInstanceLock(): boolean;
  setDefaultProtocolClient(scheme: string, execPath?: string, args?: readonly string[]): boolean;
  getPath(name: "userData" | "temp" | "resources"): string;
  on<Event extends keyof ShellAppEvents>(event: Event, listener: ShellAppEvents[Event]): Unsubscribe;
}

export interface ShellAppEvents {
  secondInstance(argv: readonly string[]): void;
  openUrl(url: string): void;
  activate(): void;
  windowAllClosed(): void;
}

export interface WindowOptions {
  readonly width: number;
  readonly height: number;
  readonly minWidth: number;
  readonly minHeight: number;
  readonly backgroundColor: string;
  readonly icon?: string;
  readonly titleBar: "hidden" | "hiddenInset";
  /** Answers the page's bridge calls; a rejection reaches the page with its message. */
  readonly onBridgeCall: (group: string, method: string, args: readonly unknown[]) => Promise<unknown>;
}

export interface ShellWindow {
  loadUrl(url: string): Promise<void>;
  loadFile(path: string): Promise<void>;
  /** Pushes a bridge event to the page. */
  send(event: string, value?: unknown): void;
  show(): void;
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
  /** Keys before the page sees them. Answering true swallows the key. */
  beforeKey(key: KeyPress): boolean;
  /** The page asked for a new window; it never gets one. */
  newWindow(url: string): void;
  /** Answering false cancels the navigation. */
  willNavigate(url: string): boolean;
  loadFailed(code: number, description: string, url: string): void;
  pageProcessGone(reason: string, exitCode: number): void;
}

export interface KeyPress {
  readonly type: "keyDown" | "keyUp";
  readonly key: string;
  readonly meta: boolean;
  readonly alt: boolean;
}

export interface SchemeRequest {
  readonly url: string;
  readonly method: string;
  readonly headers: Readonly<Record<string, string>>;
}

export interface SchemeResponse {
  readonly status: number;
  readonly headers?: Readonly<Record<string, string>>;
  /** Bytes or text at once, or a file that the shell streams. */
  readonly body?: string | Uint8Array | { readonly file: string };
}

export interface SchemePrivileges {
  readonly scheme: string;
  readonly standard: boolean;
  readonly secure: boolean;
  readonly supportFetch: boolean;
  readonly corsEnabled: boolean;
  readonly stream: boolean;
}

export interface ShellSession {
  /** Only before the shell is ready. */
  declareSchemes(schemes: readonly SchemePrivileges[]): void;
  handleScheme(scheme: string, handler: (request: SchemeRequest) => Promise<SchemeResponse>): void;
  /** The address to load in place of a request's own, or null to let it pass. */
  onBeforeRequest(redirect: (url: string) => string | null): void;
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
  "status" | "statusText" | "ok" | "headers" | "body" | "text" | "json" | "arrayBuffer"
>;
