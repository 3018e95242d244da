/*
 * Renders the navigation entries beside the content, with the version and the profile menu below
 * them. The path is tested against each entry's pattern, and the entry that matches gets the ref
 * through which the menu takes the focus. Clicking an entry also calls the layout's
 * showContentPanel, so that the menu gives way to the screen.
 */
import { ChevronRight, Download, Folder } from "lucide-react";
import { useLocation } from "react-router";
import { version } from "../../../package.json";
import { RouteLink } from "../../ui/controls/RouteLink";
import { UserProfileMenu, type UserProfileMenuProps } from "../account/UserProfileMenu";
import { useMenuFocus } from "../navigation/screenFocus";
import type { LayoutOutletContext } from "./layoutContext";
import styles from "./Sidebar.module.css";

/**
 * The patterns exclude each other, so at most one entry is current: "/workspace/7/folder/2"
 * belongs to "/", "/downloads" to the second, and "/viewer/5" to neither.
 */
const ENTRIES = [
  { to: "/", label: "Browse", Icon: Folder, holds: /^\/($|workspace\/)/ },
  { to: "/downloads", label: "Downloads", Icon: Download, holds: /^\/downloads$/ },
];

interface SidebarProps extends UserProfileMenuProps {
  readonly layout: LayoutOutletContext;
}

export function Sidebar({ layout, ...profileActions }: SidebarProps) {
  const { pathname } = useLocation();
  const { isNarrowLayout, showMenu, showContentPanel } = layout;
  const currentEntry = useMenuFocus(showMenu);
  return (
    <div className={styles.sidebar} data-narrow={isNarrowLayout ? "" : undefined}>
      <nav className={styles.entries}>
        {ENTRIES.map(({ to, label, Icon, holds }) => (
          <RouteLink
            key={to}
            ref={holds.test(pathname) ? currentEntry : undefined}
            to={to}
            onClick={showContentPanel}
            aria-current={!isNarrowLayout && holds.test(pathname) ? "page" : undefined}
          >
            <Icon />
            {label}
            {isNarrowLayout && <ChevronRight className={styles.arrow} />}
          </RouteLink>
        ))}
      </nav>
      <footer className={styles.footer}>
        <p className={styles.version}>version {version}</p>
        <UserProfileMenu {...profileActions} />
      </footer>
    </div>
  );
}
