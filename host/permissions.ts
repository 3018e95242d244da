/** All other permissions are granted without a prompt. */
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
