import { UserX } from "lucide-react";
import { Button } from "../../ui/controls/Button";
import { Dialog } from "../../ui/Dialog";

interface ProfileSettingsDialogProps {
  readonly open: boolean;
  onClose(): void;
  onDeleteAccount(): void;
}

export function ProfileSettingsDialog({ open, onClose, onDeleteAccount }: ProfileSettingsDialogProps) {
  if (!open) return null;
  return (
    <Dialog
      title="Profile settings"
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
