import type {
  ConfiguratorRecord,
  MaterialRecord,
  VariantRecord,
} from "../../../library/configuration/stateRecords";

/** A select or a group of radio buttons, by the keys of its options. */
export interface ShopChoice {
  readonly keys: readonly string[];
  readonly chosen: string | undefined;
}

type AnyRecord = Partial<VariantRecord & MaterialRecord>;

/** With the separator "/", the key "Red" matches both "Red" and "Red/Matte". */
function findKey(keys: readonly string[], name: string, separator: string): string | undefined {
  return keys.find((key) => name === key || (separator !== "" && name.startsWith(key + separator)));
}

/** The records that make the viewer show what the shop's controls have chosen. They name things without ids. */
export function findModelChanges(
  state: readonly AnyRecord[],
  choices: readonly ShopChoice[],
  separator: string,
): ConfiguratorRecord[] {
  const changes: AnyRecord[] = [];
  for (const [owner, field] of [
    ["variant", "active_object"],
    ["object", "active_material"],
  ] as const) {
    for (const { keys, chosen } of choices) {
      for (const { [owner]: ownerName, [field]: name } of state) {
        const key = name && findKey(keys, name, separator);
        if (!chosen || !name || !key || key === chosen) continue;
        changes.push({ [owner]: ownerName, [field]: chosen + name.slice(key.length) });
      }
    }
  }
  return changes as ConfiguratorRecord[];
}

/** The keys that a control should choose, in this order: for the active variants, then for their materials. */
export function findShownKeys(
  state: readonly AnyRecord[],
  keys: readonly string[],
  separator: string,
): string[] {
  const variants = new Map<unknown, string>();
  const materials: string[] = [];
  for (const { active_object, active_object_instanceId, active_material, object_instanceId } of state) {
    if (active_object) variants.set(active_object_instanceId, active_object);
    else if (active_material && variants.has(object_instanceId)) materials.push(active_material);
  }
  return [
    ...[...variants.values()].filter((name) => keys.includes(name)),
    ...materials.flatMap((name) => findKey(keys, name, separator) ?? []),
  ];
}
