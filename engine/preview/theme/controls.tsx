import { type ComponentProps, type ReactNode, useId, useLayoutEffect, useRef } from "react";

interface ButtonProps extends ComponentProps<"button"> {
  readonly variant?: "contained" | "contained-pale" | "contained-dark" | "outlined" | "text" | "icon";
  readonly color?: "primary" | "secondary" | "error" | "success" | "warning" | "inherit";
  readonly size?: "small" | "medium" | "large";
}

export function Button({ variant = "contained", color = "primary", size = "medium", ...props }: ButtonProps) {
  return <button type="button" className={`button ${variant} ${color} ${size}`} {...props} />;
}

export function Spinner({ size }: { readonly size: number }) {
  return (
    <span role="progressbar" aria-label="Working" className="spinner" style={{ width: size, height: size }} />
  );
}

/** The `ref` of a dialog's main button, which gets the focus when the dialog opens or the button appears. */
export function focusFirst(button: HTMLButtonElement | null): void {
  button?.setAttribute("autofocus", "");
  button?.focus();
}

interface DialogProps {
  readonly title: string;
  readonly className: string;
  /** For Escape and a click on the backdrop. Without it, the user can't close the dialog. */
  readonly onClose?: () => void;
  readonly children: ReactNode;
}

/** A modal card, shown while it is mounted. It keeps the keyboard focus, and gives it back afterwards. */
export function Dialog({ title, className, onClose, children }: DialogProps) {
  const ref = useRef<HTMLDialogElement>(null);
  const titleId = useId();
  useLayoutEffect(() => {
    const dialog = ref.current;
    dialog?.showModal();
    return () => dialog?.close();
  }, []);
  // With `closedby="any"`, the second press of the double click that opens a dialog would close it. On a button, the
  // page drops that press.
  return (
    <dialog
      ref={ref}
      aria-labelledby={titleId}
      closedby={onClose ? "closerequest" : "none"}
      onCancel={(event) => {
        event.preventDefault();
        onClose?.();
      }}
    >
      <div className={`paper ${className}`}>
        <h2 id={titleId}>{title}</h2>
        {children}
      </div>
      {/* last, since a dialog gives the focus to its first button */}
      <button
        type="button"
        tabIndex={-1}
        aria-hidden="true"
        className="beside"
        disabled={!onClose}
        onClick={onClose}
      />
    </dialog>
  );
}
