// biome-ignore-all lint/suspicious/noExplicitAny: TypeScript requires this constructor signature of mixins
import { type FieldOwner, field, peekField, storeFields, withFields } from "../../core/settings/fields";
import { equals, isNullValue } from "../../core/values/plainValues";
import type { WidgetSettings } from "./widgetSettings";

export type SettingsClass<Settings = WidgetSettings> = new (...args: any[]) => Settings;

/** The fields of a table of defaults. */
export type GroupFields<Defaults> = { -readonly [K in keyof Defaults]: Defaults[K] };

/** The names of the fields of a group. */
export type FieldGroup = readonly string[];

export const isPresent = (value: unknown) => !isNullValue(value);
export const acceptAll = () => true;

/**
 * Extends a settings class by fields that are copied and compared together. The property `group` lists their names, and
 * shows that the settings have that group. Values that are not accepted, by default the missing ones, are ignored.
 */
export function withGroup<Base extends SettingsClass, Group extends string, Defaults extends object>(
  base: Base,
  group: Group,
  defaults: Defaults,
  accepts: (value: unknown, name: string) => boolean = isPresent,
) {
  const fields = Object.entries(defaults).map(([name, initial]) => [
    name,
    field(initial, { accepts: (value) => accepts(value, name) }),
  ]);
  const settingsClass: SettingsClass = withFields(base, Object.fromEntries(fields));
  const names = [...(base.prototype[group] ?? []), ...Object.keys(defaults)];
  Object.defineProperty(settingsClass.prototype, group, { value: names });
  return settingsClass as Base & SettingsClass<GroupFields<Defaults> & { readonly [K in Group]: FieldGroup }>;
}

/** Stores what the getters of `other` return, which may differ from what it has stored. Emits nothing. */
export function copyGroup(target: FieldOwner, group: FieldGroup, other: object): void {
  storeFields(target, Object.fromEntries(group.map((name) => [name, Reflect.get(other, name)])));
}

/** Compares stored values with what the getters of `other` return. */
export function equalsGroup(owner: FieldOwner, group: FieldGroup, other: object): boolean {
  return group.every((name) => equals(peekField(owner, name as keyof FieldOwner), Reflect.get(other, name)));
}
