import { sleep } from "../../../shared/sleep";
import { ErrorImport, ErrorMissingFiles } from "../../core/errors";
import { getExtensionFromFileName } from "../../core/files/fileNames";
import { FILE_FORMATS_3D } from "../../core/files/fileTypes";
import { openLink } from "../../core/page/openLink";
import { deployment } from "../../core/platform/deployment";
import { getUuidV4String } from "../../core/uuid";
import { IMAGE_EXTENSIONS } from "../../import/extensions";
import { ITEM_KINDS, type ItemKindRow } from "../../library/itemKinds";
import type { ImportWarning, SceneLibrary } from "../../library/sceneLibrary";
import type { App } from "../../viewer/app";
import { closePopup, type DialogButton, runExclusively, setPopupOpen, useAppStore } from "../appStore";
import { previewSignal } from "../previewSignal";
import { findSaveFailure } from "../saveFailure";
import { saveSceneOrFail } from "../saveScene";

const MODEL_EXTENSIONS: readonly string[] = FILE_FORMATS_3D.array;
export const UPLOAD_EXTENSIONS = [...MODEL_EXTENSIONS, "zip"];
/** With the buffers, materials and images that a model may refer to. */
export const PICKED_EXTENSIONS = [...UPLOAD_EXTENSIONS, "bin", "mtl", ...IMAGE_EXTENSIONS];

/**
 * By viewer, the last upload if it has failed. The next one into the same folder keeps its project id, in case the
 * save had arrived after all.
 */
const failedUploads = new WeakMap<App, { readonly folderId: string; readonly projectId: string }>();

const openDashboard = () => openLink(deployment.dashboardUrl);

function openUnsupportedFileDialog(): void {
  setPopupOpen("dialog", {
    title: "Import failed - Try this file in Kavrel",
    message:
      "This file type isn't supported here. To process 2D, CAD, and additional formats, upload the file in Kavrel.",
    dialogButtons: [
      { label: "Cancel", color: "secondary", onClick: closePopup },
      { label: "Launch Dashboard", color: "primary", onClick: openDashboard },
    ],
  });
}

/** The file is fine, so the dialog names the real cause and leads back to the upload. */
function openSaveFailureDialog(error: unknown): void {
  const show = (message: string, ...dialogButtons: DialogButton[]) =>
    setPopupOpen("dialog", { title: "Error saving project", message, dialogButtons });
  const tryAgain = { label: "Try again", color: "primary", onClick: closePopup };

  const failure = findSaveFailure(error);
  if (failure === "signedOut") {
    const signIn = { label: "Sign in", color: "primary", onClick: openDashboard };
    show(
      "Your session has expired. Sign in, then drop the file again.",
      { ...tryAgain, color: "secondary" },
      signIn,
    );
  } else if (failure === "forbidden") {
    show("Your role in this workspace doesn't allow saving projects.", { ...tryAgain, label: "Close" });
  } else if (failure === "server") {
    show("The server could not save the project. Drop the file again in a moment.", tryAgain);
  } else {
    show("The project could not be saved. Check your connection and drop the file again.", tryAgain);
  }
}

/** The messages of failed imports are markup. */
function toPlainText(markup: string): string {
  return new DOMParser().parseFromString(markup, "text/html").body.textContent;
}

function openWarnings(warnings: readonly ImportWarning[]): void {
  const message = warnings.map(({ text }) => toPlainText(text.replaceAll("<br />", "\n"))).join("\n");
  const dialogButtons = [{ label: "Close", color: "primary", onClick: closePopup }];
  setPopupOpen("dialog", { title: warnings[0].title, message, dialogButtons });
}

/** Returns a function that removes the entries added since. */
function mark<Entry>(collection: {
  getAll(): Entry[];
  remove(entry: NoInfer<Entry>, undoredo: null): unknown;
}): () => void {
  const former = new Set(collection.getAll());
  return () => {
    for (const entry of collection.getAll()) if (!former.has(entry)) collection.remove(entry, null);
  };
}

