import type { InteractionPromptSettings } from "../../library/settings/viewerSettings";
import type { LottieJson } from "../../textures/animated/lottie";
import { readOverlayImage } from "./loadingScreenOptions";

export interface PromptOptions {
  /** A URL, or "default". */
  readonly imgPath: string;
  /** Both sides, in pixels. */
  readonly width: number;
  /** From -1 at the top to 1 at the bottom. */
  readonly offset: number;
  /** Whether it slides sideways. */
  readonly animated: boolean;
  /** Plays in place of the image. The prompt starts it, and stops it when it goes. */
  readonly lottieData?: LottieJson;
}

const DEFAULT_SIZE = 32;

/** Resolves to nothing for a project without a prompt. */
export async function createInteractionPromptElement(
  settings: InteractionPromptSettings,
): Promise<PromptOptions | undefined> {
  if (!settings.isUsed()) return undefined;
  const { url = "default", animation } = await readOverlayImage(settings.image);
  return {
    imgPath: url,
    width: settings.imageSize > 0 ? settings.imageSize : DEFAULT_SIZE,
    offset: settings.imageVerticalOffset,
    animated: settings.animated,
    lottieData: animation,
  };
}
