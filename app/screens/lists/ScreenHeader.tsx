/*
 * Shows where the user is: breadcrumbs, the title as the page's heading, and a search field if a
 * placeholder text is given. The layout context decides between the wide and narrow forms, and
 * only the narrow one has a back button. It must be rendered inside the layout's outlet, which
 * provides that context.
 */
import { ArrowLeft } from "lucide-react";
import { IconButton } from "../../ui/controls/IconButton";
import { RouteLink } from "../../ui/controls/RouteLink";
import { useLayoutContext } from "../layout/layoutContext";
import { useHeadingFocus } from "../navigation/screenFocus";
import styles from "./ScreenHeader.module.css";
import { SearchBar } from "./SearchBar";

interface ScreenHeaderProps {
  readonly title: string;
  /** The breadcrumbs, the topmost first. */
  readonly parents?: readonly { readonly title: string; readonly to: string }[];
  readonly searchPlaceholder?: string;
  /** Called by the back button of the narrow layout. */
  onBack(): void;
}

/** A list's sticky header, equally tall on every screen. */
export function ScreenHeader({ title, parents = [], searchPlaceholder, onBack }: ScreenHeaderProps) {
  const { isNarrowLayout, showMenu } = useLayoutContext();
  // While the menu covers the screen the heading must not take the focus; it gets its chance once
  // the menu is gone. The heading's tabIndex of -1 lets scripts focus it without adding a tab
  // stop.
  const heading = useHeadingFocus(isNarrowLayout && showMenu);
  return (
    <header className={isNarrowLayout ? styles.narrow : styles.wide}>
      <div className={styles.place}>
        {isNarrowLayout && (
          <IconButton label="Go back" className={styles.back} onClick={onBack}>
            <ArrowLeft />
          </IconButton>
        )}
        {parents.map(({ title: parent, to }) => (
          <span key={to} className={styles.parent}>
            <RouteLink to={to} dir="auto">
              {parent}
            </RouteLink>
            <span aria-hidden="true">/</span>
          </span>
        ))}
        <h1 ref={heading} tabIndex={-1} dir="auto">
          {title}
        </h1>
      </div>
      {searchPlaceholder ? (
        <SearchBar placeholder={searchPlaceholder} fullWidth={isNarrowLayout} />
      ) : (
        !isNarrowLayout && <div className={styles.searchSpace} />
      )}
    </header>
  );
}
