import { openLink } from "../../core/page/openLink";
import type { App } from "../app";

/** Opens the links that the overlay offers. */
export function bindOverlayActions({ ui }: App): void {
  ui.connect(({ action, data }) => {
    if (action === "linkTriggered" || action === "brandingTriggered") openLink(String(data));
  });
}
