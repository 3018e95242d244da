/*
 * Shows an empty logo box with a hidden message until a timer runs out, then loads the animation
 * player on demand and has it draw into that box. The effect runs once per mount, and its cleanup
 * stops whichever stage has been reached.
 */
import type { AnimationItem } from "lottie-web";
import { useEffect, useRef } from "react";
import styles from "./AppShellLoading.module.css";

/** A quick start ends before the animation begins, and never loads the player. */
const PATIENCE_MS = 250;

/** Fills the window while the app starts. */
export function AppShellLoading({ message }: { readonly message: string }) {
  const logo = useRef<HTMLDivElement>(null);

  useEffect(() => {
    let animation: AnimationItem | undefined;
    const timer = setTimeout(async () => {
      const { default: player } = await import("lottie-web/build/player/lottie_light");
      // React clears the ref on unmount. Without this check, an import that ends late would start
      // an animation after the cleanup has already run.
      if (!logo.current) return;
      animation = player.loadAnimation({
        container: logo.current,
        renderer: "svg",
        path: "./startup-animation.json",
      });
    }, PATIENCE_MS);
    return () => {
      clearTimeout(timer);
      animation?.destroy();
    };
  }, []);

  return (
    <div className={styles.view} aria-busy="true">
      <div ref={logo} className={styles.logo} role="img" aria-label={message} />
      <p className="visually-hidden">{message}</p>
    </div>
  );
}
