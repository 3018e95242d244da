/*
 * Builds a list item from a header, an optional sub-label, number field and buttons, and an icon.
 * The optional parts are created in the constructor, and setters for a part that the row lacks do
 * nothing. Clicks, drags and edits of the number field are turned into reports to the owner.
 */
import type { ClassNames } from "../framework/component";
import { Label } from "../framework/label";
import { createElement } from "../framework/markup";
import type { Tooltip } from "../framework/tooltip";
import { NumberField, type NumberFieldProps } from "./inputs/numberField";
import { Item, type ItemProps } from "./item";

export interface TextRowProps extends ItemProps {
  /** A number field that shows on hover. */
  input?: NumberFieldProps;
  subLabel?: string;
  /**
   * Replaces the default class of the sub-label instead of adding to it.
   */
  subCss?: ClassNames;
  locked?: boolean;
  betaFeature?: boolean;
}

/** The standard row of a list. It reports "click", "input", "dragStart" and "dragEnd". */
export class TextRow extends Item {
  private readonly subLabel: Label | undefined;
  private readonly input: NumberField | undefined;
  private readonly betaFeature: boolean;

  constructor(props: TextRowProps = {}) {
    super(props);
    this.betaFeature = !!props.betaFeature;
    this.icon?.addClass("icon_label");
    // An empty string counts as no sub-label. A row that is to get its text later through
    // setSublabel() needs some text here, since that method doesn't create the label.
    if (props.subLabel)
      this.subLabel = new Label({ label: props.subLabel, css: props.subCss ?? "text_comp-shortcut" });
    // `stopPropagation` follows the spread, so the caller's props can't turn it off.
    if (props.input)
      this.input = new NumberField({ ...props.input, stopPropagation: true }).addClass("hover_input");
    if (props.locked) this.setLocked(true);
  }

  getLabel(): string {
    return this.label?.getValue() ?? "";
  }

  setValue(text: string): this {
    this.label?.setValue(text);
    return this;
  }

  setSublabel(text: string): this {
    this.subLabel?.setValue(text);
    return this;
  }

  setVisibleSubLabel(visible: boolean): this {
    this.subLabel?.setVisible(visible);
    return this;
  }

  setInputValue(value: number): this {
    this.input?.setValue(value);
    return this;
  }

  override setLocked(locked = true): this {
    super.setLocked(locked);
    // Moves the icon in among the buttons if the row has any, on unlocking as well as on locking.
    // content() checks for this before it places the icon.
    this.buttons?.add(this.icon);
    return this;
  }

  /** Goes to the icon. */
  override addTooltip(tooltip: Tooltip): this {
    this.icon?.addTooltip(tooltip);
    return this;
  }

  setDraggable(draggable: boolean): this {
    // The attribute needs the text "true" or "false"; its mere presence doesn't make an element
    // draggable.
    this.setAttribute("draggable", `${draggable}`);
    return this;
  }

  dragStart(event: DragEvent): void {
    this.emit({ action: "dragStart", data: event });
  }

  dragEnd(event: DragEvent): void {
    this.emit({ action: "dragEnd", data: event });
  }

  override content(): HTMLElement {
    const header = createElement("div", "align-center text_comp-header", this.preButtons, this.label);
    header.classList.toggle("-beta", this.betaFeature);
    // A node has just one place in the page. If the icon were appended here too after setLocked()
    // had put it among the buttons, it would be pulled out of them.
    const icon = this.buttons?.contains(this.icon) ? null : this.icon;
    return createElement("li", "text_comp", header, this.subLabel, this.input, this.buttons, icon);
  }

  override defineListeners(): void {
    super.defineListeners();
    this.defineListener("dragstart", (event) => this.dragStart(event));
    this.defineListener("dragend", (event) => this.dragEnd(event));
  }

  override setConnections(): void {
    super.setConnections();
    this.connections.connect(this.sigClick, () => this.emit({ action: "click" }));
    // Both actions of the field reach the owner as "input", with the field's data, so the owner
    // can't tell them apart.
    for (const action of ["change", "submit"]) {
      this.listenToPart(this.input, action, (data) => this.emit({ action: "input", data }));
    }
  }
}
