import { Lottie, type LottieAnimation, type LottieJson } from "../../textures/animated/lottie";
import { Component } from "../framework/component";
import { createElement, toRem } from "../framework/markup";

/** A layer that plays one vector animation in a loop. That of the loading cover is a sibling of the overlay root. */
export class LottieLoader extends Component {
  private player: LottieAnimation | null = null;
  private data: LottieJson | null = null;

  constructor() {
    super({ HTMLElementId: "lottie_loading", css: "lottie_loader" });
  }

  /** Plays in the inner box, which gets the given size; without one, in the whole layer. */
  async play(animationData: LottieJson, size?: { width: number; height: number }): Promise<void> {
    this.stop();
    this.data = animationData;
    const container = size ? (this.element().firstElementChild as HTMLElement) : this.element();
    if (size) Object.assign(container.style, { width: toRem(size.width), height: toRem(size.height) });
    try {
      const params = { container, animationData, renderer: "svg", loop: true, autoplay: true } as const;
      const player = await Lottie.Instance.loadAnimation(params);
      if (this.data === animationData && !this.player) this.player = player;
      else player.destroy();
    } catch (error) {
      console.warn("Failed to play an animation:", error);
    }
  }

  /** A player that is merely hidden would go on drawing frames. */
  stop(): void {
    this.player?.destroy();
    this.player = this.data = null;
  }

  override content(): HTMLElement {
    return createElement("div", "", createElement("div"));
  }

  override onDispose(): void {
    this.stop();
  }
}
