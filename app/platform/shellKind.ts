import type { DesktopApi } from "../../shared/desktopApi";
import { SHELL_TOKEN } from "../../shared/shellToken";
import type { PhoneShell } from "./phone/phoneShell";

declare global {
  interface Window {
    /** Defined by the desktop shell before the page's own scripts run. */
    readonly desktopApi?: DesktopApi;
    /** The phone shell's runtime. */
    readonly Capacitor?: PhoneShell;
  }
}

export function isDesktopShell(): boolean {
  return (
    typeof window !== "undefined" &&
    navigator.userAgent.includes(SHELL_TOKEN) &&
    window.desktopApi !== undefined
  );
}

export function isPhoneShell(): boolean {
  const shell = typeof window === "undefined" ? undefined : window.Capacitor;
  if (!shell) return false;
  if (shell.isNativePlatform) return shell.isNativePlatform();
  return ["ios", "android"].includes(shell.getPlatform());
}

/** A plain browser: neither the desktop nor the phone shell. */
export function isWeb(): boolean {
  return !isDesktopShell() && !isPhoneShell();
}

export const isMobileUserAgent = (): boolean => /android|ipad|iphone|ipod/i.test(navigator.userAgent);

export const isTouchDevice = (): boolean =>
  navigator.maxTouchPoints > 0 || matchMedia("(hover: none), (pointer: coarse)").matches;

export const isAndroidPhone = (): boolean => isPhoneShell() && /android/i.test(navigator.userAgent);

/** Whether the page comes from the phone shell's own scheme, as it does on iOS. */
export const hasPhonePageScheme = (): boolean => window.location.protocol === "capacitor:";

export function isIosDevice(): boolean {
  // An iPad introduces itself as a Mac.
  const isIpad = navigator.platform === "MacIntel" && navigator.maxTouchPoints > 0;
  return isIpad || /ipad|iphone|ipod/i.test(navigator.userAgent);
}

export const isIosPhoneShell = (): boolean => isIosDevice() && hasPhonePageScheme();
