import { type ReactNode, useEffect, useRef } from "react";
import { flushSync } from "react-dom";
import styles from "./AuthCard.module.css";

/** What to focus, in order: an invalid field, the password, the card's main action. */
const NEXT_STEPS = [":is(input, select):enabled:invalid", "[type='password']:enabled", "[data-main]:enabled"];

function focusNextStep(card: HTMLElement): void {
  for (const selector of NEXT_STEPS) {
    const control = card.querySelector<HTMLElement>(selector);
    if (control === null) continue;
    control.focus();
    if (control instanceof HTMLInputElement) control.select();
    return;
  }
}

interface AuthCardProps {
  readonly title: string;
  /** What the user should know before acting. */
  readonly lead?: ReactNode;
  readonly children?: ReactNode;
  /** The main button. */
  readonly action?: ReactNode;
  /** Secondary actions. */
  readonly links: ReactNode;
  /** Makes the card a form. */
  readonly onSubmit?: () => void;
  /** Disables the fields while the form is being submitted. */
  readonly isBusy?: boolean;
}

/** The content of one sign-in view. */
export function AuthCard({ title, lead, children, action, links, onSubmit, isBusy }: AuthCardProps) {
  const card = useRef<HTMLDivElement>(null);

  // Restores the focus after the previous card unmounted or the fields were disabled.
  useEffect(() => {
    if (card.current !== null && document.activeElement === document.body) focusNextStep(card.current);
  });

  const body = (
    <>
      <fieldset className={styles.fields} disabled={isBusy}>
        {children}
      </fieldset>
      {action}
    </>
  );
  return (
    <div ref={card} className={styles.card}>
      <header className={styles.header}>
        <h1>{title}</h1>
        {lead && <p>{lead}</p>}
      </header>
      {onSubmit ? (
        <form
          className={styles.body}
          noValidate
          onSubmit={(event) => {
            event.preventDefault();
            flushSync(onSubmit); // marks the fields that are wrong
            const wrongField = card.current?.querySelector<HTMLElement>("[aria-invalid='true']");
            if (wrongField) wrongField.focus();
            else (document.activeElement as HTMLElement).blur(); // the response decides what gets the focus next
          }}
        >
          {body}
        </form>
      ) : (
        <div className={styles.body}>{body}</div>
      )}
      <footer className={styles.links}>{links}</footer>
    </div>
  );
}
