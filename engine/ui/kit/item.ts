/*
 * Owns the optional parts of a row, namely a label, an icon and a container of buttons on each
 * side, and leaves their layout to subclasses. Parts given to the constructor are connected in
 * setConnections. An icon or right-hand row that is added later is connected on the spot, and is
 * also put into the element if that has been built. Both ways of locking share one guard, so that
 * repeating a state changes nothing. ValueItem adds a stored value with strict comparison.
 */
import { Component, type ComponentProps } from "../framework/component";
import { Container, type ItemList, presentItems } from "../framework/container";
import { Icon } from "../framework/icon";
import { ICON } from "../framework/iconSet";
import { Label } from "../framework/label";
import { type BUTTON_TYPES, Button, type ButtonProps } from "./button";

export interface ItemProps extends ComponentProps {
  label?: string;
  icon?: string;
  /** The components on the right, and on the left. */
  buttons?: ItemList;
  preButtons?: ItemList;
}

/**
 * The reserved name under which the texture button is found again among the right buttons.
 */
const TEXTURE_BUTTON = "textureButton";

function createButtonRow(css: string, options: ItemList | undefined): Container | undefined {
  // No container is made for an empty list, so the fields that hold one may be undefined.
  return presentItems(options).length > 0 ? new Container({ css, options, changeable: true }) : undefined;
}

/** The base of row-like widgets, which arrange its parts. Clicks on them report "label", "icon" and "button". */
export class Item extends Component {
  protected label: Label | undefined;
  protected icon: Icon | undefined;
  protected buttons: Container | undefined;
  /**
   * Set by the constructor alone. Unlike the right row, it isn't created on demand later.
   */
  protected readonly preButtons: Container | undefined;
  /**
   * A subclass that overrides this field sets it only after this constructor has returned, so it
   * must not be read in the constructor.
   */
  protected readonly isLabelClickable: boolean = true;

  constructor(props: ItemProps = {}) {
    super(props);
    if (props.label) this.label = new Label({ label: props.label });
    if (props.icon) this.icon = new Icon({ icon: props.icon });
    this.buttons = createButtonRow("icon_container", props.buttons);
    this.preButtons = createButtonRow("pre_icon_container", props.preButtons);
  }

  getButtons(): Component[] | undefined {
    return this.buttons?.getItems();
  }

  getPreButtons(): Component[] | undefined {
    return this.preButtons?.getItems();
  }

  findButtonByName(name: string): Component | undefined {
    return this.buttons?.getItemByName(name);
  }

  replaceButtons(buttons: ItemList): this {
    this.clearButtons();
    // Goes through addButton, so that a row which started without buttons gets its container now.
    for (const button of presentItems(buttons)) this.addButton(button);
    return this;
  }

  replacePreButtons(buttons: ItemList): this {
    this.preButtons?.clear().addItems(buttons);
    return this;
  }

  clearButtons(): this {
    this.buttons?.clear();
    return this;
  }

  clearPreButtons(): this {
    this.preButtons?.clear();
    return this;
  }

  addTextureButton(props: ButtonProps = { textureButton: true }): this {
    // The name comes after the spread, so that `props` can't replace it and break the lookup.
    this.addButton(new Button({ ...props, name: TEXTURE_BUTTON }).addClass("texture-button"));
    return this.addClass("texture-button");
  }

  getTextureButton(): Button | undefined {
    return this.findButtonByName(TEXTURE_BUTTON) as Button | undefined;
  }

  updateTextureButton(buttonType: BUTTON_TYPES, source: ButtonProps["source"] = ICON.PLUS): this {
    // For the type "icon" the source is itself the icon's name; the other types clear the icon.
    const icon = buttonType === "icon" ? String(source) : undefined;
    this.getTextureButton()?.updateButton({ buttonType, source, icon });
    return this;
  }

  resetTextureButton(): this {
    this.getTextureButton()?.setTextureButton();
    return this;
  }

  setTextureButtonActive(active: boolean): this {
    this.getTextureButton()?.setActive(active);
    return this;
  }

  getIcon(): Icon | undefined {
    return this.icon;
  }

  setIcon(icon: string): this {
    if (this.icon) this.icon.setIcon(icon);
    else {
      this.icon = new Icon({ icon, css: "icon_label" });
      // Without an element there is nothing to append to; the icon is then placed when the element
      // is built.
      this._element?.append(this.icon.element());
      this.connectIcon();
    }
    return this;
  }

  /** Shows the lock in place of the icon. */
  override setLocked(locked = true): this {
    // When the state is already set, the icon is left alone.
    if (this.changeLock(locked)) this.setIcon(ICON.LOCK2).icon?.setVisible(locked);
    return this;
  }

  /** Shows the lock in place of the right buttons. */
  setLockedRight(locked = true): this {
    if (this.changeLock(locked))
      this.replaceButtons([locked && new Icon({ icon: ICON.LOCK2, css: "icon_label" })]);
    return this;
  }

  override setConnections(): void {
    if (this.isLabelClickable)
      this.connections.connect(this.label?.sigClick, () => this.emit({ action: "label" }));
    this.connectIcon();
    this.connectButtons(this.buttons);
    this.connectButtons(this.preButtons);
  }

  /**
   * The first button creates the row and connects it. Later ones join the same container, whose
   * one connection reports them too.
   */
  protected addButton(button: Component): void {
    if (this.buttons) this.buttons.add(button);
    else {
      this.buttons = new Container({ css: "icon_container", options: [button], changeable: true });
      this.connectButtons(this.buttons);
      // A separate method does the placing, so that subclasses with another layout can override
      // it.
      if (this._element) this.placeButtons(this._element, this.buttons.element());
    }
  }

  /** Places the right buttons when they are created after the element. */
  protected placeButtons(element: HTMLElement, buttons: HTMLElement): void {
    element.append(buttons);
  }

  private changeLock(locked: boolean): boolean {
    if (locked === this.isLocked()) return false;
    // Calls the base class and not this.setLocked, which would come back here and, for
    // setLockedRight, bring in the left icon as well.
    super.setLocked(locked);
    this.label?.setDisabled(locked);
    return true;
  }

  private connectIcon(): void {
    this.connections.connect(this.icon?.sigClick, () => this.emit({ action: "icon" }));
  }

  private connectButtons(row: Container | undefined): void {
    // The name of the chosen button is the data, so buttons need distinct names to be told apart.
    this.connections.connect(row?.sigSelect, ({ name }) => this.emit({ action: "button", data: name }));
  }
}

export interface ValueItemProps<Value> extends ItemProps {
  value?: Value;
}

/** An item with a value. */
export class ValueItem<Value = unknown> extends Item {
  protected value: Value | undefined;

  constructor(props: ValueItemProps<Value> = {}) {
    super(props);
    this.value = props.value;
  }

  /**
   * Null is left to subclasses, such as a check box in its uncertain state.
   */
  getValue(): Value | null | undefined {
    return this.value;
  }

  equals(other: unknown): boolean {
    // Strict, so two arrays with the same entries differ; NumberInput overrides this for that
    // reason.
    return other === this.value;
  }
}
