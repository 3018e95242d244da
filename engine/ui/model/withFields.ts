// biome-ignore-all lint/suspicious/noExplicitAny: classes that extend a variable class must have this constructor
import { isNullValue } from "../../core/valueHelpers";
import type { WidgetSettings } from "./widgetSettings";

export type SettingsClass<Settings = WidgetSettings> = new (...args: any[]) => Settings;

/** The fields of a table of defaults. */
export type FieldsOf<Defaults> = { -readonly [K in keyof Defaults]: Defaults[K] };

type WithFields<Group extends string, Defaults> = FieldsOf<Defaults> & {
  readonly [K in Group]: FieldsOf<Defaults>;
};

export const isPresent = (value: unknown) => !isNullValue(value);
export const acceptAll = () => true;

/**
 * Extends a settings class by a group of fields, whose defaults are given in a table. An object stores their values under
 * the group's name, where they are changed without notice. Setting a field announces a real change; values that are not
 * accepted, as a rule the missing ones, are ignored.
 */
export function withFields<Base extends SettingsClass, Group extends string, Defaults extends object>(
  base: Base,
  group: Group,
  defaults: Defaults,
  accepts: (value: unknown, field: string) => boolean = isPresent,
) {
  const settingsClass = class extends base {
    constructor(...args: any[]) {
      super(...args);
      Reflect.set(this, group, { ...Reflect.get(this, group), ...defaults });
    }
  };
  for (const field of Object.keys(defaults)) {
    Object.defineProperty(settingsClass.prototype, field, {
      get(this: any) {
        return this[group][field];
      },
      set(this: any, value: unknown) {
        if (value === this[group][field] || !accepts(value, field)) return;
        this[group][field] = value;
        this.sigChange.emit(this);
      },
    });
  }
  return settingsClass as Base & SettingsClass<WithFields<Group, Defaults>>;
}
