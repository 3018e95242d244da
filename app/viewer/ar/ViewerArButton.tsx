/*
 * Draws the AR button in a corner of the viewer, runs onTrigger on a press, and shows a spinner
 * meanwhile and an error text after a failure. The picture is the first that works of three: the
 * probed image, the default image and the built-in icon, and onImageError moves one step down that
 * row. Size, padding and corner are worked out on each render from the overrides and the scene's
 * settings, whose values may be of any type and are therefore parsed here.
 */
import { useEffect, useState } from "react";
import { isTouchDevice } from "../../platform/shellKind";
import { Spinner } from "../../ui/feedback/Spinner";
import { type SceneImage, useProbedImage } from "./arButtonImages";
import styles from "./ViewerArButton.module.css";

/**
 * As a data URL this last choice needs no request. The encoding matters because a bare # in the
 * colours would start the URL's fragment and cut the drawing off.
 */
const BUILTIN_AR_BUTTON_ICON = `data:image/svg+xml,${encodeURIComponent(
  '<svg xmlns="http://www.w3.org/2000/svg" width="16" height="16" viewBox="0 0 16 16"><rect width="16" height="16" rx="4" fill="#313131" fill-opacity=".88"/><path d="M4.5 6L8 4l3.5 2v4L8 12l-3.5-2zm0 0L8 8l3.5-2M8 8v4" fill="none" stroke="#fff" stroke-width=".8" stroke-linejoin="round"/></svg>',
)}`;
const SIZE = { default: 32, min: 16, max: 256 };
const DEFAULT_PADDING = 20;
const ERROR_DURATION_MS = 3000;

/** A copy of the scene's settings. */
export interface ArButtonSettings {
  readonly alignment?: string;
  readonly padding?: number;
  readonly width?: number;
  readonly image?: SceneImage;
}

interface ViewerArButtonProps {
  readonly settings: ArButtonSettings;
  /** For a scene without an image that loads. */
  readonly fallbackImage?: string;
  readonly defaultImage?: string;
  /** Only an error shows meanwhile. */
  readonly isHidden?: boolean;
  readonly label?: string;
  readonly preserveAspect?: boolean;
  readonly sizeOverride?: unknown;
  readonly alignmentOverride?: unknown;
  readonly paddingOverride?: unknown;
  onTrigger(): Promise<void>;
}

/**
 * Leading digits are enough, so "48px" gives 48. Null, booleans and objects give NaN, which the
 * callers pass over.
 */
const toNumber = (value: unknown): number =>
  typeof value === "number" || typeof value === "string" ? Number.parseFloat(String(value)) : Number.NaN;

/**
 * Takes the first width that is a positive number, then rounds and limits it. For "0" and 300 the
 * zero is skipped and 300 becomes 256; 8 becomes 16; without a usable width the result is 32.
 */
function chooseSize(...widths: unknown[]): number {
  const width = widths.map(toNumber).find((value) => Number.isFinite(value) && value > 0) ?? SIZE.default;
  return Math.min(Math.max(Math.round(width), SIZE.min), SIZE.max);
}

/**
 * Turns a corner's name into inline styles: "BOTTOM_LEFT" with 20 gives bottom 20 and left 20.
 * Mixed case such as "Top_Left", an unknown name or a missing one falls back to the top right.
 */
function placeInCorner(alignment: unknown, padding: number) {
  const corner = /^(?:(?:top|bottom)_(?:left|right)|(?:TOP|BOTTOM)_(?:LEFT|RIGHT))$/.exec(String(alignment));
  return Object.fromEntries(
    (corner?.[0] ?? "top_right")
      .toLowerCase()
      .split("_")
      .map((edge) => [edge, padding]),
  );
}

export function ViewerArButton(props: ViewerArButtonProps) {
  const { settings, defaultImage, label = "View in AR", onTrigger } = props;
  const [resolved, dropResolved] = useProbedImage(settings.image, props.fallbackImage);
  // Holds the URL that failed and not just a flag, so that a different default image still gets
  // its try.
  const [failedDefault, setFailedDefault] = useState<string>();
  // Width divided by height of the picture on show, 1 until one has loaded.
  const [aspect, setAspect] = useState(1);
  const [isBusy, setBusy] = useState(false);
  const [error, setError] = useState<string | null>(null);
  useEffect(() => {
    if (error === null) return;
    const timer = setTimeout(() => setError(null), ERROR_DURATION_MS);
    return () => clearTimeout(timer);
  }, [error]);

  async function press(): Promise<void> {
    setBusy(true);
    setError(null);
    try {
      await onTrigger();
    } catch (failure) {
      console.error("[ARButton] export error", failure);
      setError((failure as Error | null)?.message || "AR export failed");
    }
    // Reached after a failure too, since the catch block throws nothing on. Otherwise the button
    // would stay disabled.
    setBusy(false);
  }

  function onImageError(): void {
    console.warn("[ARButton] AR button image failed after preload", { resolved, defaultImage });
    // A probed image is dropped first, which lets the default appear. Only when that fails as well
    // does the built-in icon take over.
    if (resolved) dropResolved();
    else setFailedDefault(defaultImage);
  }

  const width = chooseSize(props.sizeOverride, settings.width);
  // A button 90 wide with a picture of 300 by 150 has an aspect of 2 and becomes 45 high. Without
  // preserveAspect it is square.
  const height = props.preserveAspect ? Math.round(width / aspect) : width;
  // Unlike a width, a padding of 0 counts as a value and puts the button right at the edge.
  const padding =
    [props.paddingOverride, settings.padding].map(toNumber).find(Number.isFinite) ?? DEFAULT_PADDING;
  const place = placeInCorner(props.alignmentOverride ?? settings.alignment, padding);
  return (
    <div className={styles.place} style={place} data-corner={Object.keys(place).join(" ")}>
      <button
        type="button"
        className={styles.button}
        style={{ width, height, fontSize: width / 2 }}
        aria-label={label}
        title={isTouchDevice() ? undefined : (error ?? label)}
        hidden={props.isHidden}
        disabled={isBusy}
        onClick={press}
      >
        {isBusy ? (
          <Spinner className={styles.spinner} />
        ) : (
          <img
            src={
              resolved ??
              (defaultImage !== failedDefault && defaultImage ? defaultImage : BUILTIN_AR_BUTTON_ICON)
            }
            alt={label}
            draggable={false}
            onLoad={({ currentTarget: { naturalWidth, naturalHeight } }) =>
              setAspect(naturalWidth > 0 && naturalHeight > 0 ? naturalWidth / naturalHeight : 1)
            }
            onError={onImageError}
          />
        )}
      </button>
      {error && (
        <p className={styles.error} role="alert">
          {error}
        </p>
      )}
    </div>
  );
}
