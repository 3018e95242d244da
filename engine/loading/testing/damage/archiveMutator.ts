import { deflateSync, inflateSync, strFromU8, strToU8, unzipSync, zipSync } from "fflate";
import { MersenneTwister } from "../../../core/math/mersenneTwister";
import { Prefix } from "../../archive/archiveLayout";
import { growBytes, pickFrom } from "./growBytes";

type Bytes = Uint8Array<ArrayBuffer>;
type Json = Record<string, unknown>;

/** `at` runs from 0 to 1 over the length. Without `bytes`, the rest is cut off. */
export interface ByteDamage {
  readonly at: number;
  readonly bytes?: readonly number[];
}

/** One piece of damage. Entries are named by their place in the archive, and a missing `value` removes the key. */
export type Mutation =
  | { readonly kind: "value"; readonly entry: number; readonly path: string; readonly value?: unknown }
  | ({ readonly kind: "entryBytes" | "inflatedBytes"; readonly entry: number } & ByteDamage)
  | ({ readonly kind: "zipBytes" } & ByteDamage)
  | { readonly kind: "drop" | "duplicate"; readonly entry: number }
  | { readonly kind: "growth"; readonly entry: number; readonly seed: number }
  | { readonly kind: "swap"; readonly entry: number; readonly other: number };

interface Place {
  readonly entry: number;
  readonly path: string;
  readonly value: unknown;
}

const WRONG_TYPES = [undefined, null, "", "x", "constructor", true, 7, [], [null], {}];
const EXTREME_NUMBERS = [0, -1, 0.5, 1e-300, 1e4, 1e9, -1e9, 1e308, -1e308];
const INDICES = [-2, -1, 0, 1, 2, 3, 0.5, 99];
const FORMULAS = ["1 / 0", "0 / 0", "1 +", "nobody", '"text"', "10 ^ 308 * 10"];
/** As 32-bit integers and floats: 0, -1 and NaN, the largest integer, infinity, the largest float, 65,536. */
const WORDS = [0, 0xffffffff, 0x7fffffff, 0x7f800000, 0x7f7fffff, 0x10000];
/** Keys that the loader only carries along. */
const UNREAD = /^(description|thumbnails|screenshots|published|forkedFromId)\b/;

/** Half of the damage lands near the start, where headers and tables are. */
export function pickByteDamage(random: MersenneTwister): ByteDamage {
  const at = random.random() ** pickFrom(random, [1, 12]);
  const word = [...new Uint8Array(Uint32Array.of(pickFrom(random, WORDS)).buffer)];
  return { at, bytes: pickFrom(random, [undefined, word, word, [random.randomUInt(256)]]) };
}

export function damageBytes(intact: Uint8Array, { at, bytes }: ByteDamage): Bytes {
  const position = Math.floor(at * intact.length);
  if (!bytes) return intact.slice(0, position);
  const damaged = intact.slice();
  const start = position - (position % bytes.length);
  damaged.set(bytes.slice(0, damaged.length - start), start);
  return damaged;
}

/** Every value below a JSON value, by its dotted path. Of a long array, only the start. */
function* listValues(parent: unknown, prefix = ""): Generator<[path: string, value: unknown]> {
  if (typeof parent !== "object" || parent === null) return;
  for (const [key, value] of Object.entries(Array.isArray(parent) ? parent.slice(0, 16) : parent)) {
    yield [prefix + key, value];
    yield* listValues(value, `${prefix}${key}.`);
  }
}

/** Does nothing where earlier damage has taken the path away. */
function setAtPath(root: unknown, path: string, value: unknown): void {
  const keys = path.split(".");
  const last = keys.pop() as string;
  const parent = keys.reduce((object, key) => (object as Json | undefined)?.[key], root);
  if (typeof parent !== "object" || parent === null) return;
  if (value === undefined && Array.isArray(parent)) parent.splice(Number(last), 1);
  else (parent as Json)[last] = structuredClone(value);
}

/** A value that might stand where this one does: of another type, extreme, or a wrong index. */
function pickWrongValue(random: MersenneTwister, value: unknown): unknown {
  const isNumeral = typeof value === "string" && value !== "" && Number.isFinite(Number(value));
  const lists: (readonly unknown[])[] = [WRONG_TYPES];
  if (typeof value === "number")
    lists.push(EXTREME_NUMBERS, Number.isInteger(value) ? INDICES : EXTREME_NUMBERS);
  if (isNumeral) lists.push(EXTREME_NUMBERS.map(String), EXTREME_NUMBERS.map(String), FORMULAS);
  if (typeof value === "boolean") lists.push([!value], [!value]);
  return pickFrom(random, pickFrom(random, lists));
}

/** Damages copies of one project archive. Equal seeds give equal damage. */
export class ArchiveMutator {
  private readonly entries: [name: string, bytes: Uint8Array][];
  private readonly nodes = new Map<number, Json>();
  private readonly binaries: number[] = [];
  /** Grouped by kind of node and key, so that a rare key is hit as often as a common one. */
  private readonly places: Place[][];
  /** What each key holds anywhere in the archive: other ids, other types, other members of an enumeration. */
  private readonly strings = new Map<string, Set<string>>();

