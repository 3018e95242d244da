/*
 * Shows the signed-in user as a button that toggles a menu of account actions. The pressed button
 * element itself is the open state: UserProfileMenu stores it, and ProfileActions measures it to
 * place the menu and focuses it again on leaving. The menu is rendered into the document body, and
 * its keys are handled by a listener on the document that exists only while the menu is mounted.
 */
import { ChevronsUpDown, LogOut, Settings, ShieldCheck } from "lucide-react";
import { useEffect, useEffectEvent, useLayoutEffect, useRef, useState } from "react";
import { createPortal } from "react-dom";
import { PRIVACY_URL } from "../../../shared/auth/urls";
import { useBackButton } from "../../platform/phone/useBackButton";
import { useAuthStore } from "../../session/authStore";
import { ExternalLink } from "../../ui/controls/ExternalLink";
import { useBodyScrollLock } from "../../ui/useBodyScrollLock";
import styles from "./UserProfileMenu.module.css";
import { getInitials, resolveUserPictureUrl } from "./userPicture";

/** The gap between the trigger and the menu above it. */
const GAP_PX = 8;

export interface UserProfileMenuProps {
  onSettingsClick(): void;
  onSignOutClick(): void;
}

export function UserProfileMenu(actions: UserProfileMenuProps) {
  const user = useAuthStore((session) => session.user);
  /** The pressed row while its menu is open. */
  const [trigger, setTrigger] = useState<HTMLElement | null>(null);
  // Uses || so that a username of only spaces, which trims to nothing, also falls back to
  // "Profile".
  const name = user?.username?.trim() || "Profile";
  const picture = resolveUserPictureUrl(user?.picture);

  return (
    <>
      <button
        type="button"
        className={styles.trigger}
        aria-haspopup="menu"
        aria-expanded={trigger !== null}
        onClick={(event) => setTrigger(trigger ? null : event.currentTarget)}
      >
        <span className={styles.avatar}>
          {picture ? (
            <img src={picture} alt={`${name} avatar`} />
          ) : (
            <span aria-hidden="true">{getInitials(name)}</span>
          )}
        </span>
        <span className={styles.name}>{name}</span>
        <ChevronsUpDown className={styles.arrows} />
      </button>
      {trigger && <ProfileActions {...actions} trigger={trigger} onClose={() => setTrigger(null)} />}
    </>
  );
}

interface ProfileActionsProps extends UserProfileMenuProps {
  readonly trigger: HTMLElement;
  onClose(): void;
}

/** The menu above the trigger, which it follows. The arrow keys move within it; Tab and Escape leave it. */
function ProfileActions({ trigger, onClose, onSettingsClick, onSignOutClick }: ProfileActionsProps) {
  const menu = useRef<HTMLDivElement>(null);
  // Measured during the first render, so the menu is in place at once. With the trigger's top at
  // 600, the style's bottom becomes calc(100% - 592px), which leaves the gap of 8 pixels between
  // them.
  const [place, setPlace] = useState(() => trigger.getBoundingClientRect());
  useBodyScrollLock(true);
  useBackButton(onClose);

  useLayoutEffect(() => {
    const measure = () => setPlace(trigger.getBoundingClientRect());
    (menu.current?.firstElementChild as HTMLElement | undefined)?.focus();
    window.addEventListener("resize", measure);
    // Scroll events of inner elements don't bubble, so only a capturing listener on the window
    // notices them.
    window.addEventListener("scroll", measure, true);
    return () => {
      window.removeEventListener("resize", measure);
      window.removeEventListener("scroll", measure, true);
      // Runs when the menu unmounts, so keyboard users continue from the trigger however the menu
      // was closed.
      trigger.focus();
    };
  }, [trigger]);

  // As an effect event it sees the latest onClose, although the listener is registered only once.
  const onKey = useEffectEvent((event: KeyboardEvent) => {
    const entries = [...(menu.current?.children ?? [])] as HTMLElement[];
    const current = entries.indexOf(document.activeElement as HTMLElement);
    // With three entries, ArrowDown on the last gives 3 % 3 = 0, the first, and ArrowUp on the
    // first gives -1, which at() reads as the last. If no entry has the focus, current is -1:
    // ArrowDown goes to the first and ArrowUp to the last.
    const next = {
      ArrowDown: current + 1,
      ArrowUp: current < 0 ? -1 : current - 1,
      Home: 0,
      End: -1,
    }[event.key];
    if (next !== undefined) {
      // Keeps the page from scrolling on these keys. Tab isn't prevented, so the browser still
      // moves the focus.
      event.preventDefault();
      entries.at(next % entries.length)?.focus();
    } else if (event.key === "Escape" || event.key === "Tab") onClose();
  });
  useEffect(() => {
    document.addEventListener("keydown", onKey);
    return () => document.removeEventListener("keydown", onKey);
  }, []);

  // Closes the menu before running the chosen action, so the menu doesn't remain over what the
  // action opens.
  const closeAnd = (act: () => void) => () => {
    onClose();
    act();
  };
  return createPortal(
    <div className={styles.layer}>
      <button
        type="button"
        tabIndex={-1}
        className={styles.backdrop}
        aria-label="Close profile actions"
        onClick={onClose}
      />
      <div
        ref={menu}
        role="menu"
        aria-label="Profile actions"
        className={styles.menu}
        style={{ left: place.left, width: place.width, bottom: `calc(100% - ${place.top - GAP_PX}px)` }}
      >
        <button type="button" role="menuitem" onClick={closeAnd(onSettingsClick)}>
          <Settings />
          Profile Settings
        </button>
        <ExternalLink role="menuitem" url={PRIVACY_URL}>
          <ShieldCheck />
          Privacy Policy
        </ExternalLink>
        <button type="button" role="menuitem" onClick={closeAnd(onSignOutClick)}>
          <LogOut />
          Sign Out
        </button>
      </div>
    </div>,
    document.body,
  );
}
