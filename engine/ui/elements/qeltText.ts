import { QeltWebComponent } from "./qeltWebComponent";
import { getObservedAttributes, WebCompType } from "./vocabulary";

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
    this.label.textContent = this.data.value ?? "";
  }
}
