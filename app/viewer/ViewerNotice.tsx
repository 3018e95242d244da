import { Info, X } from "lucide-react";
import { IconButton } from "../ui/controls/IconButton";
import styles from "./ViewerNotice.module.css";

interface ViewerNoticeProps {
  readonly text: string;
  onDismiss(): void;
}

/** A message over the scene that stays until it is dismissed. */
export function ViewerNotice({ text, onDismiss }: ViewerNoticeProps) {
  return (
    <div className={styles.notice} role="status">
      <Info />
      <p>{text}</p>
      <IconButton label="Dismiss" onClick={onDismiss}>
        <X />
      </IconButton>
    </div>
  );
}
