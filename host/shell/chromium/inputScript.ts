import type { KeyCommand } from "../hostShell";

/** What the input script reports. A gesture is a click, tap or key press of the user. */
export type InputMessage =
  | { readonly kind: "gesture" }
  | { readonly kind: "scroll" }
  | { readonly kind: "key"; readonly index: number }
  | { readonly kind: "newWindow"; readonly url: string };

type Key = Pick<KeyCommand, "key" | "modifiers" | "whileFullScreen" | "passesThrough">;
type Listen = typeof listenFirst;
type Post = (message: InputMessage) => void;

/** With the command key these open tabs, windows, history, downloads, sources, search and the like. */
const BROWSER_LETTERS = "defghjklnopstu";
const COMMAND_KEY = process.platform === "darwin" ? "metaKey" : "ctrlKey";

/**
 * The script that watches the user's input in every document. It runs in an isolated world, where the document's
 * own scripts can't reach its binding or replace the globals it uses. It is built from the source of the
 * functions below, so each may use only its arguments and the page's globals.
 */
export function inputScript(binding: string, keys: readonly Key[]): string {
  const { stringify } = JSON;
  return `{
    const listen = ${listenFirst};
    const post = (message) => ${binding}(JSON.stringify(message));
    (${interceptKeys})(listen, post, ${stringify(keys)});
    (${reportGestures})(listen, post);
    (${interceptNewWindowClicks})(listen, post);
    (${suppressBrowserUi})(listen, ${stringify(BROWSER_LETTERS)}, ${stringify(COMMAND_KEY)});
  }`;
}

/** Listens ahead of the document's own listeners, also after `document.open()` has removed all of them. */
function listenFirst<Type extends keyof WindowEventMap>(
  type: Type,
  listener: (event: WindowEventMap[Type]) => void,
): void {
  const add = (): void => window.addEventListener(type, listener, { capture: true });
  add();
  new MutationObserver(add).observe(document, { childList: true });
}

/** Takes the host's keys before any listener of the page sees them. */
function interceptKeys(listen: Listen, post: Post, keys: readonly Key[]): void {
  const fullScreen = matchMedia("(display-mode: fullscreen)");
  const intercept = (event: KeyboardEvent): void => {
    if (!event.isTrusted || !event.key) return; // autofill dispatches key events without a key
    const index = keys.findIndex(
      ({ key, modifiers = [], whileFullScreen }) =>
        key.toLowerCase() === event.key.toLowerCase() &&
        modifiers.every((modifier) => event[`${modifier}Key`]) &&
        (!whileFullScreen || fullScreen.matches),
    );
    if (index < 0) return;
    event.preventDefault();
    if (!keys[index].passesThrough) event.stopImmediatePropagation();
    if (!event.repeat) post({ kind: "key", index });
  };
  listen("keydown", intercept);
}

function reportGestures(listen: Listen, post: Post): void {
  const report = (event: Event): void => {
    if (event.isTrusted && !(event as KeyboardEvent).repeat) post({ kind: "gesture" });
  };
  listen("pointerdown", report);
  listen("keydown", report);
  // A screen reader clicks without a pointer and without a key.
  listen("click", (event) => event.detail === 0 && report(event));
  let lastScroll = 0;
  listen("wheel", ({ isTrusted, timeStamp }) => {
    if (!isTrusted || timeStamp - lastScroll < 1000) return;
    lastScroll = timeStamp;
    post({ kind: "scroll" });
  });
}

/** A middle click or a modified click on a link would open a browser window, whatever the page's sandbox says. */
function interceptNewWindowClicks(listen: Listen, post: Post): void {
  const intercept = (event: MouseEvent): void => {
    const hasModifier = event.ctrlKey || event.metaKey || event.shiftKey;
    const asksForWindow = event.button === 1 || (event.button === 0 && hasModifier);
    const link = event.composedPath().find((node) => node instanceof Element && node.matches(":any-link"));
    if (!asksForWindow || !link) return;
    event.preventDefault();
    if (event.isTrusted && "href" in link) post({ kind: "newWindow", url: String(link.href) });
  };
  listen("click", intercept);
  listen("auxclick", intercept);
}

/** Cancels the browser's shortcuts and its context menus. The page's own listeners still get the events. */
function suppressBrowserUi(listen: Listen, browserLetters: string, commandKey: typeof COMMAND_KEY): void {
  const isBrowserShortcut = ({ key = "", shiftKey, altKey, [commandKey]: command }: KeyboardEvent): boolean =>
    ["F1", "F3", "F6", "F7"].includes(key) ||
    (shiftKey && key === "Escape") ||
    (command && shiftKey && /^(?:Delete|[abcim])$/i.test(key)) ||
    (command && !altKey && browserLetters.includes(key.toLowerCase())); // AltGr counts as Ctrl+Alt on Windows
  const cancelShortcut = (event: KeyboardEvent): void => {
    if (isBrowserShortcut(event)) event.preventDefault();
  };
  listen("keydown", cancelShortcut);
  listen("contextmenu", (event) => event.preventDefault());
}
