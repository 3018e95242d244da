/*
 * Connects the header's controls to the two stores. The project store gives the name and whether
 * sharing is enabled, which decides on the rename entry and the edit button, while the saving
 * status drives the icon and the label of the share button. Renaming is local state until the
 * field submits, and then goes to `updateProjectName`.
 */
import { CircleAlert, Pencil } from "lucide-react";
import { useState } from "react";
import { useShallow } from "zustand/react/shallow";
import { isBusy, setPopupOpen, useAppStore } from "../appStore";
import { useProjectStore } from "../projectStore";
import { updateProjectName } from "../projectUpdates";
import { Button, Spinner } from "../theme/controls";
import { EditableSelect } from "./EditableSelect";

/**
 * `search` is appended as it stands, so `projectUrl` must not have a query of its own. Without a
 * URL nothing happens.
 */
function openProject(search = ""): void {
  const { projectUrl } = useProjectStore.getState();
  if (projectUrl) window.open(projectUrl + search, "_blank", "noopener,noreferrer");
}

const share = () => setPopupOpen("share");

/** The project's name with its menu, and the buttons at the right; on a narrow screen only the saving status. */
export function PreviewHeader({
  disabled,
  isMobile,
}: {
  readonly disabled: boolean;
  readonly isMobile: boolean;
}) {
  const status = useAppStore((state) => state.savingStatus);
  // The selector builds a new array each time; `useShallow` compares its elements, as the array
  // itself would always count as changed.
  const [projectName, isShareEnabled] = useProjectStore(
    useShallow((state) => [state.projectName, state.isShareEnabled] as const),
  );
  /** The name that is being edited. The project may get another one meanwhile. */
  const [editedName, setEditedName] = useState<string | null>(null);
  // Narrower than `isBusy`: during "SHARE_IN_PROGRESS" the button still says "Share", with the
  // spinner beside it.
  const isSaving = status === "IN_PROGRESS";
  const statusIcon = isBusy(status) ? (
    <Spinner size={16} />
  ) : (
    status === "ERROR" && (
      <CircleAlert size={16} role="img" aria-label="Not saved">
        <title>Not saved. Please try again.</title>
      </CircleAlert>
    )
  );

  return (
    <>
      <EditableSelect
        editValue={projectName}
        editing={editedName !== null}
        disabled={disabled}
        options={[
          { label: "Share", visible: isShareEnabled && isMobile, onClick: share },
          { label: "Rename", visible: isShareEnabled, onClick: () => setEditedName(projectName) },
          { label: "Full screen (new tab)", visible: true, onClick: () => openProject() },
        ]}
        onInputSubmit={(name) => {
          setEditedName(null);
          // Compared with the name the editing began with, which this closure still holds after
          // the reset. If "Lamp" became "Chair" meanwhile, an untouched field with "Lamp" doesn't
          // undo that.
          if (name !== editedName) void updateProjectName(name);
        }}
      />
      {isMobile ? (
        <div className="status">{statusIcon}</div>
      ) : (
        <div className="actions">
          {isShareEnabled && (
            <Button
              variant="outlined"
              color="secondary"
              size="small"
              disabled={disabled}
              onClick={() => openProject("?kavrel=true")}
            >
              <Pencil size={14} />
              Edit project
            </Button>
          )}
          <Button
            variant={isSaving ? "contained-pale" : "contained"}
            size="small"
            disabled={disabled}
            onClick={share}
          >
            {isSaving ? "Saving" : "Share"}
            {statusIcon}
          </Button>
        </div>
      )}
    </>
  );
}
