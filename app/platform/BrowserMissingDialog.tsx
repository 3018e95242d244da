/*
 * Waits for the system to report an address that it couldn't open, and then offers it in a
 * read-only field for copying by hand or by button. The url state is both the content and the open
 * flag: null renders nothing, a report opens the dialog, and closing it or an authentication error
 * sets null again.
 */
import { useEffect, useState } from "react";
import { Button } from "../ui/controls/Button";
import { TextField } from "../ui/controls/TextField";
import { Dialog } from "../ui/Dialog";
import styles from "./BrowserMissingDialog.module.css";
import { usePlatform } from "./usePlatform";

/** Shows the address of a page that should have opened in the system's browser. */
export function BrowserMissingDialog() {
  const { auth, system } = usePlatform();
  const [url, setUrl] = useState<string | null>(null);
  const [isCopied, setCopied] = useState(false);
  // A platform may lack onBrowserMissing; the effect then returns undefined and has nothing to
  // clean up. Otherwise the returned function ends the subscription.
  useEffect(
    () =>
      system.onBrowserMissing?.((missed) => {
        setUrl(missed);
        // Without this, a second address would appear with "Copied" while the clipboard still held
        // the first.
        setCopied(false);
      }),
    [system],
  );
  useEffect(() => auth.onAuthError(() => setUrl(null)), [auth]); // the sign-in at that address is over
  if (url === null) return null;

  const close = () => setUrl(null);
  // The label changes only after the clipboard has accepted the text.
  const copy = () => navigator.clipboard.writeText(url).then(() => setCopied(true));
  return (
    <Dialog
      title="Your browser didn’t open"
      description="Choose a default browser in your system’s settings, or copy this address into the browser that you use."
      dismissLabel="Close"
      onDismiss={close}
      actions={
        <>
          <Button onClick={close}>Close</Button>
          <Button look="primary" onClick={copy}>
            <span className={styles.labels}>
              <span data-shown={!isCopied}>Copy address</span>
              <span data-shown={isCopied}>Copied</span>
            </span>
          </Button>
        </>
      }
    >
      <TextField
        label="Address"
        isLabelHidden
        readOnly
        value={url}
        onFocus={(event) => event.target.select()}
      />
    </Dialog>
  );
}
