/*
 * Shows the chosen option on a button and opens the list over it. A click on the button leads to
 * showContent(), which positions the list from the button's measured box; a chosen option comes
 * back through choose(), which closes the list, updates the button and reports. The list is placed
 * inside the button's element, which is why clicks and keys have to be kept from travelling
 * further. Label lengths gathered on construction and on update() become the button's width when
 * content() runs.
 */
import { getKeyFromKeyboardEvent } from "../../../core/page/keys";
import type { Component } from "../../framework/component";
import { CLASS_SHOW_CONTENT, CLASS_WARNING, DETACH_STRATEGY } from "../../framework/constants";
import {
  Container,
  type ContainerUpdate,
  type ItemKey,
  type ItemList,
  presentItems,
} from "../../framework/container";
import { Label } from "../../framework/label";
import { createElement, toRem } from "../../framework/markup";
import { WindowListeners } from "../../framework/windowListeners";
import { Button } from "../button";
import { Divider } from "../divider";
import { TextRow } from "../textRow";
import { Dropdown, type DropdownProps } from "./dropdown";

export interface SelectProps extends DropdownProps {
  placeholder?: string;
  editable?: boolean;
  /** In pixels. */
  fixedWidth?: number;
  /** Fills the parent instead of fitting the longest option. */
  disableDynamicWidth?: boolean;
  /** Keeps the list below the top margin. */
  snapToToolbar?: boolean;
}

/** The data of the "selected" report. */
export interface SelectChoice {
  /**
   * Undefined for an option that was given no name.
   */
  readonly name: string | undefined;
  readonly ComponentId: string;
  readonly databaseId: string | undefined;
}

/**
 * In pixels. Turns an index into a scroll position, so it has to match the rendered height of an
 * option.
 */
const OPTION_HEIGHT = 24;
/**
 * In pixels. The strip at the top of the window that a snapped or very tall list stays below.
 */
const TOP_MARGIN = 48;
/** A label ignores an empty string. */
const BLANK = " ";

/**
 * A button that opens its list with the chosen option over itself. It reports "selected", "lockedSelected",
 * "showContent", "rename" and "editChange".
 */
export class Select extends Dropdown {
  private readonly button: Button;
  /**
   * Kept because the width is worked out again on each update().
   */
  private readonly sizing: Pick<SelectProps, "fixedWidth" | "disableDynamicWidth">;
  private readonly snapToToolbar: boolean;
  private wrapper: Container | undefined;
  private placeholder: string;
  /** The length of the longest label so far, in characters. */
  private minWidth = 0;
  /**
   * The last box measured with a height, or null before the first one.
   */
  private buttonBox: DOMRect | null = null;

  constructor(props: SelectProps = {}) {
    super(props);
    const { placeholder, editable, fixedWidth, disableDynamicWidth, snapToToolbar = true } = props;
    this.button = new Button({
      label: placeholder,
      expandable: true,
      editable,
      css: ["input", "select_button"],
    });
    this.sizing = { fixedWidth, disableDynamicWidth };
    this.snapToToolbar = snapToToolbar;
    // Without a placeholder, the label of the option active at the start takes its place and is
    // shown again whenever no option has a label.
    this.placeholder = placeholder ?? this.getActiveLabel() ?? "";
    this.label?.addClass(["select_label", "align-center"]);
    this.optionList.addClass("select_options");
    // The base constructor selected the option on the list directly, so the button's text has to
    // be set here.
    this.addClass("select").setButtonText(this.getActiveLabel()).upadteDynamicWidth();
  }

  override setActiveItem(item: ItemKey): this {
    super.setActiveItem(item);
    const text = this.getActiveLabel();
    // With no labelled option to lay over the button, the shift left from the last opening is
    // dropped.
    if (text === undefined) this.optionList.style.marginTop = "0px";
    return this.setButtonText(text);
  }

  /** Without a label, the button shows the placeholder. */
  setButtonText(text: string | undefined): this {
    this.button.toggleClass("select_button-placeholder", !text);
    // Tries the text, then the placeholder. If both are missing, a label already shown is replaced
    // by a blank, while a button without a label is left alone.
    const shown = text || this.placeholder || (this.button.getLabel() && BLANK);
    if (shown) this.button.setLabel(shown);
    return this;
  }

  setPlaceholder(text: string): this {
    // Appears the next time setButtonText() runs without a text.
    this.placeholder = text;
    return this;
  }

  override update(props: ContainerUpdate, strategy: DETACH_STRATEGY = DETACH_STRATEGY.FULL_DETACH): this {
    // The list sits inside the button's element, so a click that an option lets through would
    // reach the button, whose click opens the list.
    for (const option of presentItems(props.options)) option.setStopPropagation(true);
    super.update(props, strategy);
    this.upadteDynamicWidth();
    return props.selected ? this.setActiveItem(props.selected) : this;
  }

