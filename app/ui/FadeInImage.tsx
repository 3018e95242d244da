import { type ReactNode, useMemo, useState } from "react";
import { isQuickImageUrl } from "../../shared/quickDrawing";
import { isShowable } from "../lib/isShowable";
import styles from "./FadeInImage.module.css";

interface FadeInImageProps {
  readonly src?: string | null;
  /** Shown when there is no image, or it fails to load. */
  readonly fallback: ReactNode;
  readonly onError?: () => void;
}

/** A decorative image that fills its container and fades in when it has loaded. It is decoded only once it shows. */
export function FadeInImage({ src, fallback, onError }: FadeInImageProps) {
  const [loaded, setLoaded] = useState<string | null>(null);
  const [failed, setFailed] = useState<string | null>(null);
  const isSafe = useMemo(() => Boolean(src && isQuickImageUrl(src)), [src]);
  if (!src || !isSafe || src === failed) return <span className={styles.fallback}>{fallback}</span>;
  const fail = () => {
    setFailed(src);
    onError?.();
  };
  return (
    <img
      className={styles.image}
      src={src}
      alt=""
      loading="lazy"
      decoding="async"
      draggable={false}
      data-loaded={loaded === src ? "" : undefined}
      onLoad={({ currentTarget }) => (isShowable(currentTarget) ? setLoaded(src) : fail())}
      onError={fail}
    />
  );
}
