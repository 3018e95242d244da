/*
 * Wraps a native input or textarea and keeps a converted value beside the text that the element
 * shows. Native events lead to changeValue, which converts the text and passes it to setValue,
 * where validation comes before anything is stored or displayed. A refused value leaves the former
 * one in place, so text and value can differ while the user types. Reports follow the attempt to
 * set the value and carry the one that is then held.
 */
import { getKeyFromKeyboardEvent } from "../../../core/page/keys";
import { Component, type ComponentProps } from "../../framework/component";
import { CLASS_WARNING } from "../../framework/constants";
import { createElement } from "../../framework/markup";
import { convertToType, createInputElement, getTypeByInputType } from "./inputValues";

export interface InputProps extends ComponentProps {
  /** The type of an input element, or "textarea". */
  type?: string;
  value?: unknown;
  placeholder?: string;
  tabIndex?: number;
  maxLength?: number;
  unit?: string;
  readOnly?: boolean;
  stopInputPropagation?: boolean;
  /** Returns null for an invalid value. */
  validationCallback?(text: string): unknown;
  /** Returns the value that a paste leads to. */
  onPaste?(value: unknown, event: ClipboardEvent): unknown;
}

/** A text, number or check-box field. It reports "change", "submit", "focus", "blur", "keyDown" and "click". */
export class Input<Value = unknown> extends Component {
  /** Exists from the start, so that values can be set before the component is shown. */
  protected readonly input: HTMLInputElement | HTMLTextAreaElement;
  /**
   * The last accepted value, in the type that belongs to the input type, not the raw text.
   */
  protected value: Value | undefined;
  private invalid = false;
  private readonly props: InputProps & { type: string };

  constructor(props: InputProps = {}) {
    super(props);
    this.props = { ...props, type: props.type ?? "text" };
    this.input = createInputElement(this.props.type);
    this.setPlaceholder(props.placeholder);
    if (props.tabIndex !== undefined) this.setTabIndex(props.tabIndex);
  }

  getType(): string {
    return this.props.type;
  }

  getValue(): Value | undefined {
    return this.value;
  }

  /** Ignores a missing value, and one that `validate` refuses. */
  setValue(value: unknown): this {
    // A missing value is turned away first, since String would make the text "null" or "undefined"
    // of it.
    if (value === null || value === undefined || !this.validate(String(value))) return this;
    this.setInvalid(false);
    this.value = this.convert(value);
    // The state of a check box is in `checked`; its text value doesn't show it.
    if (typeof this.value === "boolean") (this.input as HTMLInputElement).checked = this.value;
    else if (this.input.value !== String(this.value)) this.input.value = String(this.value);
    return this;
  }

  /** Sets the value as the user would. */
  changeValue(value: unknown, submit = false): void {
    // Converted first, so that equal numbers compare as equal: with 1 held and "1.0" typed,
    // setValue gets 1, skips it when there is no validation callback, and leaves the typed text
    // alone.
    this.setValue(this.convert(value));
    // Reported even if setValue refused the new value; the data is then the former one.
    this.emit({ action: "change", data: this.value });
    if (submit) this.emit({ action: "submit", data: this.value });
  }

  /** Without a validation callback, only a value that differs from the current one passes. */
  validate(text: string): boolean {
    const { validationCallback } = this.props;
    // With no value held, String gives "undefined", so other texts pass, the empty one included.
    if (!validationCallback) return text !== String(this.value) && text !== "undefined";
    // The callback's result only decides between pass and fail; it isn't stored.
    if (validationCallback(text) !== null) return true;
    // Testing has a side effect: a refused text marks the field, and setValue clears the mark once
    // it accepts a value.
    this.setInvalid(true);
    return false;
  }

  isValid(): boolean {
    return this.validate(String(this.value));
  }

  isInvalid(): boolean {
    return this.invalid;
  }

  setInvalid(invalid: boolean): this {
    this.invalid = invalid;
    this.input.classList.toggle(CLASS_WARNING, invalid);
    return this;
  }

  getPlaceholder(): string {
    return this.input.placeholder;
  }

  setPlaceholder(text: string | null | undefined): this {
    if (text !== null && text !== undefined) this.input.placeholder = text;
    return this;
  }

  setMin(min: number): this {
    this.input.setAttribute("min", `${min}`);
    return this;
  }

