/*
 * A button element whose inner button shows the `text` attribute as plain characters, so markup in
 * it is never parsed; its frame is added to the styles of the base class.
 */
import { CONTENT_BOX_FRAME, QeltTargetedWebComponent } from "../qeltWebComponent";
import { getObservedAttributes, WebCompType } from "../vocabulary";

export class QeltButton extends QeltTargetedWebComponent {
  static override get observedAttributes(): string[] {
    return getObservedAttributes(["text", "href"]);
  }

  constructor() {
    super(WebCompType.BUTTON, "button");
    this._attributesToKeep.push("type"); // selects the dark or the light look
    this.initialData = { ...this.data, text: "" };
  }

  update(): void {
    this._eventTarget.textContent = this.data.text ?? "";
  }

  override getCustomStyles(): string {
    return super.getCustomStyles() + CONTENT_BOX_FRAME;
  }
}
