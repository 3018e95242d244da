import { ErrorImport } from "../../core/errors";
import { InterpolationType } from "../../core/math/interpolation";
import { ComponentType } from "../../formats/gltf/constants";
import type { GltfAnimationJson } from "../../formats/gltf/gltfJson";
import { ImportAnimation, type ImportPath } from "../model/importAnimation";
import { type GltfAccessors, getItem } from "./gltfAccessors";

/** With the numbers per value; a mesh has as many weights as morph targets. */
const TARGET_PATHS = new Map<string, readonly [ImportPath, size: number | null]>([
  ["translation", ["position", 3]],
  ["rotation", ["rotation", 4]],
  ["scale", ["scale", 3]],
  ["weights", ["weights", null]],
]);

const INTERPOLATIONS = new Map<string | undefined, InterpolationType>([
  ["STEP", InterpolationType.CONSTANT],
  ["CUBICSPLINE", InterpolationType.HERMITE_NORMALIZED],
]);

/** About what the channel of one component weighs. */
const NUMBERS_PER_CHANNEL = 200;

/** `getTargets` returns the import nodes that take the keys of a glTF node. Throws on what it can't convert. */
export function convertGltfAnimation(
  { name, channels, samplers }: GltfAnimationJson,
  accessors: GltfAccessors,
  getTargets: (node: number, path: ImportPath) => readonly number[],
): ImportAnimation {
  const readFloats = (index: number) => {
    if (accessors.get(index).componentType !== ComponentType.FLOAT)
      throw new ErrorImport("Accessor component is not type of FLOAT.");
    const values = accessors.readFloats(index).slice(); // a view would keep the whole file in memory
    if (!values.every(Number.isFinite)) throw new ErrorImport("An animation has keys that are not numbers.");
    return values;
  };

  const animation = new ImportAnimation(name && String(name));
  for (const { sampler, target } of channels) {
    const { input, output, interpolation } = getItem(samplers, sampler, "animation sampler");
    const [path, fixedSize] = TARGET_PATHS.get(target.path) ?? [];
    if (!path) throw new ErrorImport(`The property "${target.path}" can't be animated.`);
    const [times, values] = [readFloats(input), readFloats(output)];
    const perKey = values.length / times.length;
    const size = fixedSize ?? (interpolation === "CUBICSPLINE" ? perKey / 3 : perKey);
    const hasTangents = perKey === 3 * size;
    animation.includeTimes(times);
    if (target.node === undefined || !Number.isInteger(size) || (perKey !== size && !hasTangents)) continue;
    const keyframes = { times, values, size, hasTangents, interpolation: INTERPOLATIONS.get(interpolation) };
    const nodes = getTargets(target.node, path);
    accessors.reserve(NUMBERS_PER_CHANNEL * size * nodes.length);
    for (const node of nodes) animation.setChannel(node, path, keyframes);
  }
  return animation;
}
