/** The script of the platform's preview page, which hosts the preview module for the user that the page names. */
import { Signal } from "../../engine/core/signal";
import { uuidToUuidBase62 } from "../../engine/core/uuid";
import type { PreviewEvent } from "../../engine/preview/previewSignal";
import type { PreviewProjectMessage } from "../../engine/preview/projectSetup";
import { renderApp } from "../../engine/preview/renderApp";
import { App, bindAll } from "../../engine/viewer/index";
import { adoptPageHosts } from "./adoptPageHosts";

/**
 * The page passes its parameters as data attributes on the root element. Without a project id the
 * page is in upload mode.
 */
const { user = "", workspace = "", folder, project, name } = document.documentElement.dataset;
const mode = project ? "preview" : "upload";
adoptPageHosts();

const host = document.createElement("div");
host.style.height = "100%";
// The attributes are set before `App` is constructed with this element.
if (project) host.setAttribute("model", uuidToUuidBase62(project));
else host.setAttribute("mode", mode);
document.body.append(host);
const app = new App(host.attachShadow({ mode: "open" }), host, location.origin, {
  deferLoad: true,
  fullPage: true,
});
bindAll(app);

/**
 * Emits the message after the project has loaded. It refers to `sigInput`, declared further down,
 * which works because the call comes from the handler below, after that declaration has run.
 */
async function start(): Promise<void> {
  await app.loadProject();
  sigInput.emit({
    projectId: project,
    initialProjectName: name,
    user: { uuid: user },
    workspace: { uuid: workspace },
  });
}

const sigInput = new Signal<PreviewProjectMessage>();
const sigOutput = new Signal<PreviewEvent>();
// Connected before `renderApp`, so that a mount reported during rendering isn't missed. Loading
// waits for that event.
sigOutput.connect(({ action }) => {
  if (action === "moduleDidMount") app.runInBackground(start());
  if (action === "exit") location.assign("/dashboard/");
});
renderApp(document.body.appendChild(document.createElement("div")), {
  app,
  params: { mode, folderId: folder },
  sigInput,
  sigOutput,
});
