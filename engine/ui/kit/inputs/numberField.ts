/*
 * Holds a number within bounds that can be typed, pasted, stepped with keys or the wheel, or
 * dragged. New numbers pass through setValueAtomic, which clamps, drops what isn't a number or
 * changes nothing, stores the rest and redraws the text. While the field is focused or dragged its
 * text shows up to six places, so that the text can be read back on blur without loss; otherwise
 * it shows the chosen decimals. Steps and drags emit "change" at once, whereas blur and the end of
 * a drag compare with the value at their start and emit a single "submit".
 */
import { clamp, roundToDecimals } from "../../../core/math/scalars";
import { getKeyFromKeyboardEvent } from "../../../core/page/keys";
import { Signal } from "../../../core/signal";
import { isNullValue } from "../../../core/values/plainValues";
import { ICON } from "../../framework/iconSet";
import { Label } from "../../framework/label";
import { Button } from "../button";
import { Input, type InputProps } from "./input";
import { type DragController, enableMouseDrag } from "./mouseDrag";

export interface NumberFieldProps extends InputProps {
  /**
   * Zero by default, so a field for negative numbers must set it: without it, -150 becomes 0.
   */
  min?: number;
  /** The highest value that stepping and dragging reach. */
  max?: number;
  /** The highest value that can be typed, pasted or set; `max` by default. */
  acceptedMax?: number;
  /**
   * The change per arrow key, wheel event or dragged pixel. Zero means one unit of the last shown
   * decimal, such as 0.01 with two decimals.
   */
  step?: number;
  /** The places that show while the field isn't edited. */
  decimals?: number;
  strictlyInteger?: boolean;
  /** A unit after the number. */
  metric?: string;
}

export type DragPhase = "dragStart" | "dragEnd";

/** The places that are stored. */
const PRECISION = 6;

/**
 * Text that isn't numeric gives NaN, not the fallback.
 */
const toNumber = (value: unknown, fallback: number) => (isNullValue(value) ? fallback : Number(value));

/** A number in a range. Stepping and dragging report "change"; the end of an edit that changed it reports "submit". */
export class NumberField extends Input<number> {
  readonly sigDrag = new Signal<DragPhase>();
  private min: number;
  private max: number;
  private readonly acceptedMax: number;
  private readonly step: number;
  private readonly decimals: number;
  private readonly strictlyInteger: boolean;
  private readonly metric: Label | undefined;
  private readonly dragHandle = new Button({ icon: ICON.ARROW_UPDOWN, css: "inputNumber_dragIcon" });
  private drag: DragController | null = null;
  private isFocused = false;
  private isDragged = false;
  /**
   * Compared on blur, so that many steps within one focus lead to a single "submit".
   */
  private valueAtFocus: number | undefined;

  constructor(props: NumberFieldProps = {}) {
    // The value is held back from the base constructor, because clamping needs the bounds, and
    // these are set only after that constructor has returned. The last statement sets it.
    super({ ...props, type: props.type ?? "number", value: undefined });
    const isInteger = !!props.strictlyInteger;
    const [min, max] = [toNumber(props.min, 0), toNumber(props.max, 100)];
    const acceptedMax = toNumber(props.acceptedMax, max);
    this.strictlyInteger = isInteger;
    // The bounds move inwards to whole numbers, so that rounding can't leave the range: a minimum
    // of 0.5 becomes 1, and a value of 0 is then held as 1.
    this.min = isInteger ? Math.ceil(min) : min;
    this.max = isInteger ? Math.floor(max) : max;
    this.acceptedMax = isInteger ? Math.floor(acceptedMax) : acceptedMax;
    this.decimals = isInteger ? 0 : toNumber(props.decimals, 0);
    this.step = toNumber(props.step, 1) || (this.decimals > 0 ? 10 ** -this.decimals : 0);
    this.metric = isNullValue(props.metric) ? undefined : new Label({ label: props.metric, css: "metric" });
    this.dragHandle.setAttribute("tabindex", -1);
    this.addClass("inputNumber").setValue(props.value);
  }

  /** Anything but a number empties a field that has a placeholder, and is ignored otherwise. */
  override setValue(value: unknown): this {
    const number = toNumber(value, Number.NaN);
    if (!Number.isNaN(number)) this.setValueAtomic(number, true);
    else if (this.getPlaceholder()) {
      // Stored directly, because setValueAtomic refuses NaN and has no way to empty the field.
      this.value = undefined;
      this.setElementValue(true);
    }
    return this;
  }

  /** The minimum wins over a lower maximum. */
  clampValue(value: number, useAcceptedMax = true): number {
    // A value already above `max` keeps the higher limit. With a `max` of 100 and an `acceptedMax`
    // of 120, a step down from 110 gives 109 instead of jumping to 100.
    const max = useAcceptedMax || (this.value ?? this.max) > this.max ? this.acceptedMax : this.max;
    const clamped = roundToDecimals(clamp(value, this.min, max), PRECISION);
    return this.strictlyInteger ? Math.round(clamped) : clamped;
  }

  /** Returns whether the value changed. */
  setValueAtomic(value: number, format: boolean, useAcceptedMax = true): boolean {
    const clamped = this.clampValue(value, useAcceptedMax);
    // NaN comes from empty or unreadable text, and the old value then stays. The text isn't
    // redrawn in this case, so callers that need it restored call setElementValue themselves.
    if (Number.isNaN(clamped) || clamped === this.value) return false;
    this.value = clamped;
    this.setElementValue(format);
    return true;
  }

