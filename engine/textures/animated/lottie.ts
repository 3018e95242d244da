import type { AnimationConfig, AnimationItem, LottiePlayer } from "lottie-web";
import { checkLottie } from "./checkLottie";

/** Members that the player's type declarations lack. */
export interface LottieAnimation extends AnimationItem {
  /** Shows a frame, also one in between two. */
  setCurrentRawFrameValue(frame: number): void;
}

interface StartableAnimation extends LottieAnimation {
  setupAnimation(data: unknown): void;
}

/** The fields of an animation file that are read here. */
export interface LottieJson {
  /** Its width and height. */
  readonly w: number;
  readonly h: number;
  readonly fonts?: { readonly list?: readonly object[] };
}

export interface LottieParams<Renderer extends "svg" | "canvas">
  extends Omit<AnimationConfig<Renderer>, "container" | "renderer"> {
  readonly renderer: Renderer;
  /** Left out when the settings of the renderer bring a context to draw into. */
  readonly container?: Element;
  readonly animationData: LottieJson;
}

/** The players that can't run expressions, which are scripts inside the file. */
const PLAYERS = {
  svg: () => import("lottie-web/build/player/lottie_light"),
  canvas: () => import("lottie-web/build/player/lottie_light_canvas"),
};

/** A copy for the player, which writes into it and would put the style sheets of its fonts into the page. */
function toPlayerData(json: LottieJson): unknown {
  const data = structuredClone(json);
  const list = data.fonts?.list?.map((font) => ({ ...font, fPath: "" }));
  return list === undefined ? data : { ...data, fonts: { ...data.fonts, list } };
}

/** Loads the vector-animation player when it is first needed. */
export class Lottie {
  private static instance: Lottie | null = null;

  static get Instance(): Lottie {
    Lottie.instance ??= new Lottie();
    return Lottie.instance;
  }

  /** An animation that is ready to show its frames. */
  async loadAnimation<Renderer extends "svg" | "canvas">({
    animationData,
    ...params
  }: LottieParams<Renderer>): Promise<LottieAnimation> {
    checkLottie(animationData);
    const player = await this.loadPlayer(params.renderer);
    return new Promise((resolve, reject) => {
      // The data comes last, because the player reports errors synchronously.
      const animation = player.loadAnimation(params as AnimationConfig) as StartableAnimation;
      animation.addEventListener("DOMLoaded", () => resolve(animation));
      animation.addEventListener("error", (event?: { type: string; nativeError: unknown }) => {
        if (event?.type === "configError") reject(event.nativeError);
      });
      animation.setupAnimation(toPlayerData(animationData));
    });
  }

  private async loadPlayer(renderer: "svg" | "canvas"): Promise<LottiePlayer> {
    try {
      return (await PLAYERS[renderer]()).default;
    } catch (error) {
      console.error("The vector-animation player can't be loaded:", error);
      throw error;
    }
  }
}
