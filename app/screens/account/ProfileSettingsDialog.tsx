/*
 * Shows who is signed in and offers account deletion. The delete button only calls
 * onDeleteAccount, so the caller decides what follows, and closing is left to it as well.
 */
import { UserX } from "lucide-react";
import { useAuthStore } from "../../session/authStore";
import { Button } from "../../ui/controls/Button";
import { Dialog } from "../../ui/Dialog";

interface ProfileSettingsDialogProps {
  readonly open: boolean;
  onClose(): void;
  onDeleteAccount(): void;
}

export function ProfileSettingsDialog({ open, onClose, onDeleteAccount }: ProfileSettingsDialogProps) {
  // Has to stay above the early return, because React needs the same hooks on every render.
  const name = useAuthStore((session) => session.user?.username?.trim());
  if (!open) return null;
  return (
    <Dialog
      title="Profile settings"
      description={name && `You're signed in as ${name}.`}
      dismissLabel="Close profile settings"
      onDismiss={onClose}
      actions={
        <Button look="quiet" onClick={onClose}>
          Cancel
        </Button>
      }
    >
      <Button look="danger" icon={<UserX />} wide onClick={onDeleteAccount}>
        Delete account
      </Button>
    </Dialog>
  );
}
