import { normalizeError } from "../../lib/normalizeError";
import { isPhoneShell } from "../../platform/shellKind";

/** Limits on the number and length of forwarded lines. */
export const NATIVE_LOG_MESSAGE_MAX_CHARS = 4000;
export const NATIVE_LOG_WINDOW_MS = 1000;
export const NATIVE_LOG_MAX_PER_WINDOW = 40;

const METHODS = ["log", "warn", "error", "info", "debug"] as const;

let windowStart = Number.NEGATIVE_INFINITY;
let linesInWindow = 0;
let patched = false;

/** Whether one more line may be forwarded now; counts it if so. */
export function shouldForwardNativeLog(): boolean {
  const now = Date.now();
  if (now - windowStart > NATIVE_LOG_WINDOW_MS) {
    windowStart = now;
    linesInWindow = 0;
  }
  if (linesInWindow >= NATIVE_LOG_MAX_PER_WINDOW) return false;
  linesInWindow++;
  return true;
}

export function truncateForNativeBridge(text: string): string {
  if (text.length <= NATIVE_LOG_MESSAGE_MAX_CHARS) return text;
  return `${text.slice(0, NATIVE_LOG_MESSAGE_MAX_CHARS)}…[truncated]`;
}

const toText = (value: unknown): string =>
  typeof value === "object" && value !== null ? JSON.stringify(normalizeError(value)) : String(value);

/** Copies the page's console lines into the phone's own log, where a connected computer shows them. */
export function patchConsoleForXcode(): void {
  const shell = window.Capacitor;
  if (patched || !shell || !isPhoneShell()) return;
  patched = true;
  for (const method of METHODS) {
    const write = console[method];
    const tag = method === "log" ? "JS" : `JS:${method}`;
    console[method] = (...values: unknown[]) => {
      write.apply(console, values);
      if (!shouldForwardNativeLog()) return;
      const message = truncateForNativeBridge(values.map(toText).join(" "));
      shell.Plugins.AuthCookies.nativeLog({ tag, message }).catch(() => {});
    };
  }
}
