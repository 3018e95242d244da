/*
 * Joins a label, an optional caption and a check-box input into one item with three states. The
 * value is held here and mirrored to the input, while the uncertain state is only a class that
 * makes getValue return null and leaves the value beneath untouched. A change by the user flips
 * the value, ends the uncertainty and is then reported twice, as the action "value" and through
 * sigChange. Calling setValue reports nothing.
 */
import { Signal } from "../../../core/signal";
import { Label } from "../../framework/label";
import { createElement } from "../../framework/markup";
import { ValueItem, type ValueItemProps } from "../item";
import { Input } from "./input";

export interface CheckboxProps extends ValueItemProps<boolean> {
  /** A caption below the label. */
  subLabel?: string;
  /** A note beside the label. */
  subTitle?: string;
  hideInput?: boolean;
}

/** A labelled check box that can be uncertain. It reports "value". */
export class Checkbox extends ValueItem<boolean> {
  readonly sigChange = new Signal<boolean>();
  private readonly input: Input<boolean>;
  private subLabel: Label | undefined;

  constructor(props: CheckboxProps = {}) {
    super(props);
    this.value = !!props.value;
    this.input = new Input<boolean>({
      type: "checkbox",
      css: "input_checkbox-wrap",
      visible: !props.hideInput,
    });
    this.input.setValue(this.value);
    this.label?.setSubLabel(props.subTitle).addClass("option-item--label");
    if (props.subLabel) this.setSubLabel(props.subLabel);
    this.addClass("checkbox");
  }

  /** Null while uncertain. */
  override getValue(): boolean | null {
    return this.containsClass("uncertain") ? null : !!this.value;
  }

  setValue(value: boolean): this {
    this.value = value;
    this.input.setValue(value);
    return this;
  }

  setUncertain(uncertain: boolean): this {
    return this.toggleClass("uncertain", uncertain);
  }

  setLabel(text: string): this {
    this.label?.setValue(text);
    return this;
  }

  getSubLabel(): Label | undefined {
    return this.subLabel;
  }

  setSubLabel(text: string, icon?: string): this {
    this.subLabel ??= new Label({ css: "caption" });
    this.subLabel.setValue(text).setIcon(icon);
    // Before the element exists the query is skipped, and content() places the caption. A repeated
    // call moves the same node, so no second caption appears.
    this._element?.querySelector(".column")?.append(this.subLabel.element());
    return this;
  }

  getInput(): Input<boolean> {
    return this.input;
  }

  /**
   * Disables only the box, not the item around it.
   */
  setDisabledCheckbox(disabled = true): this {
    this.input.setDisabled(disabled);
    return this;
  }

  override setLocked(locked = true): this {
    this.input.setDisabled(locked).setVisible(!locked);
    return this.setLockedRight(locked).toggleClass("locked", locked);
  }

  override content(): HTMLElement {
    const texts = createElement("span", "column", this.icon, this.label, this.subLabel);
    // A native label element passes clicks inside it on to the input that it contains.
    const box = createElement("label", "input_checkbox", this.input);
    return createElement(
      "div",
      "",
      texts,
      createElement("div", "flex-center icon_container", this.buttons, box),
    );
  }

  override setConnections(): void {
    super.setConnections();
    // This listens on the whole item, so clicks on the texts of a disabled item are reported too.
    this.connections.on(this.element(), "click", (event) => {
      if (!this.isDisabled()) return;
      event.preventDefault(); // keeps the box from being ticked
      this.sigClick.emit({ event, target: this, action: "disabled-click" });
    });
    // The new value comes from the value held here: with false stored, a click gives true, even if
    // the item was uncertain. The state is settled before the two reports, so listeners that call
    // getValue don't get null.
    this.listenToPart(this.input, "change", () => {
      const value = !this.value;
      this.setValue(value).setUncertain(false).emit({ action: "value", data: value });
      this.sigChange.emit(value);
    });
  }

  override disconnectSignals(): void {
    super.disconnectSignals();
    // This signal is declared here, so it is cleared here as well.
    this.sigChange.disconnectAll();
  }

  /**
   * Relies on content() putting the container of the box last; the buttons go in front of the box.
   */
  protected override placeButtons(element: HTMLElement, buttons: HTMLElement): void {
    element.lastElementChild?.prepend(buttons);
  }
}
