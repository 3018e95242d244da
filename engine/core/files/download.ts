import { fitFileName } from "../../../shared/fitFileName";
import { getExtensionFromFileName } from "./fileNames";
import { getExtFromMimeType } from "./fileTypes";

/** Time for the browser to take over a blob before its URL is released. */
const RELEASE_DELAY_MS = 1000;

export function downloadUrl(url: string, name = ""): void {
  const link = document.createElement("a");
  link.href = url;
  link.download = fitFileName(name);
  document.body.appendChild(link);
  link.click();
  link.remove();
}

/** Downloads a blob under its name, with the extension of the blob's type added. */
export function downloadBlob(blob: Blob, name = ""): void {
  const extension = getExtFromMimeType(blob.type);
  const isComplete = name === "" || `.${getExtensionFromFileName(name)}` === extension;
  const url = URL.createObjectURL(blob);
  downloadUrl(url, isComplete ? name : name + extension);
  setTimeout(() => URL.revokeObjectURL(url), RELEASE_DELAY_MS);
}
