import { CircleAlert, Info } from "lucide-react";
import type { ReactNode } from "react";
import styles from "./Notice.module.css";

interface NoticeProps {
  readonly tone?: "error" | "info";
  /** Keeps the place, so that nothing moves from under the pointer. */
  readonly isHidden?: boolean;
  readonly children: ReactNode;
}

/** A message within a form or a list; errors are read out at once. */
export function Notice({ tone = "info", isHidden, children }: NoticeProps) {
  return (
    <div
      className={styles.notice}
      data-tone={tone}
      data-hidden={isHidden || undefined}
      role={tone === "error" ? "alert" : "status"}
    >
      {tone === "error" ? <CircleAlert /> : <Info />}
      <div>{children}</div>
    </div>
  );
}
