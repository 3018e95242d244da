/*
 * Wraps items in a list styled as rows or tiles, and renders loading placeholders in the same kind
 * of list. The look serves as the class name too, so the style sheet needs a class for each value.
 */
import type { ReactNode } from "react";
import { RowSkeleton } from "./BrowseRow";
import styles from "./ItemList.module.css";
import { TileSkeleton } from "./ProjectTile";

interface ItemListProps {
  readonly look: "rows" | "tiles";
  readonly children: ReactNode;
}

export function ItemList({ look, children }: ItemListProps) {
  return <ul className={styles[look]}>{children}</ul>;
}

/** Placeholders for a list that is loading. */
export function ItemSkeletons({ look, count }: { readonly look: "rows" | "tiles"; readonly count: number }) {
  // The name starts with a capital because JSX would take a lowercase one for an HTML tag.
  const Placeholder = look === "rows" ? RowSkeleton : TileSkeleton;
  return (
    <ul className={styles[look]} aria-busy="true">
      {Array.from({ length: count }, (_, i) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: placeholders are all the same
        <Placeholder key={i} />
      ))}
    </ul>
  );
}
