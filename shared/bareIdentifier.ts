/** Whether an id is safe to use unescaped in a file name or a URL path. */
export function isBareIdentifier(value: unknown): value is string {
  return typeof value === "string" && /^[A-Za-z0-9_-]{1,128}$/.test(value);
}
