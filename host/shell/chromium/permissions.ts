import type { Protocol } from "./protocol";

type BrowserPermission = Protocol.Browser.PermissionType;

/** What the browser calls the permissions that a host decides on. Those it doesn't grant are refused unasked. */
const BROWSER_PERMISSIONS: Readonly<Record<string, readonly BrowserPermission[]>> = {
  media: ["audioCapture", "videoCapture", "cameraPanTiltZoom"],
  geolocation: ["geolocation"],
  notifications: ["notifications"],
  midi: ["midi"],
  midiSysex: ["midiSysex"],
  "display-capture": ["displayCapture"],
  "idle-detection": ["idleDetection"],
  "clipboard-read": ["clipboardReadWrite"],
  "clipboard-sanitized-write": ["clipboardSanitizedWrite"],
  fullscreen: ["automaticFullscreen"],
  keyboardLock: ["keyboardLock"],
  pointerLock: ["pointerLock"],
  "persistent-storage": ["durableStorage"],
  "screen-wake-lock": ["wakeLockScreen"],
  sensors: ["sensors"],
  "speaker-selection": ["speakerSelection"],
  "storage-access": ["storageAccess"],
  "window-management": ["windowManagement"],
  xr: ["ar", "vr"],
};

/** Where the browser lets the user pick a device or a screen, only a page's own policy keeps it from asking. */
const POLICY_FEATURES = ["serial", "hid", "usb", "display-capture"];

export type Grants = (permission: string) => boolean;

export function grantedPermissions(grants: Grants): BrowserPermission[] {
  return Object.entries(BROWSER_PERMISSIONS).flatMap(([name, permissions]) =>
    grants(name) ? permissions : [],
  );
}

export function permissionsPolicy(grants: Grants): string {
  return POLICY_FEATURES.filter((feature) => !grants(feature))
    .map((feature) => `${feature}=()`)
    .join(", ");
}
