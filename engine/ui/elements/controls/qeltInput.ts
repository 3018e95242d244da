/*
 * Wraps a native field and reports its content as VALUE. While a user types, the raw text goes
 * out; when the field is left, a number is snapped to its steps and limits first.
 * clampValueToRange() does the snapping, and its result also tells callers whether the field is
 * numeric or needs the plain text path. It relies on the type, range and step that update() has
 * set. Dragging the icon of a number field changes the field directly and stores the result at the
 * end.
 */
import { clamp } from "../../../core/math/scalars";
import { getKeyFromKeyboardEvent } from "../../../core/page/keys";
import { isNullValue } from "../../../core/values/plainValues";
import { enableMouseDrag } from "../../kit/inputs/mouseDrag";
import { WebCompChangeType } from "../events";
import { QeltTargetedWebComponent } from "../qeltWebComponent";
import { getObservedAttributes, WebCompType } from "../vocabulary";

const ATTRIBUTES = ["value", "type", "use_range", "min", "max", "step_count", "label", "readonly"];

/** Lifts values that lie a rounding error below half a step. */
const HALF_STEP_TOLERANCE = 1e-10;

/** A field for a text, a colour written as text, or a number, which can also be dragged. */
export class QeltInput extends QeltTargetedWebComponent {
  static override get observedAttributes(): string[] {
    return getObservedAttributes(ATTRIBUTES);
  }

  private readonly field = this.getPart<HTMLInputElement>("input");
  private readonly dragIcon = this.getPart(".dragIcon");
  /**
   * The limits last given. They bind the value only while `useRange` is set.
   */
  private readonly range = { min: 0, max: 100 };
  private useRange = false;
  private stepSize = 1;

  private readonly drag = enableMouseDrag(this.dragIcon, {
    getStep: () => this.stepSize,
    // An empty field has NaN as its number. The drag then starts from the lower limit, or from 0
    // if that is infinite.
    getValue: () => [this.field.valueAsNumber, this.min()].find(Number.isFinite) ?? 0,
    setValue: (value) => {
      // Only the clamped value reaches the field: with a limit of 10, a drag on to 35 still
      // reports "10".
      if (Number.isFinite(value)) this.field.value = `${this.clamp(value)}`;
      this.report(WebCompChangeType.VALUE, this.field.value);
    },
    onEnd: (startValue) => {
      // setValue() leaves the data alone, so the final value is stored here. A drag that came back
      // to its start needs no last report.
      if (startValue !== this.field.valueAsNumber) this.reportText();
    },
  });

  constructor() {
    super(WebCompType.INPUT, "input");
    // The template contains the icon, but only a number field shows it. changeType() puts it back.
    this.dragIcon.remove();
    const own = Object.fromEntries(ATTRIBUTES.map((name) => [name, ""]));
    this.initialData = { ...this.data, ...own, border_active_color: "" };
  }

  update(): void {
    const { type, step_count, use_range, label, readonly, value = "" } = this.data;
    this.field.ariaLabel = label || null;
    this.field.readOnly = !!readonly;
    // The type goes first, because clampValueToRange() reads it from the field.
    if (type) this.changeType(type);
    for (const bound of ["min", "max"] as const) {
      if (isNullValue(this.data[bound])) continue;
      this.range[bound] = Number(this.data[bound]);
      this.field[bound] = `${this.data[bound]}`;
    }
    if (!isNullValue(step_count)) {
      // A step that is no number counts as 1, a negative one as 0.
      this.stepSize = Number.isNaN(Number(step_count)) ? 1 : Math.max(0, Number(step_count));
      this.field.step = this.stepSize > 0 ? `${this.stepSize}` : "any"; // for the arrow keys
    }
    if (!isNullValue(use_range)) this.useRange = use_range === "true";
    // This comes last, as it needs the type, the limits and the step from above.
    if (!this.clampValueToRange() && this.field.value !== value) this.field.value = value;
  }

