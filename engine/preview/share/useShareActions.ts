/*
 * Holds the state and the actions behind the share dialog. The button follows the app store's
 * saving status, but the AR and copy actions also set it directly, and a timer returns it to
 * "initial" after a confirmation. The actions pass their work to the project updates, the scene
 * save and the AR file generation, and turn failures into one error message.
 */
import { useEffect, useRef, useState } from "react";
import { isBusy, isWorking, runExclusively, useAppStore } from "../appStore";
import { previewSignal } from "../previewSignal";
import { useProjectStore } from "../projectStore";
import {
  describeFailure,
  fetchPublished,
  refreshSharing,
  updateProjectView,
  type ViewChange,
} from "../projectUpdates";
import { saveSceneOrFail } from "../saveScene";
import { ensureArFiles } from "./ensureArFiles";
import type { ShareButtonType } from "./SharePopupButton";

const CONFIRMATION_MS = 2000;

/** What the share dialog does, with the state of its button and its error message. */
export function useShareActions(isOpen: boolean) {
  const status = useAppStore((state) => state.savingStatus);
  const [buttonType, setButtonType] = useState<ShareButtonType>("initial");
  const [errorMessage, setErrorMessage] = useState<string | null>(null);
  // The project whose AR files were last ensured without a failure. Another project's id doesn't
  // match, so its files are checked in turn.
  const projectWithArFiles = useRef<string | null>(null);

  useEffect(() => {
    // Any other status leaves the button as it is.
    if (isBusy(status)) setButtonType("saving");
    else if (status === "SUCCESS") setButtonType("done");
    else if (status === "ERROR") setButtonType("initial");
  }, [status]);

  useEffect(() => {
    if (buttonType !== "done" && buttonType !== "copied") return undefined;
    const timer = setTimeout(() => setButtonType("initial"), CONFIRMATION_MS);
    // A change of state cancels the timer, so an old confirmation can't cut a later state short.
    return () => clearTimeout(timer);
  }, [buttonType]);

  // Closing the dialog dismisses what it said. A failure after that shows when it opens again.
  useEffect(() => {
    if (!isOpen) setErrorMessage(null);
  }, [isOpen]);

  async function changeView(change: ViewChange): Promise<void> {
    // A failed change comes back as a result with a message.
    const result = await updateProjectView(change);
    if (!result.success) setErrorMessage(result.message);
  }

  async function shareProject(): Promise<void> {
    setErrorMessage(null);
    try {
      await runExclusively(async () => {
        // The id is read inside the exclusive run, so it is the one shown when the work starts.
        const { projectId } = useProjectStore.getState();
        // A colleague may have shared it since the dialog was opened.
        if (projectId && (await fetchPublished(projectId)).length > 0) await refreshSharing();
        else await saveSceneOrFail({ isSubset: true });
      });
    } catch (error) {
      console.error("Error saving project", error);
      setErrorMessage(
        describeFailure(error, "Error sharing project, please try again later or contact support"),
      );
    }
  }

  function setRestricted(restricted: boolean): Promise<void> {
    setErrorMessage(null);
    return changeView({ restricted });
  }

  async function setArEnabled(enabled: boolean): Promise<void> {
    const { app } = useAppStore.getState();
    const { projectId } = useProjectStore.getState();
    setErrorMessage(null);
    // Only switching on needs the files, and only until they have been ensured for this project.
    if (enabled && app && projectId && projectWithArFiles.current !== projectId) {
      const failure = await runExclusively(() =>
        ensureArFiles(app, projectId, (format) => setButtonType(`generating_${format}`)),
      );
      setButtonType("done");
      setErrorMessage(failure);
      // After a failure the id isn't stored, so the next switch on tries again.
      if (!failure) projectWithArFiles.current = projectId;
      // updateProjectView takes the project from the store, so going on would change the view of
      // the one shown now.
      if (useProjectStore.getState().projectId !== projectId) return;
    }
    // This also runs when a file failed: AR is still switched on, and the message stays.
    await changeView({ ar: { enabled, enabled_visible: enabled } });
  }

  function copyLink(): void {
    // The link goes out as a signal; the clipboard isn't touched here.
    previewSignal.emit({ action: "copyLink", data: useProjectStore.getState().projectUrl });
    setButtonType("copied");
  }

  return {
    isWorking: useAppStore(isWorking),
    buttonType,
    errorMessage,
    shareProject,
    setRestricted,
    setArEnabled,
    copyLink,
  };
}
