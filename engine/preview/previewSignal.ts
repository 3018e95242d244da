import type { ShareView } from "../api/records/shareView";
import { Signal } from "../core/signal";

export type PreviewEvent =
  | { readonly action: "moduleDidMount" | "initialized" | "fileImported" }
  /** After every change of the project's share view, whether or not AR is on. */
  | { readonly action: "arEnabled"; readonly data: ShareView }
  /** With the project's id, or its link. */
  | { readonly action: "exit" | "copyLink"; readonly data: string | null };

/** Every event for the host goes through it. */
export const previewSignal = new Signal<PreviewEvent>();

/** Forwards the module's events to the host, and returns the function that stops it. */
export function initializeEventHandlers(sigOutput: Signal<PreviewEvent>): () => void {
  const forward = (event: PreviewEvent) => void sigOutput.emit(event);
  const copyLink = (event: PreviewEvent) => {
    // The host has the link already, so a refusal loses nothing.
    if (event.action === "copyLink") navigator.clipboard?.writeText(event.data ?? "").catch(() => {});
  };
  previewSignal.connect(forward);
  previewSignal.connect(copyLink);
  return () => {
    previewSignal.disconnect(forward);
    previewSignal.disconnect(copyLink);
  };
}
