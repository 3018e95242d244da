import { FilePurpose } from "../../api/enums";
import { fetchProjectFileData } from "../../api/requests/binaries";
import { reportError } from "../../core/errorReporter";
import type { FileData } from "../../core/files/files";
import { deployment } from "../../core/platform/deployment";
import type { ProjectScene } from "../../core/settings/projectInfo";
import type { QeltApi } from "../../embed/qeltApi";
import { loadDefaultHotspotImage, loadDefaultImageTexture } from "../../library/defaultData";
import { QeltImportType } from "../../loading/load/importType";
import { loadDefaultUiImage } from "../../ui/model/defaultUiImage";

/** The images of the viewer's own controls, which a project may replace. */
const PURPOSES = [
  FilePurpose.INTERACTION_PROMPT,
  FilePurpose.LOADING_CUSTOM,
  FilePurpose.PLAY_BUTTON_CUSTOM,
  FilePurpose.AR_BUTTON,
  FilePurpose.WEBXR_ENTER_BUTTON,
  FilePurpose.WEBXR_EXIT_BUTTON,
];

const toError = (reason: unknown) => (reason instanceof Error ? reason : new Error(String(reason)));

/** Loads the engine's default images, and the files that a published project keeps beside its scene. */
export class AssetManager {
  private readonly defaultAssets: Promise<PromiseSettledResult<unknown>[]>;
  private readonly sharedFilesWithPurpose = new Map<string, Promise<FileData | null>>();
  /** The import of the upload mode's stage, once it has started. */
  defaultScenePromise: Promise<void> | null = null;
  private api: Pick<QeltApi, "importProject"> | null = null;

  constructor(assetsPath: string) {
    const loads = [loadDefaultUiImage, loadDefaultHotspotImage, loadDefaultImageTexture];
    this.defaultAssets = Promise.allSettled(loads.map((load) => load(assetsPath)));
  }

  setApi(api: Pick<QeltApi, "importProject">): void {
    this.api = api;
  }

  /** Rejects only when no default image has loaded, which means that the asset folder is missing. */
  async initializeAssets(): Promise<void> {
    const results = await this.defaultAssets;
    const errors = results.flatMap((result) => (result.status === "rejected" ? toError(result.reason) : []));
    if (errors.length < results.length) {
      for (const error of errors)
        console.warn("Default asset failed to load; continuing Zintara boot.", error);
      return;
    }
    console.error("Failed to initialize assets.", errors[0]);
    reportError(errors[0], {
      tags: { module: "zintara-asset-manager", feature: "default-assets" },
      extra: { failedCount: errors.length, reasons: errors.map(({ message }) => message) },
    });
    throw errors[0];
  }

  /** Starts importing the stage of the upload mode, once. */
  initDefaultScene(mode: string): void {
    if (mode !== "upload" || !this.api) return;
    this.defaultScenePromise ??= this.api.importProject(
      deployment.uploadSceneProjectId,
      QeltImportType.WITH_ADDING_TO_LIBRARY,
    );
  }

  /** Starts fetching the files. One that can't be fetched counts as missing: the control keeps its default image. */
  loadImagesByPurpose(scene: Pick<ProjectScene, "id" | "files"> | undefined): void {
    for (const purpose of PURPOSES) {
      const file = scene?.files?.find((candidate) => candidate.purpose === purpose);
      const fetching = fetchProjectFileData(file, scene?.id).catch((error) => {
        console.warn(`The project's file "${purpose}" did not load`, error);
        return null;
      });
      this.sharedFilesWithPurpose.set(purpose, fetching);
    }
  }

  async getFileByPurpose(purpose: FilePurpose): Promise<FileData | null> {
    const file = this.sharedFilesWithPurpose.get(purpose);
    if (!file) console.warn(`No file found for purpose: ${purpose}`);
    return file ?? null;
  }
}
