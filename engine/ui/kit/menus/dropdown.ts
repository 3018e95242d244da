/*
 * Closes an open list on window events. Clicks, touches and key presses are checked against the
 * open flag and the closing permission, and those that pass end in showContent(false), which
 * subclasses can override. Here that method keeps the list, the overlay and the report in step.
 * The window is listened to once setConnections() has run.
 */
import { getKeyFromKeyboardEvent } from "../../../core/page/keys";
import { type Component, Fragment } from "../../framework/component";
import { DETACH_STRATEGY } from "../../framework/constants";
import { createElement } from "../../framework/markup";
import { Expandable, type ExpandableProps } from "./expandable";

export interface DropdownProps extends ExpandableProps {
  /** Adds an overlay behind the open list, which closes it when clicked. */
  hasPopEffect?: boolean;
  /** A component whose clicks don't count as outside clicks. */
  clickTarget?: Component;
  /**
   * Governs Escape and outside clicks only, and defaults to true; showContent(false) closes the
   * list either way.
   */
  allowClosing?: boolean;
}

/** A pop-up list that closes on Escape and on clicks outside it. It reports "extended" with its open state. */
export class Dropdown extends Expandable {
  private readonly pop: Fragment | undefined;
  private clickTarget: Component | undefined;
  private allowClosing: boolean;

  constructor(props: DropdownProps = {}) {
    super(props);
    this.clickTarget = props.clickTarget;
    this.allowClosing = props.allowClosing ?? true;
    if (props.hasPopEffect) this.pop = new Fragment({ css: "-pop", visible: false });
    this.optionList.addClass(["dropdownList", "list"]).addCssToItems("list-item");
    // Depends on options being passed at all: an empty array sets the class, a missing one
    // doesn't.
    this.toggleClass("-dropdown", !!props.options);
  }

  override getValue(): string | null {
    return super.getValue() ?? null;
  }

  addOption(item: Component, before?: Component): this {
    return this.add(item, before);
  }

  /** Removes and disposes the item of that name. */
  removeOptions(name: string): this {
    this.optionList.remove(this.getItemByName(name));
    return this;
  }

  clearOptions(strategy: DETACH_STRATEGY = DETACH_STRATEGY.NO_DETACH): this {
    this.optionList.clear(strategy);
    return this;
  }

  optionsLength(): number {
    return this.optionList.size();
  }

  setClickTarget(component: Component): this {
    this.clickTarget = component;
    return this;
  }

  setAllowClosing(allow: boolean): this {
    this.allowClosing = allow;
    return this;
  }

  override showContent(open: boolean): void {
    // The base sets the open flag first, so a listener of the report reads the new state from
    // isOpen(). Setting the same state again reports again.
    super.showContent(open);
    this.pop?.setVisible(open);
    this.emit({ action: "extended", data: open });
  }

  closeIfOutside(event: Event): void {
    if (!this.open || !this.allowClosing) return;
    const path = event.composedPath();
    const isInside = [this._element, this.clickTarget?.getElement()].some(
      (node) => node && path.includes(node),
    );
    // The overlay is rendered inside this element, so a click on it counts as inside and needs its
    // own test to close the list.
    if (!isInside || (path[0] instanceof Element && path[0].classList.contains("-pop")))
      this.showContent(false);
  }

  override content(): HTMLElement {
    return createElement("div", "", this.optionList, this.pop);
  }

  override setConnections(): void {
    super.setConnections();
    this.listenToWindow("click", (event) => this.closeIfOutside(event));
    // A tap can raise touchstart and then click. The first closes the list, and the second finds
    // it closed and returns, so the tap gives one report.
    this.listenToWindow("touchstart", (event) => this.closeIfOutside(event));
    this.listenToWindow("keydown", (event) => this.closeOnEscape(event));
  }

  override disconnectSignals(): void {
    super.disconnectSignals();
    this.clickTarget?.disconnectSignals();
    this.pop?.disconnectSignals();
  }

  protected closeOnEscape(event: KeyboardEvent): void {
    // Checked before preventDefault(), so Escape keeps its default effect when there is nothing to
    // close.
    if (!this.open || !this.allowClosing || getKeyFromKeyboardEvent(event) !== "Escape") return;
    event.preventDefault(); // tells that something has closed
    this.showContent(false);
  }
}
