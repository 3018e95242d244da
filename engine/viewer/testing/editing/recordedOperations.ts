import { getOrAdd } from "../../../core/values/getOrAdd";
import type { ItemKindRow } from "../../../library/itemKinds";
import { ITEM_KIND_NAMES, ITEM_KINDS } from "../../../library/itemKinds";
import type { SceneLibrary } from "../../../library/sceneLibrary";

type Method = (...args: unknown[]) => unknown;

/** An operation that takes a recorder, as the code declares it. */
export interface RecordedOperation {
  /** Such as "SceneLibrary.move"; a function has no class. */
  readonly name: string;
  readonly parameters: readonly string[];
  /** The objects that have the method; none for a function. */
  readonly receivers: readonly object[];
  readonly run: Method;
}

const EDIT_MODULES = import.meta.glob<Record<string, unknown>>(
  [
    "../../../geometry/edits/*.ts",
    "../../../interactions/animation/keyframesMap.ts",
    "./editorActions.ts",
    "!**/*.test.ts",
  ],
  { eager: true },
);

/** Splits at the commas outside of brackets, and drops defaults. */
function getParameters(method: Method): string[] {
  const source = method.toString();
  const parameters = [""];
  let depth = 0;
  for (let i = source.indexOf("("); i < source.length; i++) {
    const character = source[i];
    if ("([{".includes(character) && depth++ === 0) continue;
    if (")]}".includes(character) && --depth === 0) break;
    if (character === "," && depth === 1) parameters.push("");
    else parameters[parameters.length - 1] += character;
  }
  return parameters.map((parameter) => parameter.split("=")[0].replace(/\s+/g, " ").trim());
}

const takesRecorder = (value: unknown): value is Method =>
  typeof value === "function" && getParameters(value as Method).some((name) => /undoredo$/i.test(name));

/** What a scene consists of. */
function getOwners(library: SceneLibrary): object[] {
  const items = ITEM_KIND_NAMES.flatMap((kind) =>
    (ITEM_KINDS[kind] as ItemKindRow).getCollection(library).getAll(),
  );
  const objects = library.getAllRecursive();
  const parts = [
    ...Object.values(library),
    ...objects.map((object) => (object as { geometry?: object }).geometry),
  ];
  return [
    library,
    ...parts.filter((part) => typeof part === "object" && part !== null),
    ...objects,
    ...library.uiLibrary.getAllRecursive(),
    ...items,
  ];
}

type Methods = ReadonlyMap<string, readonly [name: string, run: Method]>;
const methodsOf = new WeakMap<object, Methods>();

/** The operations that a prototype has or inherits. */
function getMethods(type: object): Methods {
  if (type === Object.prototype) return new Map();
  return getOrAdd(methodsOf, type, () => {
    const methods = new Map(getMethods(Object.getPrototypeOf(type)));
    for (const [key, { value }] of Object.entries(Object.getOwnPropertyDescriptors(type))) {
      if (key !== "constructor" && takesRecorder(value))
        methods.set(key, [`${type.constructor.name}.${key}`, value]);
      else methods.delete(key); // it does nothing in this class
    }
    return methods;
  });
}

/** Each operation of the scene's classes, under the class that declares it last, and the functions that edit meshes and keys, or do what an editor does. */
export function listRecordedOperations(library: SceneLibrary): Map<string, RecordedOperation> {
  const operations = new Map<string, RecordedOperation>();
  const add = (name: string, run: Method, receivers: object[]) =>
    operations.set(name, { name, run, parameters: getParameters(run), receivers });
  for (const owner of getOwners(library)) {
    for (const [name, run] of getMethods(Object.getPrototypeOf(owner)).values()) {
      const known = operations.get(name);
      if (known) (known.receivers as object[]).push(owner);
      else add(name, run, [owner]);
    }
  }
  for (const module of Object.values(EDIT_MODULES))
    for (const [name, value] of Object.entries(module)) if (takesRecorder(value)) add(name, value, []);
  return operations;
}
