/*
 * Waits for the engine to mount its XR button, then runs a start panel that passes the user's tap
 * on to it and follows the session until the return to the app. The steps share one timer, so
 * scheduling a step cancels the one still pending.
 */
import { sleep } from "../../shared/sleep";
import { getElement, hideArStatus, returnToApp, setArStatus } from "./arStatus";

const ENGINE_BUTTON = ".xr_wrapper .ar_button";
const BUTTON_WAIT = { limitMs: 5000, intervalMs: 250 };
const START_TIMEOUT_MS = 10_000;
const RETURN_DELAY_MS = 50;
const RETURN_TIMEOUT_MS = 2000;

export async function waitForEngineXrButton(): Promise<boolean> {
  // Looks up to 20 times, at 0, 250 and so on to 4750 ms, and returns as soon as the button is
  // there.
  for (let waited = 0; waited < BUTTON_WAIT.limitMs; waited += BUTTON_WAIT.intervalMs) {
    if (document.querySelector(ENGINE_BUTTON)) return true;
    await sleep(BUTTON_WAIT.intervalMs);
  }
  return false;
}

/** Only a tap in this page may start a session, so the page asks for one and passes it to the engine's button. */
export function setUpXrStart(onSessionChange: (callback: (isActive: boolean) => void) => void): void {
  let timer: ReturnType<typeof setTimeout> | undefined;
  const after = (ms: number, step: () => void) => {
    clearTimeout(timer);
    timer = setTimeout(step, ms);
  };
  const showReady = (detail = "") => setArStatus("ready", "Ready for XR", detail);

  onSessionChange((isActive) => {
    // Without this, the start timeout could bring up "XR did not start" over a running session.
    clearTimeout(timer);
    if (isActive) return hideArStatus();
    setArStatus("loading", "Returning to the app…");
    after(RETURN_DELAY_MS, () => {
      returnToApp();
      // A hidden document means that the app has come to the front; if the page is still visible
      // after two seconds, the link did not open it.
      after(RETURN_TIMEOUT_MS, () => document.hidden || showReady("Could not reopen the app automatically."));
    });
  });
  getElement("ar-start").onclick = () => {
    const button = document.querySelector<HTMLElement>(`${ENGINE_BUTTON} button`);
    if (!button) return showReady("The XR button is not available on this page.");
    // Clicked synchronously inside the tap's own handler, so that the engine's request still
    // counts as the user's action.
    button.click();
    setArStatus("loading", "Starting XR…");
    after(START_TIMEOUT_MS, () => showReady("XR did not start. Try again, or go back to the app."));
  };
  getElement("ar-back").onclick = () => {
    clearTimeout(timer);
    returnToApp();
  };
  showReady();
}
