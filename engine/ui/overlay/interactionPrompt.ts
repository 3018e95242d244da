/*
 * Shows a gesture hint as a picture or as an animation in one reusable element. Calling init
 * fills, sizes and places it; destroy hides it at once and takes it out of the page after a delay.
 * Both may alternate, so init first cancels a removal that is still pending.
 */
import { toRem } from "../framework/markup";
import { ImageComp } from "../panels/imageComp";
import type { PromptOptions } from "./interactionPromptOptions";
import { REMOVAL_DELAY_MS } from "./loadingScreen";
import { LottieLoader } from "./lottieLoader";

/** The gesture hint over the canvas: a hand, or the project's own image or animation. */
export class InteractionPrompt extends ImageComp {
  private readonly animation = new LottieLoader();
  private picture: Element | null = null;
  private removalTimer: ReturnType<typeof setTimeout> | undefined;

  constructor(private readonly defaultUrl: string) {
    super({ css: "touch_animation", hoverable: false, visible: false });
  }

  init({ imgPath, width, offset, animated, lottieData }: PromptOptions): this {
    // Otherwise the timer of an earlier destroy would remove the prompt while it is shown again.
    clearTimeout(this.removalTimer);
    const element = this.setVisible(true).element();
    // Remembered before the children are replaced, since an animation pushes the image element out
    // and a later init needs it back.
    this.picture ??= element.querySelector("img");
    this.animation.stop();
    if (lottieData) {
      element.replaceChildren(this.animation.element());
      void this.animation.play(lottieData);
    } else {
      element.replaceChildren(this.picture ?? "");
      this.setImage(imgPath === "default" ? this.defaultUrl : imgPath, "touch icon");
    }
    // Maps the offset from -1 to 1 onto 0% to 100%: an offset of 0.5 gives 1.5 * 50 = 75%.
    const box = { width: toRem(width), height: toRem(width), left: "50%", top: `${(offset + 1) * 50}%` };
    for (const [property, value] of Object.entries(box))
      element.style.setProperty(property, value, "important");
    element.style.animation = animated ? "sideslide 5s ease-in-out infinite" : "none";
    return this;
  }

  override destroy(remove = true): void {
    // A prompt that is already hidden is left alone, so repeated calls start no second timer.
    if (!this.isVisible()) return;
    this.setVisible(false);
    this.animation.stop();
    if (remove) this.removalTimer = setTimeout(() => this.getElement()?.remove(), REMOVAL_DELAY_MS);
  }

  override onDispose(withListeners: boolean): void {
    super.onDispose(withListeners);
    clearTimeout(this.removalTimer);
  }
}
