import { useShallow } from "zustand/react/shallow";
import { PermissionType } from "../../../shared/permissions";
import { deployment } from "../../core/platform/deployment";
import { setPopupOpen, useAppStore } from "../appStore";
import { useProjectStore } from "../projectStore";
import { Button, Dialog, Spinner } from "../theme/controls";
import { SharePopupButton } from "./SharePopupButton";
import { useShareActions } from "./useShareActions";

const close = () => setPopupOpen(null);

/** Publishes the project, sets who may open its link, switches AR and copies the link. */
export function SharePopup() {
  const isOpen = useAppStore((state) => state.popupOpen === "share");
  const { projectView, permissions, isPublished } = useProjectStore(
    useShallow(({ projectView, permissions, isPublished }) => ({ projectView, permissions, isPublished })),
  );
  const actions = useShareActions();
  if (!isOpen) return null;

  const isLocked = (permission: PermissionType) =>
    !isPublished || actions.isWorking || !permissions.includes(permission);
  const isArOn = projectView.ar.enabled === true;
  return (
    <Dialog title="Share this project" className="share-popup" onClose={close}>
      <p className="secondary-text">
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
          disabled={isLocked(PermissionType.PROJECT_PRIVATE_LINK_TOGGLE)}
          onChange={({ target }) => actions.setRestricted(target.value === "private")}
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
          disabled={isLocked(PermissionType.PROJECT_AR_TOGGLE)}
          onChange={({ target }) => actions.setArEnabled(target.checked)}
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
          <Button disabled={actions.isWorking} onClick={actions.shareProject}>
            {actions.isWorking && <Spinner size={20} />}
            Share project
          </Button>
        </div>
      )}
    </Dialog>
  );
}