  override setOptions(options: ItemList, selected?: ItemKey): this {
    super.setOptions(options, selected);
    // Also runs without a selection, so that the button doesn't go on showing the label of a
    // removed option.
    return this.setActiveItem(selected);
  }

  upadteDynamicWidth(): void {
    // A fixed width wins over filling the parent, and the longest label counts only when neither
    // is set.
    if (this.sizing.fixedWidth) this.button.style.width = toRem(this.sizing.fixedWidth);
    else if (this.sizing.disableDynamicWidth) this.button.addClass("-fullWidth");
    else {
      const labelled = this.getItems().filter((item) => item instanceof TextRow || item instanceof Button);
      // Never shrinks, as the former value takes part: "Low" and "Medium" give 6, and a later list
      // with only "Low" keeps 6. Dividers and other items without a label are left out.
      this.minWidth = Math.max(this.minWidth, ...labelled.map((item) => item.getLabel().length));
    }
  }

  override showContent(open: boolean): void {
    // Replaces the inherited version without calling it: the class goes on the button, and the
    // report is "showContent" instead of "extended".
    this.open = open;
    WindowListeners.instance.closeSelects(this);
    this.button.toggleClass(CLASS_SHOW_CONTENT, open);
    if (!open) this.showTooltip();
    else if (this.optionsLength() > 0) {
      this._positionOptionList();
      WindowListeners.instance.showOnTop(this);
    }
    this.emit({ action: "showContent", data: open });
  }

  /** Closes without a report. */
  override hideContent(): void {
    // Doesn't go through showContent(), so closing this way doesn't call closeSelects() in turn.
    this.open = false;
    this.button.removeClass(CLASS_SHOW_CONTENT);
  }

  setLabel(text: string): this {
    this.label ??= new Label({ css: ["select_label", "align-center"] });
    // Prepending an element that is already there moves it to the front, so repeated calls keep
    // one label.
    this._element?.prepend(this.label.element());
    this.label.setValue(text);
    return this;
  }

  setLabelTooltip(text: string): this {
    this.label?.addTooltip({ text });
    return this;
  }

  setEditable(editable: boolean, text?: string): this {
    this.button.setEditable(editable, text);
    return this;
  }

  selectEditInput(): void {
    this.showContent(false);
    this.button.selectEditInput();
  }

  invalidateEdit(invalid: boolean): this {
    this.button.setInvalid(invalid);
    return this;
  }

  setInvalid(invalid: boolean): this {
    this.button.toggleClass(CLASS_WARNING, invalid);
    return this;
  }

  setDisabledSelect(disabled: boolean): this {
    this.button.setDisabled(disabled);
    return this;
  }

  setAllButtonsVisible(visible: boolean): this {
    this.buttons?.setVisible(visible);
    this.preButtons?.setVisible(visible);
    return this;
  }

  setFirstButtonIcon(icon: string): this {
    // Assumes that the first item is a button; the cast doesn't check it.
    (this.buttons?.getFirstItem() as Button | undefined)?.setIcon(icon);
    return this;
  }

  override content(): HTMLElement {
    // A longest label of 6 characters gives a width between 7ch and 12ch. Zero means that no label
    // was counted or that another sizing applies.
    if (this.minWidth > 0) {
      Object.assign(this.button.style, {
        minWidth: `${this.minWidth + 1}ch`,
        maxWidth: `${this.minWidth + 6}ch`,
      });
    }
    this.button.element().append(this.optionList.element());
    if (this.buttons || this.preButtons) {
      // Built once and reused when content() runs again. The button stands between the two groups
      // of buttons.
      this.wrapper ??= new Container({
        css: "selectWrapper",
        options: [this.preButtons, this.button, this.buttons],
      });
    }
    return createElement("div", "", this.label, this.wrapper ?? this.button);
  }

  override setConnections(): void {
    super.setConnections();
    const { connections, button, optionList } = this;
    const registry = WindowListeners.instance;
    registry.addSelect(this);
    registry.addShowOnTopComponent(this);
    connections.add(() => registry.removeSelect(this));
    this.listenToWindow("resize", () => this.measureButton());

    for (const action of ["click_button", "arrow_button"]) {
      this.listenToPart(button, action, () => {
        // Set even for an empty list, where showContent() isn't called: a later Escape or outside
        // click then still goes through showContent(false).
        this.open = true;
        if (this.optionsLength() > 0) this.showContent(true);
      });
    }
    this.listenToPart(button, "edit_submit", (data) => this.emit({ action: "rename", data }));
    this.listenToPart(button, "edit_change", (data) => this.emit({ action: "editChange", data }));
    // The label belongs to this element, so a click on it doesn't count as outside and has to
    // close the list itself.
    connections.connect(this.label?.sigClick, () => this.showContent(false));
    connections.connect(optionList.sigSelect, (option) => this.choose(option));
    // A locked option closes the list but leaves the active option and the button's text as they
    // were.
    connections.connect(optionList.sigSelectLocked, () => {
      this.showContent(false);
      button.setFocus(false);
      this.emit({ action: "lockedSelected" });
    });
    connections.on(this.element(), "keydown", (event) => {
      // Keeps the key from the window listener and from parents. The listener on the window still
      // serves Escape when the focus is elsewhere.
      event.stopPropagation();
      this.closeOnEscape(event); // the window no longer sees the key
      this.typeAhead(event);
    });
  }

