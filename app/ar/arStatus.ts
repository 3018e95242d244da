/**
 * Drives the status panel of the AR page and the way back to the app. setArStatus sets the whole
 * panel at once, and showArError adds a working back button to it. The elements have to be in the
 * page already, since getElement throws for a missing one.
 */
const RETURN_LINK = "orbiden-manager://ar/close";

type ElementId = "ar-status" | "ar-status-title" | "ar-status-detail" | "ar-start" | "ar-back";

export function getElement(id: ElementId): HTMLElement {
  const element = document.getElementById(id);
  if (!element) throw new Error(`The AR page has no element "${id}"`);
  return element;
}

/** The state decides which buttons show. */
export function setArStatus(state: "loading" | "ready" | "error", title: string, detail = ""): void {
  // Object.assign returns the element itself, so one statement unhides the panel and sets its
  // data-state attribute.
  Object.assign(getElement("ar-status"), { hidden: false }).dataset.state = state;
  getElement("ar-status-title").textContent = title;
  getElement("ar-status-detail").textContent = detail;
  getElement("ar-start").hidden = state !== "ready";
  getElement("ar-back").hidden = state === "loading";
}

export function hideArStatus(): void {
  getElement("ar-status").hidden = true;
}

export function returnToApp(): void {
  window.location.href = RETURN_LINK;
}

export function showArError(title: string, detail: string): void {
  setArStatus("error", title, detail);
  getElement("ar-back").onclick = returnToApp;
}
