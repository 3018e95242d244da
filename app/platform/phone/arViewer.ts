import type { ArViewerPlugin } from "./phoneShell";

/** The fallback outside the phone shell. */
const noArViewer: ArViewerPlugin = { prepareArOffline: async () => ({ ready: false }) };

/** The phone's native AR viewer. */
export const ARViewer: ArViewerPlugin = window.Capacitor?.Plugins.ARViewer ?? noArViewer;
