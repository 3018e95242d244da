import type { ComponentProps } from "react";
import styles from "./LinkButton.module.css";

/** A secondary action, below a card's main action. */
export function LinkButton(props: Omit<ComponentProps<"button">, "type" | "className">) {
  return <button {...props} type="button" className={styles.link} />;
}
