import { Color, Vector2, Vector3 } from "../../../core/math";
import type { MersenneTwister } from "../../../core/math/mersenneTwister";
import { LibraryObject } from "../../../core/model/libraryObject";
import { Expression } from "../../../expressions/expression";
import { MaterialPBR } from "../../../materials/materialPbr";
import type { QeltTexture } from "../../../textures/qeltTexture";
import { TextureConfig } from "../../../textures/settings/textureConfig";

/** A value that a panel of an editor shows, and that it changes by assigning another. */
export interface PlainProperty {
  readonly owner: object;
  readonly key: string;
}

/** What no panel changes in place, with the reason. */
const LEFT_OUT: Readonly<Record<string, string>> = {
  settingsSafeFrame: "is replaced as a whole",
  settingsPreviewControls: "is replaced as a whole",
  instanceId: "comes from an import",
  databaseId: "comes from an import",
  data: "is shared by the copies of some settings",
  editedTime: "is the playhead",
  computeNormals: "is on again after every copy",
};

const isPart = (value: unknown): value is object =>
  typeof value === "object" && value !== null && "sigChange" in value && !(value instanceof LibraryObject);

const isColor = (value: unknown) => typeof value === "string" && /^#[0-9a-f]{6}$/.test(value);

function canChange({ owner, key }: PlainProperty): boolean {
  if (owner instanceof TextureConfig && key === "texture") return true;
  // The value of a formula is changed by its input.
  if (["Expression", "Exp", "Input"].some((suffix) => key + suffix in owner)) return false;
  // A new material's colour is a rounded value, which its text doesn't bring back.
  if (owner instanceof MaterialPBR && key === "baseColorInput" && owner.baseColor.x === 0.9372) return false;
  const value = Reflect.get(owner, key);
  const isVector = value instanceof Vector3 || value instanceof Vector2 || value instanceof Color;
  return typeof value === "boolean" || typeof value === "number" || isColor(value) || isVector;
}

/** Those of an object and of the parts that it owns. */
export function listProperties(owner: object): PlainProperty[] {
  if (owner instanceof Expression) return [{ owner, key: "input" }];
  const accessors = new Map<string, PropertyDescriptor>();
  for (let type = Object.getPrototypeOf(owner); type !== Object.prototype; type = Object.getPrototypeOf(type))
    for (const [key, descriptor] of Object.entries(Object.getOwnPropertyDescriptors(type)))
      if (descriptor.get && !accessors.has(key)) accessors.set(key, descriptor);
  const keys = [...accessors.keys(), ...Object.keys(owner)].filter((key) => !(key in LEFT_OUT));
  const parts = keys.map((key) => Reflect.get(owner, key));
  return [
    ...keys.flatMap((key) => (accessors.get(key)?.set ? { owner, key } : [])).filter(canChange),
    ...[...new Set(parts)].filter(isPart).flatMap(listProperties),
  ];
}

/** Another value of the same kind. */
export function pickOtherValue(
  { owner, key }: PlainProperty,
  random: MersenneTwister,
  textures: readonly QeltTexture[],
): unknown {
  if (key === "texture") return textures[random.randomUInt(textures.length + 1)] ?? null;
  const value = Reflect.get(owner, key);
  const number = random.randomUInt(4);
  if (typeof value === "boolean") return !value;
  if (typeof value === "number") return value === number ? number + 1 : number;
  if (typeof value !== "string") return value.clone().setScalar(number / 10);
  return isColor(value) ? "#336699" : `width + ${number}`;
}
