/*
 * Draws a draggable bar, and on Windows its own minimize, maximize and close buttons; on macOS it
 * puts an extra element ahead of the drag area instead. Without desktop extras, or with a system
 * title bar, nothing is rendered. The buttons call the window controls, and the maximized state
 * comes back from those controls rather than from the click.
 */
import { Copy, Minus, Square, X } from "lucide-react";
import { useEffect, useState } from "react";
import type { DesktopApi } from "../../../shared/desktopApi";
import { usePlatform } from "../../platform/usePlatform";
import styles from "./TitleBar.module.css";

/** Replaces the system's title bar in a desktop window that hides it. */
export function TitleBar() {
  const { desktopExtras } = usePlatform();
  if (!desktopExtras || desktopExtras.hasSystemTitleBar) return null;
  const { platform, windowControls } = desktopExtras;
  return (
    <div className={styles.bar}>
      {platform === "darwin" && <div className={styles.systemButtons} />}
      <div className={styles.drag} />
      {platform === "win32" && <WindowButtons controls={windowControls} />}
    </div>
  );
}

/** Not in the tab order: the system has its own shortcuts for these. */
function WindowButtons({ controls }: { readonly controls: DesktopApi["windowControls"] }) {
  const [isMaximized, setMaximized] = useState(false);

  useEffect(() => {
    // Asks for the state at mount, since the subscription below reports changes only; if the
    // request fails, the window counts as not maximized.
    controls.isMaximized().then(setMaximized, () => {});
    // React runs the returned function on unmount or when the controls change.
    return controls.onMaximizedChanged(setMaximized);
  }, [controls]);

  return (
    <div className={styles.buttons}>
      <button
        type="button"
        tabIndex={-1}
        aria-label="Minimize window"
        onClick={() => void controls.minimize()}
      >
        <Minus />
      </button>
      <button
        type="button"
        tabIndex={-1}
        aria-label={isMaximized ? "Restore window" : "Maximize window"}
        onClick={() => void controls.toggleMaximize()}
      >
        {isMaximized ? <Copy /> : <Square />}
      </button>
      <button type="button" tabIndex={-1} aria-label="Close window" onClick={() => void controls.close()}>
        <X />
      </button>
    </div>
  );
}
