import { MIXIN_TYPE } from "../vocabulary";
import { copyFields, equalFields } from "../widgetSettings";
import { type FieldsOf, type SettingsClass, withFields } from "../withFields";

const EFFECTS = {
  shadow: false,
  /** The radius within which what lies behind the element is blurred. */
  blur: 10,
  blurEnabled: false,
  /** The seconds that a change of style takes. */
  transition: 0.3,
  transitionEnabled: false,
};
type EffectsStyle = FieldsOf<typeof EFFECTS>;

export function EffectsMixin<Base extends SettingsClass>(base: Base) {
  return class EffectsSettings extends withFields(base, MIXIN_TYPE.EFFECTS, EFFECTS) {
    effectsCopy(other: EffectsStyle): void {
      copyFields(this.EFFECTS, other);
    }

    effectsEquals(other: EffectsStyle): boolean {
      return equalFields(this.EFFECTS, other);
    }
  };
}
