/*
 * Connects the full screen driver to React: the driver reports changes, and the hook turns them
 * into `isFullscreen` and a hint that disappears after some seconds. `driver.watch` has to be
 * active for as long as the component is mounted, and its cleanup ends it.
 */
import { useEffect, useMemo, useState } from "react";
import { isMobileUserAgent, isPhoneShell, isWeb } from "../platform/shellKind";
import { usePlatform } from "../platform/usePlatform";
import { createFullscreenDriver } from "./viewerFullscreen";

/**
 * The keys double as the hint kinds, so a new kind needs a duration here.
 */
const HINT_MS = { escape: 4000, swipe: 3000 };

/** Which way out of full screen the hint names. */
export type FullscreenHintKind = keyof typeof HINT_MS;

const isTouchDevice = (): boolean =>
  navigator.maxTouchPoints > 0 || ("ontouchstart" in window && matchMedia("(pointer: coarse)").matches);

/**
 * In a phone shell, a device without a mobile user agent or touch gets the Escape hint. Outside
 * it, a mobile user agent gets no hint.
 */
function chooseHint(): FullscreenHintKind | null {
  if (isPhoneShell()) return isMobileUserAgent() && isTouchDevice() ? "swipe" : "escape";
  return isMobileUserAgent() ? null : "escape";
}

export function useViewerFullscreen() {
  const platform = usePlatform();
  const [isFullscreen, setFullscreen] = useState(false);
  const [hint, setHint] = useState<FullscreenHintKind | null>(null);
  const driver = useMemo(
    () =>
      createFullscreenDriver(platform, (isOn, hasEntered) => {
        setFullscreen(isOn);
        // The driver may report "on" without a fresh entry; the hint is then left as it is, so it
        // doesn't come back after its time is up.
        if (hasEntered || !isOn) setHint(isOn ? chooseHint() : null);
      }),
    [platform],
  );
  useEffect(() => driver.watch(), [driver]);

  useEffect(() => {
    // A hint that changes or goes early also cancels its timer through the cleanup, so an old
    // timer can't cut a new hint short.
    if (hint === null) return;
    const timer = setTimeout(() => setHint(null), HINT_MS[hint]);
    return () => clearTimeout(timer);
  }, [hint]);

  useEffect(() => {
    if (!isFullscreen || isWeb()) return; // a browser handles the key itself
    const onKeyDown = ({ key }: KeyboardEvent) => key === "Escape" && driver.exit();
    // Capturing, since the scene's input fields keep their keys to themselves.
    document.addEventListener("keydown", onKeyDown, true);
    return () => document.removeEventListener("keydown", onKeyDown, true);
  }, [isFullscreen, driver]);

  return { isFullscreen, hint, enterViewerFullscreen: driver.enter, exitViewerFullscreen: driver.exit };
}
