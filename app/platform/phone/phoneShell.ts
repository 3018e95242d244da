/** The phone shell's global runtime object, with the plugins that the page uses. */
export interface PhoneShell {
  getPlatform(): string;
  isNativePlatform?(): boolean;
  /** The URL under which the web view loads a file of the device. */
  convertFileSrc(fileUri: string): string;
  readonly Plugins: PhonePlugins;
}

/** A shell may lack those for its own sign-in dialogs, saved passwords, AR and the system's bars. */
export interface PhonePlugins {
  readonly App: EventSource<{
    appUrlOpen: { readonly url: string };
    appStateChange: { readonly isActive: boolean };
    backButton: undefined;
  }>;
  readonly Browser: BrowserPlugin;
  readonly CapacitorHttp: HttpPlugin;
  readonly Filesystem: FilesystemPlugin;
  readonly Network: NetworkPlugin;
  readonly Preferences: PreferencesPlugin;
  readonly AppleSignIn: SignInPlugin<AppleCredential>;
  readonly GoogleSignIn: SignInPlugin<GoogleCredential> & { signOut(): Promise<void> };
  readonly ARViewer: ArViewerPlugin;
  readonly AuthCookies: AuthCookiesPlugin;
  readonly FullScreen: FullScreenPlugin;
  readonly StatusBar: StatusBarPlugin;
  readonly SystemBars: Record<"hide" | "show", (options: { readonly bar: "NavigationBar" }) => Promise<void>>;
  readonly SavedCredentials: SavedCredentialsPlugin;
  readonly SplashScreen: { hide(options: { readonly fadeOutDuration: number }): Promise<void> };
}

interface EventSource<Events> {
  addListener<Name extends keyof Events>(
    event: Name,
    callback: (value: Events[Name]) => void,
  ): PluginListener;
}

export interface PluginListener {
  remove(): Promise<void>;
}

export interface FullScreenPlugin {
  enterFullscreen(): Promise<void>;
  exitFullscreen(): Promise<void>;
  setKeepAwake(options: { readonly enabled: boolean }): Promise<void>;
}

export interface StatusBarPlugin {
  hide(): Promise<void>;
  show(): Promise<void>;
  setOverlaysWebView(options: { readonly overlay: boolean }): Promise<void>;
}

export interface BrowserPlugin
  extends EventSource<{ browserPageLoaded: undefined; browserFinished: undefined }> {
  open(options: { readonly url: string; readonly presentationStyle?: "fullscreen" }): Promise<void>;
  close(): Promise<void>;
}

export interface HttpPlugin {
  /** Resolves for any response, whatever its status; rejects only on a transport error. */
  request(options: NativeHttpRequest): Promise<NativeHttpResponse>;
}

export interface NativeHttpRequest {
  readonly method: "GET" | "HEAD" | "POST";
  readonly url: string;
  readonly headers?: Readonly<Record<string, string>>;
  readonly data?: unknown;
  readonly responseType?: "arraybuffer";
  readonly connectTimeout?: number;
  readonly readTimeout?: number;
  readonly disableRedirects?: boolean;
}

export interface NativeHttpResponse {
  readonly status: number;
  /** Parsed JSON, text or bytes, at the shell's choice. */
  readonly data: unknown;
  readonly headers: Readonly<Record<string, unknown>>;
  /** After all redirects. */
  readonly url?: string;
}

/** A location on the device: a path within a known folder, or a full file URI. */
export interface FileLocation {
  readonly path: string;
  readonly directory?: "DATA";
}

export interface FilesystemPlugin {
  stat(file: FileLocation): Promise<unknown>;
  mkdir(folder: FileLocation & { readonly recursive: boolean }): Promise<void>;
  readdir(folder: FileLocation): Promise<{ readonly files: readonly DirectoryEntry[] }>;
  /** Returns the bytes as base64. */
  readFile(file: FileLocation): Promise<{ readonly data: unknown }>;
  writeFile(file: FileLocation & { readonly data: string }): Promise<unknown>;
  appendFile(file: FileLocation & { readonly data: string }): Promise<void>;
  /** Overwrites an existing file at the destination. */
  rename(files: {
    readonly from: string;
    readonly to: string;
    readonly directory: "DATA";
    readonly toDirectory: "DATA";
  }): Promise<void>;
  deleteFile(file: FileLocation): Promise<void>;
  getUri(file: FileLocation): Promise<{ readonly uri: string }>;
}

export interface DirectoryEntry {
  readonly name: string;
  readonly type: "file" | "directory";
}

export interface NetworkPlugin extends EventSource<{ networkStatusChange: NetworkStatus }> {
  getStatus(): Promise<NetworkStatus>;
}

export interface NetworkStatus {
  readonly connected: boolean;
}

export interface PreferencesPlugin {
  get(options: { readonly key: string }): Promise<{ readonly value: string | null }>;
  set(options: { readonly key: string; readonly value: string }): Promise<void>;
}

/** A feature that not every device has. */
interface OptionalPlugin {
  isAvailable(): Promise<{ readonly available: boolean }>;
}

/** A failed `authorize` carries a code: "cancelled", "unsupported" or another. */
export interface SignInPlugin<Credential> extends OptionalPlugin {
  authorize(): Promise<Credential>;
}

export interface AppleCredential {
  readonly identityToken: string;
  readonly authorizationCode: string;
  readonly nonce: string;
  readonly firstname?: string;
  readonly lastname?: string;
}

export interface GoogleCredential {
  readonly idToken: string;
}

/** What the AR page is opened with: a project, or its diagnostics. */
export type WebXrRequest =
  | {
      readonly projectPath: string;
      /** JSON. */
      readonly sceneConfig?: string;
      readonly enableXr: true;
      readonly arSceneScale?: number;
      readonly arAllowScaling?: boolean;
    }
  | { readonly diagnostics: true };

/** "arSessionEnded" is emitted when the system's AR viewer closes. */
export interface ArViewerPlugin extends EventSource<{ arSessionEnded: undefined }> {
  supportsAR(): Promise<{ readonly supported: boolean }>;
  /** Shows a file, given as base64, in the system's AR viewer. */
  openAR(model: {
    readonly data: string;
    readonly format: "usdz" | "glb";
    readonly allowScaling: boolean;
  }): Promise<void>;
  /** Opens `ar.html` over the app, on an origin that also serves the project, its configuration and the engine's assets. */
  openWebXR(request: WebXrRequest): Promise<{ readonly url: string }>;
  /** Whether AR can run without a network from now on. */
  prepareArOffline(options: { readonly userRequested: boolean }): Promise<{ readonly ready: boolean }>;
}

export interface AuthCookiesPlugin {
  /** Copies the cookies of a native response to the web view. */
  syncOrbidenCookies(options: {
    readonly url: string;
    readonly setCookies: readonly string[];
  }): Promise<void>;
  clearOrbiden(): Promise<void>;
  nativeLog(line: { readonly tag: string; readonly message: string }): Promise<void>;
}

export interface SavedCredentialsPlugin extends OptionalPlugin {
  getPassword(): Promise<{ readonly username: string; readonly password: string }>;
  savePassword(credential: { readonly username: string; readonly password: string }): Promise<void>;
}

export async function isAvailable(plugin: OptionalPlugin): Promise<boolean> {
  try {
    return (await plugin.isAvailable()).available;
  } catch {
    return false;
  }
}

export function removeListeners(registrations: readonly PluginListener[]): void {
  for (const registration of registrations) void registration.remove().catch(() => {});
}
