/*
 * Gathers what is drawn behind a scene (type, colour, image, environment) and reports every change
 * through one signal. The type and rendering setters announce their changes directly. The colour
 * lives in an expression whose signal leads to the same announcement, so its setters emit nothing
 * themselves. Image and environment options have signals of their own, which are forwarded with
 * their flags, so a listener needs to connect to this object alone.
 */
import { type Color, Vector3 } from "../core/math";
import { toColor, toVec3 } from "../core/math/colorMath";
import { Signal } from "../core/signal";
import type { Expression } from "../expressions/expression";
import type { ExpressionContext } from "../expressions/expressionNode";
import { ExpressionColor, toHexColor } from "../textures/expressionColor";
import { HDRBGOptions, type HDRBGOptionsChange } from "./hdrBgOptions";
import { ImageBGOptions, type ImageBGOptionsChange } from "./imageBgOptions";

/**
 * The numbers are not consecutive, as 2 is not in use, so a position in a list can't stand for a
 * type.
 */
export const BackgroundType = { NONE: 0, COLOR: 1, HDR_ENVIRONMENT: 3, IMAGE: 4 } as const;
export type BackgroundType = (typeof BackgroundType)[keyof typeof BackgroundType];

export interface BGOptionsChange {
  readonly o: BGOptions;
  /** Whether it shows in the picture. */
  readonly appearance: boolean;
  /** Whether something that projects store has changed. */
  readonly settings: boolean;
  /** Nothing but the link of the environment's thumbnail has changed. */
  readonly thumbnailOnly?: true;
}

const DEFAULT_COLOR = "#efefef";

/** What is drawn behind a scene, and the environment that lights it. */
export class BGOptions {
  readonly sigChange = new Signal<BGOptionsChange>();
  readonly imageOptions = new ImageBGOptions();
  readonly hdrOptions = new HDRBGOptions();
  /**
   * The vector has to match the text: ef is 14 * 16 + 15 = 239 of 255 in each channel.
   */
  private readonly color = new ExpressionColor(DEFAULT_COLOR, new Vector3().setScalar(239 / 255));
  private pType: BackgroundType = BackgroundType.COLOR;
  private pRenderingEnabled = true;

  constructor() {
    this.imageOptions.sigChange.connect(this.forwardImageChange, this);
    this.hdrOptions.sigChange.connect(this.forwardHdrChange, this);
    // Typed text and assigned colours both arrive here, which is why the colour setters below
    // don't call announceAll.
    this.color.expression.sigChange.connect(this.announceAll, this);
  }

  get type(): BackgroundType {
    return this.pType;
  }

  set type(type: BackgroundType) {
    if (type === this.pType) return;
    this.pType = type;
    this.announceAll();
  }

  /** Off for a transparent background, whatever the type. Projects don't store it. */
  get renderingEnabled(): boolean {
    return this.pRenderingEnabled;
  }

  set renderingEnabled(value: boolean) {
    if (value === this.pRenderingEnabled) return;
    this.pRenderingEnabled = value;
    this.announceAll();
  }

  get backgroundColor(): Color {
    return toColor(this.color.value);
  }

  /**
   * Goes through the expression, so backgroundColorInput changes along with the colour.
   */
  set backgroundColor(color: Readonly<Color>) {
    this.color.value = toVec3(color);
  }

  get backgroundColorInput(): string {
    return this.color.expression.input;
  }

  set backgroundColorInput(input: string) {
    this.color.expression.input = input;
  }

  getColorAsHexString(): string {
    return toHexColor(this.color.value);
  }

  /** Takes the notations of style sheets; anything else changes nothing. */
  setColorFromString(text: string): void {
    // The getter converts the stored vector to a Color, so the parsed result has to be assigned
    // back to take effect.
    this.backgroundColor = this.backgroundColor.set(text);
  }

  getExpressions(): Expression[] {
    return [...this.hdrOptions.getExpressions(), this.color.expression];
  }

  /** Reaches the environment alone. */
  setContext(context: ExpressionContext): this {
    this.hdrOptions.setContext(context);
    return this;
  }

  clone(): BGOptions {
    const clone = new BGOptions();
    clone.copy(this);
    return clone;
  }

  /**
   * Writes the private fields instead of using the setters, so that differences in type, rendering
   * and colour are announced together. Image and environment are copied after that announcement
   * and report their own changes, so a listener can hear several changes for one copy and still
   * sees the former image during the first.
   */
  copy(other: BGOptions): void {
    if (this.equals(other)) return;
    if (!this.equalsInBasicOptions(other)) {
      this.pType = other.pType;
      this.pRenderingEnabled = other.pRenderingEnabled;
      this.color.copy(other.color);
      this.announceAll();
    }
    this.imageOptions.copy(other.imageOptions);
    this.hdrOptions.copy(other.hdrOptions);
  }

  equals(other: BGOptions): boolean {
    return (
      this.equalsInBasicOptions(other) &&
      this.imageOptions.equals(other.imageOptions) &&
      this.hdrOptions.equals(other.hdrOptions)
    );
  }

  equalsInBasicOptions(other: BGOptions): boolean {
    return (
      this.pType === other.pType &&
      this.pRenderingEnabled === other.pRenderingEnabled &&
      this.color.equals(other.color)
    );
  }

  /** Leaves image and environment alone. Announced once, also when nothing changes. */
  reset(): void {
    this.pType = BackgroundType.COLOR;
    this.pRenderingEnabled = true;
    // The two fields above are written silently; this assignment triggers the one announcement and
    // must come last, so that listeners see all three defaults.
    this.color.expression.input = DEFAULT_COLOR;
  }

  dispose(): void {
    this.sigChange.disconnectAll();
  }

  private forwardImageChange({ appearance, settings }: ImageBGOptionsChange): void {
    this.sigChange.emit({ o: this, appearance, settings });
  }

  private forwardHdrChange({ appearance, settings, thumbnailOnly, copy }: HDRBGOptionsChange): void {
    // Copied environment options leave it to their owner to interpret the inputs. That happens
    // before the change is passed on, so that listeners find current values.
    if (copy) for (const expression of this.hdrOptions.getExpressions()) expression.interpret();
    this.sigChange.emit({ o: this, appearance, settings, thumbnailOnly });
  }

  private announceAll(): void {
    this.sigChange.emit({ o: this, appearance: true, settings: true });
  }
}
