import type { PageChannel } from "../hostShell";
import { PAGE_ORIGIN, SHELL_PATH, schemePath } from "./pageUrls";

/** Messages from the page to the shell. */
export type FromPage =
  | { readonly kind: "start" | "resize" }
  | { readonly kind: "newWindow"; readonly url: string }
  | {
      readonly kind: "call";
      readonly id: number;
      readonly group: string;
      readonly method: string;
      readonly args: readonly unknown[];
    };

/** Messages from the shell to the page. Large results are fetched from the page server. */
export type ToPage =
  | { readonly kind: "event"; readonly name: string; readonly value?: unknown }
  | { readonly kind: "awake"; readonly enabled: boolean }
  | { readonly kind: "result"; readonly id: number; readonly value?: unknown }
  | { readonly kind: "stored"; readonly id: number; readonly url: string; readonly isBytes: boolean }
  | { readonly kind: "failure"; readonly id: number; readonly message: string };

export interface PageScriptOptions {
  /** A random name: first of the binding that sends to the host, then of the function that receives from it. */
  readonly binding: string;
  readonly schemes: readonly string[];
  readonly preload: (channel: PageChannel) => void;
}

/**
 * The script that runs in every document before its own scripts, and connects the app page to the host. It is built
 * from the source of the functions below, so each may use only its arguments and the page's globals.
 */
export function pageScript({ binding, schemes, preload }: PageScriptOptions): string {
  const { stringify } = JSON;
  return `{
    const post = (${takeBinding})(${stringify(binding)});
    if (window === window.top && location.origin === ${stringify(PAGE_ORIGIN)}) {
      (${forwardSchemes})(${schemePath}, ${stringify(schemes)}, ${stringify(SHELL_PATH)});
      (${forwardWindowOpen})(post);
      (${preload})((${openChannel})(post, ${stringify(binding)}, ${stringify(process.platform)}));
      post({ kind: "start" });
    }
  }`;
}

type Post = (message: FromPage) => void;

/** Removes the binding from the global object, so that the document's scripts can't call it. */
function takeBinding(binding: string): Post {
  const globals = globalThis as unknown as Record<string, (message: string) => void>;
  const send = globals[binding];
  delete globals[binding];
  return (message) => send(JSON.stringify(message));
}

function openChannel(post: Post, binding: string, platform: string): PageChannel {
  const { fetch } = window;
  const listeners = new Map<string, Set<(value: unknown) => void>>();
  const calls = new Map<number, { resolve(value: unknown): void; reject(error: unknown): void }>();
  let lastId = 0;
  let awake = false;
  let lock: WakeLockSentinel | null = null;

  const readStored = async (url: string, isBytes: boolean): Promise<unknown> => {
    const response = await fetch(url);
    return isBytes ? new Uint8Array(await response.arrayBuffer()) : response.json();
  };

  // The browser releases the lock whenever the window is hidden.
  const updateLock = async (): Promise<void> => {
    if (awake && !document.hidden && lock?.released !== false) {
      lock = await navigator.wakeLock.request("screen").catch(() => null);
    }
    if (!awake) await lock?.release();
  };
  document.addEventListener("visibilitychange", updateLock);
  window.addEventListener("resize", () => post({ kind: "resize" }));

  const receive = (message: ToPage): void => {
    if (message.kind === "event") {
      for (const callback of [...(listeners.get(message.name) ?? [])]) callback(message.value);
      return;
    }
    if (message.kind === "awake") {
      awake = message.enabled;
      updateLock();
      return;
    }
    const call = calls.get(message.id);
    calls.delete(message.id);
    if (message.kind === "result") call?.resolve(message.value);
    else if (message.kind === "stored") call?.resolve(readStored(message.url, message.isBytes));
    else call?.reject(new Error(message.message));
  };
  Object.defineProperty(globalThis, binding, { value: receive });

  return {
    platform,
    hasSystemTitleBar: true, // the browser can't hide it
    call: (group, method, ...args) =>
      new Promise((resolve, reject) => {
        const id = ++lastId;
        calls.set(id, { resolve: resolve as (value: unknown) => void, reject });
        while (args.length > 0 && args.at(-1) === undefined) args = args.slice(0, -1);
        post({ kind: "call", id, group, method, args });
      }),
    on(event, callback) {
      const registered = (value: unknown): void => callback(value as never);
      const callbacks = listeners.get(event) ?? new Set();
      listeners.set(event, callbacks.add(registered));
      return () => callbacks.delete(registered);
    },
  };
}

/** The browser refuses to fetch unknown schemes, so these requests are rewritten to the page server. */
function forwardSchemes(path: typeof schemePath, schemes: readonly string[], shellPath: string): void {
  const forward = (url: string | URL): string | URL => path(String(url), schemes, shellPath) ?? url;

  const { fetch } = window;
  window.fetch = (input, init) => {
    if (!(input instanceof Request)) return fetch(forward(input), init);
    const forwarded = forward(input.url);
    return fetch(forwarded === input.url ? input : new Request(forwarded, input), init);
  };

  const { open } = XMLHttpRequest.prototype;
  XMLHttpRequest.prototype.open = function (method: string, url: string | URL, ...rest: unknown[]) {
    return Reflect.apply(open, this, [method, forward(url), ...rest]);
  };
}

/** The app page may open URLs at any time; only its frames and links need a gesture. */
function forwardWindowOpen(post: Post): void {
  const { open } = window;
  window.open = (url = "", target, features) => {
    if (/^_(?:self|parent|top)$/i.test(target ?? "")) return open(url, target, features);
    post({ kind: "newWindow", url: new URL(url, document.baseURI).href });
    return null;
  };
}
