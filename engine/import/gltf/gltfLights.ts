/*
 * Builds a scene light from the definition that a node refers to through an extension. The
 * definition is looked up in a list at the root of the file, its type picks a class, and its
 * values go into the settings of a new instance. On the way angles turn from radians into degrees,
 * and lengths into millimetres.
 */
import { Vector2 } from "../../core/math";
import { toDeg } from "../../core/math/mathHelpers";
import { MILLIMETERS_PER_UNIT } from "../../formats/gltf/constants";
import type { GltfJson, GltfLight, GltfNode } from "../../formats/gltf/gltfJson";
import { DirectionalLight } from "../../scene/lights/directionalLight";
import { PointLight } from "../../scene/lights/pointLight";
import { RectangleLight } from "../../scene/lights/rectangleLight";
import { SpotLight } from "../../scene/lights/spotLight";
import { numberOr } from "./gltfAccessors";
import { toDisplayColor } from "./gltfMaterials";

type ImportedLight = PointLight | SpotLight | DirectionalLight | RectangleLight;

const LIGHT_CLASSES = new Map<string, new () => ImportedLight>([
  ["point", PointLight],
  ["spot", SpotLight],
  ["directional", DirectionalLight],
  ["rectangle", RectangleLight],
]);

function findDefinition({ extensions: lists }: GltfJson, { extensions }: GltfNode): GltfLight | undefined {
  // The node decides: if it has an index under QELT_lights, that list is used, even when it has a
  // KHR_lights_punctual index too.
  const key = extensions?.QELT_lights?.light === undefined ? "KHR_lights_punctual" : "QELT_lights";
  // A missing index becomes -1, which finds nothing in an array, so the result is undefined
  // instead of an error.
  return lists?.[key]?.lights?.[extensions?.[key]?.light ?? -1];
}

/** A new light for a node; null when it has none, or one of an unknown type. The unit of its intensity stays. */
export function createLight(json: GltfJson, node: GltfNode): ImportedLight | null {
  const definition = findDefinition(json, node);
  const Light = definition && LIGHT_CLASSES.get(definition.type);
  if (!Light) return null;
  const { name, color, intensity, range, spot = {}, rectangle } = definition;
  const light = new Light();
  if (name) light.setName(String(name));
  if (color) light.settings.color = toDisplayColor(color);
  light.settings.intensity = numberOr(intensity, 1);
  if (range !== undefined && !(light instanceof DirectionalLight))
    light.settings.maxDistance = range * MILLIMETERS_PER_UNIT;
  if (light instanceof SpotLight) {
    light.settings.coneWidthDegreesInner = toDeg(numberOr(spot.innerConeAngle, 0));
    // Without an outer angle the cone gets 45 degrees, as PI / 4 radians are 45 degrees.
    light.settings.coneWidthDegreesOuter = toDeg(numberOr(spot.outerConeAngle, Math.PI / 4));
  }
  if (light instanceof RectangleLight && rectangle?.size)
    light.settings.size = new Vector2().copy(rectangle.size);
  return light;
}
