/*
 * Turns a project's stored settings and files into the options of the loading screen. A file
 * becomes either a URL or an animation, and the two travel in separate fields, of which one is
 * set. Settings that are missing or switched off lead to the default spinner, with the cover kept
 * if there is one. The play button's file is read only when the project does not start by itself.
 */
import { arrayBufferToObject, blobToDataUrl } from "../../core/files/binary";
import type { FileData } from "../../core/files/files";
import type { LottieJson } from "../../textures/animated/lottie";

/** Sizes are in pixels. "default" in place of a URL stands for the engine's own image. */
export interface LoadingScreenOptions {
  placeholderPath?: string;
  placeholderBlur?: boolean;
  /** Hex digits without "#". */
  color?: string;
  width?: number;
  imgPath?: string;
  lottieImageData?: LottieJson;
  playButtonPath?: string;
  playButtonWidth?: number;
  lottiePlayButtonData?: LottieJson;
}

/** As a project stores them. */
export interface StoredLoadingSettings {
  /**
   * Both this and enabledVisible must be true for the custom colour, image and play button to be
   * used.
   */
  readonly enabled?: boolean;
  readonly enabledVisible?: boolean;
  readonly displayPlaceholder?: boolean;
  readonly blur?: boolean;
  readonly backgroundColor?: string;
  readonly imageSize?: number;
  /**
   * A missing value counts as true, so the project loads without a click.
   */
  readonly autoplay?: boolean;
  readonly playButtonImageSize?: number;
}

/** Reads a file of the overlay as an animation or as a data URL. Rejects for malformed JSON. */
export async function readOverlayImage(
  image: FileData | null | undefined,
): Promise<{ url?: string; animation?: LottieJson }> {
  // A missing file is no error: it selects the engine's own image.
  if (!image) return { url: "default" };
  if (image.extension.includes("json"))
    return { animation: arrayBufferToObject(await image.file.arrayBuffer()) as LottieJson };
  return { url: await blobToDataUrl(image.file) };
}

export async function createLoadingScreenOptions(
  settings?: StoredLoadingSettings | null,
  loadingFile?: FileData | null,
  coverUrl?: string | null,
  playButtonFile?: FileData | null,
): Promise<LoadingScreenOptions> {
  // Needs both the setting and a cover URL. The placeholder is blurred unless the settings say
  // otherwise.
  const cover =
    settings?.displayPlaceholder && coverUrl
      ? { placeholderPath: coverUrl, placeholderBlur: settings.blur ?? true }
      : {};
  if (!settings?.enabled || !settings.enabledVisible) return { ...cover, imgPath: "default" };

  const loading = await readOverlayImage(loadingFile);
  // An image size of 0 becomes undefined, and the screen then sets no width. For an animation file
  // imgPath is undefined and lottieImageData is set.
  const options = {
    ...cover,
    color: settings.backgroundColor?.trim(),
    width: settings.imageSize || undefined,
    imgPath: loading.url,
    lottieImageData: loading.animation,
  };
  if (settings.autoplay ?? true) return options;

  // A missing file yields the path "default", so with autoplay off there is a path or an
  // animation, and the loading screen waits for a click.
  const button = await readOverlayImage(playButtonFile);
  return {
    ...options,
    playButtonWidth: settings.playButtonImageSize || undefined,
    playButtonPath: button.url,
    lottiePlayButtonData: button.animation,
  };
}
