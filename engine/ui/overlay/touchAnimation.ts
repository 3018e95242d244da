/*
 * Wraps the interaction prompt in a layer that starts out hidden. Calling init shows the layer and
 * attaches the prompt's element, and destroy hides the layer before the prompt cleans up after
 * itself.
 */
import { Component } from "../framework/component";
import { InteractionPrompt } from "./interactionPrompt";
import type { PromptOptions } from "./interactionPromptOptions";

/** The area of the canvas that the interaction prompt is placed in. */
export class TouchAnimation extends Component {
  private readonly prompt: InteractionPrompt;

  constructor(assetsPath: string) {
    super({ css: "touch_animation-wrapper", visible: false });
    this.prompt = new InteractionPrompt(`${assetsPath}/images/svg/touch.svg`);
  }

  getInteractionPrompt(): InteractionPrompt {
    return this.prompt;
  }

  init(options: PromptOptions): void {
    this.setVisible(true).element().append(this.prompt.init(options).element());
  }

  destroy(): void {
    this.setVisible(false);
    this.prompt.destroy();
  }
}
