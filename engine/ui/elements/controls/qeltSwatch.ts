/*
 * Shows slotted options in a row, with a name that can be shown for the choice. Clicks, keys and
 * the selection come from QeltChoice; this class adds the name, tells assistive technology which
 * option is active, and draws the frames. The frames depend on the first option, so the styles are
 * built anew whenever the slot changes.
 */
import { CLASS_QELT_ACTIVE, getObservedAttributes, WebCompType } from "../vocabulary";
import { QeltChoice } from "./qeltChoice";

/** A row of small images, of which one is chosen. */
export class QeltSwatch extends QeltChoice {
  static override get observedAttributes(): string[] {
    return getObservedAttributes([
      "selected",
      "display_name",
      "show_display_name",
      "border_active_color",
      "label",
    ]);
  }

  protected readonly optionClass = "qelt-swatch-item";
  private readonly displayName = this.getPart(".qelt-swatch_display-name");

  constructor() {
    super(WebCompType.SWATCH);
    this._styleAttributes.push("border_hover_color", "border_active_color");
    this.initialData = {
      ...this.data,
      selected: undefined,
      display_name: "",
      show_display_name: undefined,
      border_active_color: "",
      label: "",
    };
  }

  update(): void {
    const { display_name = "", show_display_name, label } = this.data;
    this.getPart(".qelt-swatch").ariaLabel = label || null;
    this.setActiveItem(this.getSelectedOption());
    // A hidden name is emptied as well, so that its text can't be found in the element.
    this.displayName.textContent = show_display_name ? display_name : "";
    this.displayName.style.display = show_display_name ? "block" : "none";
  }

  override onSlotChange(): void {
    super.onSlotChange();
    this.updateStyles(); // there are no frames before the first option
  }

  override connectedCallback(): void {
    super.connectedCallback();
    this.connections.on(this.getPart(".qelt-swatch"), "mouseleave", (event) => this.onLeave(event));
  }

  /** The focus stays on the row. */
  protected showActiveItem(option: HTMLElement | undefined): void {
    // The element itself is passed, because an id reference couldn't lead out of the shadow root
    // to a slotted option.
    this.getPart(".qelt-swatch").ariaActiveDescendantElement = option ?? null;
  }

  override getCustomStyles(): string {
    const { border_hover_color, border_active_color } = this.data;
    const stroke = this.getStroke(border_active_color);
    const [firstOption] = this.getOptions();
    // An empty row gets no frames; onSlotChange() asks again when options arrive.
    if (!stroke || !firstOption) return "";
    const option = `.${this.optionClass}`;
    // The hover and the active rule are equally specific, so the active colour wins by standing
    // last.
    return `
      ::slotted(${option}) { border-radius: ${stroke.radius}; }
      ::slotted(${option})::after { ${this.getFrame(stroke, firstOption)} }
      ::slotted(${option}:hover)::after { border-color: ${border_hover_color || "transparent"}; }
      ::slotted(${option}.${CLASS_QELT_ACTIVE})::after { border-color: ${border_active_color || "transparent"}; }`;
  }
}
