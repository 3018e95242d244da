/*
 * Renders a project as a list item: a button with the image and badge, then the name, optional
 * actions and a warning. The actions stand beside the button, not in it, since buttons must not be
 * nested. Opening a tile records its project, and the tile takes the focus back when it is mounted
 * again after the visit. The data-tile attribute is what focusTileAt searches for.
 */
import { Box } from "lucide-react";
import { type PointerEvent, type ReactNode, useId, useRef } from "react";
import { classes } from "../../ui/classes";
import { FadeInImage } from "../../ui/FadeInImage";
import { Skeleton } from "../../ui/feedback/Skeleton";
import { revealCutText } from "../../ui/revealCutText";
import { useFocusOnReturn } from "../navigation/screenFocus";
import styles from "./ProjectTile.module.css";

interface ProjectTileProps {
  readonly projectId: string;
  readonly name: string;
  readonly thumbnail?: string | null;
  readonly onThumbnailError?: () => void;
  readonly badge?: { readonly text: string; readonly isNews: boolean } | null;
  /** A problem with the project, shown under its name. */
  readonly warning?: string | null;
  readonly actions?: ReactNode;
  /** Whether the whole tile opens the project, or only its image. */
  readonly opensWhole?: boolean;
  /**
   * Without it the button is disabled, so the tile cannot be opened.
   */
  readonly onOpen?: () => void;
}

export function ProjectTile(props: ProjectTileProps) {
  const { projectId, name, thumbnail, onThumbnailError, badge, warning, actions, opensWhole, onOpen } = props;
  // The button's label hides its content from screen readers, so the badge has to be linked as a
  // description.
  const badgeId = useId();
  const { button, rememberOpened } = useFocusOnReturn(projectId);
  const nameText = useRef<HTMLParagraphElement>(null);
  // The name is measured even if the pointer entered the button, hence the separate ref.
  const reveal = (event: PointerEvent<HTMLElement>) => revealCutText(event.currentTarget, nameText.current);
  return (
    <li className={styles.tile}>
      <button
        ref={button}
        type="button"
        data-tile=""
        className={classes(styles.open, opensWhole && styles.whole)}
        aria-label={name}
        aria-describedby={badge ? badgeId : undefined}
        disabled={!onOpen}
        onPointerEnter={reveal} // the button of a tile that opens as a whole covers the name
        onClick={() => {
          // Comes before onOpen, which may leave the screen; the id is kept outside the component
          // and so survives the unmount.
          rememberOpened();
          onOpen?.();
        }}
      >
        <FadeInImage src={thumbnail} fallback={<Box />} onError={onThumbnailError} />
        {badge && (
          <span id={badgeId} className={styles.badge} data-news={badge.isNews ? "" : undefined}>
            {badge.text}
          </span>
        )}
      </button>
      <div className={styles.line}>
        <p ref={nameText} className={styles.name} dir="auto" onPointerEnter={reveal}>
          {name}
        </p>
        {actions && <div className={styles.actions}>{actions}</div>}
      </div>
      {warning && <p className={styles.warning}>{warning}</p>}
    </li>
  );
}

/**
 * Uses the tile's own classes, so that the placeholder is laid out like the tile that replaces it.
 */
export function TileSkeleton() {
  return (
    <li className={styles.tile}>
      <Skeleton className={styles.open} />
      <div className={styles.line}>
        <Skeleton style={{ width: "60%", height: 14 }} />
      </div>
    </li>
  );
}
