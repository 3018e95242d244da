/** The script of the platform's share page, which shows the project that the page's path names and serves the embed API. */

import { findApiId } from "../../engine/embed/apiMessages";
import { postLoadFailure } from "../../engine/embed/messageServer";
import { showNotice } from "../../engine/ui/overlay/notice";
import { App, bindAll } from "../../engine/viewer";
import { errorMessage } from "../../shared/errorMessage";
import { CONTEXT_LOST_MESSAGE, LOAD_FAILED_MESSAGE } from "../viewer/viewerMessages";
import { adoptPageHosts } from "./adoptPageHosts";
import { showProblem } from "./showProblem";

const ENVIRONMENT_MESSAGE = "This project's environment image can't be read.";

function openViewer(): App {
  try {
    return new App(document, null, window.location.origin, { deferLoad: true });
  } catch (error) {
    // Without WebGL there is no viewer that could tell the framing page, whose own request may come later.
    const tell = () => postLoadFailure(findApiId(new URL(location.href)), error);
    tell();
    addEventListener("message", tell);
    throw error;
  }
}

async function showProject(): Promise<void> {
  showProblem(null);
  adoptPageHosts();
  const app = openViewer();
  app.renderer.sigContextLost.connect((isLost) => showProblem(isLost ? CONTEXT_LOST_MESSAGE : null));
  bindAll(app);
  app.loader.sigEnvironmentFailed.connect(() => showNotice(app.ui.element(), ENVIRONMENT_MESSAGE));
  await app.loadProject();
  document.body.classList.remove("waiting");
  document.body.dataset.sceneShown = "true";
}

showProject().catch((error) => {
  console.error("[SharePage] failed to load the project", error);
  // The page names a refusal itself, so what has a cause is a request that failed.
  showProblem(error.cause ? LOAD_FAILED_MESSAGE : errorMessage(error));
});
