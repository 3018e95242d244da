import type { ComponentProps } from "react";
import styles from "./LinkButton.module.css";

/** A secondary action, below a card's main action. It keeps the focus while it is disabled. */
export function LinkButton(props: Omit<ComponentProps<"button">, "type" | "className">) {
  const { disabled, onClick, ...rest } = props;
  return (
    <button
      {...rest}
      type="button"
      className={styles.link}
      aria-disabled={disabled}
      onClick={disabled ? undefined : onClick}
    />
  );
}
