import { Spinner } from "../../ui/Spinner";
import styles from "./ButtonSpinner.module.css";

/** Says what runs, in place of a control's own words. */
export function ButtonSpinner({ children }: { readonly children: string }) {
  return (
    <span className={styles.running}>
      <Spinner />
      {children}
    </span>
  );
}
