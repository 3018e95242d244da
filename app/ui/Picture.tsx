import { type ReactNode, useState } from "react";
import styles from "./Picture.module.css";

interface PictureProps {
  readonly src?: string | null;
  /** Stands there when there is no picture. */
  readonly fallback: ReactNode;
  readonly onError?: () => void;
}

/** Fills its place with a picture that fades in over a quiet ground; it says nothing that the text beside it doesn't. */
export function Picture({ src, fallback, onError }: PictureProps) {
  const [loaded, setLoaded] = useState<string | null>(null);
  if (!src) return <span className={styles.fallback}>{fallback}</span>;
  return (
    <img
      className={styles.picture}
      src={src}
      alt=""
      loading="lazy"
      decoding="async"
      draggable={false}
      data-loaded={loaded === src ? "" : undefined}
      onLoad={() => setLoaded(src)}
      onError={onError}
    />
  );
}
