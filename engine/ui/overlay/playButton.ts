/*
 * Offers one play button in two forms and reports a press on either through the same sigClick.
 * With an image, the component's own button is pressed; with an animation, the image is hidden and
 * another layer lends its surface, taking on the button's class until removeLottie gives it back.
 */
import { Listeners } from "../../core/listeners";
import { Component } from "../framework/component";
import { createElement, toRem } from "../framework/markup";
import type { LottieLoader } from "./lottieLoader";

const CLASS_PLAY_BUTTON = "playButton";

/** Starts the loading of a project that doesn't start by itself: an image, or a borrowed animation layer. */
export class PlayButton extends Component {
  private readonly image = Object.assign(createElement("img"), { src: "data:,", alt: "playbutton_img" });
  private readonly borrowed = new Listeners();

  constructor(private readonly assetsPath: string) {
    super({ css: CLASS_PLAY_BUTTON, visible: false });
  }

  /** "default" stands for the engine's own image. */
  setImage(url: string, size?: number): void {
    this.image.src = url === "default" ? `${this.assetsPath}/images/svg/PlayButton.svg` : url;
    this.image.style.width = size ? toRem(size) : "auto";
    this.image.hidden = false;
  }

  setLottie(layer: LottieLoader): void {
    // Ends an earlier loan first, or a second call would forward each click twice.
    this.removeLottie();
    this.image.hidden = true;
    layer.addClass(CLASS_PLAY_BUTTON);
    // Kept with the click connection, so that removeLottie undoes both together.
    this.borrowed.add(() => layer.removeClass(CLASS_PLAY_BUTTON));
    this.borrowed.connect(layer.sigClick, ({ event }) => this.sigClick.emit({ target: this, event }));
  }

  removeLottie(): void {
    this.borrowed.removeAll();
  }

  override content(): HTMLElement {
    return Object.assign(createElement("button", "", this.image), { type: "button", ariaLabel: "Play" });
  }
}