  /**
   * With `submit`, the value may reach `acceptedMax` and nothing is emitted, as the caller reports
   * afterwards. Without it, the limit is `max` and a change is emitted at once.
   */
  updateValue(value: number, submit = true): void {
    const changed = this.setValueAtomic(roundToDecimals(value, PRECISION), true, submit);
    if (changed && !submit) this.emit({ action: "change", data: this.value });
  }

  /** During an edit the value shows unrounded, because the field's text is what is stored when it ends. */
  setElementValue(format: boolean): void {
    // With two decimals, 2.456 shows as 2.46 when idle and as 2.456 during an edit.
    const places = format && !this.isFocused && !this.isDragged ? this.decimals : PRECISION;
    this.setInvalid(false);
    this.input.value = this.value === undefined ? "" : `${roundToDecimals(this.value, places)}`;
  }

  override setMax(max: number): this {
    // The bound is stored before the value is set, because setValue clamps against it.
    this.max = max;
    if (this.value !== undefined && max < this.value) this.setValue(max);
    return super.setMax(max);
  }

  override setMin(min: number): this {
    this.min = min;
    if (this.value !== undefined && min > this.value) this.setValue(min);
    return super.setMin(min);
  }

  override content(): HTMLElement {
    const element = super.content();
    Object.assign(this.input, { min: this.min, max: this.max, step: this.step });
    if (this.metric) element.append(this.metric.element());
    element.append(this.dragHandle.element());
    return element;
  }

  override onElementCreate(): void {
    // The handle gets its listener once, even if this hook runs again; a second one would start
    // two drags per press.
    this.drag ??= enableMouseDrag(this.dragHandle.element(), {
      getStep: () => this.step,
      getValue: () => this.value,
      // The drag keeps its own running value, which isn't clamped. After 30 pixels past the limit,
      // the pointer must return 30 pixels before the number moves again.
      setValue: (value) => this.updateValue(clamp(value, this.min, this.max), false),
      onStart: () => this.sigDrag.emit("dragStart"),
      onEnd: (startValue) => {
        this.sigDrag.emit("dragEnd");
        this.submitIfChanged(startValue);
      },
      onToggle: (isIdle) => {
        this.input.blur(); // takes a typed value before it is overwritten
        // Set before the redraw, because the flag decides between stored and shown places.
        this.isDragged = !isIdle;
        this.setElementValue(true);
      },
    });
  }

  /** Typed text is taken only when the field loses the focus. */
  override setConnections(): void {
    const { connections, input } = this;
    connections.on(input, "focus", () => this.onFocus());
    connections.on(input, "blur", () => this.onBlur());
    connections.on(input, "keydown", (event) => this.onKeyDown(event));
    connections.on(input, "input", () => this.setInvalid(input.value === ""));
    // Not passive, so that stepBy can stop the page from scrolling.
    connections.on(input, "wheel", (event) => this.onWheel(event), { passive: false });
    connections.on(input, "paste", (event) => {
      const number = Number.parseFloat(this.getPastedText(event));
      if (Number.isNaN(number)) this.setInvalid(true);
      else this.setValue(number);
    });
  }

  override disconnectSignals(): void {
    // The drag ends first, so that its closing "submit" is emitted before the base class
    // disconnects.
    this.drag?.removeAllListenersForResizeElement();
    super.disconnectSignals();
  }

  private onFocus(): void {
    this.isFocused = true;
    this.valueAtFocus = this.value;
    // Redrawn before the selection is made, as new text would undo it.
    this.setElementValue(false);
    this.select();
    this.emit({ action: "focus" });
  }

  private onBlur(): void {
    this.isFocused = false;
    // The text is read before anything redraws it. The redraw below is still needed when the text
    // was refused, for example when it was empty.
    this.updateValue(Number.parseFloat(this.input.value), true);
    this.setElementValue(true);
    this.emit({ action: "blur" });
    this.submitIfChanged(this.valueAtFocus);
  }

  private onWheel(event: WheelEvent): void {
    // With Shift, browsers turn the wheel's movement sideways.
    const delta = event.deltaY || (event.shiftKey ? event.deltaX : 0);
    // One step per event, however far the wheel turned. An unfocused field lets the page scroll.
    if (this.isFocused) this.stepBy(-Math.sign(delta) * (event.shiftKey ? 10 : 1), event);
  }

  private onKeyDown(event: KeyboardEvent): void {
    // These keys belong to an input method that is still composing text.
    if (event.isComposing) return;
    const key = getKeyFromKeyboardEvent(event);
    const fine = event.ctrlKey || event.metaKey ? 0.1 : 1;
    // Shift wins over Ctrl and Cmd.
    const steps = event.shiftKey ? 10 : fine;
    if (key === "ArrowUp" || key === "ArrowDown") this.stepBy(key === "ArrowUp" ? steps : -steps, event);
    if (key === "Escape") {
      this.setValueAtomic(this.value ?? Number.NaN, false);
      // Puts the stored value back into the text before the blur below, which would otherwise
      // store what was typed.
      this.setElementValue(false);
    }
    if (key === "Enter" || key === "Escape") this.blur();
  }

  private stepBy(steps: number, event: Event): void {
    event.preventDefault();
    this.updateValue((this.value ?? 0) + steps * this.step, false);
  }

  private submitIfChanged(formerValue: number | undefined): void {
    if (this.value !== formerValue) this.emit({ action: "submit", data: this.value });
  }
}
