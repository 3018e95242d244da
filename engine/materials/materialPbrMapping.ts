import type { UV_TYPE } from "../geometry/geometry";
import type { TextureMapSettings } from "../textures/settings/textureMapSettings";
import type { MaterialPBR } from "./materialPbr";

/** Moves the global mapping into the slots of a UV set. */
export function applyGlobalMappingToConfigs(material: MaterialPBR, uvType: UV_TYPE): void {
  const { globalMapping } = material;
  for (const { mapping } of material.getConfigsByUVType(uvType)) {
    mapping.repeatXExp.cachedValue = mapping.repeatX * globalMapping.repeatX;
    mapping.repeatYExp.cachedValue = mapping.repeatY * globalMapping.repeatY;
    mapping.offsetXExp.cachedValue = mapping.offsetX + globalMapping.offsetX;
    mapping.offsetYExp.cachedValue = mapping.offsetY + globalMapping.offsetY;
    mapping.rotationExp.cachedValue = mapping.rotation + globalMapping.rotation;
  }
  globalMapping.reset();
}

/**
 * Removes a mapping that was baked into a geometry's UVs from the slots that sample them, so that the material
 * looks as before. A turned mapping can only be taken out of slots that repeat as evenly as it does.
 */
export function bakeTiling(material: MaterialPBR, tiling: TextureMapSettings, uvType: UV_TYPE): void {
  applyGlobalMappingToConfigs(material, uvType);
  // The mapping is often that of a slot, which this function modifies.
  const { repeatX, repeatY, offsetX, offsetY, rotation } = tiling;
  const [cos, sin] = [Math.cos(rotation), Math.sin(rotation)];
  const isMoved = offsetX !== 0 || offsetY !== 0 || rotation !== 0;
  for (const { mapping } of material.getConfigsByUVType(uvType)) {
    mapping.repeatXExp.cachedValue = mapping.repeatX / repeatX;
    mapping.repeatYExp.cachedValue = mapping.repeatY / repeatY;
    if (!isMoved) continue;
    const x = mapping.offsetX - mapping.repeatX * offsetX;
    const y = mapping.offsetY - mapping.repeatY * offsetY;
    mapping.offsetXExp.cachedValue = x * cos - y * sin;
    mapping.offsetYExp.cachedValue = x * sin + y * cos;
    mapping.rotationExp.cachedValue = mapping.rotation - rotation;
  }
  tiling.reset();
}
