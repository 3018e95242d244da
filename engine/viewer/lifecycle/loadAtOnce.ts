import type { App } from "../app";

/** Loads the project that the page names, without waiting for a press of its play button. */
export async function loadAtOnce(app: App): Promise<void> {
  let isLoaded = false;
  const loading = new Promise<void>((resolve) =>
    app.sigSceneLoaded.connect(() => {
      isLoaded = true;
      resolve();
    }),
  );
  await app.loadProject();
  if (!isLoaded) app.ui.getLoadingScreen().startLoading();
  await app.whileAlive(loading);
}
