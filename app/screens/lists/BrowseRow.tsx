/*
 * Renders a list row as a button that navigates to its target, and a placeholder for it. Both
 * share the row's styles, but the placeholder puts them on the list item itself, as it has no
 * button inside. Entering the name with the pointer passes it to revealCutText as both the hovered
 * element and the text.
 */
import { ChevronRight } from "lucide-react";
import type { ReactNode } from "react";
import { useNavigate } from "react-router";
import { Skeleton } from "../../ui/feedback/Skeleton";
import { revealCutText } from "../../ui/revealCutText";
import styles from "./BrowseRow.module.css";

interface BrowseRowProps {
  readonly icon: ReactNode;
  readonly name: string;
  readonly to: string;
}

/** One workspace or folder, as wide as the list. */
export function BrowseRow({ icon, name, to }: BrowseRowProps) {
  const navigate = useNavigate();
  return (
    <li>
      <button type="button" className={styles.row} onClick={() => void navigate(to)}>
        <span className={styles.icon}>{icon}</span>
        <span
          className={styles.name}
          dir="auto"
          onPointerEnter={({ currentTarget }) => revealCutText(currentTarget, currentTarget)}
        >
          {name}
        </span>
        <ChevronRight className={styles.arrow} />
      </button>
    </li>
  );
}

export function RowSkeleton() {
  return (
    <li className={styles.row}>
      <Skeleton className={styles.icon} />
      <Skeleton style={{ width: "12rem", height: 14 }} />
    </li>
  );
}
