import { toColor } from "../core/colorMath";
import { Vector3 } from "../core/math";
import { Signal } from "../core/signal";
import type { Expression } from "../expressions/expression";
import type { ExpressionContext } from "../expressions/expressionNode";
import { type ExpressionValue, isList } from "../expressions/expressionValue";
import { TypedExpression } from "../expressions/typedExpression";
import { type QeltTexture, TextureType } from "./qeltTexture";
import { TextureFilterSettings } from "./textureFilterSettings";
import { TextureMapSettings } from "./textureMapSettings";

/** What shows beyond the edges of a texture, as projects store it. */
export const WrapMode = { REPEAT: 0, MIRRORED_REPEAT: 1, CLAMP: 2 } as const;
export type WrapMode = (typeof WrapMode)[keyof typeof WrapMode];

export const TextureConfigChangeType = { TEXTURE: 0, WRAPPING: 1, MAPPING: 2, FILTERS: 3, COLOR: 4 } as const;
export type TextureConfigChangeType = (typeof TextureConfigChangeType)[keyof typeof TextureConfigChangeType];

export interface TextureConfigChange {
  readonly tc: TextureConfig;
  readonly type: TextureConfigChangeType;
}

const WHITE = [1, 1, 1];

/** A slot that shows a texture, with its way of showing it. Slots share textures and don't own them. */
export class TextureConfig {
  readonly sigChange = new Signal<TextureConfigChange>();
  private readonly ownMapping = new TextureMapSettings();
  private readonly ownFilters = new TextureFilterSettings();
  /** The colour as users type it; `color` is its last good value. */
  private readonly colorExp = new TypedExpression<ExpressionValue>({
    type: "array",
    input: "#ffffff",
    cachedValue: WHITE,
  });
  private readonly color = new Vector3(1, 1, 1);
  private shownTexture: QeltTexture | null = null;
  private wrapMode: WrapMode = WrapMode.REPEAT;

  constructor(mapping?: TextureMapSettings, filters?: TextureFilterSettings) {
    if (mapping !== undefined) this.ownMapping.copy(mapping);
    if (filters !== undefined) this.ownFilters.copy(filters);
    this.ownMapping.sigChange.connect(() => this.announce(TextureConfigChangeType.MAPPING));
    this.ownFilters.sigChange.connect(() => this.announce(TextureConfigChangeType.FILTERS));
    this.colorExp.sigChange.connect(this.updateColor, this);
  }

  get texture(): QeltTexture | null {
    return this.shownTexture;
  }

  set texture(texture: QeltTexture | null) {
    if (texture === this.shownTexture) return;
    this.shownTexture = texture;
    this.announce(TextureConfigChangeType.TEXTURE);
  }

  /** The slot's own settings, to be changed in place. Those set are copied. */
  get mapping(): TextureMapSettings {
    return this.ownMapping;
  }

  set mapping(mapping: TextureMapSettings) {
    this.ownMapping.copy(mapping);
  }

  /** As `mapping`. */
  get filters(): TextureFilterSettings {
    return this.ownFilters;
  }

  set filters(filters: TextureFilterSettings) {
    this.ownFilters.copy(filters);
  }

  get wrapping(): WrapMode {
    return this.wrapMode;
  }

  set wrapping(wrapping: WrapMode) {
    if (wrapping === this.wrapMode) return;
    this.wrapMode = wrapping;
    this.announce(TextureConfigChangeType.WRAPPING);
  }

  /** The colour that the texture is multiplied by. */
  get colorValue(): Vector3 {
    return this.color.clone();
  }

  set colorValue(color: Readonly<Vector3>) {
    if (this.color.equals(color)) return;
    this.color.copy(color);
    this.colorExp.input = `#${toColor(color).getHexString()}`;
  }

  /** The same colour as an expression. */
  get colorInput(): string {
    return this.colorExp.input;
  }

  set colorInput(input: string) {
    this.colorExp.input = input;
  }

  getExpressions(): Expression[] {
    return [...this.ownMapping.getExpressions(), this.colorExp];
  }

  setContext(context: ExpressionContext): this {
    this.ownMapping.setContext(context);
    this.colorExp.context = context;
    return this;
  }

  /** The colour that multiplies the texture, or stands for it when there is none. */
  getOverlayColor(materialColor: Vector3): Vector3 {
    if (this.shownTexture === null) return materialColor;
    const type = this.shownTexture.getType();
    const isGradient = type === TextureType.LINEAR_GRADIENT || type === TextureType.RADIAL_GRADIENT;
    return isGradient ? new Vector3(1, 1, 1) : this.colorValue;
  }

  clone(): TextureConfig {
    const clone = new TextureConfig();
    clone.copy(this);
    return clone;
  }

  /** Announces a change of texture, mapping and filters, but not of wrapping and colour. */
  copy(other: TextureConfig): void {
    this.texture = other.texture;
    this.mapping = other.mapping;
    this.wrapMode = other.wrapMode;
    this.filters = other.filters;
    this.color.copy(other.color);
    this.colorExp.copy(other.colorExp);
  }

  equals(other: TextureConfig): boolean {
    return (
      this.shownTexture === other.shownTexture &&
      this.wrapMode === other.wrapMode &&
      this.color.equals(other.color) &&
      this.colorInput === other.colorInput &&
      this.ownMapping.equals(other.ownMapping) &&
      this.ownFilters.equals(other.ownFilters)
    );
  }

  private updateColor(): void {
    const { value } = this.colorExp;
    if (isList(value) && value.length === 3) this.color.fromArray(value as number[]);
    this.announce(TextureConfigChangeType.COLOR);
  }

  private announce(type: TextureConfigChangeType): void {
    this.sigChange.emit({ tc: this, type });
  }
}
