import type { App } from "../app";

/** Offers XR sessions where the project allows them. Their code loads only once the device is known to have them. */
export function bindXRButton(app: App): void {
  const { ui, renderer, library, connections } = app;
  const { xrSupport } = renderer;
  const isEnabled = () => app.isXREnabled();
  let hasScene = false;
  let hidesArButton = false;

  async function showButton(): Promise<void> {
    if (!hasScene || !isEnabled() || !xrSupport.isDeviceSupported() || !navigator.xr) return;
    const { bindXR } = await app.whileAlive(import("../xr/bindXR"));
    if (!isEnabled()) return; // switched off while the code loaded
    app.xr ??= bindXR(app, navigator.xr, isEnabled);
    hidesArButton = library.zintaraSettings.arSettings.buttonSettings.visible;
    if (hidesArButton) ui.arUI.getArButton().setVisible(false);
    ui.getDockedWrapper().appendChildrenToCanvasWrapper([ui.webxrUI.element()]);
  }

  function update(): void {
    ui.webxrUI.setVisible(isEnabled());
    if (!isEnabled()) {
      if (hidesArButton) ui.arUI.getArButton().setVisible(true);
      hidesArButton = false;
      return;
    }
    app.runInBackground(ui.webxrUI.setButtonBySettings(library.zintaraSettings.webxrSettings.buttonSettings));
    console.log("WebXR is enabled!");
    app.runInBackground(showButton());
  }

  for (const signal of [xrSupport.sigInitializedAR, xrSupport.sigInitializedVR])
    connections.connect(signal, () => app.runInBackground(showButton()));
  for (const signal of [app.sigSceneLoaded, app.sigAROnlyLoaded]) {
    connections.connect(signal, () => {
      hasScene = true;
      update();
    });
  }
  // The API switches XR on and off, and so may a new link.
  for (const signal of [library.zintaraSettings.webxrSettings.sigChange, app.sigLinkChange, app.sigXRChosen])
    connections.connect(signal, () => {
      if (hasScene && !app.isImporting && isEnabled() !== ui.webxrUI.isVisible()) update();
    });
}
