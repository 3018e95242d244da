import { Spinner } from "../../ui/feedback/Spinner";
import styles from "./ButtonSpinner.module.css";

/** A spinner and a progress label, shown instead of a control's label. */
export function ButtonSpinner({ children }: { readonly children: string }) {
  return (
    <span className={styles.running}>
      <Spinner />
      {children}
    </span>
  );
}
