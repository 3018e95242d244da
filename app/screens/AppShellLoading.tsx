/*
 * Shows an animation whose player is imported only when needed; until it arrives, or if it fails
 * to, the message is there for screen readers.
 */
import { useEffect, useRef } from "react";
import styles from "./AppShellLoading.module.css";

/** Fills the window while the app gets ready. */
export function AppShellLoading({ message }: { readonly message: string }) {
  const picture = useRef<HTMLDivElement>(null);

  useEffect(() => {
    let stop = () => {};
    let isGone = false;
    void import("lottie-web/build/player/lottie_light").then(({ default: player }) => {
      // The import may finish after the unmount. An animation started then would keep running, as
      // the cleanup that destroys it has already been called.
      if (isGone || !picture.current) return;
      const animation = player.loadAnimation({
        container: picture.current,
        renderer: "svg",
        path: "./startup-animation.json",
      });
      stop = () => animation.destroy();
    });
    return () => {
      isGone = true;
      stop();
    };
  }, []);

  return (
    <div className={styles.view}>
      <div ref={picture} className={styles.picture} role="img" aria-label={message} />
      <p className="visually-hidden">{message}</p>
    </div>
  );
}
