/*
 * Decides when downloads are compared with the platform, and leaves the comparison to
 * checkVersions. Becoming enabled forces a check, while a return to the app, noticed through the
 * connection state or the phone's own event, must also pass the interval. The time of the last
 * completed check is kept in the store and so survives a remount, whereas the running flag belongs
 * to one mounted hook.
 */
import { useEffect, useEffectEvent, useRef } from "react";
import { normalizeError } from "../../lib/normalizeError";
import { useConnectionState } from "../../platform/connection";
import { removeListeners } from "../../platform/phone/phoneShell";
import { isPhoneShell } from "../../platform/shellKind";
import { usePlatform } from "../../platform/usePlatform";
import { checkVersions } from "./versionCheck";
import { useVersionStore } from "./versionStore";

const VERSION_RECHECK_INTERVAL_MS = 300_000;

/** Marks outdated downloads: once when enabled, then at intervals when the user returns to the app. */
export function useVersionCheck(enabled = true): void {
  const platform = usePlatform();
  const { isOnline, isAppActive } = useConnectionState();
  const running = useRef(false);

  // An effect event sees the values of the latest render, so the effects needn't list the platform
  // or the connection among their dependencies and don't run again when those change.
  const check = useEffectEvent(async (force: boolean) => {
    if (!enabled || running.current || !isOnline || !isAppActive) return;
    const { lastCheckedAt } = useVersionStore.getState();
    if (!force && Date.now() - lastCheckedAt < VERSION_RECHECK_INTERVAL_MS) return;
    // Set before the first await: on mount two effects call check in a row, and the second must
    // find it running.
    running.current = true;
    try {
      await checkVersions(platform);
    } catch (error) {
      // A failed check leaves lastCheckedAt as it was, so the next return may try again at once.
      console.warn("[Downloads] version check failed", normalizeError(error));
    } finally {
      running.current = false;
    }
  });

  useEffect(() => {
    if (enabled) void check(true);
  }, [enabled]);

  useEffect(() => {
    if (isAppActive) void check(false);
  }, [isAppActive]);

  useEffect(() => {
    if (!enabled || !window.Capacitor || !isPhoneShell()) return;
    const registration = window.Capacitor.Plugins.App.addListener("appStateChange", ({ isActive }) => {
      if (isActive) void check(false);
    });
    return () => removeListeners([registration]);
  }, [enabled]);
}