  constructor(archive: Uint8Array) {
    this.entries = Object.entries(unzipSync(archive));
    const groups = new Map<string, Place[]>();
    for (const [entry, [name, bytes]] of this.entries.entries()) {
      if (!name.startsWith(Prefix.NODE)) {
        this.binaries.push(entry);
        continue;
      }
      const node = JSON.parse(strFromU8(bytes));
      this.nodes.set(entry, node);
      for (const [path, value] of listValues(node)) {
        if (UNREAD.test(path)) continue;
        const key = getKey(path);
        const isCommon = node.category === "model" && !path.startsWith("data.settings");
        const group = isCommon ? key : `${node.category} ${node.data.type} ${key}`;
        groups.set(group, [...(groups.get(group) ?? []), { entry, path, value }]);
        if (typeof value === "string") this.strings.set(key, (this.strings.get(key) ?? new Set()).add(value));
      }
    }
    this.places = [...groups.values()];
  }

  /** One mutation of any kind and further ones of values, which seldom hide each other. */
  pick(seed: number, count = 1): Mutation[] {
    const random = new MersenneTwister(seed);
    return Array.from({ length: count }, (_, i) =>
      i === 0 && random.random() < 0.5 ? this.pickOfBytes(random) : this.pickOfValue(random),
    );
  }

  /** The first node that has this name, type or category. */
  findEntry(label: string): number {
    for (const [entry, { name, category, data }] of this.nodes)
      if ([name, category, (data as Json).type].includes(label)) return entry;
    throw new Error(`The archive has no node "${label}"`);
  }

  getNodeId(entry: number): unknown {
    return this.nodes.get(entry)?.id;
  }

  describe(mutation: Mutation): string {
    const node = "entry" in mutation ? this.nodes.get(mutation.entry) : undefined;
    const label = node ? `${(node.data as Json).type ?? node.category} "${node.name}" ` : "";
    return label + JSON.stringify(mutation);
  }

  apply(mutations: readonly Mutation[]): Bytes {
    const files = Object.fromEntries(this.entries);
    const changed = new Map<number, Json>();
    for (const mutation of mutations) {
      if (mutation.kind !== "value") continue;
      const node = changed.get(mutation.entry) ?? (structuredClone(this.nodes.get(mutation.entry)) as Json);
      changed.set(mutation.entry, node);
      setAtPath(node, mutation.path, mutation.value);
      files[this.entries[mutation.entry][0]] = strToU8(JSON.stringify(node));
    }
    for (const mutation of mutations) {
      if (mutation.kind === "value" || mutation.kind === "zipBytes") continue;
      const [name, bytes] = this.entries[mutation.entry];
      if (mutation.kind === "drop") delete files[name];
      if (mutation.kind === "duplicate") files[`${name}2`] = bytes;
      if (mutation.kind === "growth") files[name] = growBytes(files[name] ?? bytes, mutation.seed);
      if (mutation.kind === "entryBytes") files[name] = damageBytes(bytes, mutation);
      if (mutation.kind === "inflatedBytes") files[name] = damageInflated(bytes, mutation);
      if (mutation.kind === "swap") {
        const [otherName, otherBytes] = this.entries[mutation.other];
        Object.assign(files, { [name]: otherBytes, [otherName]: bytes });
      }
    }
    const inZip = mutations.filter((mutation) => mutation.kind === "zipBytes");
    return inZip.reduce<Bytes>(damageBytes, zipSync(files, { level: inZip.length > 0 ? 1 : 0 }) as Bytes);
  }

  private pickOfValue(random: MersenneTwister): Mutation {
    const { entry, path, value } = pickFrom(random, pickFrom(random, this.places));
    const others = [...(this.strings.get(getKey(path)) ?? [])].filter((other) => other !== value);
    const isMixedUp = others.length > 0 && random.random() < 0.3;
    return {
      kind: "value",
      entry,
      path,
      value: isMixedUp ? pickFrom(random, others) : pickWrongValue(random, value),
    };
  }

  private pickOfBytes(random: MersenneTwister): Mutation {
    const anyEntry = random.randomUInt(this.entries.length);
    const entry = pickFrom(random, this.binaries);
    const damage = pickByteDamage(random);
    return pickFrom<Mutation>(random, [
      { kind: "zipBytes", ...damage, at: 1 - damage.at }, // the directory is at the end
      { kind: "entryBytes", entry: anyEntry, ...damage },
      { kind: "entryBytes", entry, ...damage },
      { kind: "entryBytes", entry, ...damage },
      { kind: "inflatedBytes", entry, ...damage },
      { kind: "inflatedBytes", entry, ...damage },
      { kind: "inflatedBytes", entry, ...damage },
      { kind: "growth", entry: anyEntry, seed: random.randomUInt(2 ** 30) },
      { kind: "growth", entry: anyEntry, seed: random.randomUInt(2 ** 30) },
      { kind: "growth", entry, seed: random.randomUInt(2 ** 30) },
      { kind: "drop", entry: anyEntry },
      { kind: "duplicate", entry: anyEntry },
      { kind: "swap", entry, other: pickFrom(random, this.binaries) },
    ]);
  }
}

const getKey = (path: string) => path.replace(/\.\d+/g, "");

/** A binary that is no DEFLATE stream is damaged as it is. */
function damageInflated(bytes: Uint8Array, damage: ByteDamage): Uint8Array {
  try {
    return deflateSync(damageBytes(inflateSync(bytes), damage), { level: 1 });
  } catch {
    return damageBytes(bytes, damage);
  }
}
