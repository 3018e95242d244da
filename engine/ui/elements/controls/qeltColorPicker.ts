/*
 * Keeps one colour, as a hue in degrees and a saturation and brightness in percent, and draws it
 * as a pointer on the palette and a knot on the slider. Attributes come in through update(), which
 * collects them for a moment before performUpdate() copies them into the colour. Presses, drags
 * and keys all go through pick(), which changes the colour, writes the changed parts to the data
 * and the attributes, redraws and reports. While a part is held, `draggedPart` keeps update() from
 * asking for a redraw.
 */
import { debounce } from "../../../core/async/debounce";
import { Listeners } from "../../../core/listeners";
import { convertHSBToRGB } from "../../../core/math/colorMath";
import { clamp, clamp01 } from "../../../core/math/scalars";
import { WebCompChangeType } from "../events";
import { QeltTargetedWebComponent } from "../qeltWebComponent";
import { getObservedAttributes, WebCompType } from "../vocabulary";
import { takeArrowKey, takeSliderKey } from "./arrowKeys";
import { getClientPoint, leaveField } from "./pointer";

type PointerInput = MouseEvent | TouchEvent;

const KNOT_SIZE = 11;
/** Percents or degrees. A single one often gives the same 8-bit colour, which the host would write back. */
const KEY_STEP = 2;
/** The host writes the three attributes one after another; they are drawn together. */
const UPDATE_DELAY_MS = 30;
/** Touch listeners have to be able to keep the page from scrolling. */
const ACTIVE = { passive: false };

/** The share of a length, from 0 to 1; 0 when there is no length. */
const toRatio = (offset: number, length: number) => (length > 0 ? clamp01(offset / length) : 0);

/**
 * A step up from 99 ends at 100, not at 101.
 */
const moveWithin = (percent: number, steps: number) => clamp(percent + steps * KEY_STEP, 0, 100);

/**
 * Cancelling a touch keeps the page from scrolling and the browser from sending mouse events after
 * it. A touch that can't be cancelled any more, as during a scroll, is only read.
 */
function readPoint(event: PointerInput): { x: number; y: number } {
  if ("touches" in event && event.cancelable) event.preventDefault();
  return getClientPoint(event);
}

/** Edits a colour with a palette of saturation and brightness, and a hue slider. */
export class QeltColorPicker extends QeltTargetedWebComponent {
  static override get observedAttributes(): string[] {
    return getObservedAttributes(["hue", "saturation", "brightness"]);
  }

  /**
   * Field initialisers run right after super() returns, so the parts must exist by then.
   */
  private readonly palette = this.getPart(".qelt-color-picker_palette");
  private readonly pointer = this.getPart(".qelt-color-picker_palette-pointer");
  private readonly hueSlider = this.getPart(".qelt-color-picker_hue-slider");
  private readonly knot = this.getPart(".qelt-color-picker_hue-slider-knot");
  /**
   * The numbers that drawing and reports work from; the data and the attributes hold the same
   * parts as strings.
   */
  private readonly color = { hue: 0, saturation: 0, brightness: 0 };
  /**
   * Listeners of the running drag. Those that wait for a press belong to `connections`.
   */
  private readonly drag = new Listeners();
  /**
   * The palette or the slider while it is held, otherwise null.
   */
  private draggedPart: HTMLElement | null = null;
  private readonly requestUpdate = debounce<void>(() => this.performUpdate(), UPDATE_DELAY_MS);

  constructor() {
    super(WebCompType.COLOR_PICKER, ".qelt-color-picker");
    this._attributesToKeep.push("focused");
    this.initialData = { ...this.data, hue: "0", saturation: "0", brightness: "0" };
    this.updatePalette();
    this.updateHueSlider();
  }

  /** What the host writes back during a drag never moves the picker under the pointer. */
  update(): void {
    if (!this.draggedPart) this.requestUpdate();
  }

  /**
   * A missing part counts as 0. With a hue of 360 and an incoming 0, the hue stays at 360, as both
   * are red. With 210 and an incoming black, it stays at 210, so that the slider doesn't jump.
   */
  performUpdate(): void {
    const [hue, saturation, brightness] = ["hue", "saturation", "brightness"].map((name) =>
      Number(this.data[name] ?? 0),
    );
    Object.assign(this.color, { saturation, brightness });
    // Red stays at the right end of the slider, and black keeps the hue that it had.
    const keepsHue = (this.color.hue >= 359 && hue === 0) || (saturation === 0 && brightness === 0);
    if (!keepsHue) {
      this.color.hue = hue;
      this.updateHueSlider();
    }
    this.updatePalette();
  }

  updatePalette(): void {
    const { hue, saturation, brightness } = this.color;
    this.palette.style.backgroundColor = `hsl(${hue}, 100%, 50%)`;
    this.pointer.style.left = `${saturation}%`;
    // The top of the palette is the brightest, so a brightness of 80 lies at 20%.
    this.pointer.style.top = `${100 - brightness}%`;
  }

  /** The position is relative, so it holds when the picker is laid out later or resized. */
  updateHueSlider(): void {
    const { hue } = this.color;
    // A hue that is no number leaves the knot where it was.
    if (Number.isNaN(hue)) return;
    this.knot.style.left = `calc((100% - ${KNOT_SIZE / 2}px) * ${hue / 360} - ${KNOT_SIZE / 2}px)`;
    this.knot.style.backgroundColor = `hsl(${hue}, 100%, 50%)`;
  }

