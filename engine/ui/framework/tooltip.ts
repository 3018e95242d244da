/*
 * Shows a single tooltip beside whichever element asked last. TooltipWrapper.showTooltip() hides
 * the old content, measures the target, passes text and place to the shared __Tooltip and reveals
 * it through a class, while its elements stay in the page. update() has to run before
 * setPosition(), which measures the box that the new text produces and reads the side and offset
 * stored by update().
 */
import type { Vector2Like } from "../../core/math";
import { CLASS_HIDDEN, CLASS_SHOW_CONTENT, POSITION } from "./constants";
import { createElement, toRem } from "./markup";
import styles from "./tooltip.css?inline";

export interface Tooltip {
  readonly text: string;
  readonly shortcut?: string;
  readonly position?: POSITION;
  readonly offset?: Vector2Like;
}

const GAP = 8;
const NOMINAL_HEIGHT = 14;
const NO_OFFSET = { x: 0, y: 0 };

export class __Tooltip {
  private readonly text = createElement("span", "tooltip-text");
  private readonly shortcut = createElement("span", "tooltip-shortcut");
  private _enabled = true;
  private _position: POSITION = POSITION.BOTTOM;
  private _offset: Vector2Like = NO_OFFSET;
  private _element: HTMLElement | null = null;

  update({ text, shortcut, position, offset }: Tooltip): this {
    this.text.textContent = text;
    this.shortcut.textContent = shortcut ?? "";
    this.shortcut.classList.toggle(CLASS_HIDDEN, !shortcut);
    this._position = position ?? POSITION.BOTTOM;
    this._offset = offset ?? NO_OFFSET;
    return this;
  }

  setEnabled(enabled: boolean): void {
    this._enabled = enabled;
    if (!enabled) this.hideContent();
  }

  showContent(): void {
    if (this._enabled) this.element().classList.add(CLASS_SHOW_CONTENT);
  }

  hideContent(): void {
    this.element().classList.remove(CLASS_SHOW_CONTENT);
  }

  /** Places the tooltip beside a box, given in viewport pixels, and keeps it inside the viewport. */
  setPosition(corner: Vector2Like, width: number, height: number): void {
    const element = this.element();
    const own = element.getBoundingClientRect();
    let [x, y] = {
      TOP: [corner.x, corner.y - NOMINAL_HEIGHT - GAP],
      RIGHT: [corner.x + width + GAP - own.width, corner.y],
      BOTTOM: [corner.x, corner.y + height + GAP],
      LEFT: [corner.x - own.width - GAP, corner.y],
    }[this._position];
    const bottom = y + own.height;
    // In a window 600 wide, a tooltip of 120 at x = 560 moves to 600 - 128 = 472. The order
    // matters: one of 700 first gets -108, which the next check turns into 8, so its beginning
    // stays in view.
    if (x + own.width > window.innerWidth) x = window.innerWidth - (own.width + GAP);
    if (x < 0) x = GAP;
    if (bottom > window.innerHeight) y = window.innerHeight - (own.height + GAP);
    if (bottom < 0) y = GAP;
    // The offset is added after the corrections, so it can still shift the tooltip past the gap.
    element.style.left = toRem(x + this._offset.x);
    element.style.top = toRem(y + this._offset.y);
  }

  content(): HTMLElement {
    return createElement("span", "tooltip", this.text, this.shortcut);
  }

  element(force = false): HTMLElement {
    if (this._element === null || force) this._element = this.content();
    return this._element;
  }
}

/**
 * Owns the one tooltip of the page, which has one pointer. It lies outside every viewer, so it brings its own styles.
 */
export class TooltipWrapper {
  static instance: TooltipWrapper | null = null;
  static element: HTMLElement;
  private static _tooltip: __Tooltip;

  static init(): void {
    if (TooltipWrapper.instance !== null) return;
    TooltipWrapper.instance = new TooltipWrapper();
    TooltipWrapper._tooltip = new __Tooltip();
    const sheet = createElement("style", "", styles);
    TooltipWrapper.element = createElement("div", "tooltip_wrapper", TooltipWrapper._tooltip, sheet);
    document.body.append(TooltipWrapper.element);
  }

  static showTooltip(target: HTMLElement | null | undefined, tooltip: Tooltip): void {
    // Also creates the tooltip on the first call, through init(), so _tooltip is set from here on.
    TooltipWrapper.hideTooltip();
    // offsetParent is null for an element that is detached or not displayed, and also for one with
    // a fixed position.
    if (!target?.offsetParent) return;
    const box = target.getBoundingClientRect();
    TooltipWrapper._tooltip.update(tooltip).setPosition(box, box.width, box.height);
    if (box.x !== 0 || box.y !== 0) TooltipWrapper._tooltip.showContent();
  }

  static hideTooltip(): void {
    TooltipWrapper.init();
    TooltipWrapper._tooltip.hideContent();
  }
}
