/*
 * Shows its children in a dialog box over the page and asks the owner to close it through
 * `handleToggle`. The owner keeps the open state: nothing here hides the box until `show` changes.
 */
import { type PropsWithChildren, useEffect, useRef } from "react";
import { Dropdown, type DropdownProps } from "./Dropdown";
import { useQeltTheme } from "./QeltThemeProvider";
import { useOnClickOutside } from "./useOnClickOutside";

interface Props extends PropsWithChildren {
  readonly show?: boolean;
  /** Called with false for Escape, and for a press beside the box. */
  readonly handleToggle?: (show: boolean) => void;
  readonly className?: string;
  readonly zIndex?: number;
  /** Keeps Escape from closing it. */
  readonly isInputFocused?: boolean;
  readonly padding?: string;
  readonly width?: string;
}

export function Modal({
  children,
  show,
  handleToggle,
  className = "",
  zIndex,
  isInputFocused,
  padding = "24px",
  width,
}: Props) {
  const theme = useQeltTheme();
  const box = useRef<HTMLDivElement>(null);
  // While the modal is hidden the ref is null, and the hook then ignores presses.
  useOnClickOutside(box, () => handleToggle?.(false));
  useEffect(() => {
    const onKeyUp = ({ key }: KeyboardEvent) => key === "Escape" && !isInputFocused && handleToggle?.(false);
    addEventListener("keyup", onKeyUp);
    return () => removeEventListener("keyup", onKeyUp);
  }, [isInputFocused, handleToggle]);
  // Comes after the hooks, because React needs the same hooks to run on each render.
  if (!show) return null;

  // Compares the exact string: "0" gets the shadow, "0px" doesn't.
  const boxShadow = padding === "0" ? "0 0 20px hsl(0 0% 20%)" : undefined;
  return (
    <div className="qelt-kit__modal" style={{ zIndex: zIndex ?? theme.zIndex[3] }}>
      <div ref={box} role="dialog" className={className} style={{ padding, width, boxShadow }}>
        {children}
      </div>
    </div>
  );
}

Modal.Header = (props: PropsWithChildren) => <div className="modal__Header" {...props} />;
Modal.Description = (props: PropsWithChildren) => <div className="modal__Description" {...props} />;
Modal.Label = (props: PropsWithChildren) => <p className="modal__Label" {...props} />;
// `className` is taken out before the spread, so a caller's class joins the modal's own instead of
// replacing it.
Modal.Dropdown = ({ className = "", ...props }: DropdownProps) => (
  <Dropdown className={`modal__Dropdown ${className}`} {...props} />
);
