/*
 * Turns presses, drags and keys into a fraction from 0 to 1 and shows it through the CSS variable
 * `--progress`. Input first goes to setKnotPosition(), which snaps it and moves the knot, and the
 * snapped result is then stored by setProgress(). A value from the attributes goes to
 * setProgress() directly, so it is stored as given and only the knot snaps. A press adds listeners
 * for one drag, and removeSlidingListeners() takes them away again with a BLUR report.
 */
import { Listeners } from "../../../core/listeners";
import { clamp, clamp01 } from "../../../core/math/scalars";
import { WebCompChangeType } from "../events";
import { QeltTargetedWebComponent } from "../qeltWebComponent";
import { getObservedAttributes, WebCompType } from "../vocabulary";
import { takeSliderKey } from "./arrowKeys";
import { getClientPoint, leaveField } from "./pointer";

/** How far an arrow key moves a knot that has no step. */
const FREE_KEY_STEP = 0.01;

/** A slider whose `progress` and `step` are fractions of the knot's travel. */
export class QeltSlider extends QeltTargetedWebComponent {
  static override get observedAttributes(): string[] {
    return getObservedAttributes(["progress", "knot_size", "step", "track_height", "label"]);
  }

  private readonly track = this.getPart(".qelt-slider_track");
  private readonly drag = new Listeners();
  private knotSize = 11;
  /**
   * Until another step is set, the knot has just two places, the two ends.
   */
  private step = 1;
  private progress = 0;

  constructor() {
    super(WebCompType.SLIDER, ".qelt-slider");
    this._attributesToKeep.push("focused");
    this.initialData = { ...this.data, progress: "", knot_size: "", step: "", track_height: "", label: "" };
  }

  update(): void {
    const { progress, knot_size, step, track_height, label } = this.data;
    this._eventTarget.ariaLabel = label || null;
    // An empty attribute keeps the former value. The string "0" isn't empty, so a progress of 0
    // does arrive.
    if (progress) this.setProgress(Number(progress));
    if (knot_size) this.setKnotSize(Number(knot_size));
    if (step) this.setStepCount(Number(step));
    // Comes after the knot's size, which limits the height.
    if (track_height) this.setTrackHeight(Number(track_height));
  }

  setProgress(progress: number): void {
    if (Number.isNaN(progress)) return;
    this.progress = clamp01(progress);
    this.data.progress = `${this.progress}`;
    this.updateKnotPositionByProgress();
  }

  setKnotSize(size: number): void {
    // An unchanged size returns early, so that repeated updates don't report UPDATE again.
    if (size === this.knotSize || Number.isNaN(size)) return;
    this.knotSize = size;
    this._eventTarget.style.setProperty("--knot-size", `${size}px`);
    this.report(WebCompChangeType.UPDATE);
  }

  /**
   * The stored progress isn't snapped. At 0.75 with steps of 0.5 the knot stands at 1; when the
   * step becomes 0.25, it goes to 0.75.
   */
  setStepCount(step: number): void {
    this.step = step;
    this.updateKnotPositionByProgress();
  }

  setTrackHeight(height: number): void {
    // With a knot of 20, a height of 50 becomes 20.
    this.track.style.height = `${clamp(height, 0, this.knotSize)}px`;
  }

  getSliderDimensions(): { left: number; travel: number } {
    const { left, width } = this._eventTarget.getBoundingClientRect();
    return { left, travel: width - this.knotSize };
  }

  /**
   * Snaps the fraction, moves the knot there and returns it. The style sheet turns it into pixels, so the knot follows
   * every resize. Without a positive step, the knot moves freely.
   */
  setKnotPosition(fraction: number): number {
    // 0.55 in steps of 0.25 is 2.2 steps, so 0.5. The clamp comes last because snapping can
    // overshoot: in steps of 0.4, a fraction of 1 gives 1.2.
    const snapped = clamp01(this.isStepped() ? Math.round(fraction / this.step) * this.step : fraction);
    this._eventTarget.style.setProperty("--progress", `${snapped}`);
    this._eventTarget.ariaValueNow = `${Math.round(snapped * 100)}`;
    return snapped;
  }

  updateKnotPositionByProgress(): void {
    this.setKnotPosition(this.progress);
  }

  updateKnotPositionByEvent(event: MouseEvent | TouchEvent): void {
    const { left, travel } = this.getSliderDimensions();
    // The pointer holds the middle of the knot, while the travel is counted from its left edge.
    const x = getClientPoint(event).x - left - this.knotSize / 2;
    // Without any travel, as before the layout, the progress stays as it is and is reported
    // unchanged.
    if (travel > 0) this.setProgress(this.setKnotPosition(x / travel));
    this.report(WebCompChangeType.VALUE, this.progress);
  }

  /** Ends a drag. It reports BLUR also when there is none. */
  removeSlidingListeners(): void {
    this.drag.removeAll();
    this.report(WebCompChangeType.BLUR, this.progress);
  }

  override connectedCallback(): void {
    super.connectedCallback();
    const onPress = (event: MouseEvent | TouchEvent) => this.startDrag(event);
    // The handlers cancel no touch, so the browser needn't wait for them before it scrolls.
    this.connections.on(this._eventTarget, ["mousedown", "touchstart"], onPress, { passive: true });
    this.connections.on(this._eventTarget, "keydown", (event) => this.moveByKey(event));
    // The release can go unnoticed while the page is hidden.
    this.connections.on(document, "visibilitychange", () => this.removeSlidingListeners());
  }

  override disconnectedCallback(): void {
    super.disconnectedCallback();
    this.removeSlidingListeners();
  }

  private isStepped(): boolean {
    return this.step > 0 && Number.isFinite(this.step);
  }

  private moveByKey(event: KeyboardEvent): void {
    // A knot that moves freely has no step of its own, so the keys use a hundredth.
    const target = takeSliderKey(event, this.progress, this.isStepped() ? this.step : FREE_KEY_STEP);
    if (target === null) return;
    this.setProgress(this.setKnotPosition(target));
    this.report(WebCompChangeType.VALUE, this.progress);
  }

  private startDrag(press: MouseEvent | TouchEvent): void {
    const end = () => this.removeSlidingListeners();
    leaveField();
    this.updateKnotPositionByEvent(press);
    // Clears what a missed release or a second finger may have left, so that a move isn't handled
    // twice.
    this.drag.removeAll();
    // Captured, so that the drag goes on over parts of the page that stop these events.
    this.drag.on(window, ["mousemove", "touchmove"], (move) => this.updateKnotPositionByEvent(move), {
      capture: true,
    });
    this.drag.on(window, "mouseup", end, { capture: true });
    // A window that loses the focus may not hear of the release.
    this.drag.on(window, "blur", end);
    // A touch ends on the element where it began, even if the finger is elsewhere by then.
    this.drag.on(this._eventTarget, ["touchend", "touchcancel"], end);
    // The press has already reported its VALUE, so FOCUS comes second.
    this.report(WebCompChangeType.FOCUS, this.progress);
  }
}
