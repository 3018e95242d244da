/*
 * Shows the share dialog while the app store names "share" as the open popup. What it displays
 * comes from the project store, and what its controls do comes from useShareActions. An action
 * changes the stores, and the new state comes back here as props of the controls. Until the
 * project is published, the dialog offers only the share button and keeps the access and AR
 * controls disabled.
 */
import { useEffect } from "react";
import { useShallow } from "zustand/react/shallow";
import { PermissionType } from "../../../shared/permissions";
import { deployment } from "../../core/platform/deployment";
import { setPopupOpen, useAppStore } from "../appStore";
import { useProjectStore } from "../projectStore";
import { refreshSharing } from "../projectUpdates";
import { Button, Dialog, focusFirst, Spinner } from "../theme/controls";
import { SharePopupButton } from "./SharePopupButton";
import { useShareActions } from "./useShareActions";

const close = () => setPopupOpen(null);

/** Publishes the project, sets who may open its link, switches AR and copies the link. */
export function SharePopup() {
  const isOpen = useAppStore((state) => state.popupOpen === "share");
  // The selector builds a new object on each call. useShallow compares its fields instead, so the
  // dialog renders again only when one of the three has changed.
  const { projectView, permissions, isPublished } = useProjectStore(
    useShallow(({ projectView, permissions, isPublished }) => ({ projectView, permissions, isPublished })),
  );
  // This hook and the effect stand before the early return, because React needs the same hooks in
  // the same order on every render. It also keeps the button state and a late error message alive
  // while the dialog is closed.
  const actions = useShareActions(isOpen);
  useEffect(() => {
    // The page's copy may be out of date, so each opening fetches the view and the snapshots
    // again. The dialog shows the stored values until then. refreshSharing catches its own
    // failures, so the promise can be dropped.
    if (isOpen) void refreshSharing();
  }, [isOpen]);
  if (!isOpen) return null;

  // aria-disabled doesn't stop events, so each handler checks isWorking itself. The select and the
  // switch take their values from the store, so a choice that is ignored during work doesn't
  // stick.
  const { isWorking } = actions;
  // A control that is only waiting must not be `disabled`: it would lose the keyboard focus.
  const lockedWithout = (permission: PermissionType) => ({
    disabled: !isPublished || !permissions.includes(permission),
    "aria-disabled": isWorking,
  });
  // A view without the flag counts as off, and the inputs get a real boolean.
  const isArOn = projectView.ar.enabled === true;
  return (
    <Dialog title="Share this project" className="share-popup" onClose={close}>
      <p className="secondary-text">
        {isPublished
          ? "The link shows the project as it was when it was shared. "
          : "The link will show the project as you see it now. "}
        Advanced sharing options are available in Kavrel editor.{" "}
        <a
          aria-label="Learn more about sharing"
          className="link"
          href={deployment.sharingHelpUrl}
          target="_blank"
          rel="noreferrer"
        >
          Learn more
        </a>
      </p>
      <label>
        Who has access
        <select
          className="text-field"
          value={projectView.restricted ? "private" : "public"}
          {...lockedWithout(PermissionType.PROJECT_PRIVATE_LINK_TOGGLE)}
          onChange={({ target }) => isWorking || actions.setRestricted(target.value === "private")}
        >
          <option value="private">Private link - only workspace members</option>
          <option value="public">Public link - anyone with the link</option>
        </select>
      </label>
      <label className="switch-row">
        Augmented reality
        <input
          type="checkbox"
          role="switch"
          checked={isArOn}
          aria-checked={isArOn}
          {...lockedWithout(PermissionType.PROJECT_AR_TOGGLE)}
          onChange={({ target }) => isWorking || actions.setArEnabled(target.checked)}
        />
      </label>
      {actions.errorMessage && (
        <p role="alert" className="error-text">
          {actions.errorMessage}
        </p>
      )}
      {isPublished ? (
        <div className="actions">
          <Button color="secondary" onClick={close}>
            Close
          </Button>
          <SharePopupButton type={actions.buttonType} onCopyLink={actions.copyLink} />
        </div>
      ) : (
        <div className="actions" key="unpublished">
          <Button
            ref={focusFirst}
            aria-disabled={isWorking}
            onClick={isWorking ? undefined : actions.shareProject}
          >
            {isWorking && <Spinner size={20} />}
            Share project
          </Button>
        </div>
      )}
    </Dialog>
  );
}
