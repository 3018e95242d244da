import { Vector2 } from "../../../core/math";
import type { LibraryObject } from "../../../core/model/libraryObject";
import { peekField, storeFields } from "../../../core/settings/fields";
import { isNullValue } from "../../../core/values/plainValues";
import { CssEffectBorderBgLayout } from "../compositions";
import { withGroup } from "../fieldGroups";
import { CUSTOMIZER_TYPE, DIMENSION_TYPE, FLEX_DIRECTION, PREDEFINED_POSITIONS } from "../vocabulary";
import type { SettingsChange } from "../widgetSettings";

/** The payload that panel settings emit after a copy. */
export interface CustomizerCopy {
  readonly self: CustomizerSettings;
  readonly typeChange: boolean;
}

const { FIXED, HUG, FILL } = DIMENSION_TYPE;
const { TOP, LEFT, BOTTOM, RIGHT, LEFT_TOP } = PREDEFINED_POSITIONS;
const SIDES: readonly PREDEFINED_POSITIONS[] = [TOP, LEFT, BOTTOM, RIGHT];

const CUSTOMIZER = {
  type: CUSTOMIZER_TYPE.FLOATING as CUSTOMIZER_TYPE,
  /** The side of a docked panel, else one of the nine grid positions. */
  position: LEFT_TOP as PREDEFINED_POSITIONS,
  /** The alignment of the children: one of the nine grid positions. */
  alignElements: PREDEFINED_POSITIONS.CENTER as PREDEFINED_POSITIONS,
  /** The distance of a floating panel from the edges of the view, in pixels. */
  margin: new Vector2(16, 16),
  /** A style sheet for the elements of the panel. */
  customCss: "",
  flexDirection: FLEX_DIRECTION.COLUMN as FLEX_DIRECTION,
  /** The pixels between neighbours. */
  gap: 0,
};

export class CustomizerSettings extends withGroup(CssEffectBorderBgLayout, "own", CUSTOMIZER) {
  constructor(type?: CUSTOMIZER_TYPE | null) {
    super();
    if (type) storeFields<CustomizerSettings>(this, { type });
    storeFields<CustomizerSettings>(this, {
      shadow: true,
      paddings: { top: 8, right: 0, bottom: 8, left: 0 },
    });
    this.setDefaultPropsByType();
  }

  override get type(): CUSTOMIZER_TYPE {
    return peekField(this, "type");
  }

  /** Resets position and size to the defaults of the type. */
  override set type(type: CUSTOMIZER_TYPE) {
    if (isNullValue(type) || type === this.type) return;
    storeFields<CustomizerSettings>(this, { type });
    this.setDefaultPropsByType();
    this.sigChange.emit(this);
  }

  override get position(): PREDEFINED_POSITIONS {
    return peekField(this, "position");
  }

  /** Ignores positions that panels of the type can't have. */
  override set position(position: PREDEFINED_POSITIONS) {
    if (isNullValue(position) || position === this.position) return;
    if (SIDES.includes(position) !== this.isDocked()) return;
    storeFields<CustomizerSettings>(this, { position });
    this.setLayoutByPosition();
    this.sigChange.emit(this);
  }

  /** A copy. */
  override get margin(): Vector2 {
    return peekField(this, "margin").clone();
  }

  override set margin(margin: Readonly<Vector2>) {
    if (!margin || peekField(this, "margin").equals(margin)) return;
    storeFields<CustomizerSettings>(this, { margin: new Vector2(margin.x, margin.y) });
    this.sigChange.emit(this);
  }

  override getDefault(type?: CUSTOMIZER_TYPE): this {
    return new (this.constructor as new (type?: CUSTOMIZER_TYPE) => this)(type);
  }

  override clone(): this {
    const clone = this.getDefault(this.type);
    clone.copy(this);
    return clone;
  }

  /** A change of type resets position and size to its defaults; then only the position is copied. */
  override ownCopy(other: CustomizerSettings): void {
    const isTypeChange = other.type !== this.type;
    super.ownCopy(other);
    if (isTypeChange) this.setDefaultPropsByType();
    storeFields<CustomizerSettings>(this, { position: other.position });
    this.setLayoutByPosition();
  }

  canHaveChildren(): boolean {
    return true;
  }

  getReferences(): LibraryObject[] {
    return [];
  }

  /** Emits nothing. */
  setDefaultPropsByType(): void {
    const isDocked = this.isDocked();
    storeFields<CustomizerSettings>(this, {
      position: isDocked ? LEFT : LEFT_TOP,
      widthType: FIXED,
      heightType: isDocked ? FILL : HUG,
    });
    if (isDocked) storeFields<CustomizerSettings>(this, { backgroundEnabled: true });
  }

  /** Lets a docked panel fill its side of the view. Emits nothing. */
  setLayoutByPosition(): void {
    if (!this.isDocked()) return;
    const { position, widthType, heightType } = this;
    const keepSize = (type: DIMENSION_TYPE) => (type === FILL ? FIXED : type);
    const isUpright = position === LEFT || position === RIGHT;
    storeFields<CustomizerSettings>(this, {
      widthType: isUpright ? keepSize(widthType) : FILL,
      heightType: isUpright ? FILL : keepSize(heightType),
    });
  }

  protected override describeCopy(other: this): SettingsChange {
    return { self: this, typeChange: other.type !== this.type };
  }

  private isDocked(): boolean {
    return this.type === CUSTOMIZER_TYPE.DOCKED;
  }
}