function markContents(library: SceneLibrary): (() => void)[] {
  const kinds: readonly ItemKindRow[] = Object.values(ITEM_KINDS);
  return [mark(library), mark(library.uiLibrary), ...kinds.map((kind) => mark(kind.getCollection(library)))];
}

/** Returns a function that makes the scene the former project's again. */
function markProject({ projectInfo }: SceneLibrary): () => void {
  const [name, id, published] = [
    projectInfo.getName(),
    projectInfo.getModelUuidAsSaved(),
    projectInfo.getPublished(),
  ];
  return () => {
    projectInfo.setName(name);
    projectInfo.setModelUuidToSave(id);
    projectInfo.setPublished(published);
  };
}

/** A failure takes the imported contents out again, so that a second try doesn't save them twice. */
async function importAndSave(app: App, files: readonly File[], onImported: () => void): Promise<void> {
  const { library } = app;
  const { folderId = "" } = useAppStore.getState();
  const objectCount = library.objects.length;
  const rollbacks = [markProject(library), ...markContents(library)];
  try {
    await app.loadExternalProject({
      files,
      preventAnimation: true,
      moveSceneToCenterOnZ: true,
      fitToView: true,
    });
    // The import only logs the files that it can't read.
    if (library.objects.length === objectCount) throw new Error("The files hold no model");
    library.projectInfo.setName(files[0].name.replace(/\.[^./]+$/, ""));
    const failed = failedUploads.get(app);
    const projectId = failed?.folderId === folderId ? failed.projectId : getUuidV4String();
    library.projectInfo.setModelUuidToSave(projectId);
    library.projectInfo.setPublished([]); // the snapshots of a project shown before are not this one's
    failedUploads.set(app, { folderId, projectId });
    onImported();
    previewSignal.emit({ action: "fileImported" });
    await sleep(100); // the model shows before the save holds up the page
    await saveSceneOrFail();
    failedUploads.delete(app);
  } catch (error) {
    for (const rollBack of rollbacks) rollBack();
    app.renderer.requestRender();
    throw error;
  }
}

/** Imports the files and saves the scene as a new project, named after the first model. Never rejects. */
export const uploadFiles = (files: readonly File[]): Promise<void> => runExclusively(() => upload(files));

async function upload(files: readonly File[]): Promise<void> {
  const { app, user, workspace } = useAppStore.getState();
  if (files.length === 0 || !app) return;
  if (!user || !workspace) {
    return setPopupOpen("error", {
      title: "Invalid URL",
      message: "Missing user or workspace",
      dismissible: false,
    });
  }
  // A model's textures, zipped or not, may come before it: a browser lists dropped files as the file manager did.
  const find = (extensions: readonly string[]) =>
    files.find(({ name }) => extensions.includes(getExtensionFromFileName(name)));
  const model = find(MODEL_EXTENSIONS) ?? find(UPLOAD_EXTENSIONS);
  if (!model) return openUnsupportedFileDialog();

  setPopupOpen(null);
  let isImported = false;
  const warnings: ImportWarning[] = [];
  const onWarning = (warning: ImportWarning) => warnings.push(warning);
  app.library.sigImportWarning.connect(onWarning);
  try {
    await importAndSave(app, [model, ...files.filter((file) => file !== model)], () => {
      isImported = true;
    });
    useAppStore.setState({ isUploaded: true });
    if (warnings.length > 0) openWarnings(warnings);
  } catch (error) {
    console.error(error);
    if (isImported) return openSaveFailureDialog(error);
    if (error instanceof ErrorMissingFiles && warnings.length > 0) return openWarnings(warnings);
    const title = "Error importing files";
    // The type is right, but not the content.
    if (error instanceof ErrorImport)
      return setPopupOpen("error", { title, message: toPlainText(error.message) });
    const popup = { title, message: "Failed to import files. Please contact support." };
    setPopupOpen("error", popup);
    // Not over a second try that has begun meanwhile.
    setTimeout(() => useAppStore.getState().popupData === popup && openUnsupportedFileDialog(), 1000);
  } finally {
    app.library.sigImportWarning.disconnect(onWarning);
  }
}
