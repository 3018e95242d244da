function isTrap(error: Error): boolean {
  return error instanceof WebAssembly.RuntimeError;
}

/** Whether the module hit an `unreachable` trap, as after a failed assertion. */
export function isWasmUnreachableError(error: unknown): boolean {
  if (!(error instanceof Error)) return false;
  const message = error.message.trim();
  if (/^unreachable$|RuntimeError.*unreachable/is.test(message)) return true;
  if (isTrap(error) && message === "") return true;
  return (error.name === "RuntimeError" || isTrap(error)) && /unreachable/i.test(message);
}

/** Whether the module overflowed its stack or trapped in another way. */
export function isBooleanCrashError(error: unknown): boolean {
  if (!(error instanceof Error) || isWasmUnreachableError(error)) return false;
  const message = error.message.trim();
  if (error.name === "RangeError" || error instanceof RangeError) return /call stack|^$/i.test(message);
  return /Maximum call stack/i.test(message) || error.name === "RuntimeError" || isTrap(error);
}

/** Gives the module's crashes one form, whatever the browser calls them, and a `type` by which reports are grouped. */
export function normalizeBooleanError(error: unknown): Error & { type?: string } {
  if (!(error instanceof Error)) return new Error(String(error));
  const describe = (message: string, name: string, type: string) =>
    Object.assign(new Error(message), { name, type }, error.stack && { stack: error.stack });
  if (isWasmUnreachableError(error)) {
    return describe("RuntimeError: unreachable", "RuntimeError", "WasmUnreachable");
  }
  if (!isBooleanCrashError(error)) return error;
  const message = error.message.trim() ? error.message : "Boolean CSG failed";
  return describe(message, error.name || "Error", "BooleanCsgFail");
}
