import type { Vector2Like } from "../../core/math";
import { clamp } from "../../core/math/scalars";
import type { Component } from "../framework/component";
import { Container, type ContainerProps } from "../framework/container";
import type { SYSTEM_UI_TYPE } from "./systemUisWrapper";

/** A floating panel that closes when the mouse is pressed outside it. */
export class FloatingUi<Item extends Component = Component> extends Container<Item> {
  floatingUiType: SYSTEM_UI_TYPE | undefined;
  /** Returns true for outside presses that keep the panel open. */
  onCanvasMousedownException: (event: MouseEvent) => boolean = () => false;
  private closesOnMousedown = true;

  constructor(props: ContainerProps<Item> = {}) {
    super(props);
    this.addClass("floatingUi").addCssToItems("floatingUi-item");
  }

  hideOnMousedown(allow: boolean): this {
    this.closesOnMousedown = allow;
    return this;
  }

  /** Keeps the panel inside `bounds` and clear of the editor's panels, and writes the result back into `position`. */
  updatePosition(bounds: Vector2Like, position: { x: number; y: number }, margin = 8): void {
    if (!this._element) return;
    const left = margin + (document.querySelector<HTMLElement>(".leftPanelBlock")?.offsetWidth ?? 0);
    const top = margin + (document.querySelector<HTMLElement>(".header-new")?.offsetHeight ?? 0);
    position.x = clamp(position.x, left, bounds.x - (margin + this._element.offsetWidth));
    position.y = clamp(position.y, top, bounds.y - (margin + this._element.offsetHeight));
    this.style.left = `${position.x}px`;
    this.style.top = `${position.y}px`;
  }

  onCanvasMousedown(event: MouseEvent): void {
    if (!this.closesOnMousedown || !this.isVisible()) return;
    if (event.composedPath().includes(this.element()) || this.onCanvasMousedownException(event)) return;
    this.setVisible(false);
    this._setEditing(false);
  }

  _setEditing(editing: boolean): void {
    this.toggleClass("editing", editing);
  }

  disconnectWindowListeners(): void {
    this.connections.removeAll();
  }

  /** The items get no selection, unlike those of other containers. */
  override setConnections(): void {
    this.disconnectWindowListeners();
    this.listenToWindow("mousedown", (event) => this.onCanvasMousedown(event));
  }
}
