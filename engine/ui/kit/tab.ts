/*
 * Wraps an inner list of items in a strip with an optional label. The inner container holds the
 * items and the active one, so the value is read from there rather than stored a second time. When
 * the container signals a selection, the strip marks that item as active and reports its name to
 * the owner.
 */
import type { Component } from "../framework/component";
import { Container, type ContainerProps, type ItemKey, type ItemList } from "../framework/container";
import { createElement } from "../framework/markup";
import { ValueItem, type ValueItemProps } from "./item";

export interface TabProps extends ValueItemProps<string>, ContainerProps {}

/** A strip of tabs. It reports "selected" and "selectedLocked" with the name of the chosen one. */
export class Tab extends ValueItem<string> {
  protected readonly tabList: Container;

  constructor(props: TabProps = {}) {
    super(props);
    // Both levels get the same props, so the overrides stand after the spread to win over the
    // caller's values. Without the cleared id, the list could carry the same id as the element
    // around it.
    this.tabList = new Container({
      ...props,
      css: "tab",
      HTMLElementId: undefined,
      visible: true,
      changeable: true,
    });
    this.tabList.addCssToItems("tab-item").addCssToItems("ignor-hover").setActiveItem(props.selected);
    this.toggleClass("tab-row", !!this.label);
  }

  /**
   * Gives undefined while no item is active.
   */
  override getValue(): string | null | undefined {
    return this.getActiveItem()?.name;
  }

  setValue(name: string): this {
    // Does nothing if that item is active already. The "selected" report comes from choose(), not
    // from here.
    if (this.getActiveItem()?.name !== name) this.tabList.setActiveItem(name);
    return this;
  }

  getActiveItem(): Component | null {
    return this.tabList.getActiveItem();
  }

  getItems(): Component[] {
    return this.tabList.getItems();
  }

  setItems(options: ItemList, selected?: ItemKey): this {
    this.tabList.update({ options, selected });
    return this;
  }

  add(tab: Component): this {
    this.tabList.add(tab);
    return this;
  }

  remove(tab: Component): this {
    this.tabList.remove(tab);
    return this;
  }

  getSize(): number {
    return this.tabList.size();
  }

  getScrollLeft(): number {
    return this.tabList.getElement()?.scrollLeft ?? 0;
  }

  override setScrollLeft(value: number): this {
    this.tabList.setScrollLeft(value);
    return this;
  }

  override content(): HTMLElement {
    return createElement("div", "", this.label, this.tabList);
  }

  override setConnections(): void {
    this.connections.connect(this.tabList.sigSelect, (tab) => this.choose(tab));
    this.connections.connect(this.tabList.sigSelectLocked, ({ name }) =>
      this.emit({ action: "selectedLocked", data: name }),
    );
  }

  protected choose(tab: Component): void {
    // The item becomes active before the report goes out, so a listener that calls getValue() gets
    // the new name.
    this.tabList.setActiveItem(tab);
    this.emit({ action: "selected", data: tab.name });
  }
}
