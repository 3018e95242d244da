import { LibraryObject } from "../core/model/libraryObject";
import type { Expression } from "../expressions/expression";
import type { ExpressionValue } from "../expressions/expressionValue";
import type { ExpressionContext } from "../expressions/language/expressionNode";
import type { ExpressionInterpreter } from "../expressions/language/interpreter";
import { TypedExpression } from "../expressions/typedExpression";
import type { QeltTexture } from "../textures/qeltTexture";
import type { TextureConfig } from "../textures/settings/textureConfig";
import { MaterialChangeType, type MaterialType } from "./materialEnums";

export interface MaterialChange {
  readonly self: MaterialInterface;
  readonly type: MaterialChangeType;
}

export interface MaterialExtension {
  clone(): MaterialExtension;
}

/** A texture that has left its library, and its database id or "". */
export interface DisposedTexture {
  readonly texture: QeltTexture | null;
  readonly id: string;
}

export function isDisposed(texture: QeltTexture | null, disposed: DisposedTexture): boolean {
  if (texture === null) return false;
  return texture === disposed.texture || (disposed.id !== "" && texture.getDatabaseId() === disposed.id);
}

const NO_KEYS: readonly string[] = [];

/** The base of every material. Objects refer to materials; the material library owns them. */
export abstract class MaterialInterface extends LibraryObject<MaterialChange> {
  abstract readonly type: MaterialType;
  /** Off for materials whose parts stay out of exports. */
  exportable = true;
  extensions: MaterialExtension[] = [];
  /** The number of changes emitted so far. */
  revision = 0;
  private pLibraryItem = false;
  /** The opacity as users type it. It is changed through this expression alone. */
  readonly opacityExp = MaterialInterface.createPercentage(100);

  constructor(
    databaseId?: string | null,
    private pName = "",
    opacity?: number | null,
    private pDoubleSided = true,
    instanceId?: string | null,
  ) {
    super(databaseId, instanceId);
    this.opacityExp.setCachedValue(opacity);
    // Connected first, so that the other listeners see the new revision.
    this.sigChange.connect(this.countRevision, this);
    this.opacityExp.sigChange.connect(this.emitSettingsChange, this);
  }

  /** From the percentage that users see to the fraction that materials work with. */
  static percentageOutCb(percentage: number): number {
    return percentage / 100;
  }

  static percentageCacheCb(fraction: number): number {
    return fraction * 100;
  }

  protected static createPercentage(percentage: number): TypedExpression<number> {
    return new TypedExpression({
      input: String(percentage),
      type: "number",
      fallbackValue: percentage,
      outConvertCb: MaterialInterface.percentageOutCb,
      cacheConvertCb: MaterialInterface.percentageCacheCb,
    });
  }

  /** A new material of the kind with ids of its own, filled through `copy`. */
  abstract clone(): MaterialInterface;
  /** Copies the values specific to this kind. */
  abstract copyProperSettings(other: MaterialInterface): void;

  get derivationKeys(): readonly string[] {
    return NO_KEYS;
  }

  /** Throws for a key that isn't among the `derivationKeys`. */
  deriveValueForExpression(_key: string): ExpressionValue {
    throw new Error("Method not implemented.");
  }

  getExpressions(): Expression[] {
    return [this.opacityExp];
  }

  setInterpreter(interpreter: ExpressionInterpreter): void {
    for (const expression of this.getExpressions()) expression.setInterpreter(interpreter);
  }

  setContext(context: ExpressionContext): this {
    for (const expression of this.getExpressions()) expression.context = context;
    return this;
  }

  getType(): MaterialType {
    return this.type;
  }

  dispose(): void {
    this.sigChange.disconnectAll();
    this.opacityExp.sigChange.disconnectAll();
  }

  /** Makes the material equal to another of its kind, except for the ids. */
  copy(other: this): void {
    this.pName = other.pName;
    this.opacityExp.copy(other.opacityExp);
    this.pDoubleSided = other.pDoubleSided;
    this.copyProperSettings(other);
    this.extensions = other.extensions.map((extension) => extension.clone());
    this.emitSettingsChange();
  }

  getRevision(): number {
    return this.revision;
  }

  /** The textures in use, each once. */
  getTextures(): QeltTexture[] {
    return [];
  }

  getName(): string {
    return this.pName;
  }

  setName(name: string): void {
    if (name === this.pName) return;
    this.pName = name;
    this.emitChange(MaterialChangeType.NAME);
  }

  /** A fraction. */
  get opacity(): number {
    return this.opacityExp.value;
  }

  get doubleSided(): boolean {
    return this.pDoubleSided;
  }

  set doubleSided(value: boolean) {
    if (value === this.pDoubleSided) return;
    this.pDoubleSided = value;
    this.emitSettingsChange();
  }

  /** Whether the material was read from an item of a library. Setting it always emits. */
  get libraryItem(): boolean {
    return this.pLibraryItem;
  }

  set libraryItem(value: boolean) {
    this.pLibraryItem = value;
    this.emitSettingsChange();
  }

  getKeywords(): string[] {
    return [];
  }

  /** Visits the texture slots in the fixed order of the kind. */
  forEachConfig(_visit: (config: TextureConfig) => void): void {}

  /** Quicker than looking through the slots. */
  shows(disposed: DisposedTexture): boolean {
    return this.getTextures().some((texture) => isDisposed(texture, disposed));
  }

  /** Removes the texture from the material and returns whether it was there. */
  clearDisposedTextures(disposed: DisposedTexture): boolean {
    let wasThere = false;
    this.forEachConfig((config) => {
      if (!isDisposed(config.texture, disposed)) return;
      config.texture = null;
      wasThere = true;
    });
    return wasThere;
  }

  protected emitChange(type: MaterialChangeType): void {
    this.sigChange.emit({ self: this, type });
  }

  /** For kinds that declare their plain values with `withFields`. */
  onFieldChange(_name: string): void {
    this.emitSettingsChange();
  }

  protected emitSettingsChange(): void {
    this.emitChange(MaterialChangeType.SETTINGS);
  }

  private countRevision(): void {
    this.revision++;
  }
}
