import { LibraryObject } from "../core/libraryObject";
import type { Expression } from "../expressions/expression";
import type { ExpressionContext } from "../expressions/expressionNode";
import type { ExpressionValue } from "../expressions/expressionValue";
import { TypedExpression } from "../expressions/typedExpression";
import type { QeltTexture } from "../textures/qeltTexture";
import type { TextureConfig } from "../textures/textureConfig";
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

const NO_KEYS: readonly string[] = [];

/** The base of every material. Objects refer to materials; the material library owns them. */
export abstract class MaterialInterface extends LibraryObject<MaterialChange> {
  abstract readonly type: MaterialType;
  /** Off for materials whose parts stay out of exports. */
  exportable = true;
  extensions: MaterialExtension[] = [];
  /** The number of changes announced so far. */
  revision = 0;
  private pLibraryItem = false;
  private readonly pOpacity = new TypedExpression<number>({
    input: "100",
    type: "number",
    fallbackValue: 100,
    outConvertCb: MaterialInterface.percentageOutCb,
    cacheConvertCb: MaterialInterface.percentageCacheCb,
  });

  constructor(
    databaseId?: string | null,
    private pName = "",
    opacity?: number | null,
    private pDoubleSided = true,
    instanceId?: string | null,
  ) {
    super(databaseId, instanceId);
    this.pOpacity.setCachedValue(opacity);
    // First of all listeners, so that the others see the new revision.
    this.sigChange.connect(this.countRevision, this);
    this.pOpacity.sigChange.connect(this.announceSettings, this);
  }

  /** From the percentage that users see to the fraction that materials work with. */
  static percentageOutCb(percentage: number): number {
    return percentage / 100;
  }

  static percentageCacheCb(fraction: number): number {
    return fraction * 100;
  }

  /** A new material of the kind with ids of its own, filled through `copy`. */
  abstract clone(): MaterialInterface;
  /** Takes over what only this kind has. */
  abstract copyProperSettings(other: MaterialInterface): void;
  /** Throws for a key that isn't among the `derivationKeys`. */
  abstract deriveValueForExpression(key: string): ExpressionValue;

  get derivationKeys(): readonly string[] {
    return NO_KEYS;
  }

  getExpressions(): Expression[] {
    return [this.pOpacity];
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
    this.pOpacity.sigChange.disconnectAll();
  }

  /** Makes the material equal to another of its kind, except for the ids. */
  copy(other: this): void {
    this.pName = other.pName;
    this.pOpacity.copy(other.pOpacity);
    this.pDoubleSided = other.pDoubleSided;
    this.copyProperSettings(other);
    this.extensions = other.extensions.map((extension) => extension.clone());
    this.announceSettings();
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
    this.announce(MaterialChangeType.NAME);
  }

  /** A fraction, to be changed through `opacityExp`. */
  get opacity(): number {
    return this.pOpacity.value;
  }

  get opacityExp(): TypedExpression<number> {
    return this.pOpacity;
  }

  get doubleSided(): boolean {
    return this.pDoubleSided;
  }

  set doubleSided(value: boolean) {
    if (value === this.pDoubleSided) return;
    this.pDoubleSided = value;
    this.announceSettings();
  }

  /** Whether the material was read from an item of a library. Setting it is always announced. */
  get libraryItem(): boolean {
    return this.pLibraryItem;
  }

  set libraryItem(value: boolean) {
    this.pLibraryItem = value;
    this.announceSettings();
  }

  getKeywords(): string[] {
    return [];
  }

  /** Visits the texture slots in the fixed order of the kind. */
  forEachConfig(_visit: (config: TextureConfig) => void): void {}

  /** Empties the slots that show the texture, and tells whether there were any. */
  clearDisposedTextures({ texture, id }: DisposedTexture): boolean {
    let cleared = false;
    this.forEachConfig((config) => {
      const shown = config.texture;
      if (shown === null || (shown !== texture && (id === "" || shown.getDatabaseId() !== id))) return;
      config.texture = null;
      cleared = true;
    });
    return cleared;
  }

  protected announce(type: MaterialChangeType): void {
    this.sigChange.emit({ self: this, type });
  }

  protected announceSettings(): void {
    this.announce(MaterialChangeType.SETTINGS);
  }

  private countRevision(): void {
    this.revision++;
  }
}
