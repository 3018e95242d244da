/*
 * Translates the host's permission decisions into the two forms the browser understands. A single
 * `Grants` predicate feeds both: `grantedPermissions` yields the browser's permission names, and
 * `permissionsPolicy` yields a header value that turns features off. Screen capture appears in
 * both tables, so refusing it has an effect in both places.
 */
import type { Protocol } from "./protocol";

type BrowserPermission = Protocol.Browser.PermissionType;

/** The browser's names for the host's permissions. Those not granted are denied without a prompt. */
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

/** Features with a device or screen picker, which only a permissions policy can disable. */
const POLICY_FEATURES = ["serial", "hid", "usb", "display-capture"];

/**
 * Receives the host's names, which are the keys of `BROWSER_PERMISSIONS` and the entries of
 * `POLICY_FEATURES`, not the browser's names.
 */
export type Grants = (permission: string) => boolean;

export function grantedPermissions(grants: Grants): BrowserPermission[] {
  return Object.entries(BROWSER_PERMISSIONS).flatMap(([name, permissions]) =>
    grants(name) ? permissions : [],
  );
}

export function permissionsPolicy(grants: Grants): string {
  // Lists only what is refused, as `()` is an empty allowlist. With just `display-capture` granted
  // the result is `serial=(), hid=(), usb=()`; with everything granted it is an empty string.
  return POLICY_FEATURES.filter((feature) => !grants(feature))
    .map((feature) => `${feature}=()`)
    .join(", ");
}
