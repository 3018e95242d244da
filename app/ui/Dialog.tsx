import { type ReactNode, useId, useLayoutEffect, useRef } from "react";
import { useBackButton } from "../platform/phone/useBackButton";
import styles from "./Dialog.module.css";
import { useBodyScrollLock } from "./useBodyScrollLock";

interface DialogProps {
  readonly title: string;
  readonly description?: ReactNode;
  /** An alert dialog's description is read out with its title. */
  readonly role?: "dialog" | "alertdialog";
  readonly children?: ReactNode;
  /** The buttons, the main one last. */
  readonly actions: ReactNode;
  /** The accessible name of the backdrop, which dismisses the dialog. */
  readonly dismissLabel: string;
  /** Called for Escape, a phone's back button and a press beside the dialog. Without it the dialog stays. */
  readonly onDismiss?: () => void;
}

/** A modal panel over the page: focus stays inside and returns to where it was. Mount it to open it. */
export function Dialog(props: DialogProps) {
  const { title, description, role, children, actions, dismissLabel, onDismiss } = props;
  const dialog = useRef<HTMLDialogElement>(null);
  const id = useId();
  useBodyScrollLock(true);
  useBackButton(() => onDismiss?.());

  // Only a dialog that closes while it is still in the page gives the focus back.
  useLayoutEffect(() => {
    const element = dialog.current;
    element?.showModal();
    // By itself it would focus the area beside the panel.
    element?.querySelector<HTMLElement>(`input, .${styles.actions} button`)?.focus();
    return () => element?.close();
  }, []);

  return (
    <dialog
      ref={dialog}
      className={styles.layer}
      role={role}
      aria-labelledby={`${id}-title`}
      aria-describedby={description ? `${id}-description` : undefined}
      closedby={onDismiss ? "closerequest" : "none"} // Escape pressed twice would close it otherwise
      onCancel={(event) => {
        event.preventDefault();
        onDismiss?.();
      }}
    >
      <button
        type="button"
        tabIndex={-1}
        className={styles.beside}
        aria-label={dismissLabel}
        disabled={!onDismiss}
        onClick={onDismiss}
      />
      <div className={styles.panel}>
        <h2 id={`${id}-title`}>{title}</h2>
        {description && (
          <p id={`${id}-description`} className={styles.description}>
            {description}
          </p>
        )}
        {children}
        <div className={styles.actions}>{actions}</div>
      </div>
    </dialog>
  );
}
