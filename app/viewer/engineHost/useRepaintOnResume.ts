/*
 * Redraws the scene when the page becomes visible, gains focus or is shown again, or when the
 * phone app turns active. Each such event repaints at once and then again after each delay.
 * Unmounting removes the listeners and the pending timers.
 */
import { type RefObject, useEffect } from "react";
import type { App } from "../../../engine/viewer/index";
import { removeListeners } from "../../platform/phone/phoneShell";
import { isPhoneShell } from "../../platform/shellKind";

/** A web view that returns from the background takes a while to get its size and its surface back. */
const REPAINT_DELAYS_MS = [120, 400, 900];

export function useRepaintOnResume(engine: RefObject<App | null>, host: RefObject<HTMLElement | null>): void {
  useEffect(() => {
    let timers: ReturnType<typeof setTimeout>[] = [];
    const cancel = () => timers.forEach(clearTimeout);

    function repaint(): void {
      // Both refs are read at each repaint, since the engine may have been replaced or released
      // after the timer was set.
      if (!engine.current || !host.current) return;
      try {
        engine.current.renderer.autoResize();
        engine.current.renderer.requestRender();
      } catch (error) {
        console.warn("[ZintaraViewer] repaint after resume failed", error);
      }
      // Makes the compositor pick the canvas up again.
      const { style } = host.current;
      style.transform = "translateZ(0)";
      // The transform lasts until the next frame only, so it leaves no lasting style on the host.
      requestAnimationFrame(() => style.removeProperty("transform"));
    }

    function resume(): void {
      if (document.visibilityState !== "visible") return;
      repaint();
      // One return can fire several of these events; the last one restarts the series, so the
      // timers don't pile up.
      cancel();
      timers = REPAINT_DELAYS_MS.map((delay) => setTimeout(repaint, delay));
    }

    const listeners = new AbortController();
    // The controller itself serves as the options object, because its `signal` property is the one
    // that is read.
    document.addEventListener("visibilitychange", resume, listeners);
    window.addEventListener("focus", resume, listeners);
    window.addEventListener("pageshow", resume, listeners);
    const phoneApp = isPhoneShell() ? window.Capacitor?.Plugins.App : undefined;
    const registration = phoneApp?.addListener("appStateChange", ({ isActive }) => isActive && resume());
    return () => {
      listeners.abort();
      cancel();
      if (registration) removeListeners([registration]);
    };
  }, [engine, host]);
}
