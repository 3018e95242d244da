/*
 * Covers the canvas with a placeholder or colour, a loading image or animation and, if wanted, a
 * play button. Calling init fills the cover and either starts the loading at once or waits for a
 * click; both ways end in startLoading, which reports "play". One animation layer serves the
 * button and the loading image in turn. Hiding the cover also stops that layer.
 */
import type { LottieJson } from "../../textures/animated/lottie";
import { Component } from "../framework/component";
import { CLASS_HIDDEN, VISIBILITY_MODE } from "../framework/constants";
import { createElement, toRem } from "../framework/markup";
import { generateDefaultSpinner } from "../framework/spinner";
import type { LoadingScreenOptions } from "./loadingScreenOptions";
import type { LottieLoader } from "./lottieLoader";
import { PlayButton } from "./playButton";

/** How long a hidden cover or prompt stays in the page, so that it can fade. */
export const REMOVAL_DELAY_MS = 1500;

function createImage(src: string, alt: string, className: string): HTMLImageElement {
  return Object.assign(createElement("img", className), { src, alt });
}

/** Covers the canvas while a project loads. It reports "play" when the loading should start. */
export class LoadingScreen extends Component {
  private readonly playButton: PlayButton;
  /**
   * Kept because a click on the play button comes after init and still needs the loading animation
   * and its width.
   */
  private options: LoadingScreenOptions = {};
  private loadingImage: HTMLElement | SVGElement | null = null;
  private removalTimer: ReturnType<typeof setTimeout> | undefined;

  constructor(
    private readonly lottieLayer: LottieLoader,
    assetsPath: string,
  ) {
    super({ css: "cover", visibilityMode: VISIBILITY_MODE.OPACITY });
    this.playButton = new PlayButton(assetsPath);
    this.playButton.sigClick.connect(() => this.startLoading());
  }

  getLottieContainer(): LottieLoader {
    return this.lottieLayer;
  }

  /** Without a play button, "play" is reported before this returns. */
  init(options: LoadingScreenOptions): this {
    const { color, placeholderPath, placeholderBlur, imgPath, width, playButtonPath, playButtonWidth } =
      options;
    // A cover that is shown again must not be removed by the timer of an earlier destroy.
    clearTimeout(this.removalTimer);
    this.options = options;
    // A placeholder takes precedence over the colour. The empty value clears a colour left by an
    // earlier init.
    this.style.backgroundColor = color && !placeholderPath ? `#${color}` : "";

    // Reset first, so a project without a loading image does not keep the previous one.
    this.loadingImage = null;
    if (imgPath) {
      this.loadingImage =
        imgPath === "default"
          ? generateDefaultSpinner()
          : createImage(imgPath, "loading icon", "loading_icon");
      if (width) this.loadingImage.style.width = toRem(width);
    }
    const parts = [
      playButtonPath && this.playButton.element(),
      placeholderPath &&
        createImage(placeholderPath, "placeholder", placeholderBlur ? "placeholder-blur" : "placeholder"),
      this.loadingImage,
    ];
    // Drops the absent parts and replaces what an earlier init put in. The animation layer is not
    // among the children.
    this.element().replaceChildren(...parts.flatMap((part) => part || []));
    this.setVisible(true);

    // Either an image or an animation makes a play button; with neither, loading starts right
    // away.
    if (!playButtonPath && !options.lottiePlayButtonData) return this.startLoading();
    // Hidden until startLoading, so that button and loading image do not show together.
    this.loadingImage?.classList.add(CLASS_HIDDEN);
    this.playButton.setVisible(true);
    if (playButtonPath) this.playButton.setImage(playButtonPath, playButtonWidth);
    void this.updateLottie(options.lottiePlayButtonData, playButtonWidth);
    // With an animated button, the layer moves to the button. Otherwise it is hidden again, as
    // setVisible above has just shown it.
    if (options.lottiePlayButtonData) this.playButton.setLottie(this.lottieLayer);
    else this.lottieLayer.setVisible(false);
    return this;
  }

  startLoading(): this {
    // The button gives up the shared layer before the loading animation is played on it.
    this.playButton.setVisible(false).removeLottie();
    this.loadingImage?.classList.remove(CLASS_HIDDEN);
    void this.updateLottie(this.options.lottieImageData, this.options.width);
    // Reported last, when the screen has already changed from the button to the loading state.
    this.emit({ action: "play" });
    return this;
  }

  /** The player fits the animation into the box, so a given size bounds only its width. */
  async updateLottie(data?: LottieJson, size?: number): Promise<void> {
    // Stops the previous animation even if no new one follows.
    this.lottieLayer.stop();
    if (!data) return;
    const box = size ? { width: size, height: (size * data.w) / data.h } : { width: data.w, height: data.h };
    await this.lottieLayer.setVisible(true).play(data, box);
  }

  override setVisible(visible = true, force = false): this {
    // The layer is not a child of the cover's element, so it has to be shown and hidden along with
    // it.
    this.lottieLayer.setVisible(visible);
    if (!visible) this.lottieLayer.stop();
    return super.setVisible(visible, force);
  }

  destroy(remove = false): void {
    this.setVisible(false);
    // Without removal the cover is merely hidden and stays in the page.
    if (!remove) return;
    // A second call restarts the delay and leaves just one timer running.
    clearTimeout(this.removalTimer);
    this.removalTimer = setTimeout(() => {
      this.getElement()?.remove();
      this.lottieLayer.getElement()?.remove();
    }, REMOVAL_DELAY_MS);
  }

  override onDispose(): void {
    clearTimeout(this.removalTimer);
  }
}
