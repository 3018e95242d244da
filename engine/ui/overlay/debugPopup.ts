import { Component } from "../framework/component";
import { createElement } from "../framework/markup";
import { InfoPopup } from "./infoPopup";

const DURATION_MS = 2000;

/** Shows the messages of interactions for a moment. */
export class DebugPopup extends Component {
  private readonly popup = new InfoPopup();
  private readonly timers = new Set<ReturnType<typeof setTimeout>>();

  constructor() {
    super();
    this.popup.hideActionButton();
  }

  /** A message that follows another one closes with the first. */
  showPopup(text: string): void {
    this.popup.setMessage(text);
    this.popup.showContent(true);
    const timer = setTimeout(() => {
      this.timers.delete(timer);
      this.popup.showContent(false);
    }, DURATION_MS);
    this.timers.add(timer);
  }

  override content(): HTMLElement {
    return createElement("div", "", this.popup);
  }

  override onDispose(): void {
    for (const timer of this.timers) clearTimeout(timer);
  }
}
