import { CloudUpload } from "lucide-react";
import { useEffect } from "react";
import { pickFiles } from "../../core/files/pickFiles";
import { Listeners } from "../../core/listeners";
import { isWorking, useAppStore } from "../appStore";
import { PICKED_EXTENSIONS, UPLOAD_EXTENSIONS, uploadFiles } from "./uploadFiles";

/** A file that nothing takes would open in place of the page, or be downloaded. */
function refuseDrop(event: DragEvent): void {
  if (event.defaultPrevented) return;
  event.preventDefault();
  if (event.dataTransfer) event.dataTransfer.dropEffect = "none";
}

/**
 * Takes the files that are dropped anywhere on the window, also while it is hidden. It refuses them while a project is being
 * saved, and after an upload.
 */
export function UploadPopup() {
  const isOpen = useAppStore(
    (state) => state.popupOpen === "upload" && !state.isLoading && state.app !== undefined,
  );

  useEffect(() => {
    const listeners = new Listeners();
    listeners.on(window, ["dragenter", "dragover", "drop"], (event) => {
      if (!event.dataTransfer?.types.includes("Files")) return; // such as text for the name of the project
      const state = useAppStore.getState();
      if (state.isUploaded || isWorking(state)) return refuseDrop(event);
      event.preventDefault();
      event.stopPropagation();
      if (event.type === "drop") void uploadFiles([...event.dataTransfer.files]);
    });
    return () => listeners.removeAll();
  }, []);

  async function browse(): Promise<void> {
    await uploadFiles(await pickFiles(PICKED_EXTENSIONS, { multiple: true }));
  }

  if (!isOpen) return null;
  return (
    <div className="upload-layer">
      <div className="paper narrow">
        <CloudUpload size={56} strokeWidth={1.25} />
        <p>
          Drop files here <br />
          <span className="secondary-text">({UPLOAD_EXTENSIONS.join(", ")}) or</span>
        </p>
        <button type="button" className="link" onClick={browse}>
          Select click to browse
        </button>
      </div>
    </div>
  );
}
