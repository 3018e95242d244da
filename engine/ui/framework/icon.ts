/*
 * Builds an element whose glyph is chosen by a class on an inner `i`; an icon set before the build
 * is only recorded, and one set later is also written to the element that content() keeps.
 */
import { Component, type ComponentProps } from "./component";
import { createElement } from "./markup";

export interface IconProps extends ComponentProps {
  /** A class of `ICON`. */
  icon?: string;
  frameless?: boolean;
}

/** A glyph in a square frame. */
export class Icon extends Component {
  private _icon: string | undefined;
  private _iconElement: HTMLElement | null = null;

  constructor(props: IconProps = {}) {
    super(props);
    this._icon = props.icon;
    this.addClass(props.frameless ? "icon_elem_small" : "icon_elem");
  }

  getIcon(): string | undefined {
    return this._icon;
  }

  setIcon(icon: string | undefined): this {
    if (icon === this._icon) return this;
    this._icon = icon;
    this.setIconClass();
    return this;
  }

  setIconClass(): void {
    // There is no element before the first build or after derefElement(); content() then reads the
    // class from _icon.
    if (this._iconElement) this._iconElement.className = this._icon ?? "";
  }

  override content(): HTMLElement {
    this._iconElement = createElement("i", this._icon);
    return createElement("div", "", createElement("div", "frame", this._iconElement));
  }

  override derefElement(): void {
    super.derefElement();
    this._iconElement = null;
  }
}

/** A handle that emits the drag signals. */
export class DraggableIcon extends Icon {
  constructor(props: IconProps = {}) {
    super({ ...props, draggable: true });
    this.addClass("draggable_icon");
  }

  override content(): HTMLElement {
    // Without an icon the handle is a bare div, so an icon set later shows only from the next
    // build.
    return this.getIcon() ? super.content() : createElement("div");
  }
}
