/*
 * Gets a project archive into an engine by one of two routes. A phone file outside the iOS phone
 * shell is handed to the engine as a URL, and is read into a Blob only after two failed tries. Any
 * other file is read into a Blob at once, which can begin before the engine exists, and is then
 * wrapped in a named File. Both routes check the signal before they call the engine.
 */
import type { App } from "../../../engine/viewer/index";
import { fromBase64 } from "../../../shared/base64";
import { sleep } from "../../../shared/sleep";
import { normalizeError } from "../../lib/normalizeError";
import { isPhoneFileUrl } from "../../platform/phone/viewerUrl";
import { isIosPhoneShell } from "../../platform/shellKind";
import { TEXTURE_TIMEOUT_MS } from "./waitForSceneReady";

const DEFAULT_NAME = "project.qelt3";
const ARCHIVE_TYPE = "application/octet-stream";
const RETRY_DELAY_MS = 120;
const LOAD_OPTIONS = { preventAnimation: false, textureTimeoutMs: TEXTURE_TIMEOUT_MS };

export interface ProjectSource {
  readonly fileUrl: string;
  /** Reads a file of the phone as base64. */
  readonly readBase64: ((url: string) => Promise<string>) | undefined;
  readonly signal: AbortSignal;
}

export function fileNameFromUrl(url: string): string | undefined {
  try {
    const { pathname } = new URL(url, window.location.href);
    // A path ending in "/my%20chair.qelt3" gives "my chair.qelt3". A path ending in a slash gives
    // undefined, and so does a malformed escape, because decoding it throws.
    return decodeURIComponent(pathname.slice(pathname.lastIndexOf("/") + 1)) || undefined;
  } catch {
    return undefined;
  }
}

/** The desktop's archives are fetched like any URL: as base64 they would take seven times their size. */
export async function fetchLocalProjectBlob({ fileUrl, readBase64, signal }: ProjectSource): Promise<Blob> {
  if (readBase64 && (fileUrl.startsWith("file:") || isPhoneFileUrl(fileUrl))) {
    return new Blob([fromBase64(await readBase64(fileUrl))], { type: ARCHIVE_TYPE });
  }
  // Both ways of failing share this text. A network error or an abort is wrapped with its cause,
  // while an error status is logged and thrown below, with the file's name if a local project is
  // missing.
  let message = "Failed to fetch local project file";
  try {
    const response = await fetch(fileUrl, { signal });
    if (response.ok) return await response.blob();
    const { status, statusText, headers } = response;
    const contentType = headers.get("content-type");
    console.error(`[ZintaraViewer] ${message}`, { fileUrl, status, statusText, contentType });
    if (status === 404 && fileUrl.startsWith("local-qelt3:")) {
      message = `Local project file missing: ${fileNameFromUrl(fileUrl)}`;
    }
  } catch (cause) {
    throw new Error(message, { cause });
  }
  throw new Error(message);
}

/**
 * Without a `reading`, the default starts one here, as happens after the direct URL has failed.
 */
export async function loadProjectViaFile(
  app: App,
  source: ProjectSource,
  reading = fetchLocalProjectBlob(source),
): Promise<void> {
  const blob = await reading;
  // Reading base64 takes no signal, so an abort during it is noticed only here.
  source.signal.throwIfAborted();
  const urlName = fileNameFromUrl(source.fileUrl) ?? "";
  // "chair.glb" keeps its name, while "chair" or an empty name becomes "project.qelt3".
  const name = /\.[a-z0-9]+$/i.test(urlName) ? urlName : DEFAULT_NAME;
  const type = name.toLowerCase().endsWith(".qelt3") ? ARCHIVE_TYPE : blob.type;
  await app.loadExternalProject({ files: new File([blob], name, { type }), ...LOAD_OPTIONS });
}

/** Android's web view serves the phone's files itself, though not always at the first request. */
async function loadDirectUrl(app: App, { fileUrl, signal }: ProjectSource): Promise<boolean> {
  const attempt = async (failure: string): Promise<boolean> => {
    try {
      signal.throwIfAborted();
      await app.loadExternalProject({ files: fileUrl, ...LOAD_OPTIONS });
      return true;
    } catch (error) {
      // An abort is thrown on instead of counting as a failure, so neither the retry nor the Blob
      // route follows it.
      signal.throwIfAborted();
      console.error(`[ZintaraViewer] ${failure}`, { fileUrl, error: normalizeError(error) });
      return false;
    }
  };
  if (await attempt("direct URL load failed, retrying direct URL")) return true;
  await sleep(RETRY_DELAY_MS);
  return attempt("direct URL retry failed, retrying via Blob");
}

/**
 * Prefetching and loading both ask this, so a file is read ahead exactly when its load goes
 * straight to the Blob.
 */
const isDirectUrlLoad = (fileUrl: string): boolean => isPhoneFileUrl(fileUrl) && !isIosPhoneShell();

/** Starts reading the file for `loadProjectFile`, so that it arrives while the engine is being built. */
export function prefetchProjectFile(source: ProjectSource): Promise<Blob> | undefined {
  if (isDirectUrlLoad(source.fileUrl)) return undefined;
  const reading = fetchLocalProjectBlob(source);
  reading.catch(() => {}); // the load reports it
  return reading;
}

export async function loadProjectFile(
  app: App,
  source: ProjectSource,
  reading?: Promise<Blob>,
): Promise<void> {
  if (isDirectUrlLoad(source.fileUrl) && (await loadDirectUrl(app, source))) return;
  await loadProjectViaFile(app, source, reading);
}
