/*
 * Covers both ends of handing a project to the AR page: reading the scene's configuration as text
 * beforehand, and noticing afterwards that the user is back. In watchForReturn, events from the
 * window, the document and the app all lead to setActive, while a timer covers a page that never
 * appeared. One abort controller switches all of it off.
 */
import { removeListeners } from "../../platform/phone/phoneShell";
import type { ZintaraViewerHandle } from "../engineHost/engineHandle";
import { isEmptySceneConfiguration } from "../engineHost/sceneConfiguration";

/** Until then, the app may get focus events without having left the foreground. */
const EARLIEST_RETURN_MS = 2000;
const FALLBACK_MS = 15_000;

export async function readSceneConfigurationText(
  engine: ZintaraViewerHandle | null,
): Promise<string | undefined> {
  try {
    const configuration = await engine?.getSceneConfiguration();
    return configuration && !isEmptySceneConfiguration(configuration)
      ? JSON.stringify(configuration)
      : undefined;
  } catch (error) {
    console.warn("[AR] continuing without the current scene configuration", error);
    return undefined;
  }
}

/** Calls back once, when the user is back from the AR page or when that never came up. Returns the function that stops. */
export function watchForReturn(projectId: string, onReturn: () => void): () => void {
  const startTime = Date.now();
  const watch = new AbortController();
  const { signal } = watch;
  let wentToBackground = false;

  // Aborting first makes sure that no further event or the timer can call back a second time.
  const finish = () => {
    watch.abort();
    onReturn();
  };
  // Becoming active counts once the app has been inactive, or after 2 seconds. A focus at 300 ms
  // without a blur is ignored, while a blur at 300 ms and a focus at 900 ms end the watch.
  const setActive = (isActive: boolean) => {
    wentToBackground ||= !isActive;
    if (signal.aborted || !isActive || (!wentToBackground && Date.now() - startTime < EARLIEST_RETURN_MS))
      return;
    console.log("[AR] XR session over, reloading the 3D scene", { projectId });
    finish();
  };
  window.addEventListener("blur", () => setActive(false), { signal });
  for (const type of ["focus", "pageshow"]) window.addEventListener(type, () => setActive(true), { signal });
  document.addEventListener("visibilitychange", () => setActive(!document.hidden), { signal });
  // This listener takes no signal, so setActive checks for the abort itself and the handler below
  // removes the registration.
  const registration = window.Capacitor?.Plugins.App.addListener("appStateChange", ({ isActive }) =>
    setActive(isActive),
  );

  const timer = setTimeout(() => {
    // If the app has been in the background or isn't in front now, the session may be running, and
    // its end is left to the events.
    if (wentToBackground || document.hidden || !document.hasFocus()) return;
    console.warn("[AR] no XR session took the foreground, restoring the 3D scene");
    finish();
  }, FALLBACK_MS);
  signal.addEventListener("abort", () => {
    clearTimeout(timer);
    if (registration) removeListeners([registration]);
  });
  return () => watch.abort();
}
