/*
 * Builds a `label` element from an optional glyph, a text and an optional sub-label. The setters
 * record a value and also write it to the part's element, which those of the icon and the
 * sub-label create when it is missing. content() sends the recorded values through these two
 * setters and then puts the parts in order. derefElement() lets go of the parts, so the next build
 * makes new ones from the records.
 */
import { Component, type ComponentProps } from "./component";
import { createElement } from "./markup";

export interface LabelProps extends ComponentProps {
  label?: string;
  subLabel?: string;
  isTitle?: boolean;
  icon?: string;
}

/** A plain text with an optional icon and sub-label. Those added later show from the next build. */
export class Label extends Component {
  private _value: string;
  private _subLabelValue: string | undefined;
  private _iconValue: string | undefined;
  private _label: HTMLElement | null = null;
  private _subLabel: HTMLElement | null = null;
  private _icon: HTMLElement | null = null;

  constructor(props: LabelProps = {}) {
    super(props);
    this._value = props.label ?? "";
    this._subLabelValue = props.subLabel;
    this._iconValue = props.icon;
    if (props.isTitle) this.addClass(["semibold", "heading"]);
  }

  createLabelElement(text?: string): HTMLElement {
    this._label = createElement("span", "", text);
    return this._label;
  }

  getValue(): string {
    return this._value;
  }

  /** Ignores an empty string. */
  setValue(text: string | null | undefined): this {
    if (!text || text === this._value) return this;
    this._value = text;
    if (this._label) this._label.textContent = text;
    return this;
  }

  setSubLabel(text: string | null | undefined): this {
    if (!text) return this;
    this._subLabelValue = text;
    this._subLabel ??= createElement("span", "-subLabel");
    this._subLabel.textContent = text;
    return this;
  }

  setIcon(icon: string | null | undefined): this {
    if (!icon) return this;
    this._iconValue = icon;
    this._icon ??= createElement("i");
    this._icon.className = `label-icon ${icon}`;
    return this;
  }

  override content(): HTMLElement {
    // For a missing value the setters return early and leave the field null, which createElement
    // skips. A part that already exists is reused.
    this.setIcon(this._iconValue).setSubLabel(this._subLabelValue);
    return createElement(
      "label",
      "",
      this._icon,
      this._label ?? this.createLabelElement(this._value),
      this._subLabel,
    );
  }

  override derefElement(): void {
    super.derefElement();
    this._label = this._subLabel = this._icon = null;
  }
}
