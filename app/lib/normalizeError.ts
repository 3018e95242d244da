/** An error as a plain object for logging. */
export function normalizeError(error: unknown): Readonly<Record<string, unknown>> {
  if (error instanceof Error) {
    const { name, message, stack } = error;
    const code = "code" in error && typeof error.code === "string" ? { code: error.code } : {};
    return { name, message, stack, ...code };
  }
  if (typeof error === "object" && error !== null) {
    try {
      return JSON.parse(JSON.stringify(error));
    } catch {
      // a cycle, for example
    }
  }
  return { value: String(error) };
}
