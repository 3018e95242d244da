/** The script of the platform's preview page, which hosts the preview module for the user that the page names. */
import { queryField } from "../../engine/api/graphql/rootFields";
import { Signal } from "../../engine/core/signal";
import { uuidToUuidBase62 } from "../../engine/core/uuid";
import { isWorking, runExclusively, useAppStore } from "../../engine/preview/appStore";
import type { PreviewEvent } from "../../engine/preview/previewSignal";
import type { PreviewProjectMessage } from "../../engine/preview/projectSetup";
import { renderApp } from "../../engine/preview/renderApp";
import { App, bindAll } from "../../engine/viewer";
import { errorMessage } from "../../shared/errorMessage";
import { guardDoubleClicks } from "../ui/doubleClicks";
import { CONTEXT_LOST_MESSAGE } from "../viewer/viewerMessages";
import { adoptPageHosts } from "./adoptPageHosts";
import { showProblem } from "./showProblem";

const START_FAILED = "The preview could not be loaded. Check your connection.";
/** The module reports no failure of its start, only its success. */
const START_TIMEOUT_MS = 20_000;

const { user = "", workspace = "", folder, project, name } = document.documentElement.dataset;
const mode = project ? "preview" : "upload";
showProblem(null);
adoptPageHosts();
guardDoubleClicks();

const host = document.createElement("div");
host.style.height = "100%";
if (project) host.setAttribute("model", uuidToUuidBase62(project));
else host.setAttribute("mode", mode);
document.body.append(host);

function openViewer(): App {
  try {
    const options = { deferLoad: true, fullPage: true };
    return new App(host.attachShadow({ mode: "open" }), host, location.origin, options);
  } catch (error) {
    showProblem(errorMessage(error));
    throw error;
  }
}
const app = openViewer();
app.renderer.sigContextLost.connect((isLost) => showProblem(isLost ? CONTEXT_LOST_MESSAGE : null));
bindAll(app);
app.parameters.ownerId = workspace; // a new project has no other way to tell whose it is

let startTimeout: ReturnType<typeof setTimeout> | undefined;

async function start(): Promise<void> {
  await app.loadProject();
  await app.assetManager.defaultScenePromise; // or a quick drop would be saved without the stage
  startTimeout = setTimeout(() => showProblem(START_FAILED), START_TIMEOUT_MS);
  sigInput.emit({
    projectId: project,
    initialProjectName: name,
    user: { uuid: user },
    workspace: { uuid: workspace },
  });
}

/** A reload shows the saved project again, or offers the same folder. */
function keepInUrl(name: "project" | "folder", id: string): void {
  const url = new URL(location.href);
  url.searchParams.set(name, id);
  history.replaceState(history.state, "", url);
}

/** Sends the next upload into another folder, which may be another workspace's. */
function chooseFolder({ value, selectedOptions }: HTMLSelectElement): void {
  const { workspace = "" } = selectedOptions[0].closest("optgroup")?.dataset ?? {};
  keepInUrl("folder", value);
  useAppStore.setState({ folderId: value });
  app.parameters.ownerId = workspace;
  void app.identityManager.initWorkspace();
  sigInput.emit({ user: { uuid: user }, workspace: { uuid: workspace } });
}

/** In another tab, somebody else may have signed in, under whose name the page would then save. */
async function followUser(): Promise<void> {
  const { id } = await queryField<{ id: string }>("user", { id: true }, undefined);
  if (id === user) return;
  if (!isWorking(useAppStore.getState())) return location.reload();
  await runExclusively(async () => {}); // waits for the work in progress
  return followUser();
}
window.addEventListener("focus", () => followUser().catch(() => {})); // without a session, saving says so

window.addEventListener("beforeunload", (event) => {
  if (isWorking(useAppStore.getState())) event.preventDefault();
});

/** Lets the user choose the folder for as long as nothing is uploaded, and shows a sign while there is nothing to see. */
function followModule(): void {
  const label = document.querySelector<HTMLElement>("#destination")!;
  const select = label.querySelector("select"); // missing when the user may not save
  if (select) select.onchange = () => chooseFolder(select);
  useAppStore.subscribe(({ mode, popupOpen, isLoading, savingStatus }) => {
    label.hidden = popupOpen !== "upload" || isLoading;
    const isImporting = popupOpen === null && savingStatus === "INITIAL";
    document.body.classList.toggle("waiting", mode === "upload" && (isLoading || isImporting)); // the viewer of a stored project shows its own sign
  });
}
followModule();

const sigInput = new Signal<PreviewProjectMessage>();
const sigOutput = new Signal<PreviewEvent>();
sigOutput.connect((event) => {
  if (event.action === "moduleDidMount") {
    start().catch((error) => {
      console.error("[PreviewPage] failed to start", error);
      showProblem(START_FAILED);
    });
  } else if (event.action === "initialized") {
    clearTimeout(startTimeout);
    showProblem(null);
  } else if (event.action === "arEnabled") {
    keepInUrl("project", event.data.uuid);
    app.setLink(event.data);
  } else if (event.action === "exit") location.assign("/dashboard/");
});
renderApp(document.body.appendChild(document.createElement("div")), {
  app,
  params: { mode, folderId: folder },
  sigInput,
  sigOutput,
});
