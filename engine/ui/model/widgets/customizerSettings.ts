import type { LibraryObject } from "../../../core/libraryObject";
import { Vector2 } from "../../../core/math";
import { isNullValue } from "../../../core/valueHelpers";
import { CssEffectBorderBgLayout } from "../compositions";
import { CUSTOMIZER_TYPE, DIMENSION_TYPE, FLEX_DIRECTION, PREDEFINED_POSITIONS } from "../vocabulary";
import type { SettingsChange } from "../widgetSettings";
import { withFields } from "../withFields";

/** What panel settings announce after a copy. */
export interface CustomizerCopy {
  readonly self: CustomizerSettings;
  readonly typeChange: boolean;
}

const { FIXED, HUG, FILL } = DIMENSION_TYPE;
const { TOP, LEFT, BOTTOM, RIGHT, LEFT_TOP } = PREDEFINED_POSITIONS;
const SIDES: readonly PREDEFINED_POSITIONS[] = [TOP, LEFT, BOTTOM, RIGHT];

const CUSTOMIZER = {
  type: CUSTOMIZER_TYPE.FLOATING as CUSTOMIZER_TYPE,
  /** The side of a docked panel, else one of the nine places. */
  position: LEFT_TOP as PREDEFINED_POSITIONS,
  /** Where the children stand as a group: one of the nine places. */
  alignElements: PREDEFINED_POSITIONS.CENTER as PREDEFINED_POSITIONS,
  /** The distance of a floating panel from the edges of the view, in pixels. */
  margin: new Vector2(16, 16),
  /** A style sheet for the elements of the panel. */
  customCss: "",
  flexDirection: FLEX_DIRECTION.COLUMN as FLEX_DIRECTION,
  /** The pixels between neighbours. */
  gap: 0,
};

export class CustomizerSettings extends withFields(CssEffectBorderBgLayout, "own", CUSTOMIZER) {
  constructor(type?: CUSTOMIZER_TYPE | null) {
    super();
    if (type) this.own.type = type;
    this.EFFECTS.shadow = true;
    this.LAYOUT.paddings = { top: 8, right: 0, bottom: 8, left: 0 };
    this.setDefaultPropsByType();
  }

  override get type(): CUSTOMIZER_TYPE {
    return this.own.type;
  }

  /** Gives the panel the place and size of new panels of the type. */
  override set type(type: CUSTOMIZER_TYPE) {
    if (isNullValue(type) || type === this.type) return;
    this.own.type = type;
    this.setDefaultPropsByType();
    this.sigChange.emit(this);
  }

  override get position(): PREDEFINED_POSITIONS {
    return this.own.position;
  }

  /** Ignores positions that panels of the type can't have. */
  override set position(position: PREDEFINED_POSITIONS) {
    if (isNullValue(position) || position === this.position) return;
    if (SIDES.includes(position) !== this.isDocked()) return;
    this.own.position = position;
    this.setLayoutByPosition();
    this.sigChange.emit(this);
  }

  /** A copy. */
  override get margin(): Vector2 {
    return this.own.margin.clone();
  }

  override set margin(margin: Readonly<Vector2>) {
    if (!margin || this.own.margin.equals(margin)) return;
    this.own.margin = new Vector2(margin.x, margin.y);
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

  /** A change of type sets the place and size of the new type, and then only the position is the other's. */
  override ownCopy(other: CustomizerSettings): void {
    const isTypeChange = other.type !== this.type;
    super.ownCopy(other);
    if (isTypeChange) this.setDefaultPropsByType();
    this.own.position = other.position;
    this.setLayoutByPosition();
  }

  canHaveChildren(): boolean {
    return true;
  }

  getReferences(): LibraryObject[] {
    return [];
  }

  /** Announces nothing. */
  setDefaultPropsByType(): void {
    const isDocked = this.isDocked();
    this.own.position = isDocked ? LEFT : LEFT_TOP;
    this.LAYOUT.widthType = FIXED;
    this.LAYOUT.heightType = isDocked ? FILL : HUG;
    if (isDocked) this.BACKGROUND.backgroundEnabled = true;
  }

  /** Lets a docked panel fill its side of the view. Announces nothing. */
  setLayoutByPosition(): void {
    if (!this.isDocked()) return;
    const { LAYOUT, position } = this;
    if (position === LEFT || position === RIGHT) {
      LAYOUT.heightType = FILL;
      if (LAYOUT.widthType === FILL) LAYOUT.widthType = FIXED;
    } else {
      LAYOUT.widthType = FILL;
      if (LAYOUT.heightType === FILL) LAYOUT.heightType = FIXED;
    }
  }

  protected override describeCopy(other: this): SettingsChange {
    return { self: this, typeChange: other.type !== this.type };
  }

  private isDocked(): boolean {
    return this.type === CUSTOMIZER_TYPE.DOCKED;
  }
}
