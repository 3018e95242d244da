import { copyGroup, equalsGroup, type GroupFields, type SettingsClass, withGroup } from "../fieldGroups";
import { MIXIN_TYPE } from "../vocabulary";

const EFFECTS = {
  shadow: false,
  /** The radius within which what lies behind the element is blurred. */
  blur: 10,
  blurEnabled: false,
  /** The seconds that a change of style takes. */
  transition: 0.3,
  transitionEnabled: false,
};
type EffectsStyle = GroupFields<typeof EFFECTS>;

export function EffectsMixin<Base extends SettingsClass>(base: Base) {
  return class EffectsSettings extends withGroup(base, MIXIN_TYPE.EFFECTS, EFFECTS) {
    effectsCopy(other: EffectsStyle): void {
      copyGroup(this, this.EFFECTS, other);
    }

    effectsEquals(other: EffectsStyle): boolean {
      return equalsGroup(this, this.EFFECTS, other);
    }
  };
}
