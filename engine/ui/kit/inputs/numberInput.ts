/*
 * Joins one to three number fields with a label and optional tabs, button, check box and select,
 * and reports for them as one widget. Changes from a field flow upwards: the stored value is read
 * anew from the fields, then passed on by the signals and as "updated". The first change of a run
 * is preceded by "dragStart", and a submit is followed by "dragEnd". setValue goes the other way
 * and hands numbers down to the fields. The remaining parts report under actions of their own,
 * without touching the numbers.
 */
import { Signal } from "../../../core/signal";
import { Container, type ItemKey, type ItemList } from "../../framework/container";
import { Icon } from "../../framework/icon";
import { createElement } from "../../framework/markup";
import type { Tooltip } from "../../framework/tooltip";
import { ActionTab } from "../actionTab";
import type { Button } from "../button";
import { type ItemProps, ValueItem } from "../item";
import { Select } from "../menus/select";
import { Checkbox } from "./checkbox";
import { type DragPhase, NumberField, type NumberFieldProps } from "./numberField";

/**
 * An undefined entry stands for a field that is empty.
 */
type Numbers = number | readonly (number | undefined)[];

export interface NumberInputProps extends ItemProps, NumberFieldProps {
  value?: Numbers;
  /** The props of each field; by default, all fields take the props of the widget. */
  inputProps?: readonly NumberFieldProps[];
  iconLabel?: string;
  /** Adds a check box that shows and hides the fields. */
  checkbox?: boolean;
  /** The options of a select after the fields, such as units. */
  options?: ItemList;
  selected?: ItemKey;
  /** The tabs of a switch before the label. */
  toggleBtns?: ItemList;
  /** Shown before the fields. */
  button?: Button;
}

/** A label with one to three number fields. Every run of changes counts as a drag, which the next submit ends. */
export class NumberInput extends ValueItem<Numbers> {
  readonly sigFocus = new Signal();
  readonly sigChange = new Signal<Numbers | undefined>();
  readonly sigSubmit = new Signal<Numbers | undefined>();
  readonly sigDrag = new Signal<DragPhase>();
  protected override readonly isLabelClickable = false;
  private readonly fields: Container<NumberField>;
  private readonly iconLabel: Icon | undefined;
  private readonly checkbox: Checkbox | undefined;
  private readonly select: Select | undefined;
  private readonly actionTab: ActionTab | undefined;
  private readonly button: Button | undefined;
  private isDragging = false;

  constructor(props: NumberInputProps = {}) {
    super(props);
    const { name, value, inputProps, iconLabel, options, selected, toggleBtns } = props;
    // The fields must not repeat the widget's element id. They also start visible even in a hidden
    // widget, so that they appear once the widget itself is shown.
    const shared = { ...props, HTMLElementId: undefined, visible: true };
    // An array decides the number of fields, one per entry. Without an array, each entry of
    // `inputProps` gets a field that starts at 0, and without both there is a single field.
    const values = Array.isArray(value) ? value : (inputProps?.map(() => 0) ?? [value ?? 0]);
    this.fields = new Container<NumberField>({ name, css: "number-input_list", disabled: props.disabled })
      .setItemLimits({ min: 1, max: 3 })
      .addItems(
        values.map((each, i) => new NumberField({ ...(inputProps?.[i] ?? shared), value: each, name })),
      );

    this.button = props.button;
    if (iconLabel) this.iconLabel = new Icon({ icon: iconLabel, css: "icon_label" });
    // Starts ticked, to match fields that start visible.
    if (props.checkbox) this.checkbox = new Checkbox({ value: true });
    if (options)
      this.select = new Select({ options, selected, disableDynamicWidth: true, css: "number-input_select" });
    if (toggleBtns)
      this.actionTab = new ActionTab({ options: toggleBtns, version: "binary-switch" }).removeClass("-row");
    this.addClass("number-input").toggleClass("number-input_selectable", !!options);
  }

  /** An array when there are several fields. */
  override getValue(): Numbers | undefined {
    // Read from the fields instead of the stored value, because they clamp and round what they are
    // given: 150 in a field up to 100 comes back as 100.
    const values = this.getItems().map((field) => field.getValue());
    return values.length > 1 ? values : values[0];
  }

  /** A single number goes to every field. */
  setValue(value: Numbers): this {
    // Compared with the last value that was set or reported, so setting equal numbers again
    // doesn't redraw the fields.
    if (!this.equals(value)) {
      this.value = value;
      for (const [i, field] of this.getItems().entries())
        field.setValue(Array.isArray(value) ? value[i] : value);
    }
    // A single number is exempt, as it went to all fields. An array must match: three numbers for
    // two fields throw, and by then the first two have been handed over.
    if (Array.isArray(value) && value.length !== this.fields.size()) {
      throw new Error(
        `Can not update content of "${this.label?.getValue() ?? ""}" because the length of "updateValue" is not equal to the number of inputs`,
      );
    }
    return this;
  }

  /**
   * Arrays are compared entry by entry, since callers usually pass a new array with the same
   * numbers. A number never equals an array, not even 5 and [5].
   */
  override equals(other: unknown): boolean {
    const { value } = this;
    if (!Array.isArray(value) || !Array.isArray(other)) return other === value;
    return other.length === value.length && other.every((each, i) => each === value[i]);
  }

