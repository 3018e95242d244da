/** Whether an id may stand in a file name or a URL path as it is. */
export function isBareIdentifier(value: unknown): value is string {
  return typeof value === "string" && /^[A-Za-z0-9_-]{1,128}$/.test(value);
}
