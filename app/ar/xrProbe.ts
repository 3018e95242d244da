/// <reference types="webxr" />
import { getElement, showArError } from "./arStatus";

export interface XrProbe {
  readonly hasNavigatorXr: boolean;
  readonly secureContext: boolean;
  readonly immersiveArSupported: boolean;
  readonly error?: string;
}

const describeError = (error: unknown): string =>
  error instanceof Error ? `${error.name}: ${error.message}` : String(error);

/**
 * A failing support check does not reject: its error becomes text in the result and support counts
 * as false.
 */
export async function probeXrSupport(): Promise<XrProbe> {
  const page = { hasNavigatorXr: Boolean(navigator.xr), secureContext: window.isSecureContext };
  try {
    // Without navigator.xr the optional call gives undefined, which the comparison with true turns
    // into false.
    return {
      ...page,
      immersiveArSupported: (await navigator.xr?.isSessionSupported("immersive-ar")) === true,
    };
  } catch (error) {
    return { ...page, immersiveArSupported: false, error: describeError(error) };
  }
}

export function describeXrUnavailable({ hasNavigatorXr, secureContext, error }: XrProbe): string {
  // The first cause that applies is the one reported. The error text can only appear in the last
  // case, where WebXR is there but the check threw.
  if (!hasNavigatorXr) return "This browser does not expose WebXR, so XR cannot start.";
  if (!secureContext) return "This page is not a secure context, so XR cannot start.";
  return error ? `XR is unavailable on this device (${error}).` : "XR is unavailable on this device.";
}

function createSessionButton(): HTMLButtonElement {
  const button = document.createElement("button");
  // Puts the button back into its requesting state; the label doubles as the report of how the
  // last attempt ended.
  const offer = (label = "Request immersive-ar session") =>
    Object.assign(button, { textContent: label, onclick: request });
  async function request(): Promise<void> {
    try {
      const optionalFeatures = ["hit-test", "dom-overlay", "light-estimation"];
      // Called straight from the click with nothing awaited before it, because the browser grants
      // a session only on a user's action. Features listed as optional do not make the request
      // fail on a device that lacks them.
      const session = await navigator.xr?.requestSession("immersive-ar", { optionalFeatures });
      // The end event comes whether this button or the system ended the session, so the button is
      // reset here and not in the click handler.
      session?.addEventListener("end", () => offer());
      button.textContent = "Session started — tap to end";
      button.onclick = () => session?.end();
    } catch (error) {
      offer(`requestSession failed: ${describeError(error)}`);
    }
  }
  return offer();
}

export async function runXrDiagnostics(): Promise<void> {
  const probe = await probeXrSupport();
  const items = {
    "location.origin": window.location.origin,
    isSecureContext: probe.secureContext,
    "navigator.xr": probe.hasNavigatorXr,
    "immersive-ar supported": probe.immersiveArSupported,
    "probe error": probe.error ?? "none",
    userAgent: navigator.userAgent,
  };
  // The error panel serves as the report, one "name: value" pair to a line, such as "navigator.xr:
  // true".
  showArError(
    "WebXR diagnostics",
    Object.entries(items)
      .map((item) => item.join(": "))
      .join("\n"),
  );
  getElement("ar-status-detail").classList.add("diagnostics");
  if (probe.immersiveArSupported) getElement("ar-status").append(createSessionButton());
}
