import type { ArViewerPlugin } from "./phoneShell";

/** The fallback outside the phone shell. */
const noArViewer: ArViewerPlugin = {
  supportsAR: async () => ({ supported: false }),
  prepareArOffline: async () => ({ ready: false }),
  openAR: async () => {},
  openWebXR: async () => ({ url: "" }),
  addListener: () => ({ remove: async () => {} }),
};

/** The phone's native AR viewer. */
export const getArViewer = (): ArViewerPlugin => window.Capacitor?.Plugins.ARViewer ?? noArViewer;