  getPaletteDimensions(): DOMRect {
    return this.palette.getBoundingClientRect();
  }

  /** Converts a viewport position to whole percents of the palette. */
  normalizePalettePosition(x: number, y: number): { x: number; y: number } {
    const { left, top, width, height } = this.getPaletteDimensions();
    // In a palette 200 px wide, a point 50 px from its left edge gives 25. A point outside counts
    // as one on the nearest edge.
    return { x: Math.round(toRatio(x - left, width) * 100), y: Math.round(toRatio(y - top, height) * 100) };
  }

  getHueSliderDimensions(): { left: number; travel: number } {
    const { left, width } = this.hueSlider.getBoundingClientRect();
    return { left, travel: width - KNOT_SIZE };
  }

  updateSaturationBrightnessFromEvent(event: PointerInput): void {
    const point = readPoint(event);
    const { x, y } = this.normalizePalettePosition(point.x, point.y);
    // A point half across and a fifth down gives a saturation of 50 and a brightness of 80.
    this.pick({ brightness: 100 - y, saturation: x });
  }

  updateHueFromEvent(event: PointerInput): void {
    const { left, travel } = this.getHueSliderDimensions();
    // The pointer holds the middle of the knot, so half a knot is taken off. On a slider 191 px
    // wide the travel is 180; a press at 95.5 px gives 90 / 180, a hue of 180.
    this.pick({ hue: Math.round(toRatio(readPoint(event).x - left - KNOT_SIZE / 2, travel) * 360) });
  }

  emitColorChange(): void {
    // The report gets a copy, since later picks change the colour object in place.
    this.report(WebCompChangeType.VALUE, { ...this.color, rgb: convertHSBToRGB(this.color) });
  }

  removePaletteListeners(): void {
    if (this.draggedPart === this.palette) this.removeAllListeners();
  }

  removeHueListeners(): void {
    if (this.draggedPart === this.hueSlider) this.removeAllListeners();
  }

  /** Ends any drag without a report. */
  removeAllListeners(): void {
    this.drag.removeAll();
    this.draggedPart = null;
  }

  override connectedCallback(): void {
    super.connectedCallback();
    this.listenToPresses(
      this.palette,
      (event) => this.updateSaturationBrightnessFromEvent(event),
      () => this.removePaletteListeners(),
    );
    this.listenToPresses(
      this.hueSlider,
      (event) => this.updateHueFromEvent(event),
      () => this.removeHueListeners(),
    );
    this.connections.on(this.palette, "keydown", (event) => {
      const arrow = takeArrowKey(event);
      if (!arrow) return;
      const { saturation, brightness } = this.color;
      // Up from a brightness of 0 gives 2, one KEY_STEP.
      this.pick({ saturation: moveWithin(saturation, arrow.x), brightness: moveWithin(brightness, arrow.y) });
    });
    this.connections.on(this.hueSlider, "keydown", (event) => {
      // The hue goes in and comes back as a share of the full circle: one step from 0 is 2 / 360,
      // which is rounded to a hue of 2 again.
      const position = takeSliderKey(event, this.color.hue / 360, KEY_STEP / 360);
      if (position !== null) this.pick({ hue: Math.round(clamp01(position) * 360) });
    });
    // A hidden page may miss the release, and the colour would then go on following the mouse.
    this.connections.on(document, "visibilitychange", () => this.removeAllListeners());
    this.connections.add(() => this.removeAllListeners());
  }

  /**
   * Takes any of the three parts and leaves the others. It redraws by itself, because update()
   * does nothing during a drag.
   */
  private pick(changes: Partial<typeof this.color>): void {
    Object.assign(this.color, changes);
    for (const [name, value] of Object.entries(changes)) {
      this.data[name] = `${value}`;
      this.setAttribute(name, `${value}`);
    }
    this.updatePalette();
    this.updateHueSlider();
    this.emitColorChange();
  }

  /**
   * Wires mouse and touch for one part. A press applies its own point at once and then follows the
   * mouse on the window, so the drag goes on outside the part. The release is read as a last
   * point, so a plain click reports VALUE, FOCUS, VALUE and BLUR.
   */
  private listenToPresses(
    part: HTMLElement,
    follow: (event: PointerInput) => void,
    endDrag: () => void,
  ): void {
    const release = (event: Event) => {
      follow(event as PointerInput);
      endDrag();
      this.report(WebCompChangeType.BLUR);
    };
    const press = (event: PointerInput) => {
      leaveField();
      this.removeAllListeners();
      // Set before follow(), since that writes attributes and update() must already know of the
      // drag.
      this.draggedPart = part;
      follow(event);
      this.drag.on(window, "mousemove", follow, { capture: true });
      this.drag.on(window, ["mouseup", "touchend", "touchcancel"], release, { ...ACTIVE, capture: true });
      // Touch events stay with the element on which the touch began, wherever the finger goes, so
      // the part itself hears them.
      this.drag.on(part, "touchmove", follow, ACTIVE);
      this.drag.on(part, "touchleave", release, ACTIVE);
      this.report(WebCompChangeType.FOCUS);
    };
    this.connections.on(part, ["mousedown", "touchstart"], press, ACTIVE);
  }
}
