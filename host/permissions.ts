/** What no page gets. Everything else is granted unasked. */
const DENIED_PERMISSIONS: ReadonlySet<string> = new Set([
  "media",
  "geolocation",
  "notifications",
  "midi",
  "midiSysex",
  "display-capture",
  "idle-detection",
  "serial",
  "hid",
  "usb",
  "bluetooth",
  "openExternal",
]);

export const isPermissionGranted = (permission: string): boolean => !DENIED_PERMISSIONS.has(permission);
