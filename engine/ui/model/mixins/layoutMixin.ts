import { peekField, storeFields } from "../../../core/settings/fields";
import { equals, isNullValue } from "../../../core/values/plainValues";
import { copyGroup, equalsGroup, type GroupFields, type SettingsClass, withGroup } from "../fieldGroups";
import { DIMENSION_TYPE, MIXIN_TYPE } from "../vocabulary";

export interface Paddings {
  readonly top: number;
  readonly right: number;
  readonly bottom: number;
  readonly left: number;
}

const LAYOUT = {
  /** In pixels, as all lengths. It counts when the type is FIXED. */
  width: 216,
  widthType: DIMENSION_TYPE.FILL as DIMENSION_TYPE,
  height: 40,
  heightType: DIMENSION_TYPE.HUG as DIMENSION_TYPE,
  /** The least height that can be set. */
  minHeight: 24,
  borderRadius: 4,
  paddings: { top: 8, right: 16, bottom: 8, left: 16 } as Paddings,
};
type LayoutStyle = GroupFields<typeof LAYOUT>;

/** The size of an element and the space inside it. */
export function LayoutMixin<Base extends SettingsClass>(base: Base) {
  return class LayoutSettings extends withGroup(base, MIXIN_TYPE.LAYOUT, LAYOUT) {
    override get height(): number {
      return peekField(this, "height");
    }

    override set height(value: number) {
      if (isNullValue(value)) return;
      const height = Math.max(value, this.minHeight);
      if (height === this.height || height + (this.paddingY ?? 0) < this.minHeight) return;
      storeFields<LayoutSettings>(this, { height });
      this.sigChange.emit(this);
    }

    /** A copy. */
    override get paddings(): Paddings {
      return { ...peekField(this, "paddings") };
    }

    override set paddings(paddings: Paddings) {
      if (!isNullValue(paddings)) this.changePaddings(paddings);
    }

    /** The padding on the left and on the right, when they are equal. */
    get paddingX(): number | undefined {
      const { left, right } = peekField(this, "paddings");
      return left === right ? left : undefined;
    }

    set paddingX(padding: number) {
      this.changePaddings({ left: padding, right: padding });
    }

    /** The padding at the top and at the bottom, when they are equal. */
    get paddingY(): number | undefined {
      const { top, bottom } = peekField(this, "paddings");
      return top === bottom ? top : undefined;
    }

    set paddingY(padding: number) {
      this.changePaddings({ top: padding, bottom: padding });
    }

    /** A silent update stores any width and emits nothing. */
    setWidth(width: number, silentUpdate = false): void {
      if (silentUpdate) storeFields<LayoutSettings>(this, { width });
      else this.width = width;
    }

    /** As `setWidth`. */
    setHeight(height: number, silentUpdate = false): void {
      if (silentUpdate) storeFields<LayoutSettings>(this, { height });
      else this.height = height;
    }

    layoutCopy(other: LayoutStyle): void {
      copyGroup(this, this.LAYOUT, other);
    }

    layoutEquals(other: LayoutStyle): boolean {
      return equalsGroup(this, this.LAYOUT, other);
    }

    private changePaddings(changes: Partial<Paddings>): void {
      const { top, right, bottom, left } = { ...peekField(this, "paddings"), ...changes };
      const paddings = { top, right, bottom, left };
      if (equals(paddings, peekField(this, "paddings"))) return;
      storeFields<LayoutSettings>(this, { paddings });
      this.sigChange.emit(this);
    }
  };
}
