/*
 * Supplies the wording for two uses of ConfirmDialog, signing out and deleting the account. Both
 * pass open, onClose and onConfirm straight through, so the caller owns the action and the
 * closing. Only deletion demands a typed phrase.
 */
import { useDownloads } from "../../downloads/useDownloads";
import { ConfirmDialog } from "./ConfirmDialog";

interface AccountDialogProps {
  readonly open: boolean;
  onClose(): void;
  onConfirm(): Promise<void>;
}

/**
 * Used both in the description and for the check, so the text can't ask for something the dialog
 * rejects.
 */
const CONFIRMATION_PHRASE = "DELETE";

export function SignOutConfirmDialog(props: AccountDialogProps) {
  const { downloads } = useDownloads();
  // One download reads "your download", three read "your 3 downloads". With none, the description
  // takes its other branch and this value isn't used.
  const removed = downloads.length === 1 ? "download" : `${downloads.length} downloads`;
  return (
    <ConfirmDialog
      {...props}
      title="Sign out?"
      description={
        downloads.length > 0
          ? `Signing out removes your ${removed} from this device. To download again, sign in again.`
          : "You will need to sign in again to access your workspaces and downloads on this device."
      }
      confirmLabel="Sign out"
      pendingLabel="Signing out…"
    />
  );
}

export function DeleteAccountDialog(props: AccountDialogProps) {
  return (
    <ConfirmDialog
      {...props}
      title="Delete account"
      description={
        <>
          This action is permanent. It deletes your Orbiden account, your profile and every workspace you own,
          including all projects inside them — if other people share a workspace you own, they lose access to
          it too. Any ongoing subscription is cancelled and any remaining top-up credits are forfeited. Type{" "}
          <strong>{CONFIRMATION_PHRASE}</strong> to continue.
        </>
      }
      descriptionTone="danger"
      confirmationPhrase={CONFIRMATION_PHRASE}
      confirmLabel="Delete"
      pendingLabel="Deleting…"
      confirmTone="danger"
    />
  );
}