  setMax(max: number): this {
    this.input.setAttribute("max", `${max}`);
    return this;
  }

  setTabIndex(index: number): this {
    this.input.tabIndex = index;
    return this;
  }

  override setDisabled(disabled = true, dispose = false): this {
    this.input.disabled = disabled;
    return super.setDisabled(disabled, dispose);
  }

  focus(): void {
    this.input.focus();
  }

  blur(): void {
    this.input.blur();
  }

  select(): void {
    this.input.select();
  }

  override content(): HTMLElement {
    const { type, unit, maxLength, readOnly = false } = this.props;
    // The browser applies this limit to typing but not to text set by script, so onInput checks
    // the length as well.
    if (maxLength) this.input.maxLength = maxLength;
    this.input.readOnly = readOnly;
    return createElement(
      "div",
      `input_wrap input_wrap_${type}`,
      this.input,
      unit && createElement("div", "input_unit", unit),
      type === "checkbox" && createElement("span"),
    );
  }

  override onElementCreate(): void {
    // A value set earlier takes precedence over the one in the props, which getValue doesn't
    // return until this has run.
    this.setValue(this.value ?? (this.props.value || undefined));
  }

  override setConnections(): void {
    const { connections, input } = this;
    const isCheckbox = this.props.type === "checkbox";
    connections.connect(this.sigClick, () => this.emit({ action: "click" }));
    // For a text field this native event comes when an edit is committed, after "input" has
    // reported the single steps, so "change" can be reported again with the same value.
    connections.on(input, "change", () =>
      this.changeValue(isCheckbox ? (input as HTMLInputElement).checked : input.value),
    );
    connections.on(input, "input", (event) => this.onInput(event));
    connections.on(input, "paste", (event) => this.onPaste(event));
    connections.on(input, "focus", () => {
      // With the whole text selected, typing replaces it.
      this.select();
      this.emit({ action: "focus" });
    });
    connections.on(input, "blur", () => {
      if (isCheckbox) return;
      this.emit({ action: "blur" });
      // A listener of "blur" may have disposed the field, so that is checked before anything else
      // is done with it.
      if (!this.isDisposed() && this.isValid())
        this.setValue(this.value).emit({ action: "submit", data: this.value });
    });
    connections.on(input, "keydown", (event) => {
      const key = getKeyFromKeyboardEvent(event);
      this.emit({ action: "keyDown", data: event });
      // Enter or Escape during composition belongs to the input method and must not end the edit.
      const isEnd = (key === "Enter" || key === "Escape") && !event.isComposing;
      // A textarea needs Enter for its line breaks; there Escape doesn't end the edit either.
      if (isEnd && this.props.type !== "textarea") input.blur();
    });
  }

  protected getPastedText(event: ClipboardEvent): string {
    // Stops the browser from inserting the text itself, as the caller sets the complete new value.
    event.preventDefault();
    return event.clipboardData?.getData("text").trim() ?? "";
  }

  private convert(value: unknown): Value {
    return convertToType(value, getTypeByInputType(this.props.type)) as Value;
  }

  private onInput(event: Event): void {
    const { stopInputPropagation, maxLength, type } = this.props;
    if (stopInputPropagation) {
      event.preventDefault();
      event.stopPropagation();
    }
    const text = this.input.value;
    // With a limit of 5, "abcdef" marks the field invalid, reports no change and leaves the held
    // value as it was.
    if (maxLength ? text.length <= maxLength : type !== "checkbox") this.changeValue(text);
    else this.setInvalid(true);
  }

  private onPaste(event: ClipboardEvent): void {
    if (this.props.readOnly) return;
    // Called even when the props supply the result, because it also prevents the native paste.
    const pasted = this.getPastedText(event);
    const text = String(this.value ?? "");
    // A number field doesn't expose its selection; its whole text is replaced.
    const { selectionStart, selectionEnd } = this.input;
    // With "abcd" held, characters 1 to 3 selected and "X" pasted, this gives "a" + "X" + "d".
    const spliced = text.slice(0, selectionStart ?? 0) + pasted + text.slice(selectionEnd ?? text.length);
    this.changeValue(this.props.onPaste ? this.props.onPaste(this.value ?? "", event) : spliced, true);
  }
}
