/*
 * Draws the card around a sign-in view and copies the height of its content to the outer frame, as
 * CSS can animate between fixed heights but not to an automatic one by default.
 */
import { type ReactNode, useEffect, useRef } from "react";
import { OrbidenLogoMark } from "../ui/OrbidenLogoMark";
import styles from "./AuthLayout.module.css";

/** The frame of every sign-in view: one centred card, which animates to the height of its content. */
export function AuthLayout({ children }: { readonly children: ReactNode }) {
  const frame = useRef<HTMLDivElement>(null);
  const content = useRef<HTMLDivElement>(null);

  useEffect(() => {
    // Watches the inner element, whose border box includes its padding; the frame only receives
    // the height.
    const observer = new ResizeObserver(([{ borderBoxSize }]) => {
      frame.current?.style.setProperty("height", `${borderBoxSize[0].blockSize}px`);
    });
    if (content.current) observer.observe(content.current);
    return () => observer.disconnect();
  }, []);

  return (
    <main className={styles.ground}>
      <div ref={frame} className={styles.frame}>
        <div ref={content} className={styles.content}>
          <div className={styles.logo}>
            <OrbidenLogoMark />
          </div>
          {children}
        </div>
      </div>
    </main>
  );
}
