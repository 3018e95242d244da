import type { ShareView } from "../../api/records/shareView";
import { waitAtMost } from "../../core/async/waitAtMost";
import type { NamedBlob } from "../../core/files/files";
import { BrowserInfo } from "../../core/page/browserInfo";
import { isNullValue } from "../../core/values/plainValues";
import { AR_DATA_PATH, type ArFileRef, type ArFormat, getArFileRef } from "../../export/arFormats";
import { isPhoneOrTablet } from "../../ui/overlay/ar/arUi";
import type { App } from "../app";
import { exportArFiles, getArObjects, isArFileServed, pollUntilServed, uploadArFiles } from "../ar/arFiles";
import { KeptConfiguration } from "../ar/keptConfiguration";

const MAX_POLL_ATTEMPTS = 500;
/** A scene that never stops changing is taken as it is after this many. */
const MAX_RESTARTS = 3;

/** AR doesn't wait longer for the platform to store what it shows. */
const KEEPING_TIMEOUT_MS = 3000;

/** A desktop makes both files, since either kind of phone may scan its code. */
function getNeededFormats(): ArFormat[] {
  if (BrowserInfo.isIOS()) return ["usdz"];
  return BrowserInfo.isMobile() ? ["glb"] : ["usdz", "glb"];
}

/** Resolves with false after a failure. */
async function uploadArArchive(app: App, file: NamedBlob, { folder, baseName }: ArFileRef): Promise<boolean> {
  try {
    console.debug(`Uploading AR file with path: ${folder}/${baseName}`);
    console.log("File has been uploaded:", await uploadArFiles(app, [file], folder));
    return true;
  } catch (error) {
    console.error("An error occured while uploading the AR file", error);
    return false;
  }
}

/** Resolves with the file, or with nothing after a failure. */
async function exportArFile(app: App, link: ShareView, ref: ArFileRef): Promise<NamedBlob | undefined> {
  try {
    const [file] = await exportArFiles(app, {
      format: ref.format,
      purpose: "configuration",
      unitScale: link.ar.sceneScale ?? undefined,
      objects: getArObjects(app),
      author: "ARGenerator",
      project: ref.baseName,
      projectUuid: app.library.projectInfo.getModelUuidAsSaved() ?? "",
    });
    return file;
  } catch (error) {
    if (!app.destroyed) console.error("An error occured while updating the AR file", error);
    return undefined;
  }
}

interface FileRequest {
  readonly link: ShareView;
  readonly identifier: string;
  readonly signal: AbortSignal;
  /** The scene is no longer in the configuration that `identifier` names. */
  isOutdated(): boolean;
}

/** A local file lets an iPhone open AR while the upload goes on. */
type Outcome = "served" | "failed" | "outdated" | { readonly localFile: Blob };

/** Sees to it that the platform serves the files of a configuration. */
async function provideFiles(
  app: App,
  { link, identifier, signal, isOutdated }: FileRequest,
): Promise<Outcome> {
  const { published, forceUpdate } = app.parameters;
  const refs = getNeededFormats().map((format) => getArFileRef(format, link.uuid, published, identifier));
  const areServed = async (isFirstTest = false) => {
    for (const { path } of refs) {
      if (isFirstTest) console.debug(`checking for path ${AR_DATA_PATH}${path}`);
      if (!(await isArFileServed(app, path))) return false;
    }
    return true;
  };
  if ((await areServed(true)) && !forceUpdate) return "served";
  signal.throwIfAborted();
  if (isOutdated()) return "outdated";

  const exported = await Promise.all(refs.map((ref) => exportArFile(app, link, ref)));
  const files = exported.filter((file) => file !== undefined);
  if (files.length < refs.length) return "failed";
  if (isOutdated()) return "outdated";

  const uploads = Promise.all(files.map((file, i) => uploadArArchive(app, file, refs[i])));
  if (BrowserInfo.isIOS()) return { localFile: files[0].blob };
  if ((await uploads).includes(false)) return "failed";
  if (!(await pollUntilServed(areServed, MAX_POLL_ATTEMPTS, signal))) {
    console.error("Failed to update AR file");
    return "failed";
  }
  console.log("AR file is ready");
  return "served";
}

/** The phone's viewer reads the file at a time that the page doesn't learn, so the URL lasts until the next request. */
function lendUrl(file: Blob, request: AbortSignal): string {
  const url = URL.createObjectURL(file);
  request.addEventListener("abort", () => URL.revokeObjectURL(url));
  return url;
}

/** Shows the AR button while the project is shared with it. AR shows the scene as it is configured. */
export function bindArButton(app: App): void {
  const { ui, library, parameters, connections } = app;
  const button = ui.arUI.getArButton();
  const keptConfiguration = new KeptConfiguration(app);
  /** Only the latest request opens AR. */
  let running: AbortController | undefined;

  async function requestAR(restarts = 0): Promise<void> {
    const link = app.getLink();
    if (!link?.ar.enabled) return;
    running?.abort();
    running = new AbortController();
    const { signal } = running;
    const identifier = library.getConfigurationIdentifier();
    let url: string | undefined;
    const isDefault = isNullValue(parameters.config) && identifier === app.linkedConfiguration;
    if (isDefault || getArObjects(app).length === 0) {
      console.debug("Default configuration identified, returning");
      ui.updateArByLink(link);
    } else {
      ui.arUI.showSpinner();
      const isOutdated = () => restarts < MAX_RESTARTS && library.getConfigurationIdentifier() !== identifier;
      const outcome = await provideFiles(app, { link, identifier, signal, isOutdated });
      signal.throwIfAborted();
      if (outcome === "outdated") return requestAR(restarts + 1);
      if (outcome === "failed") return ui.arUI.showFailure();
      if (outcome !== "served") url = lendUrl(outcome.localFile, signal);
      ui.updateArByLink(link, parameters.published, identifier);
    }
    if (!isPhoneOrTablet()) return;
    await waitAtMost(app.whileAlive(keptConfiguration.keep(identifier, signal)), KEEPING_TIMEOUT_MS);
    signal.throwIfAborted();
    ui.arUI.openAR(url);
  }

  function followLink(): void {
    const link = app.getLink();
    running?.abort();
    ui.arUI.showContent("BUTTON");
    if (link) ui.initAR(link);
    ui.setArButtonSettings(library.zintaraSettings.arSettings.buttonSettings, link);
  }

  function start(): void {
    app.linkedConfiguration = library.getConfigurationIdentifier();
    followLink();
  }

  app.onEachScene((scene) => {
    start();
    scene.connect(app.sigLinkChange, followLink);
  });
  connections.connect(app.sigAROnlyLoaded, start);
  connections.add(() => running?.abort());
  connections.connect(button.sigState, () => app.identityManager.sigArButtonOpen.emit());
  connections.connect(app.identityManager.sigArUnsupported, (isUnsupported) =>
    ui.setArUnsupported(isUnsupported),
  );
  connections.connect(button.sigState, () => app.runInBackground(requestAR()));
  connections.connect(library.interactions.sigARSessionRequest, () => {
    const replacesPage = isPhoneOrTablet();
    if (replacesPage && !library.interactions.limits.mayReplacePage()) return;
    if (app.getLink()?.ar.enabled) button.fakeButtonClick();
  });
}
