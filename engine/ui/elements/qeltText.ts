import { QeltWebComponent } from "./qeltWebComponent";
import { getObservedAttributes, WebCompType } from "./vocabulary";

/**
 * In characters. With `pre-wrap`, the layout of a line in several scripts takes a time that grows with the square of its
 * length. `break-spaces` differs only in breaking a line before a word whose space has no room.
 */
const MAX_WRAPPED_LINE = 5000;

export class QeltText extends QeltWebComponent {
  static override get observedAttributes(): string[] {
    return getObservedAttributes(["value"]);
  }

  private readonly label = this.getPart("span");

  constructor() {
    super(WebCompType.TEXT);
    this.initialData = { ...this.data, value: undefined };
  }

  update(): void {
    const text = this.data.value ?? "";
    this.label.textContent = text;
    const hasLongLine = text.split("\n").some(({ length }) => length > MAX_WRAPPED_LINE);
    this.label.style.whiteSpace = hasLongLine ? "break-spaces" : "";
  }
}