  getItems(): NumberField[] {
    return this.fields.getItems();
  }

  getOptionlist(): Container<NumberField> {
    return this.fields;
  }

  setMin(min: number): this {
    for (const field of this.getItems()) field.setMin(min);
    return this;
  }

  setMax(max: number): this {
    for (const field of this.getItems()) field.setMax(max);
    return this;
  }

  setPlaceholder(text: string): this {
    for (const field of this.getItems()) field.setPlaceholder(text);
    return this;
  }

  /**
   * Asks the container, because setDisabled below changes the fields and not the widget.
   */
  override isDisabled(): boolean {
    return this.fields.isDisabled();
  }

  /** Acts on the fields alone. */
  override setDisabled(disabled = true): this {
    this.fields.setDisabled(disabled);
    for (const field of this.getItems()) field.setDisabled(disabled);
    return this;
  }

  override setActive(active: boolean): this {
    // Must be read before the base class stores the new state; afterwards the two would no longer
    // differ and nothing would be reported.
    const changed = active !== this.isActive();
    super.setActive(active);
    if (changed) this.emit({ action: "active", data: active });
    return this;
  }

  /** Goes to the icon label, else to the icon. */
  override addTooltip(tooltip: Tooltip): this {
    (this.iconLabel ?? this.icon)?.addTooltip(tooltip);
    return this;
  }

  setLabelTooltip(text: string): this {
    this.label?.addTooltip({ text });
    return this;
  }

  setButtonTooltip(text: string): this {
    this.button?.addTooltip({ text });
    return this;
  }

  setButtonIcon(icon: string): this {
    this.button?.setIcon(icon);
    return this;
  }

  setButtonVisible(visible: boolean): this {
    this.button?.setVisible(visible);
    return this;
  }

  getActiveTab(): string | null | undefined {
    return this.actionTab?.getValue();
  }

  setActiveTab(name: string): this {
    this.actionTab?.setValue(name);
    return this;
  }

  getCheckboxValue(): boolean | null | undefined {
    return this.checkbox?.getValue();
  }

  setCheckboxValue(value: boolean): this {
    this.checkbox?.setValue(value);
    // The fields follow the call even if the widget has no check box.
    this.fields.setVisible(value);
    return this;
  }

  getSelect(): Select | undefined {
    return this.select;
  }

  getSelectValue(): string | null | undefined {
    return this.select?.getValue();
  }

  setSelectValue(value: ItemKey): this {
    this.select?.setValue(value);
    return this;
  }

  override content(): HTMLElement {
    const parts = [
      this.icon,
      this.preButtons,
      this.button,
      this.fields,
      this.buttons,
      this.checkbox,
      this.select,
    ];
    const controls = createElement("div", "number-input_wrap flex-center", ...parts);
    return createElement("div", "", this.actionTab, this.iconLabel, this.label, controls);
  }

  override setConnections(): void {
    // Connects the icon and the two button rows. The label stays unconnected, because this class
    // turns `isLabelClickable` off.
    super.setConnections();
    for (const field of this.getItems()) {
      this.listenToPart(field, "change", () => this.onFieldChange());
      this.listenToPart(field, "submit", () => this.onFieldSubmit());
      // Focus is passed on by a signal alone and isn't emitted as an action.
      this.listenToPart(field, "focus", () => this.sigFocus.emit());
    }
    // Goes through setCheckboxValue, so that a user's click shows or hides the fields just as a
    // call does.
    this.connections.connect(this.checkbox?.sigChange, (data) =>
      this.setCheckboxValue(data).emit({ action: "checkbox", data }),
    );
    // This button stands outside the rows that the base class connects, so its click is reported
    // here, under the same action as theirs.
    this.connections.connect(this.button?.sigClick, ({ target }) =>
      this.emit({ action: "button", data: target.name }),
    );
    this.listenToPart(this.select, "selected", (data) => this.emit({ action: "select", data }));
    // Raises the widget's class for as long as the select is open.
    this.listenToPart<boolean>(this.select, "showContent", (open) => this.toggleClass("-front", open));
    this.listenToPart(this.actionTab, "selected", (data) => this.emit({ action: "actionTab", data }));
  }

  override disconnectSignals(): void {
    super.disconnectSignals();
    // These signals belong to this class, so their listeners are dropped here in addition to what
    // the base class does.
    for (const signal of [this.sigFocus, this.sigChange, this.sigSubmit, this.sigDrag])
      signal.disconnectAll();
    this.checkbox?.sigChange.disconnectAll();
  }

  private onFieldChange(): void {
    // Stored before the signals run, so that a listener which calls equals or setValue compares
    // with the new numbers.
    this.value = this.getValue();
    // Sent before the first change of a run, so that a listener can still note the state to return
    // to. Steps by key or wheel start a run too, not just the mouse.
    if (!this.isDragging) this.sigDrag.emit("dragStart");
    this.isDragging = true;
    this.sigChange.emit(this.value);
    this.emit({ action: "updated" });
  }

  private onFieldSubmit(): void {
    this.value = this.getValue();
    this.sigSubmit.emit(this.value);
    this.emit({ action: "updated" });
    // Comes after the submit, so that the final value is known when the run closes. A typed edit
    // has no "change", so its "dragEnd" arrives without a "dragStart".
    this.sigDrag.emit("dragEnd");
    this.isDragging = false;
  }
}
