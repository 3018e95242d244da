/** The script of the platform's share page, which shows the project that the page's path names and serves the embed API. */

import { App, bindAll } from "../../engine/viewer";
import { errorMessage } from "../../shared/errorMessage";
import { CONTEXT_LOST_MESSAGE } from "../viewer/viewerMessages";
import { adoptPageHosts } from "./adoptPageHosts";
import { showProblem } from "./showProblem";

async function showProject(): Promise<void> {
  adoptPageHosts();
  const app = new App(document, null, window.location.origin, { deferLoad: true });
  app.renderer.sigContextLost.connect((isLost) => showProblem(isLost ? CONTEXT_LOST_MESSAGE : null));
  bindAll(app);
  await app.loadProject();
  document.body.dataset.sceneShown = "true";
}

showProject().catch((error) => {
  console.error("[SharePage] failed to load the project", error);
  showProblem(errorMessage(error));
});
