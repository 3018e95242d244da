import { Vector3 } from "../../core/math";
import { Signal } from "../../core/signal";
import type { Expression } from "../../expressions/expression";
import type { ExpressionContext } from "../../expressions/language/expressionNode";
import { type ExpressionInterpreter, NO_SCENE } from "../../expressions/language/interpreter";
import { type QeltTexture, TextureType } from "../qeltTexture";
import { ExpressionColor } from "./expressionColor";
import { TextureFilterSettings } from "./textureFilterSettings";
import { TextureMapSettings } from "./textureMapSettings";

/** The wrapping beyond the edges of a texture, as projects store it. */
export const WrapMode = { REPEAT: 0, MIRRORED_REPEAT: 1, CLAMP: 2 } as const;
export type WrapMode = (typeof WrapMode)[keyof typeof WrapMode];

export const TextureConfigChangeType = { TEXTURE: 0, WRAPPING: 1, MAPPING: 2, FILTERS: 3, COLOR: 4 } as const;
export type TextureConfigChangeType = (typeof TextureConfigChangeType)[keyof typeof TextureConfigChangeType];

export interface TextureConfigChange {
  readonly tc: TextureConfig;
  readonly type: TextureConfigChangeType;
}

/** A slot that holds a texture and its display settings. Slots share textures and don't own them. */
export class TextureConfig {
  readonly sigChange = new Signal<TextureConfigChange>();
  private shownTexture: QeltTexture | null = null;
  private wrapMode: WrapMode = WrapMode.REPEAT;
  // A scene holds thousands of empty slots, so these are created lazily.
  private ownMapping: TextureMapSettings | null = null;
  private ownFilters: TextureFilterSettings | null = null;
  private ownTint: ExpressionColor | null = null;
  private interpreter = NO_SCENE;

  constructor(mapping?: TextureMapSettings, filters?: TextureFilterSettings) {
    if (mapping !== undefined) this.mapping = mapping;
    if (filters !== undefined) this.filters = filters;
  }

  get texture(): QeltTexture | null {
    return this.shownTexture;
  }

  set texture(texture: QeltTexture | null) {
    if (texture === this.shownTexture) return;
    this.shownTexture = texture;
    this.emitChange(TextureConfigChangeType.TEXTURE);
  }

  /** The slot's own settings, to be changed in place. Those set are copied. */
  get mapping(): TextureMapSettings {
    if (this.ownMapping === null) {
      this.ownMapping = new TextureMapSettings().setInterpreter(this.interpreter);
      this.ownMapping.sigChange.connect(this.emitMappingChange, this);
    }
    return this.ownMapping;
  }

  set mapping(mapping: TextureMapSettings) {
    this.mapping.copy(mapping);
  }

  /** Unlike `mapping.isDefault()`, this creates no settings. */
  hasDefaultMapping(): boolean {
    return this.ownMapping?.isDefault() ?? true;
  }

  /** As `mapping`. */
  get filters(): TextureFilterSettings {
    if (this.ownFilters === null) {
      this.ownFilters = new TextureFilterSettings();
      this.ownFilters.sigChange.connect(this.emitFiltersChange, this);
    }
    return this.ownFilters;
  }

  set filters(filters: TextureFilterSettings) {
    this.filters.copy(filters);
  }

  get wrapping(): WrapMode {
    return this.wrapMode;
  }

  set wrapping(wrapping: WrapMode) {
    if (wrapping === this.wrapMode) return;
    this.wrapMode = wrapping;
    this.emitChange(TextureConfigChangeType.WRAPPING);
  }

  /** The colour that the texture is multiplied by. */
  get colorValue(): Vector3 {
    return this.tint.value;
  }

  set colorValue(color: Readonly<Vector3>) {
    this.tint.value = color;
  }

  /** The same colour as users type it. */
  get colorInput(): string {
    return this.tint.expression.input;
  }

  set colorInput(input: string) {
    this.tint.expression.input = input;
  }

  /** Creates none: a mapping or tint that nobody has asked for is left out. */
  getExpressions(): Expression[] {
    return [...(this.ownMapping?.getExpressions() ?? []), ...(this.ownTint ? [this.ownTint.expression] : [])];
  }

  setInterpreter(interpreter: ExpressionInterpreter): void {
    this.interpreter = interpreter;
    for (const expression of this.getExpressions()) expression.setInterpreter(interpreter);
  }

  setContext(context: ExpressionContext): this {
    this.mapping.setContext(context);
    this.tint.expression.context = context;
    return this;
  }

  /** The colour that multiplies the texture, or replaces it when there is none. */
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

  /** Emits a change of texture, mapping and filters, but not of wrapping and colour. */
  copy(other: TextureConfig): void {
    this.texture = other.texture;
    if (this.ownMapping ?? other.ownMapping) this.mapping = other.mapping;
    this.wrapMode = other.wrapMode;
    if (this.ownFilters ?? other.ownFilters) this.filters = other.filters;
    if (this.ownTint ?? other.ownTint) this.tint.copy(other.tint);
  }

  equals(other: TextureConfig): boolean {
    return (
      this.shownTexture === other.shownTexture &&
      this.wrapMode === other.wrapMode &&
      (this.ownTint === other.ownTint || this.tint.equals(other.tint)) &&
      (this.ownMapping === other.ownMapping || this.mapping.equals(other.mapping)) &&
      (this.ownFilters === other.ownFilters || this.filters.equals(other.filters))
    );
  }

  private get tint(): ExpressionColor {
    if (this.ownTint === null) {
      this.ownTint = new ExpressionColor("#ffffff", new Vector3(1, 1, 1));
      this.ownTint.expression.interpreter = this.interpreter;
      this.ownTint.expression.sigChange.connect(this.emitColorChange, this);
    }
    return this.ownTint;
  }

  private emitMappingChange(): void {
    this.emitChange(TextureConfigChangeType.MAPPING);
  }

  private emitFiltersChange(): void {
    this.emitChange(TextureConfigChangeType.FILTERS);
  }

  private emitColorChange(): void {
    this.emitChange(TextureConfigChangeType.COLOR);
  }

  private emitChange(type: TextureConfigChangeType): void {
    this.sigChange.emit({ tc: this, type });
  }
}
