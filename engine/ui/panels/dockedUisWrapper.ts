/*
 * Arranges four containers around a canvas wrapper and keeps track of which items are docked
 * where. Adding an item first takes it out of every region, so a move needs no separate removal.
 * The canvas wrapper also takes plain elements, such as the overlay's layers, which are not items
 * and don't appear in the lookups.
 */
import { Component, type ComponentProps } from "../framework/component";
import { DETACH_STRATEGY, VISIBILITY_MODE } from "../framework/constants";
import { Container } from "../framework/container";
import { createElement } from "../framework/markup";

/**
 * The value and the type share a name: DOCKING_REGION.TOP can be used in code, and the type
 * accepts the four keys.
 */
export const DOCKING_REGION = { TOP: "TOP", RIGHT: "RIGHT", BOTTOM: "BOTTOM", LEFT: "LEFT" } as const;
export type DOCKING_REGION = keyof typeof DOCKING_REGION;

export const DOCKING_LAYOUT = { DEFAULT: "DEFAULT" } as const;
export type DOCKING_LAYOUT = keyof typeof DOCKING_LAYOUT;

/** The viewer's layout: the canvas with a docking region on each side. */
export class DockedUIsWrapper<Item extends Component = Component> extends Component {
  readonly layout: DOCKING_LAYOUT = DOCKING_LAYOUT.DEFAULT;
  private readonly top = new Container<Item>({ css: "top" });
  private readonly right = new Container<Item>({ css: "right" });
  private readonly bottom = new Container<Item>({ css: "bottom" });
  private readonly left = new Container<Item>({ css: "left" });
  private canvas: HTMLCanvasElement | null = null;

  constructor(props: ComponentProps = {}) {
    super(props);
    this.addClass("DockedUI-wrapper");
  }

  getCanvas(): HTMLCanvasElement | null {
    return this.canvas;
  }

  /** Only the first canvas is taken. */
  setCanvas(canvas: HTMLCanvasElement): this {
    if (this.canvas) return this;
    this.canvas = canvas;
    return this.appendChildrenToCanvasWrapper([canvas]);
  }

  appendChildrenToCanvasWrapper(elements: readonly Element[]): this {
    // Searching from this component's own element finds the right wrapper even if the page holds
    // another one with the same id.
    this.element()
      .querySelector("#canvas-wrapper")
      ?.append(...elements);
    return this;
  }

  /** Hides the canvas, so that the panels show over an XR session. */
  setXrMode(on: boolean): void {
    if (!this.canvas) return;
    // The display property is left alone, so the canvas keeps its place and size in the layout
    // during the session.
    this.canvas.style.opacity = on ? "0" : "1";
    this.canvas.style.visibility = on ? "hidden" : "visible";
    this.canvas.style.pointerEvents = on ? "none" : "all";
  }

  add(item: Item, region: DOCKING_REGION, dispose = false): this {
    // An item in LEFT that is added to TOP leaves LEFT here. The order matters, since remove also
    // resets the position and the visibility mode that are set next.
    this.remove(item, dispose);
    item.style.position = "relative";
    item.setVisibilityMode(VISIBILITY_MODE.DISPLAY);
    this.getContainer(region).add(item);
    return this;
  }

  remove(item: Item | undefined, dispose = false): this {
    // The filter is used for its effect as well: it tries the removal on all four containers and
    // keeps those that reported one.
    const removed = this.getContainers().filter((container) => container.remove(item, dispose));
    // Only an item that really was docked is reset, so a floating panel keeps its own position.
    if (item && removed.length > 0) {
      item.style.position = "";
      item.setVisibilityMode(VISIBILITY_MODE.VISIBILITY);
    }
    return this;
  }

  /** Docks the item in place of the one with its database id. */
  replace(item: Item, region: DOCKING_REGION, dispose = true): this {
    // If no docked item has this id, nothing is removed and the item is simply added.
    return this.remove(this.getItemById(item.getDatabaseId()), dispose).add(item, region);
  }

  contains(item: Item, region?: DOCKING_REGION): boolean {
    return region ? this.getContainer(region).contains(item) : this.getAllItems().includes(item);
  }

  getContainer(region: DOCKING_REGION): Container<Item> {
    return { TOP: this.top, RIGHT: this.right, BOTTOM: this.bottom, LEFT: this.left }[region];
  }

  getContainers(): Container<Item>[] {
    return [this.top, this.right, this.bottom, this.left];
  }

  getAllItems(): Item[] {
    return this.getContainers().flatMap((container) => container.getItems());
  }

  getItemById(id: string | undefined): Item | undefined {
    // Without this check, an undefined id would match the first item that has no database id.
    return id === undefined ? undefined : this.getAllItems().find((item) => item.getDatabaseId() === id);
  }

  clear(strategy: DETACH_STRATEGY = DETACH_STRATEGY.NO_DETACH): this {
    for (const container of this.getContainers()) container.clear(strategy);
    return this;
  }

  /** Does nothing: the wrapper is always shown. */
  override setVisible(): this {
    return this;
  }

  getLayout(): HTMLElement {
    // The id is what appendChildrenToCanvasWrapper searches for, so the two must change together.
    const canvasWrapper = Object.assign(createElement("div", "canvas-wrapper"), { id: "canvas-wrapper" });
    const row = createElement("div", "docking-horizontal", this.left, canvasWrapper, this.right);
    return createElement("div", "", this.top, row, this.bottom);
  }

  override content(): HTMLElement {
    return this.getLayout();
  }
}
