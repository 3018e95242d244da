/** Names an item of a scene. Only the first given of database id, instance id and name counts. */
export interface ConfigurationReference {
  readonly name?: string;
  readonly databaseId?: string | null;
  readonly instanceId?: string | null;
}

export interface Item {
  readonly databaseId: string;
  readonly instanceId: string | null;
  getName(): string;
}

type Key = keyof ConfigurationReference;

/**
 * An empty or null id counts as not given, so { databaseId: null, instanceId: "oak", name: "Oak" }
 * is matched by "oak" alone. An id that matches nothing isn't retried by name; a caller that wants
 * this has to look twice.
 */
const getKey = ({ databaseId, instanceId }: ConfigurationReference): Key =>
  databaseId ? "databaseId" : instanceId ? "instanceId" : "name";
const getValue = (item: Item, key: Key) => (key === "name" ? item.getName() : item[key]);

export function isReferenced(item: Item, reference: ConfigurationReference): boolean {
  const key = getKey(reference);
  return getValue(item, key) === reference[key];
}

export function findItem<T extends Item>(
  items: readonly T[],
  reference: ConfigurationReference,
): T | undefined {
  return items.find((item) => isReferenced(item, reference));
}

export type ItemFinder<T> = (reference: ConfigurationReference) => T | undefined;

/** As `findItem`, for many lookups in one long list. */
export function createFinder<T extends Item>(items: readonly T[]): ItemFinder<T> {
  // One index per kind of key, built at the first lookup that needs it. Items added or renamed
  // afterwards aren't found, so a finder should live no longer than its list stays unchanged.
  const indexes: Partial<Record<Key, Map<unknown, T>>> = {};
  return (reference) => {
    const key = getKey(reference);
    // Reversed, so that the first of equal items wins.
    indexes[key] ??= new Map(items.map((item) => [getValue(item, key), item] as const).reverse());
    return indexes[key].get(reference[key]);
  };
}

/** Records that wait for their items. Each is handed out once, the earliest first. */
export class WorkList<R> {
  private readonly waiting: Set<number>;
  private readonly byReference = new Map<string, number[]>();

  constructor(
    private readonly records: readonly R[],
    getReference: (record: R) => ConfigurationReference,
  ) {
    this.waiting = new Set(records.keys());
    records.forEach((record, position) => {
      const { instanceId, name } = getReference(record);
      // The prefixes keep ids and names apart in one map: the id "oak" is stored as "#oak", the
      // name "oak" as ":oak".
      const key = instanceId ? `#${instanceId}` : `:${name}`;
      const positions = this.byReference.get(key);
      if (positions) positions.push(position);
      else this.byReference.set(key, [position]);
    });
  }

  take(item: Item, fits: (record: R) => boolean = () => true): R | undefined {
    const find = (key: string) =>
      this.byReference
        .get(key)
        ?.find((position) => this.waiting.has(position) && fits(this.records[position])) ?? Infinity;
    // A record may have been filed by id or by name, so both are searched and the earlier position
    // wins. If the name matches position 0 and the id position 1, the record at 0 is taken first.
    const position = Math.min(find(`#${item.instanceId}`), find(`:${item.getName()}`));
    // Without a match the position is Infinity, which isn't in the set, so delete returns false
    // and the result is undefined.
    return this.waiting.delete(position) ? this.records[position] : undefined;
  }

  isEmpty(): boolean {
    return this.waiting.size === 0;
  }

  getLeftovers(): R[] {
    return [...this.waiting].map((position) => this.records[position]);
  }
}
