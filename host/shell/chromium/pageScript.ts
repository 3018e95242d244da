import type { KeyCommand, PageChannel } from "../hostShell";
import { PAGE_ORIGIN, SHELL_PATH, schemePath } from "./pageAddress";

/** What the page tells the shell. */
export type FromPage =
  | { readonly kind: "start" | "resize" }
  | { readonly kind: "key"; readonly index: number }
  | { readonly kind: "newWindow"; readonly url: string }
  | {
      readonly kind: "call";
      readonly id: number;
      readonly group: string;
      readonly method: string;
      readonly args: readonly unknown[];
    };

/** What the shell tells the page. Large values wait at an address of the page server. */
export type ToPage =
  | { readonly kind: "event"; readonly name: string; readonly value?: unknown }
  | { readonly kind: "awake"; readonly enabled: boolean }
  | { readonly kind: "answer"; readonly id: number; readonly value?: unknown }
  | { readonly kind: "stored"; readonly id: number; readonly address: string; readonly isBytes: boolean }
  | { readonly kind: "failure"; readonly id: number; readonly message: string };

type Key = Pick<KeyCommand, "key" | "modifiers" | "whileFullScreen">;

export interface PageScriptOptions {
  /** The name, never the same twice, under which the browser puts the way out and the shell finds the way in. */
  readonly binding: string;
  readonly schemes: readonly string[];
  readonly keys: readonly Key[];
  readonly preload: (channel: PageChannel) => void;
}

/**
 * The script that runs in every document before any of its own. It is put together from the texts of the
 * functions below, so each may use nothing but its arguments and the page's globals.
 */
export function pageScript({ binding, schemes, keys, preload }: PageScriptOptions): string {
  const text = JSON.stringify;
  return `{
    const post = (${takeBinding})(${text(binding)});
    (${watchKeys})(post, ${text(keys)});
    (${hideBrowser})(post, ${text(BROWSER_KEYS)}, ${text(COMMAND_KEY)});
    if (window === window.top && location.origin === ${text(PAGE_ORIGIN)}) {
      (${forwardSchemes})(${schemePath}, ${text(schemes)}, ${text(SHELL_PATH)});
      (${preload})((${openChannel})(post, ${text(binding)}, ${text(process.platform)}));
      post({ kind: "start" });
    }
  }`;
}

/** Keys that open tabs, windows, history, downloads, sources, search and the like while the command key is down. */
const BROWSER_KEYS = "defghjklnopstu";
const COMMAND_KEY = process.platform === "darwin" ? "metaKey" : "ctrlKey";

type Post = (message: FromPage) => void;

/** Takes the way to the host out of the document's reach. */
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

  const readStored = async (address: string, isBytes: boolean): Promise<unknown> => {
    const response = await fetch(address);
    return isBytes ? new Uint8Array(await response.arrayBuffer()) : response.json();
  };

  // The browser lets go of the lock whenever the window is hidden.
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
    if (message.kind === "answer") call?.resolve(message.value);
    else if (message.kind === "stored") call?.resolve(readStored(message.address, message.isBytes));
    else call?.reject(new Error(message.message));
  };
  Object.defineProperty(globalThis, binding, { value: receive });

  return {
    platform,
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

/** The browser refuses to fetch a scheme that it doesn't know, so such requests go to the page server at once. */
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

/** Swallows the host's keys before any listener of the page. */
function watchKeys(post: Post, keys: readonly Key[]): void {
  const fullScreen = matchMedia("(display-mode: fullscreen)");
  const swallow = (event: KeyboardEvent): void => {
    if (!event.isTrusted || !event.key) return; // a form that the browser fills in sends keys without a name
    const index = keys.findIndex(
      ({ key, modifiers = [], whileFullScreen }) =>
        key.toLowerCase() === event.key.toLowerCase() &&
        modifiers.every((modifier) => event[`${modifier}Key`]) &&
        (!whileFullScreen || fullScreen.matches),
    );
    if (index < 0) return;
    event.preventDefault();
    event.stopImmediatePropagation();
    post({ kind: "key", index });
  };
  window.addEventListener("keydown", swallow, { capture: true });
}

/** Keeps the browser from answering the user with windows, menus and pages of its own. */
function hideBrowser(post: Post, browserKeys: string, commandKey: typeof COMMAND_KEY): void {
  const refuseWindow = (event: MouseEvent): void => {
    const hasModifier = event.ctrlKey || event.metaKey || event.shiftKey;
    const asksForWindow = event.button === 1 || (event.button === 0 && hasModifier);
    const link = event.composedPath().find((node) => node instanceof HTMLAnchorElement && node.href !== "");
    if (!asksForWindow || !link || event.defaultPrevented) return;
    event.preventDefault();
    post({ kind: "newWindow", url: (link as HTMLAnchorElement).href });
  };
  window.addEventListener("click", refuseWindow);
  window.addEventListener("auxclick", refuseWindow);
  window.addEventListener("contextmenu", (event) => {
    const isText =
      event.target instanceof Element && event.target.closest("input, textarea, [contenteditable]");
    if (!isText) event.preventDefault();
  });
  window.addEventListener("keydown", (event) => {
    if (event[commandKey] && browserKeys.includes(event.key.toLowerCase())) event.preventDefault();
  });
}
