/*
 * Wraps one container as the option list of an item and passes item and selection calls on to it.
 * The open state lives in a single flag that subclasses share, and showContent() is the point they
 * override to change what opening means. The value of the whole is the name of the active option,
 * so selecting and setting a value are the same operation.
 */
import type { Component } from "../../framework/component";
import { CLASS_SHOW_CONTENT, DETACH_STRATEGY } from "../../framework/constants";
import {
  Container,
  type ContainerUpdate,
  type HeaderProps,
  type ItemKey,
  type ItemList,
  type SigRestoreCache,
} from "../../framework/container";
import { createElement } from "../../framework/markup";
import { Button } from "../button";
import { ValueItem, type ValueItemProps } from "../item";

export interface ExpandableProps extends ValueItemProps<string>, ContainerUpdate {
  header?: HeaderProps;
  allowInactiveList?: boolean;
  /** Adds a button that condenses the list to its first items. */
  expandable?: boolean;
}

/**
 * Both the number of items kept and the size from which the button shows. With 4 items the button
 * stays hidden and all 4 are kept; with 8, condensing keeps the first 5.
 */
const CONDENSED_SIZE = 5;

/** An item with a list of options that opens and closes. It passes the reports of the list's header on as "header". */
export class Expandable extends ValueItem<string> {
  protected readonly optionList: Container;
  protected open = false;
  private expanded = false;
  private readonly expandButton: Button | undefined;

  constructor(props: ExpandableProps = {}) {
    super(props);
    const { name, options, changeable = true, header, allowInactiveList, selected } = props;
    const listProps = { options, changeable, header, allowInactiveList };
    // An item named "sort" gets a list named "sort-container".
    this.optionList = new Container({ ...listProps, name: `${name}-container`, stopPropagation: true });
    // Goes to the list rather than through this.setActiveItem(): an override in a subclass would
    // run here before that subclass has set its own fields, such as the button of a select.
    if (selected) this.optionList.setActiveItem(selected);
    if (props.expandable) {
      this.expandButton = new Button({ label: "Expand list", visible: false }).setAsSingleButton();
      this.addClass("-expndable");
    }
  }

  update(props: ContainerUpdate, strategy: DETACH_STRATEGY = DETACH_STRATEGY.FULL_DETACH): this {
    this.optionList.update(props, strategy);
    return this;
  }

  /** Disposes the former options. */
  setOptions(options: ItemList, selected?: ItemKey): this {
    this.optionList.update({ options, selected }, DETACH_STRATEGY.FULL_DETACH);
    return this;
  }

  add(item: Component, before?: Component): this {
    this.optionList.add(item, before);
    return this;
  }

  override getValue(): string | null | undefined {
    // Undefined both when no option is active and when the active one has no name.
    return this.getActiveItem()?.name;
  }

  setValue(value: ItemKey): this {
    return this.setActiveItem(value);
  }

  getActiveItem(): Component | null {
    return this.optionList.getActiveItem();
  }

  setActiveItem(item: ItemKey): this {
    this.optionList.setActiveItem(item);
    return this;
  }

  getItems(): Component[] {
    return this.optionList.getItems();
  }

  getItemByName(name: string): Component | undefined {
    return this.optionList.getItemByName(name);
  }

  setSigRestoreCache(cache: SigRestoreCache): this {
    this.optionList.sigRestoreCache = cache;
    return this;
  }

  highlight(item: ItemKey): void {
    // Bypasses setActiveItem(), so what a subclass adds there, such as a new button text, doesn't
    // happen.
    this.optionList.setActiveItem(item);
    this.hideContent();
  }

  unhighlight(): void {
    this.highlight(null);
  }

  isOpen(): boolean {
    return this.open;
  }

  showContent(open: boolean): void {
    this.open = open;
    this.toggleClass(CLASS_SHOW_CONTENT, open);
    if (!open) this.showTooltip();
  }

  hideContent(): void {
    // Runs the subclass's showContent(), with its reports, unless the subclass overrides this
    // method too.
    this.showContent(false);
  }

  /** Shows all items, or only the first five. */
  setExpandList(expanded = this.expanded): void {
    if (!this.expandButton) return;
    // Stored so that a call without an argument applies the current state again, for instance
    // after the options have changed. The button starts hidden and appears only through such a
    // call.
    this.expanded = expanded;
    this.expandButton.setLabel(expanded ? "Condense list" : "Expand list");
    this.expandButton.setVisible(this.optionList.size() >= CONDENSED_SIZE);
    this.optionList.filter((items) => (expanded ? items : items.slice(0, CONDENSED_SIZE)));
  }

  override content(): HTMLElement {
    return createElement("div", "", this.optionList, this.expandButton);
  }

  override setConnections(): void {
    super.setConnections();
    // The header is looked up once, when connecting; a list without one has no signal to pass on.
    this.connections.connect(this.optionList.headerComp?.sigState, (data) =>
      this.emit({ action: "header", data }),
    );
    this.connections.connect(this.expandButton?.sigState, () => this.setExpandList(!this.expanded));
  }
}
