/*
 * Wraps `EmptyState` in an alert, so that screen readers announce the message when it replaces the
 * scene. The detail goes in as children, and without one no paragraph is drawn.
 */
import type { ReactNode } from "react";
import { EmptyState } from "../ui/feedback/EmptyState";
import styles from "./ViewerMessage.module.css";

interface ViewerMessageProps {
  readonly icon: ReactNode;
  readonly message: string;
  readonly detail?: string;
  readonly action?: ReactNode;
}

/** Says why there is no scene, in the scene's place. */
export function ViewerMessage({ icon, message, detail, action }: ViewerMessageProps) {
  return (
    <div className={styles.message} role="alert">
      <EmptyState icon={icon} title={message} action={action}>
        {detail}
      </EmptyState>
    </div>
  );
}
