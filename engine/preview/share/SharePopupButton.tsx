/*
 * Renders the dialog's main button from a table of states. The type comes from useShareActions,
 * which also moves it on.
 */
import { Link } from "lucide-react";
import { Button, focusFirst } from "../theme/controls";

/**
 * useShareActions builds two of these keys as `generating_` plus the format, so they have to match
 * the format names in ensureArFiles.
 */
const STATES = {
  initial: { text: "Copy project link", variant: "contained" },
  generating_glb: { text: "Generating GLB...", variant: "outlined" },
  generating_usdz: { text: "Generating USDZ...", variant: "outlined" },
  saving: { text: "Saving, please wait...", variant: "outlined" },
  done: { text: "Done!", variant: "outlined" },
  copied: { text: "Link copied!", variant: "contained" },
} as const;

export type ShareButtonType = keyof typeof STATES;

/** Copies the link, or shows the current status. It keeps the keyboard focus while it ignores clicks. */
export function SharePopupButton({
  type,
  onCopyLink,
}: {
  readonly type: ShareButtonType;
  onCopyLink(): void;
}) {
  // "done" and "copied" ignore clicks too, until the hook's timer brings back "initial".
  const isReady = type === "initial";
  return (
    <Button
      ref={focusFirst}
      variant={STATES[type].variant}
      aria-disabled={!isReady}
      aria-live="polite"
      onClick={isReady ? onCopyLink : undefined}
    >
      {isReady && <Link size={16} />}
      {STATES[type].text}
    </Button>
  );
}
