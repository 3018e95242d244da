import { Info, X } from "lucide-react";
import { IconButton } from "../controls/IconButton";
import styles from "./FloatingNotice.module.css";

interface FloatingNoticeProps {
  readonly text: string;
  onDismiss(): void;
}

/** A message over the lower end of a screen, or the upper end of a viewer, that stays until it is dismissed. */
export function FloatingNotice({ text, onDismiss }: FloatingNoticeProps) {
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
