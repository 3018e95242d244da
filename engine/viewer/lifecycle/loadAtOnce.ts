import type { App } from "../app";

/** Loads the project that the page names, without waiting for a press of its play button. Rejects when it isn't shown. */
export async function loadAtOnce(app: App): Promise<void> {
  let isLoaded = false;
  const loading = new Promise<void>((resolve, reject) => {
    app.sigLoadFailed.connect(reject);
    app.sigSceneLoaded.connect(() => {
      isLoaded = true;
      resolve();
    });
  });
  const start = async () => {
    await app.loadProject();
    if (!isLoaded) app.ui.getLoadingScreen().startLoading();
  };
  await Promise.all([app.whileAlive(loading), start()]);
}
