import { fromBase64, toBase64 } from "../../../../shared/base64";
import type {
  FileLocation,
  NativeHttpRequest,
  NativeHttpResponse,
  PhonePlugins,
  PhoneShell,
  WebXrRequest,
} from "../phoneShell";

type FakeResponse = Partial<NativeHttpResponse>;

/** As the plugin builds it. A project's path is taken for its URL. */
function toArPageQuery(request: WebXrRequest): URLSearchParams {
  if ("diagnostics" in request) return new URLSearchParams({ qeltDiag: "1" });
  const { projectPath, sceneConfig, arSceneScale, arAllowScaling } = request;
  return new URLSearchParams({
    qeltProject: projectPath,
    ...(sceneConfig && { qeltConfig: URL.createObjectURL(new Blob([sceneConfig])) }),
    qeltEnableXr: "1",
    ...(arSceneScale !== undefined && { qeltArScale: String(arSceneScale) }),
    ...(arAllowScaling !== undefined && { qeltArScaling: arAllowScaling ? "1" : "0" }),
  });
}

/** A fake phone shell: files and preferences in memory, responses from the test, calls recorded. */
export class FakePhone implements PhoneShell {
  readonly files = new Map<string, Uint8Array>();
  readonly preferences = new Map<string, string>();
  /** The page's plugin calls in order, each with its relevant arguments. */
  readonly calls: string[] = [];
  readonly requests: NativeHttpRequest[] = [];
  /** Handles a native request; throwing simulates a transport error. */
  respond: (request: NativeHttpRequest) => FakeResponse = () => ({});
  apple: () => object = () => ({ identityToken: "it", authorizationCode: "ac", nonce: "n" });
  isArReady = true;
  savedPassword: { username: string; password: string } | null = null;
  private readonly listeners = new Map<string, Set<(value: never) => void>>();

  constructor(private readonly platform: "ios" | "android" = "ios") {}

  getPlatform = () => this.platform;
  isNativePlatform = () => true;
  convertFileSrc = (uri: string) => uri.replace("file://", "https://localhost/_capacitor_file_");

  /** Emits a plugin event. */
  emit(event: string, value?: unknown): void {
    for (const listener of [...(this.listeners.get(event) ?? [])]) listener(value as never);
  }

  private readonly addListener = async (event: string, callback: (value: never) => void) => {
    const listeners = this.listeners.get(event) ?? new Set();
    this.listeners.set(event, listeners.add(callback));
    return { remove: async () => void listeners.delete(callback) };
  };

  private read({ path }: FileLocation): Uint8Array {
    const bytes = this.files.get(path);
    if (!bytes) throw new Error("File does not exist");
    return bytes;
  }

  readonly Plugins = {
    App: { addListener: this.addListener },
    Browser: {
      addListener: this.addListener,
      open: async ({ url }) => void this.calls.push(`open ${url}`),
      close: async () => void this.calls.push("close"),
    },
    CapacitorHttp: {
      request: async (request) => {
        this.requests.push(request);
        return { status: 200, data: "", headers: {}, ...this.respond(request) };
      },
    },
    Filesystem: {
      stat: async (file) => this.read(file),
      mkdir: async () => {},
      readdir: async ({ path }) => {
        const inside = [...this.files.keys()].filter((name) => name.startsWith(`${path}/`));
        const names = new Set(inside.map((name) => name.slice(path.length + 1)));
        return {
          files: [...names].map((name) => ({ name, type: name.includes("/") ? "directory" : "file" })),
        };
      },
      readFile: async (file) => ({ data: toBase64(this.read(file)) }),
      writeFile: async ({ path, data }) => {
        const bytes = fromBase64(data);
        this.calls.push(`write ${path} ${bytes.length}`);
        this.files.set(path, bytes);
      },
      appendFile: async ({ path, data }) => {
        const bytes = fromBase64(data);
        this.calls.push(`append ${path} ${bytes.length}`);
        const start = this.read({ path });
        const whole = new Uint8Array(start.length + bytes.length);
        whole.set(start);
        whole.set(bytes, start.length);
        this.files.set(path, whole);
      },
      rename: async ({ from, to }) => {
        this.files.set(to, this.read({ path: from }));
        this.files.delete(from);
      },
      deleteFile: async ({ path }) => {
        this.read({ path });
        this.files.delete(path);
      },
      getUri: async ({ path }) => ({ uri: `file:///var/app/Documents/${path}` }),
    },
    Network: { addListener: this.addListener, getStatus: async () => ({ connected: true }) },
    Preferences: {
      get: async ({ key }) => ({ value: this.preferences.get(key) ?? null }),
      set: async ({ key, value }) => void this.preferences.set(key, value),
    },
    AppleSignIn: {
      isAvailable: async () => ({ available: true }),
      authorize: async () => {
        this.calls.push("apple");
        return this.apple() as never;
      },
    },
    GoogleSignIn: {
      isAvailable: async () => ({ available: false }),
      authorize: async () => ({ idToken: "" }),
      signOut: async () => void this.calls.push("google sign-out"),
    },
    ARViewer: {
      addListener: this.addListener,
      supportsAR: async () => ({ supported: true }),
      prepareArOffline: async () => ({ ready: this.isArReady }),
      openAR: async ({ data, format, allowScaling }) => {
        this.files.set(`ar/model.${format}`, fromBase64(data));
        this.calls.push(`open AR ${format} ${allowScaling ? "scalable" : "fixed"}`);
      },
      openWebXR: async (request) => {
        const url = `/ar.html?${toArPageQuery(request)}`;
        this.calls.push(`open ${url}`);
        return { url };
      },
    },
    AuthCookies: {
      syncOrbidenCookies: async ({ setCookies }) => void this.calls.push(`sync ${setCookies}`),
      clearOrbiden: async () => void this.calls.push("clear cookies"),
      nativeLog: async () => {},
    },
    FullScreen: {
      enterFullscreen: async () => void this.calls.push("enter full screen"),
      exitFullscreen: async () => void this.calls.push("exit full screen"),
      setKeepAwake: async () => {},
    },
    StatusBar: {
      hide: async () => void this.calls.push("hide status bar"),
      show: async () => void this.calls.push("show status bar"),
      setOverlaysWebView: async () => {},
    },
    SystemBars: {
      hide: async () => void this.calls.push("hide navigation bar"),
      show: async () => void this.calls.push("show navigation bar"),
    },
    SavedCredentials: {
      isAvailable: async () => ({ available: this.savedPassword !== null }),
      getPassword: async () => this.savedPassword as NonNullable<typeof this.savedPassword>,
      savePassword: async (credential) => {
        this.savedPassword = credential;
      },
    },
    SplashScreen: { hide: async () => {} },
  } satisfies PhonePlugins;
}
