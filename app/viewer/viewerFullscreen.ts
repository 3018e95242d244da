/*
 * Chooses between three ways to switch full screen, for a phone shell, a desktop shell or a plain
 * browser. Callers ask through `enter` and `exit` and learn the state through the `report`
 * callback, since rejected platform calls are swallowed. The phone driver reports what was asked
 * at once, the browser driver reports what the document shows, and the desktop driver does some of
 * both. On desktop and in a browser, state changes arrive only between calling `watch` and calling
 * the function it returns.
 */
import type { DesktopApi, Unsubscribe } from "../../shared/desktopApi";
import { sleep } from "../../shared/sleep";
import type { PhonePlugins } from "../platform/phone/phoneShell";
import type { PlatformBridge } from "../platform/platformBridge";
import { isAndroidPhone, isPhoneShell } from "../platform/shellKind";

const IMMERSIVE_CLASS = "is-immersive-fullscreen";
const CONFIRM_MS = 180;
const RESYNC_MS = 300;

/** Full screen as one kind of shell offers it. Refusals are ignored: the reported state just doesn't change. */
export interface FullscreenDriver {
  enter(): void;
  exit(): void;
  /** Starts following the platform's state. */
  watch(): Unsubscribe;
}

/** `hasEntered` distinguishes the moment of entering from a repeated report of the state. */
export type FullscreenListener = (isFullscreen: boolean, hasEntered?: boolean) => void;

const ignore = (): void => {};

/** Ignores refusals, and that a shell lacks the plugin. */
const attempt = (call: () => Promise<void>): void => void (async () => call())().catch(ignore);

function phoneDriver(plugins: PhonePlugins, report: FullscreenListener): FullscreenDriver {
  const { FullScreen, StatusBar, SystemBars } = plugins;

  // Reports before any plugin has answered, so on phones the state follows the request even when a
  // plugin call fails.
  function setImmersive(isOn: boolean): void {
    report(isOn, isOn);
    document.documentElement.classList.toggle(IMMERSIVE_CLASS, isOn);
    attempt(() => (isOn ? FullScreen.enterFullscreen() : FullScreen.exitFullscreen()));
    if (isAndroidPhone()) return; // the plugin handles the bars itself
    attempt(() => (isOn ? StatusBar.hide() : StatusBar.show()));
    attempt(() => StatusBar.setOverlaysWebView({ overlay: true }));
    attempt(() => SystemBars[isOn ? "hide" : "show"]({ bar: "NavigationBar" }));
  }
  const exit = () => setImmersive(false);
  // There are no events to follow here, so `watch` hands out `exit` as its unsubscribe function:
  // ending the watch also leaves full screen and reports false.
  return { enter: () => setImmersive(true), exit, watch: () => exit };
}

function desktopDriver(viewer: DesktopApi["viewer"], report: FullscreenListener): FullscreenDriver {
  // The latest request. It keeps the delayed check in `enter` from switching full screen on again
  // when `exit` came during the wait.
  let isWanted = false;
  return {
    async enter() {
      isWanted = true;
      await viewer.setFullscreen(true).catch(ignore);
      await sleep(CONFIRM_MS);
      // A failed query counts as success, so it causes no second request.
      const isOn = await viewer.getFullscreen().catch(() => true);
      if (isWanted && !isOn) await viewer.setFullscreen(true).catch(ignore);
    },
    exit() {
      isWanted = false;
      report(false);
      viewer.setFullscreen(false).catch(ignore);
    },
    watch() {
      const listeners = new AbortController();
      let timer: ReturnType<typeof setTimeout> | undefined;
      // The window manager may end full screen without an event.
      const follow: FullscreenListener = (isOn, hasEntered) => {
        // A query may be answered after the watch has ended. Without this check it would report
        // once more and start a timer that nothing clears.
        if (listeners.signal.aborted) return;
        clearTimeout(timer);
        // While full screen lasts, each report schedules the next query, so the state is polled
        // about every 300 ms until one answers false. A rejected query ends the polling until the
        // next event, focus or return to the tab.
        if (isOn) timer = setTimeout(resync, RESYNC_MS);
        report(isOn, hasEntered);
      };
      // `follow` gets no second argument from here, so polled reports never look like a fresh
      // entry.
      const resync = () => void viewer.getFullscreen().then(follow, ignore);
      const unsubscribe = viewer.onFullscreenChanged((isOn) => follow(isOn, isOn));
      // The controller itself serves as the options object, because its `signal` property is what
      // `addEventListener` reads.
      window.addEventListener("focus", resync, listeners);
      document.addEventListener("visibilitychange", () => document.hidden || resync(), listeners);
      resync();
      return () => {
        listeners.abort();
        clearTimeout(timer);
        unsubscribe();
      };
    },
  };
}

function browserDriver(report: FullscreenListener): FullscreenDriver {
  const isOn = () => Boolean(document.fullscreenElement);
  const follow = () => report(isOn(), isOn());
  return {
    // If the method is missing, `?.` skips the rest of the chain, `catch` included.
    enter: () => void document.documentElement.requestFullscreen?.().catch(ignore),
    exit() {
      if (isOn()) document.exitFullscreen().catch(ignore);
    },
    watch() {
      document.addEventListener("fullscreenchange", follow);
      return () => document.removeEventListener("fullscreenchange", follow);
    },
  };
}

export function createFullscreenDriver(
  platform: PlatformBridge,
  report: FullscreenListener,
): FullscreenDriver {
  if (window.Capacitor && isPhoneShell()) return phoneDriver(window.Capacitor.Plugins, report);
  return platform.desktopExtras
    ? desktopDriver(platform.desktopExtras.viewer, report)
    : browserDriver(report);
}
