/*
 * Asks the user to confirm an action, runs it and reports failure in the same dialog.
 * ConfirmDialog only decides whether OpenDialog is mounted, and OpenDialog holds the state, which
 * moves from idle to pending and, if onConfirm rejects, to failed, from where another attempt can
 * start. Success changes nothing here, so the caller has to close the dialog by clearing open.
 */
import { type ReactNode, useEffect, useRef, useState } from "react";
import { Button } from "../../ui/controls/Button";
import { TextField } from "../../ui/controls/TextField";
import { Dialog } from "../../ui/Dialog";
import { Notice } from "../../ui/feedback/Notice";
import styles from "./ConfirmDialog.module.css";

interface ConfirmDialogProps {
  readonly open: boolean;
  onClose(): void;
  /** Rejects when the action failed; the dialog then stays open. */
  onConfirm(): Promise<void>;
  readonly title: string;
  readonly description: ReactNode;
  readonly confirmLabel: string;
  /** The confirm button's label while the action runs. */
  readonly pendingLabel: string;
  readonly cancelLabel?: string;
  readonly confirmTone?: "primary" | "danger";
  /** What the user has to type before confirming. */
  readonly confirmationPhrase?: string;
  readonly descriptionTone?: "muted" | "danger";
  readonly errorMessage?: string;
}

/** Asks for confirmation of an irreversible action, and shows its progress and failure. */
export function ConfirmDialog({ open, ...props }: ConfirmDialogProps) {
  // Unmounting on close discards the typed phrase and the failed state, so each opening starts
  // fresh.
  return open && <OpenDialog {...props} />;
}

function OpenDialog({
  onClose,
  onConfirm,
  title,
  description,
  confirmLabel,
  pendingLabel,
  cancelLabel = "Cancel",
  confirmTone = "primary",
  confirmationPhrase = "",
  descriptionTone = "muted",
  errorMessage = "That didn't work. Check your connection and try again.",
}: Omit<ConfirmDialogProps, "open">) {
  const [state, setState] = useState<"idle" | "pending" | "failed">("idle");
  const [typed, setTyped] = useState("");
  const phraseField = useRef<HTMLInputElement>(null);
  const cancelButton = useRef<HTMLButtonElement>(null);
  const isPending = state === "pending";
  // Ignores case and outer spaces: " delete " matches the phrase "DELETE", while "delet" keeps the
  // confirm button disabled.
  const isMatching = typed.trim().toUpperCase() === confirmationPhrase.toUpperCase();

  // biome-ignore lint/correctness/useExhaustiveDependencies: a control that was disabled has lost the focus
  useEffect(() => {
    // Runs on opening and whenever the pending state flips. After a failure the controls are
    // enabled again, and this brings the focus back to the phrase field or, if none is rendered,
    // to the cancel button.
    queueMicrotask(() => (phraseField.current ?? cancelButton.current)?.focus());
  }, [isPending]);

  async function confirm(): Promise<void> {
    // Enter in the text field calls this without passing through the button, so the button's
    // disabled state alone wouldn't stop a wrong phrase or a second run.
    if (!isMatching || isPending) return;
    setState("pending");
    try {
      await onConfirm();
    } catch {
      // The rejection's own reason is dropped; the user sees the errorMessage prop.
      setState("failed");
    }
  }

  return (
    <Dialog
      role="alertdialog"
      title={title}
      description={<span className={styles[descriptionTone]}>{description}</span>}
      dismissLabel="Cancel confirmation"
      onDismiss={isPending ? undefined : onClose}
      actions={
        <>
          <Button ref={cancelButton} look="quiet" disabled={isPending} onClick={onClose}>
            {cancelLabel}
          </Button>
          <Button
            look={confirmTone}
            busy={isPending}
            busyLabel={pendingLabel}
            disabled={!isMatching}
            onClick={() => void confirm()}
          >
            {confirmLabel}
          </Button>
        </>
      }
    >
      {confirmationPhrase && (
        <TextField
          ref={phraseField}
          label={`Type ${confirmationPhrase} to confirm`}
          isLabelHidden
          placeholder={`Type ${confirmationPhrase}`}
          autoComplete="off"
          autoCapitalize="characters"
          spellCheck={false}
          disabled={isPending}
          value={typed}
          onChange={(event) => setTyped(event.target.value)}
          onKeyDown={(event) => {
            // An Enter that only accepts an input method's suggestion must not confirm the action.
            if (event.key === "Enter" && !event.nativeEvent.isComposing) void confirm();
          }}
        />
      )}
      {state === "failed" && <Notice tone="error">{errorMessage}</Notice>}
    </Dialog>
  );
}