  changeType(type: string): void {
    // A colour is edited as text, not with the browser's colour field.
    this.field.type = type === "color" ? "text" : type;
    if (type !== "number") this.dragIcon.remove();
    else if (!this.dragIcon.parentNode) this.field.after(this.dragIcon);
  }

  /**
   * Without a range the limit is infinite, so clamping lets every number pass.
   */
  min(): number {
    return this.useRange ? this.range.min : Number.NEGATIVE_INFINITY;
  }

  max(): number {
    return this.useRange ? this.range.max : Number.POSITIVE_INFINITY;
  }

  /** Snaps the value of a number field to its steps and its range. Returns false for other fields. */
  clampValueToRange(): boolean {
    if (this.field.type !== "number") return false;
    const min = this.min();
    // With no step to snap to, the field shows the lower limit, or nothing if there is none. No
    // report is sent.
    if (this.stepSize <= 0) {
      this.field.value = Number.isFinite(min) ? `${min}` : "";
      return true;
    }
    // Steps count from the lower limit: from 1 in steps of 2, a 4 lies 1.5 steps up, is rounded to
    // 2 steps and becomes 5.
    const origin = Number.isFinite(min) ? min : 0;
    // 0.15 / 0.1 comes out just below 1.5; the tolerance lifts it, so that it becomes 2 steps. An
    // emptied field counts as 0.
    const steps = Math.round((Number(this.data.value) - origin) / this.stepSize + HALF_STEP_TOLERANCE);
    // The limits win over the steps: from 0 to 9 in steps of 5, an 8 snaps to 10 and ends at 9.
    const value = this.clamp(origin + steps * this.stepSize);
    this.data.value = `${value}`;
    if (Number.isFinite(value)) {
      this.field.value = `${value}`;
      this.report(WebCompChangeType.VALUE, value);
    }
    return true;
  }

  override connectedCallback(): void {
    super.connectedCallback();
    const { connections, field } = this;
    connections.on(field, "keydown", (event) => {
      // Typing must not set off key handlers further up in the page.
      event.stopPropagation();
      this.data.value = field.value;
      // An Enter while composing only confirms a word.
      if (getKeyFromKeyboardEvent(event) === "Enter" && !event.isComposing) field.blur();
    });
    connections.on(field, "input", (event) => {
      event.stopPropagation();
      if (field.readOnly)
        this.update(); // the browser's undo changes it all the same
      else this.reportText();
    });
    connections.on(field, ["change", "blur"], () => {
      // Leaving a read-only field neither snaps nor reports its value.
      if (field.readOnly) return;
      if (this.clampValueToRange()) this.report(WebCompChangeType.VALUE, field.valueAsNumber);
      else this.reportText();
    });
    connections.add(this.drag.removeAllListenersForResizeElement);
  }

  /** A native field can have no pseudo-element, so it gets a real border. */
  override getCustomStyles(): string {
    const stroke = this.getStroke();
    if (!stroke) return "";
    const { width, color, hoverColor, radius } = stroke;
    // An empty active colour falls back to the plain border colour.
    const activeColor = this.data.border_active_color || this.data.border_color;
    return `
      input { border: ${width} solid ${color}; border-radius: ${radius}; caret-color: ${activeColor || "auto"}; }
      input:hover { border-color: ${hoverColor}; }
      input:focus { border-color: ${activeColor || color}; }
      .dragIcon {
        height: calc(100% - 2 * ${width}); border: ${width} solid transparent; border-radius: 0 ${radius} ${radius} 0;
      }`;
  }

  /** Also drops the noise of binary fractions, so that three steps of 0.1 show as 0.3. */
  private clamp(value: number): number {
    return clamp(Number(value.toFixed(10)), this.min(), this.max());
  }

  /**
   * The data follows the field, so that a later update() doesn't put older text over what was
   * typed.
   */
  private reportText(): void {
    this.data.value = this.field.value;
    this.report(WebCompChangeType.VALUE, this.field.value);
  }
}
