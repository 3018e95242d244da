import { QeltWebComponent } from "./qeltWebComponent";
import { getObservedAttributes, WebCompType } from "./vocabulary";

/**
 * The layout of a text node in several scripts takes a time that grows with the square of its longest line, so a long text
 * is put into several nodes. They end at a line break or else at a space, where the text looks the same.
 */
const NODE_TEXTS = /.{1,2000}(?:\n|$)|.{1,2000}\s|.{1,2000}/gsu;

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
    this.label.replaceChildren(...((this.data.value ?? "").match(NODE_TEXTS) ?? []));
  }
}
