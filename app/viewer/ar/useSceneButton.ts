/*
 * Reads the button's settings out of the loaded scene and holds them as state. syncArButton does
 * the reading through readSceneButton when the scene has loaded, when the app regains focus or
 * becomes visible, and when an AR session ends. If the button is visible but still has no image,
 * it goes on polling for one.
 */
import { type RefObject, useEffect, useState } from "react";
import { getArViewer } from "../../platform/phone/arViewer";
import { removeListeners } from "../../platform/phone/phoneShell";
import { isAndroidPhone } from "../../platform/shellKind";
import type { ZintaraViewerHandle } from "../engineHost/engineHandle";
import type { ArButtonSettings } from "./ViewerArButton";

const POLL_INTERVAL_MS = 500;
/**
 * Ten polls, 500 ms apart, look for a late image for about 5 seconds after each sync.
 */
const MAX_POLLS = 10;

export interface SceneButton {
  /** The settings are those of WebXR. */
  readonly isXr: boolean;
  /** Null for a button that the scene hides. */
  readonly settings: ArButtonSettings | null;
}

function readSceneButton(
  engine: ZintaraViewerHandle | null,
  enableXr: boolean | undefined,
): SceneButton | null {
  const xr = isAndroidPhone() ? engine?.getXRSettings() : undefined;
  // The project's setting, if there is one, goes before the scene's own flag. Off Android xr is
  // undefined, so the plain AR settings are used.
  const isXr = xr !== undefined && (enableXr ?? xr.enabled);
  const source = isXr ? xr.buttonSettings : engine?.getARSettings()?.buttonSettings;
  // Null means that there was nothing to read, and the caller then keeps its last button. A hidden
  // button is reported as an object with null settings instead.
  if (!source) return null;
  const { visible, alignment, padding, width, image } = source;
  return { isXr, settings: visible ? { alignment, padding, width, image } : null };
}

/** The loaded scene's own button, read again whenever the app comes back. Its image may arrive late. */
export function useSceneButton(
  engine: RefObject<ZintaraViewerHandle | null>,
  isLoaded: boolean,
  enableXr: boolean | undefined,
): SceneButton | null {
  const [button, setButton] = useState<SceneButton | null>(null);
  useEffect(() => {
    // The last button stays in the state while the scene is away, which lets PhoneAr keep its
    // button mounted during a hand-off.
    if (!isLoaded) return;
    const listening = new AbortController();
    const { signal } = listening;
    let timer: ReturnType<typeof setTimeout> | undefined;

    function syncArButton(polls = 0): void {
      // The plugin's listener isn't tied to the signal, so a late event could still arrive after
      // the clean-up.
      const read = signal.aborted ? null : readSceneButton(engine.current, enableXr);
      if (!read) return;
      // A new sync ends the polling of the one before, so two chains never run side by side.
      clearTimeout(timer);
      // The first read is stored as it is. Later polls store only a read that has an image, which
      // spares renders without news.
      if (polls === 0 || read.settings?.image) setButton(read);
      if (read.settings && !read.settings.image && polls < MAX_POLLS)
        timer = setTimeout(() => syncArButton(polls + 1), POLL_INTERVAL_MS);
    }
    function onForeground(): void {
      if (document.hidden) return;
      console.log("[AR] foreground: re-syncing AR button");
      syncArButton();
    }

    syncArButton();
    window.addEventListener("focus", onForeground, { signal });
    document.addEventListener("visibilitychange", onForeground, { signal });
    const registration = getArViewer().addListener("arSessionEnded", () => {
      console.log("[AR] Quick Look dismissed, re-syncing AR button");
      syncArButton();
    });
    return () => {
      listening.abort();
      clearTimeout(timer);
      removeListeners([registration]);
    };
  }, [engine, isLoaded, enableXr]);
  return button;
}
