import { fromBase64, toBase64 } from "../../../../shared/base64";
import type {
  FileLocation,
  NativeHttpRequest,
  NativeHttpResponse,
  PhonePlugins,
  PhoneShell,
  WebXrRequest,
} from "../phoneShell";
import { type System, shellScript } from "./shellScript";

/** Its data is text or bytes, or an object for JSON. */
type FakeResponse = Partial<NativeHttpResponse>;

/** The methods of the plugins that do something on the phone. The shell adds those for listeners. */
type NativePlugins = {
  [Name in keyof PhonePlugins]-?: Omit<NonNullable<PhonePlugins[Name]>, "addListener">;
};

/** A call of a plugin, as the page posts it. */
interface PluginCall {
  readonly callbackId: string;
  readonly pluginId: string;
  readonly methodName: string;
  readonly options: Readonly<Record<string, unknown>>;
}

const DATA_FOLDERS = {
  ios: "file:///var/app/Documents/",
  android: "file:///data/user/0/app/files/",
};
/** The time limit of an iPhone's requests that have none. Those of Android wait without end. */
const IOS_REQUEST_MS = 600_000;
/** The phone keeps it until somebody listens. */
const RETAINED_EVENT = "appUrlOpen";

const copy = <T>(value: T): T => (value === undefined ? value : JSON.parse(JSON.stringify(value)));
const { setTimeout: later } = globalThis; // also in tests that stop the clock

function failure(code: string, message: string): Error {
  return Object.assign(new Error(message), { code });
}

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

/** A response's body as the phone hands it to the page: parsed JSON, text, or bytes as base64. */
function toNativeData(body: unknown, { responseType }: NativeHttpRequest): unknown {
  const isBytes = ArrayBuffer.isView(body);
  if (typeof body !== "string" && !isBytes) return body;
  if (responseType !== "arraybuffer") return isBytes ? new TextDecoder().decode(body) : body;
  return toBase64(isBytes ? (body as Uint8Array) : new TextEncoder().encode(body as string));
}

/** A phone with files and preferences in memory and responses from the test, behind the real runtime's bridge. */
export class FakePhone {
  readonly files = new Map<string, Uint8Array>();
  readonly folders = new Set(["projects"]);
  readonly preferences = new Map<string, string>();
  /** The page's plugin calls in order, each with its relevant arguments. */
  readonly calls: string[] = [];
  readonly requests: NativeHttpRequest[] = [];
  /** Handles a native request; throwing simulates a transport error. */
  respond: (request: NativeHttpRequest) => FakeResponse | Promise<FakeResponse> = () => ({});
  apple: () => object = () => ({ identityToken: "it", authorizationCode: "ac", nonce: "n" });
  isArReady = true;
  savedPassword: { username: string; password: string } | null = null;
  /** What the page finds as `window.Capacitor`. */
  readonly shell: PhoneShell;
  /** Delivers a result to the page's runtime. */
  private send: (result: object) => void;
  private readonly listeners = new Map<string, Set<string>>();
  private readonly retained: unknown[] = [];
  private pending = 0;

  /** The shell lacks the plugins that `missing` names. */
  constructor(
    readonly system: System = "ios",
    private readonly missing: readonly (keyof PhonePlugins)[] = [],
  ) {
    // A window of its own: the runtime also changes the console and the cookies of its page.
    const page = {
      Capacitor: {} as PhoneShell & { fromNative(result: object): void },
      console: { ...console, debug() {} },
      XMLHttpRequest: class {},
      postToPhone: (call: PluginCall) => void this.receive(copy(call)),
    };
    const Document = class {};
    const run = new Function("window", "globalThis", "Document", "HTMLDocument", this.script);
    run(page, page, Document, Document);
    this.shell = page.Capacitor;
    this.send = (result) => page.Capacitor.fromNative(result);
  }

  /** The script that the shell runs in its page. */
  get script(): string {
    const plugins = Object.entries(this.native).filter(([name]) => !this.missing.some((one) => one === name));
    return shellScript(
      this.system,
      Object.fromEntries(plugins.map(([name, methods]) => [name, Object.keys(methods)])),
    );
  }

  /** Serves another page, as after a start of the app. */
  connect(send: (result: object) => void): void {
    this.listeners.clear();
    this.send = send;
  }

  hasListeners(event: string): boolean {
    return Boolean(this.listeners.get(event)?.size);
  }

  /** Emits a plugin event. */
  emit(event: string, value?: unknown): void {
    if (event === RETAINED_EVENT && !this.hasListeners(event)) this.retained.push(value);
    for (const callbackId of [...(this.listeners.get(event) ?? [])]) {
      this.send({ callbackId, success: true, save: true, data: copy(value) });
    }
  }

  /** Resolves when the page has no call under way and has had time to react to the last result. */
  async settle(): Promise<void> {
    do await new Promise((resolve) => later(resolve, 5));
    while (this.pending > 0);
  }

