/*
 * Combines the type, colour, image and environment of a background into one settings object with
 * one signal. Changes of the declared fields and of the colour's expression end in onFieldChange,
 * which reports them as both visible and stored. Image and environment options tell the two apart
 * themselves, and their flags are forwarded. Copying and resetting write the fields silently and
 * then emit, so that listeners don't see a half-written set of basic options.
 */
import { type Color, Vector3 } from "../../core/math";
import { toColor, toVec3 } from "../../core/math/colorMath";
import { copyFields, equalFields, storeFields, withFields } from "../../core/settings/fields";
import { Settings } from "../../core/settings/settings";
import type { Expression } from "../../expressions/expression";
import type { ExpressionContext } from "../../expressions/language/expressionNode";
import { ExpressionColor, toHexColor } from "../../textures/settings/expressionColor";
import { HDRBGOptions, type HDRBGOptionsChange } from "./hdrBgOptions";
import { ImageBGOptions, type ImageBGOptionsChange } from "./imageBgOptions";

export const BackgroundType = { NONE: 0, COLOR: 1, HDR_ENVIRONMENT: 3, IMAGE: 4 } as const;
export type BackgroundType = (typeof BackgroundType)[keyof typeof BackgroundType];

/**
 * The two flags are independent: renaming the environment touches settings alone, while an
 * environment image that finishes loading touches appearance alone.
 */
export interface BGOptionsChange {
  readonly o: BGOptions;
  /** Whether it is drawn. */
  readonly appearance: boolean;
  /** Whether something that projects store has changed. */
  readonly settings: boolean;
  /** Nothing but the link of the environment's thumbnail has changed. */
  readonly thumbnailOnly?: true;
}

const DEFAULT_COLOR = "#efefef";

/** What is drawn behind a scene, and the environment that lights it. */
export class BGOptions extends withFields(Settings<BGOptionsChange>, {
  type: BackgroundType.COLOR as BackgroundType,
  /** Off for a transparent background, whatever the type. Projects don't store it. */
  renderingEnabled: true,
}) {
  /**
   * Neither this object nor the environment options are ever replaced, so the connections made in
   * the constructor last.
   */
  readonly imageOptions = new ImageBGOptions();
  readonly hdrOptions = new HDRBGOptions();
  private readonly color = new ExpressionColor(DEFAULT_COLOR, new Vector3().setScalar(239 / 255));

  constructor() {
    super();
    this.imageOptions.sigChange.connect(this.forwardImageChange, this);
    this.hdrOptions.sigChange.connect(this.forwardHdrChange, this);
    this.color.expression.sigChange.connect(this.onFieldChange, this);
  }

  get backgroundColor(): Color {
    return toColor(this.color.value);
  }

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

  /** Accepts CSS colours and ignores anything else. */
  setColorFromString(text: string): void {
    // Text that can't be parsed leaves the colour as it was read, and assigning an equal colour
    // emits nothing.
    this.backgroundColor = this.backgroundColor.set(text);
  }

  getExpressions(): Expression[] {
    // The order is intensity, rotation, colour.
    return [...this.hdrOptions.getExpressions(), this.color.expression];
  }

  /** Only the environment gets the context. */
  setContext(context: ExpressionContext): this {
    this.hdrOptions.setContext(context);
    return this;
  }

  override copy(other: BGOptions): void {
    if (this.equals(other)) return;
    if (!this.equalsInBasicOptions(other)) {
      copyFields<BGOptions>(this, other);
      this.color.copy(other.color);
      // Neither of the two copies above emits, so this reports them together. Image and
      // environment still have their former state at this point.
      this.onFieldChange();
    }
    this.imageOptions.copy(other.imageOptions);
    // Returns at once if the environments are equal; otherwise its change comes back through
    // forwardHdrChange.
    this.hdrOptions.copy(other.hdrOptions);
  }

  override equals(other: BGOptions): boolean {
    return (
      this.equalsInBasicOptions(other) &&
      this.imageOptions.equals(other.imageOptions) &&
      this.hdrOptions.equals(other.hdrOptions)
    );
  }

  equalsInBasicOptions(other: BGOptions): boolean {
    return equalFields<BGOptions>(this, other) && this.color.equals(other.color);
  }

  /** Leaves image and environment alone. Emits once, even when nothing changes. */
  reset(): void {
    // Stores without emitting. The assignment to the input below emits even for the same text, and
    // listeners then see all the defaults.
    storeFields<BGOptions>(this, { type: BackgroundType.COLOR, renderingEnabled: true });
    this.color.expression.input = DEFAULT_COLOR;
  }

  dispose(): void {
    this.sigChange.disconnectAll();
  }

  private forwardImageChange({ appearance, settings }: ImageBGOptionsChange): void {
    this.sigChange.emit({ o: this, appearance, settings });
  }

  private forwardHdrChange({ appearance, settings, thumbnailOnly, copy }: HDRBGOptionsChange): void {
    // Each interpretation emits a change of its own, which comes through here without the copy
    // mark and so does not start another round. With intensity and rotation, one copied
    // environment is heard as 2 + 1 = 3 changes.
    if (copy) for (const expression of this.hdrOptions.getExpressions()) expression.interpret();
    this.sigChange.emit({ o: this, appearance, settings, thumbnailOnly });
  }

  override onFieldChange(): void {
    this.sigChange.emit({ o: this, appearance: true, settings: true });
  }
}
