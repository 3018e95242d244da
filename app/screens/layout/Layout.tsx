/*
 * Draws the title bar, the sidebar, the current screen and the account dialogs. The window's width
 * picks one of two bodies, and the state of the menu panel reaches the screens through the
 * outlet's context. One goUp serves the phone's back button and the edge swipe, so both lead to
 * the same place. A single state names the open dialog, so at most one is open at a time.
 */
import { type CSSProperties, type ReactNode, useMemo, useRef, useState } from "react";
import { useLocation, useNavigate } from "react-router";
import { useBackButton } from "../../platform/phone/useBackButton";
import { useAuth } from "../../session/useAuth";
import { DeleteAccountDialog, SignOutConfirmDialog } from "../account/accountDialogs";
import { ProfileSettingsDialog } from "../account/ProfileSettingsDialog";
import { AnimatedOutlet } from "../navigation/AnimatedOutlet";
import { useNavigationDirection } from "../navigation/navigationDirection";
import { ContentScroll, readStoredContentScrollPositions } from "./ContentScroll";
import styles from "./Layout.module.css";
import type { LayoutOutletContext } from "./layoutContext";
import { Sidebar } from "./Sidebar";
import { TitleBar } from "./TitleBar";
import { useEdgeSwipeBack } from "./useEdgeSwipeBack";
import { useMenuPanel } from "./useMenuPanel";
import { useNarrowLayout } from "./useNarrowLayout";

/** The frame of the lists: a sidebar beside them, or a menu panel over them where the window is narrow. */
export function Layout() {
  const isNarrowLayout = useNarrowLayout();
  const { showMenu, showContentPanel, showMenuPanel } = useMenuPanel(isNarrowLayout);
  // Keeps the same object while its parts are unchanged, so opening a dialog doesn't hand the
  // screens a new context.
  const context = useMemo<LayoutOutletContext>(
    () => ({ isNarrowLayout, showMenu, showContentPanel, showMenuPanel }),
    [isNarrowLayout, showMenu, showContentPanel, showMenuPanel],
  );
  const goUp = useWayUp(showMenuPanel);
  useBackButton(() => {
    if (!(isNarrowLayout && showMenu)) goUp(); // nothing lies above the menu
  });
  const [dialog, setDialog] = useState<"settings" | "signOut" | "deleteAccount" | null>(null);
  const { logout, deleteAccount } = useAuth();
  const navigate = useNavigate();
  const closeDialog = () => setDialog(null);
  // Navigates only once the action has succeeded; if it rejects, the user stays where they are.
  // Replacing the history entry keeps the way back from leading to the page that was just left.
  const leaveAfter = (action: () => Promise<void>) => async () => {
    await action();
    await navigate("/", { replace: true });
  };

  const sidebar = (
    <Sidebar
      layout={context}
      onSettingsClick={() => setDialog("settings")}
      onSignOutClick={() => setDialog("signOut")}
    />
  );
  // The bodies are different components, so crossing the width limit unmounts one and mounts the
  // other, and local state inside them is lost. Scroll positions outlast this because
  // ContentScroll writes them to sessionStorage when it unmounts.
  const Body = isNarrowLayout ? NarrowBody : WideBody;
  return (
    <div className={styles.layout}>
      <TitleBar />
      <Body sidebar={sidebar} context={context} goUp={goUp} />
      <ProfileSettingsDialog
        open={dialog === "settings"}
        onClose={closeDialog}
        onDeleteAccount={() => setDialog("deleteAccount")}
      />
      <SignOutConfirmDialog
        open={dialog === "signOut"}
        onClose={closeDialog}
        onConfirm={leaveAfter(logout)}
      />
      <DeleteAccountDialog
        open={dialog === "deleteAccount"}
        onClose={closeDialog}
        onConfirm={leaveAfter(deleteAccount)}
      />
    </div>
  );
}

interface BodyProps {
  readonly sidebar: ReactNode;
  readonly context: LayoutOutletContext;
  goUp(): void;
}

/** A phone's ways back, by button and by gesture, lead one level up, and from the top level to the menu. */
function useWayUp(showMenuPanel: () => void) {
  const { pathname } = useLocation();
  const { navigateBack } = useNavigationDirection();
  return () => {
    // "/workspace/studio/folder/chairs" splits into "", "workspace", "studio", "folder" and
    // "chairs", and leads to "/workspace/studio". That path has no fourth part and leads to "/".
    // For "/" and "/downloads" the root isn't "workspace", so the menu is shown.
    const [, root, workspaceId, below] = pathname.split("/");
    if (root !== "workspace") showMenuPanel();
    else navigateBack(below === "folder" ? `/workspace/${workspaceId}` : "/");
  };
}

function WideBody({ sidebar, context, goUp }: BodyProps) {
  const content = useRef<HTMLElement>(null);
  // Read from storage once for each mount. ContentScroll changes this very object, so it must stay
  // the same one across renders for a position to be found again.
  const [positions] = useState(readStoredContentScrollPositions);
  const { pathname, search } = useLocation();
  const { touchHandlers } = useEdgeSwipeBack(goUp);
  // Includes the query string, so two searches on one path have separate positions. As the key
  // below, it mounts a new ContentScroll for each location.
  const location = pathname + search;
  return (
    <div className={styles.wide}>
      <aside className={styles.aside}>{sidebar}</aside>
      <main ref={content} className={styles.content} {...touchHandlers}>
        <AnimatedOutlet context={context} isNarrow={false} />
      </main>
      <ContentScroll key={location} area={content} location={location} positions={positions} />
    </div>
  );
}

/**
 * A percentage in translate refers to the element's own width: -1 puts a panel just out of view on
 * the left, 1 on the right, and 0 in place.
 */
const shiftedBy = (widths: number): CSSProperties => ({ translate: `${widths * 100}%` });

function NarrowBody({ sidebar, context, goUp }: BodyProps) {
  const { showMenu } = context;
  const { touchHandlers, dragProgress, isDragging } = useEdgeSwipeBack(goUp);
  // A drag moves the panels only while the content is shown; with the menu open they stay put.
  const isRevealing = isDragging && !showMenu;
  // The menu slides in; it leaves at once.
  const isSliding = showMenu && !isDragging ? "" : undefined;
  // The two panels move side by side, always one width apart. At a dragProgress of 0.25 the menu
  // stands at -75 %, the content at 25 %, and the shade has an opacity of 0.3 * 0.75 = 0.225.
  const menuShift = isRevealing ? dragProgress - 1 : showMenu ? 0 : -1;
  const contentShift = isRevealing ? dragProgress : showMenu ? 1 : 0;
  // Both panels stay mounted, so inert is needed to keep focus and clicks out of the hidden one.
  // For data-sliding, an empty string sets the attribute and undefined leaves it out.
  return (
    <div className={styles.narrow}>
      <main
        className={styles.panel}
        data-sliding={isSliding}
        style={shiftedBy(contentShift)}
        inert={showMenu}
        {...touchHandlers}
      >
        <AnimatedOutlet context={context} isNarrow />
      </main>
      {isRevealing && <div className={styles.shade} style={{ opacity: 0.3 * (1 - dragProgress) }} />}
      <aside className={styles.panel} data-sliding={isSliding} style={shiftedBy(menuShift)} inert={!showMenu}>
        {sidebar}
      </aside>
    </div>
  );
}
