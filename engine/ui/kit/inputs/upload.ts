import { reportError } from "../../../core/errorReporter";
import { type FileData, processImportedData } from "../../../core/files/files";
import { Signal } from "../../../core/signal";
import { createElement } from "../../framework/markup";

export interface Upload {
  /** Never part of the page. Clicking it opens the file chooser. */
  readonly uploadInput: HTMLInputElement;
  readonly sigChange: Signal<FileData>;
  dispose(): void;
}

/** Creates a file input for the extensions in `array`, given without dots. */
export function createUpload(formats: { readonly array: readonly string[] }): Upload {
  const accept = formats.array.map((extension) => `.${extension}`).join(",");
  const uploadInput = Object.assign(createElement("input"), { type: "file", name: "texture-upload", accept });
  const sigChange = new Signal<FileData>();

  uploadInput.onchange = () => {
    const file = uploadInput.files?.[0];
    if (!file) return;
    uploadInput.value = ""; // so that the same file can be chosen again
    processImportedData(file, file.name).then((data) => sigChange.emit(data), reportError);
  };

  const dispose = () => {
    uploadInput.onchange = null;
    sigChange.disconnectAll();
  };
  return { uploadInput, sigChange, dispose };
}
