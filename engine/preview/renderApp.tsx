import { createRoot, type Root } from "react-dom/client";
import { PreviewApp, type PreviewHostProps } from "./PreviewApp";

const roots = new WeakMap<Element, Root>();

/** Mounts the preview module in an element, or updates the one that is mounted there. */
export function renderApp(element: Element, props: PreviewHostProps): void {
  const root = roots.get(element) ?? createRoot(element);
  roots.set(element, root);
  root.render(<PreviewApp {...props} />); // strict mode would report the mount twice
}
