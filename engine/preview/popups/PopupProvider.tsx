/*
 * Chooses the popup to render from `popupOpen` in the app store and passes it `popupData` as
 * props. The upload popup stays mounted whatever is open, because it also listens for dropped
 * files while hidden.
 */
import { useShallow } from "zustand/react/shallow";
import { closePopup, type PopupData, useAppStore } from "../appStore";
import { SharePopup } from "../share/SharePopup";
import { Button, Dialog, Spinner } from "../theme/controls";
import { UploadPopup } from "./UploadPopup";

function ErrorPopup({
  title = "Error",
  message = "Unexpected error occurred",
  dismissible = true,
}: PopupData) {
  // One value decides both ways out: without it the dialog gets no `onClose` and no button.
  const close = dismissible ? closePopup : undefined;
  return (
    <Dialog title={title} className="narrow error-popup" onClose={close}>
      <p role="alert">{message}</p>
      {close && <Button onClick={close}>Close</Button>}
    </Dialog>
  );
}

/**
 * Gets no `onClose`, so the code that opened it has to replace or close it.
 */
function ProcessingPopup({ title = "Processing", message = "Processing..." }: PopupData) {
  return (
    <Dialog title={title} className="narrow processing-popup">
      <p>{message}</p>
      <Spinner size={32} />
    </Dialog>
  );
}

/**
 * Labels serve as keys and must differ within a dialog. A color other than "primary" becomes
 * "secondary".
 */
function DialogPopup({ title = "", message, dialogButtons = [] }: PopupData) {
  return (
    <Dialog title={title} className="wide">
      <p className="secondary-text">{message}</p>
      <div className="actions">
        {dialogButtons.map(({ label, color, onClick }) => (
          <Button key={label} color={color === "primary" ? color : "secondary"} onClick={onClick}>
            {label}
          </Button>
        ))}
      </div>
    </Dialog>
  );
}

/** Shows the popup that the app store names. */
export function PopupProvider() {
  // The selector builds a new object on each call; the shallow comparison keeps that from counting
  // as a change.
  const { isLoading, popupOpen, popupData } = useAppStore(
    useShallow(({ isLoading, popupOpen, popupData }) => ({ isLoading, popupOpen, popupData })),
  );
  return (
    <>
      {!isLoading && <SharePopup />}
      <UploadPopup />
      {popupOpen === "error" && <ErrorPopup {...popupData} />}
      {popupOpen === "processing" && <ProcessingPopup {...popupData} />}
      {popupOpen === "dialog" && <DialogPopup {...popupData} />}
    </>
  );
}