  override disconnectSignals(): void {
    super.disconnectSignals();
    this.button.disconnectSignals();
  }

  /** Lays the active option over the button, as far as the list stays inside the window. */
  _positionOptionList(): void {
    // Without an active option, the first one is laid over the button.
    const option = this.getActiveItem() ?? this.optionList.getFirstItem();
    const list = this.optionList.getElement();
    // A divider can't stand in for an option, so the list then keeps its former position.
    if (!option || option instanceof Divider || !list) return;
    this.measureButton();
    if (!this.buttonBox) return;
    const [offset, scroll] = this._offsetTop(option.element().offsetTop, this.buttonBox.y, list.scrollHeight);
    // The negative margin pulls the list up: an option 72 pixels down gives -72px, which brings it
    // level with the button.
    this.optionList.setScrollTop(scroll).style.marginTop = `${-offset}px`;
  }

  /**
   * Gives how far to pull the list up and how far to scroll it. In a window and root 800 high,
   * with the button at 300, a list of 200 and the option at 48, no limit is hit and the result is
   * [48, 0].
   */
  private _offsetTop(
    optionTop: number,
    buttonTop: number,
    listHeight: number,
  ): [offset: number, scroll: number] {
    const available = WindowListeners.instance.rootClinetRect.height - TOP_MARGIN;
    const bottom = buttonTop + listHeight;
    const scroll = bottom < available ? 0 : bottom - available + buttonTop;
    // The list starts at the margin and scrolls until the option is level with the button. Button
    // at 300 and option at 600 give [252, 348]: the list begins at 48, and the option lands at 48
    // + 600 - 348 = 300.
    if (listHeight > available) return [buttonTop - TOP_MARGIN, optionTop - buttonTop + TOP_MARGIN];
    // Aligning would push the top above the margin, so the list starts there instead: button at
    // 100 and option at 96 give an offset of 52, and 100 - 52 = 48.
    if (this.snapToToolbar && buttonTop - optionTop < TOP_MARGIN) return [buttonTop - TOP_MARGIN, scroll];
    // Covers a list that would run past the bottom even when aligned. In a window of 800, with the
    // button at 700, a list of 200 and the option at 24, the offset is 100 and the list ends at
    // 800.
    if (window.innerHeight < bottom - optionTop + OPTION_HEIGHT)
      return [Math.abs(window.innerHeight - bottom), scroll];
    return [optionTop, scroll];
  }

  private measureButton(): void {
    const box = this.button.getElement()?.getBoundingClientRect();
    // An element that isn't laid out measures zero, and such a box must not replace the last
    // usable one.
    if (box?.height) this.buttonBox = box;
  }

  private getActiveLabel(): string | undefined {
    const item = this.getActiveItem();
    // Undefined for an active item of another kind too, even a button, although button labels
    // count towards the width.
    return item instanceof TextRow ? item.getLabel() : undefined;
  }

  private choose(option: Component): void {
    // Closing and selecting come before the report, so a listener finds the list closed and the
    // new option active.
    this.showContent(false);
    this.setActiveItem(option).button.setFocus(false);
    const data: SelectChoice = {
      name: option.name,
      ComponentId: option.getComponentId(),
      databaseId: option.getDatabaseId(),
    };
    this.emit({ action: "selected", data });
  }

  /** Scrolls a list that is taller than the window to the first option whose name starts with the key. */
  private typeAhead(event: KeyboardEvent): void {
    // Skips leading digits and takes the letters after them. "b" passes, while "5" yields no
    // letter and "Enter" yields five, so both are turned away below.
    const letter = getKeyFromKeyboardEvent(event)?.match(/^\d*([a-z]*)/i)?.[1];
    // In a window 800 high, 33 options (792) are left alone and 34 (816) can be searched.
    if (letter?.length !== 1 || !this.open || this.optionsLength() * OPTION_HEIGHT <= window.innerHeight)
      return;
    // Compares names, not the labels shown. A match at index 10 scrolls to 240; without a match
    // the list stays put.
    const index = this.getItems().findIndex(({ name }) => name?.[0]?.toLowerCase() === letter);
    if (index >= 0) this.optionList.setScrollTop(index * OPTION_HEIGHT);
  }
}
