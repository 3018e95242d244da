/*
 * Builds a collapsible section from a header row and an option list. A click on the header flips
 * the open state through showContent(), which sets the height limit, takes the items out of the
 * document or puts them back, and reports the change. hideContent() is the quiet way to close. The
 * list joins the element only when it has items or is asked to stay, so setOptions() may have to
 * attach it later.
 */
import type { Component } from "../../framework/component";
import type { ItemList } from "../../framework/container";
import { Icon } from "../../framework/icon";
import { ICON } from "../../framework/iconSet";
import { createElement } from "../../framework/markup";
import { WindowListeners } from "../../framework/windowListeners";
import { TextRow, type TextRowProps } from "../textRow";
import { Expandable, type ExpandableProps } from "./expandable";

export interface PanelDropdownProps extends ExpandableProps {
  /** The props of the header row. */
  button?: TextRowProps;
  /**
   * Any value but "left", including none, puts the icon on the right.
   */
  iconPosition?: "left" | "right";
  /** Starts open. */
  expanded?: boolean;
  /** Keeps the list in the element although it is empty. */
  appendEmptyList?: boolean;
}

/**
 * So large a limit that an open list in practice takes its natural height.
 */
const OPEN_HEIGHT_REM = 9999;

/** A section whose header row shows and hides its list. It reports "extended" with its open state. */
export class PanelDropdown extends Expandable {
  private readonly header: TextRow;
  private readonly appendEmptyList: boolean;

  constructor(props: PanelDropdownProps = {}) {
    // The options are held back here and added at the end of the constructor through setOptions().
    // The keys after the spread win over the caller's, so the list gets no header of its own.
    super({ ...props, options: [], header: undefined, changeable: true });
    const { button = {}, iconPosition, expanded = false, options = [] } = props;
    const side = iconPosition === "left" ? "preButtons" : "buttons";
    const icon = new Icon({ icon: ICON.EXPAND_CLOSED_TEMP, css: "panelDropdown_icon" });
    // The icon goes after the caller's own buttons on that side: [a, b] becomes [a, b, icon]. The
    // other side stays as given.
    this.header = new TextRow({ ...button, [side]: [...(button[side] ?? []), icon] }).addClass("-header");
    this.appendEmptyList = !!props.appendEmptyList;
    this.optionList
      .setStopPropagation(false)
      .addClass(["dropdownList", "list", "panelDropdown"])
      .addCssToItems("list-item");
    this.addClass("dropdown-panel").showContent(expanded);
    this.setOptions(options);
  }

  getHeader(): TextRow {
    return this.header;
  }

  getOptions(): Component[] {
    return this.getItems();
  }

  /** The former options aren't disposed. */
  override setOptions(options: ItemList): this {
    this.optionList.update({ options });
    // An empty list may have been left out by content(). Appending one that is already there only
    // moves it to the end, without a copy.
    if (options.length > 0) this._element?.append(this.optionList.element());
    return this;
  }

  setContainerHeight(rem: number): void {
    this.optionList.style.maxHeight = `${rem}rem`;
  }

  override showContent(open: boolean): void {
    super.showContent(open);
    this.setContainerHeight(open ? OPEN_HEIGHT_REM : 0);
    if (open) this.optionList.reAddChildrenToDOM();
    else this.optionList.removeChildrenFromDOM();
    // Sent by hand on opening and closing alike; through the connection in setConnections() it
    // also brings the section to the top.
    this.sigClick.emit({ target: this });
    this.emit({ action: "extended", data: open });
  }

  /** Leaves the items in the document. */
  override hideContent(): void {
    // Calls the base version to skip this class's own, so neither a click signal nor "extended" is
    // sent.
    super.showContent(false);
    this.setContainerHeight(0);
  }

  override content(): HTMLElement {
    const hasList = this.appendEmptyList || this.optionList.size() > 0;
    return createElement("div", "", this.header, hasList && this.optionList);
  }

  override setConnections(): void {
    // The base's connections aren't made here, as its setConnections() isn't called.
    const registry = WindowListeners.instance;
    registry.addShowOnTopComponent(this);
    this.connections.add(() => registry.removeShowOnTop(this));
    this.connections.connect(this.sigClick, () => registry.showOnTop(this));
    this.connections.connect(this.header.sigClick, () => this.showContent(!this.open));
  }
}