  /** Handles a call from the page. */
  async receive({ callbackId, pluginId, methodName, options }: PluginCall): Promise<void> {
    const event = String(options.eventName);
    if (methodName === "addListener") {
      this.listeners.set(event, (this.listeners.get(event) ?? new Set()).add(callbackId));
      const missed = event === RETAINED_EVENT ? this.retained.splice(0) : [];
      for (const value of missed) later(() => this.emit(event, value));
    } else if (methodName === "removeListener") {
      this.listeners.get(event)?.delete(String(options.callbackId));
    } else if (pluginId in this.native) {
      this.pending++;
      const methods = this.native[pluginId as keyof NativePlugins];
      const method: (options: unknown) => unknown = Reflect.get(methods, methodName);
      const result = await Promise.resolve(options)
        .then(method)
        .then(
          (data) => ({ success: true, data }),
          ({ message, code = null }) => ({ success: false, error: { message, code } }),
        );
      later(() => {
        this.pending--;
        this.send({ callbackId, pluginId, methodName, ...copy(result) });
      });
    }
  }

  private read({ path }: FileLocation): Uint8Array {
    const bytes = this.files.get(path);
    if (!bytes) throw failure("OS-PLUG-FILE-0008", "File does not exist");
    return bytes;
  }

  private write(path: string, bytes: Uint8Array): void {
    if (!this.folders.has(path.replace(/\/?[^/]*$/, ""))) {
      throw failure("OS-PLUG-FILE-0011", "Missing parent directory");
    }
    this.files.set(path, bytes);
  }

  private async request(request: NativeHttpRequest): Promise<NativeHttpResponse> {
    this.requests.push(request);
    const { connectTimeout, readTimeout } = request;
    const limit = this.system === "ios" ? (connectTimeout ?? readTimeout ?? IOS_REQUEST_MS) : readTimeout;
    let timer: ReturnType<typeof setTimeout> | undefined;
    const tooLate = new Promise<never>((_, reject) => {
      if (limit) timer = setTimeout(() => reject(failure("SocketTimeoutException", "timeout")), limit);
    });
    try {
      const response = {
        status: 200,
        data: "",
        headers: {},
        ...(await Promise.race([this.respond(request), tooLate])),
      };
      return { ...response, data: toNativeData(response.data, request) };
    } finally {
      clearTimeout(timer);
    }
  }

  /** The plugins on the phone. Tests may replace their methods. */
  readonly native = {
    App: {},
    Browser: {
      open: async ({ url }) => void this.calls.push(`open ${url}`),
      close: async () => void this.calls.push("close"),
    },
    CapacitorHttp: { request: (request) => this.request(request) },
    Filesystem: {
      stat: async (file) =>
        this.folders.has(file.path) ? { type: "directory" } : { type: "file", size: this.read(file).length },
      mkdir: async ({ path }) => {
        if (this.folders.has(path)) throw failure("OS-PLUG-FILE-0010", "Directory already exists");
        this.folders.add(path);
      },
      readdir: async ({ path }) => {
        const isInside = (name: string) => name.replace(/\/[^/]*$/, "") === path && name !== path;
        const entriesOf = (names: Iterable<string>, type: "file" | "directory") =>
          [...names].filter(isInside).map((name) => ({ name: name.slice(path.length + 1), type }));
        if (!this.folders.has(path)) throw failure("OS-PLUG-FILE-0008", "Directory does not exist");
        return { files: [...entriesOf(this.files.keys(), "file"), ...entriesOf(this.folders, "directory")] };
      },
      readFile: async (file) => ({ data: toBase64(this.read(file)) }),
      writeFile: async ({ path, data }) => {
        const bytes = fromBase64(data);
        this.calls.push(`write ${path} ${bytes.length}`);
        this.write(path, bytes);
      },
      appendFile: async ({ path, data }) => {
        const bytes = fromBase64(data);
        this.calls.push(`append ${path} ${bytes.length}`);
        const start = this.read({ path });
        const whole = new Uint8Array(start.length + bytes.length);
        whole.set(start);
        whole.set(bytes, start.length);
        this.write(path, whole);
      },
      rename: async ({ from, to }) => {
        this.write(to, this.read({ path: from }));
        this.files.delete(from);
      },
      deleteFile: async ({ path }) => {
        this.read({ path });
        this.files.delete(path);
      },
      getUri: async ({ path }) => ({ uri: DATA_FOLDERS[this.system] + path }),
    },
    Network: { getStatus: async () => ({ connected: true }) },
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
      isAvailable: async () => ({ available: true }),
      authorize: async () => ({ idToken: "google" }),
      signOut: async () => void this.calls.push("google sign-out"),
    },
    ARViewer: {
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
  } satisfies NativePlugins as NativePlugins;
}
