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

/** The names that a shop's controls follow, the decisive ones last. */
export interface ShownNames {
  readonly variants: readonly string[];
  readonly materials: readonly string[];
}

/**
 * The active variants and their materials. Other objects may be hidden or share a control, so their materials count only
 * when they have just changed.
 */
export function findShownNames(state: readonly AnyRecord[], formerState: readonly AnyRecord[]): ShownNames {
  const formerMaterials = new Map(
    formerState.map((record) => [getObjectKey(record), record.active_material]),
  );
  const variants = new Map<unknown, string>();
  const ofVariants: string[] = [];
  const changed: string[] = [];
  for (const record of state) {
    const { active_object, active_object_instanceId, active_material, object_instanceId } = record;
    if (active_object) variants.set(active_object_instanceId, active_object);
    else if (!active_material) continue;
    else if (variants.has(object_instanceId)) ofVariants.push(active_material);
    else if (formerMaterials.get(getObjectKey(record)) !== active_material) changed.push(active_material);
  }
  return { variants: [...variants.values()], materials: [...changed, ...ofVariants] };
}

const getObjectKey = ({ object, object_instanceId }: AnyRecord) => object_instanceId ?? object;

/** The keys that a control should choose, in this order. */
export function findShownKeys(
  { variants, materials }: ShownNames,
  keys: readonly string[],
  separator: string,
): string[] {
  return [
    ...variants.filter((name) => keys.includes(name)),
    ...materials.flatMap((name) => findKey(keys, name, separator) ?? []),
  ];
}
