/*
 * Passes the customizer id and restyle requests down as attributes on the elements that
 * getOptions() returns. A container hands on its id when its slot changes, and asks its options to
 * restyle before it does so itself.
 */
import { QeltTargetedWebComponent } from "./qeltWebComponent";
import { WebCompType } from "./vocabulary";

/** What containers and popups share: they hand the customizer id and restyle requests to their children. */
export abstract class QeltGroup extends QeltTargetedWebComponent {
  updateChildren(): void {
    for (const child of this.getOptions()) child.setAttribute("update_styles", "true");
  }

  override connectedCallback(): void {
    super.connectedCallback();
    this.listenToSlotChanges();
  }

  override getCustomStyles(): string {
    const stroke = this.getStroke();
    if (!stroke) return "";
    return `
      :host { border-radius: ${stroke.radius}; }
      :host::after { ${this.getFrame(stroke, this)} }
      :host(:hover)::after { border-color: ${stroke.hoverColor}; }`;
  }

  /**
   * Writes to the options first and to the element itself last. An undefined id leaves the present
   * attributes as they are, while an empty one still overwrites them.
   */
  protected spreadCustomizerId(id: string | undefined): void {
    if (id === undefined) return;
    for (const element of [...this.getOptions(), this]) element.setAttribute("customizerid", id);
  }
}

/** Lays out the elements in its slot. */
export class QeltContainer extends QeltGroup {
  constructor() {
    super(WebCompType.CONTAINER);
    this.initialData = this.data;
  }

  update(): void {}

  override onSlotChange(): void {
    this.spreadCustomizerId(this.getcustomizerid());
  }

  override updateStyles(): void {
    this.updateChildren();
    super.updateStyles();
  }
}
