import type { SettingsClass } from "../fieldGroups";
import { MIXIN_TYPE } from "../vocabulary";

interface CssStyle {
  readonly classList: readonly string[];
}

/** Class names for the style sheet of the scene's author. */
export function CssMixin<Base extends SettingsClass>(base: Base) {
  return class CssSettings extends base {
    readonly [MIXIN_TYPE.CSS] = { classList: [] as readonly string[] };

    get classList(): readonly string[] {
      return this.CSS.classList;
    }

    /** Keeps the letters, digits and underscores of each name, and emits even for an unchanged list. */
    set classList(names: readonly string[] | null | undefined) {
      if (!names) return;
      const cleaned = names.map((name) => name.replace(/\W/g, "")).filter((name) => name !== "");
      this.CSS.classList = [...new Set(cleaned)];
      this.sigChange.emit(this);
    }

    /** Keeps the order of equal names. */
    cssCopy(other: CssStyle): void {
      if (!this.cssEquals(other)) this.CSS.classList = [...other.classList];
    }

    /** The order of the names doesn't matter. */
    cssEquals(other: CssStyle): boolean {
      const [names, others] = [this.classList, other.classList].map((list) => [...list].sort());
      return names.length === others.length && names.every((name, i) => name === others[i]);
    }
  };
}
