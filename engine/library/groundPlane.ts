/*
 * Creates the scene's ground plane and moves its state between the plane, its material and a plain
 * settings object. Size, shadow levels and the baked flag live on the plane, while colour,
 * opacity, baker settings and textures live on its material. Material values are therefore skipped
 * on writing, and textures read as null, when the active material is not a `MaterialPBR`.
 * Switching the plane on or off goes through the library, which holds that flag and tells its
 * listeners.
 */
import type { Vector3 } from "../core/math";
import { MaterialPBR } from "../materials/materialPbr";
import type { LightMapBakerSettings } from "../materials/textureBakeSettings";
import { PrimitiveShadowPlane } from "../objects/primitives/primitiveShadowPlane";
import type { QeltTexture } from "../textures/qeltTexture";
import type { SceneLibrary } from "./sceneLibrary";

export interface GroundPlaneSettings {
  /** Both width and depth. */
  readonly size: number;
  readonly color: Readonly<Vector3>;
  readonly opacity: number;
  readonly bakerSettings: Pick<LightMapBakerSettings, "resolution" | "quality" | "sampleCount" | "denoiser">;
  /** The lower and upper level of the baked shadow. */
  readonly blackPoint: number;
  readonly whitePoint: number;
  readonly baked: boolean;
}

export interface GroundPlaneSetup {
  readonly settings: GroundPlaneSettings;
  readonly opacityTexture?: QeltTexture | null;
  readonly lightmapTexture?: QeltTexture | null;
  readonly enabled: boolean;
}

type Slot = "opacityConfig" | "lightmapConfig";

/** The plane's own shadow catcher, unless a host has given it another kind of material. */
function getMaterial(plane: PrimitiveShadowPlane): MaterialPBR | null {
  const material = plane.getActiveMaterial();
  return material instanceof MaterialPBR ? material : null;
}

export function createGroundPlane(): PrimitiveShadowPlane {
  const plane = new PrimitiveShadowPlane();
  for (const material of plane.getMaterialList()) material.doubleSided = false;
  return plane;
}

export function toggle(library: SceneLibrary, enabled: boolean): void {
  // Setting the present value again emits no signal and requests no update of the render list.
  if (enabled === library.groundPlaneEnabled) return;
  library.groundPlaneEnabled = enabled;
  library.objectsToRenderNeedUpdate = true;
  library.sigGroundPlaneEnabled.emit(enabled);
}

export function getSettings(plane: PrimitiveShadowPlane): GroundPlaneSettings {
  // With another kind of material the values come from a new `MaterialPBR`, so callers get a
  // complete object filled with that class's defaults.
  const { baseColor, opacity, lightMapBakerSettings } = getMaterial(plane) ?? new MaterialPBR();
  const { resolution, quality, sampleCount, denoiser } = lightMapBakerSettings;
  return {
    size: plane.settings.width,
    color: baseColor,
    opacity,
    bakerSettings: { resolution, quality, sampleCount, denoiser },
    blackPoint: plane.blackPoint,
    whitePoint: plane.whitePoint,
    baked: plane.baked,
  };
}

export function setSettings(plane: PrimitiveShadowPlane, settings: GroundPlaneSettings): void {
  // `getSettings` reads only the width back as the size, so width and depth have to be written
  // together.
  plane.settings.width = settings.size;
  plane.settings.depth = settings.size;
  const material = getMaterial(plane);
  if (material) {
    const { resolution, quality, sampleCount, denoiser } = settings.bakerSettings;
    material.opacityExp.cachedValue = settings.opacity;
    material.baseColor = settings.color;
    // Copies just the four fields that the settings carry; the material's other baker settings
    // keep their values.
    Object.assign(material.lightMapBakerSettings, { resolution, quality, sampleCount, denoiser });
  }
  plane.blackPoint = settings.blackPoint;
  plane.whitePoint = settings.whitePoint;
  plane.baked = settings.baked; // last, since a new black or white point marks the plane as baked
}

export function setUp(
  library: SceneLibrary,
  { settings, opacityTexture, lightmapTexture, enabled }: GroundPlaneSetup,
): void {
  setSettings(library.groundPlane, settings);
  // A missing or null texture leaves the slot as it is. Emptying a slot takes a direct call of
  // `setTexture` with null.
  if (opacityTexture) setTexture(library.groundPlane, "opacityConfig", opacityTexture);
  if (lightmapTexture) setTexture(library.groundPlane, "lightmapConfig", lightmapTexture);
  // Comes last so that listeners to the enabled signal find the settings and textures already in
  // place.
  toggle(library, enabled);
}

/** A disabled plane uses no textures. */
export function getTexture(
  { groundPlane, groundPlaneEnabled }: SceneLibrary,
  slot: Slot,
): QeltTexture | null {
  // The texture stays in its slot while the plane is disabled, and is returned again once the
  // plane is enabled.
  return groundPlaneEnabled ? (getMaterial(groundPlane)?.[slot].texture ?? null) : null;
}

export function setTexture(plane: PrimitiveShadowPlane, slot: Slot, texture: QeltTexture | null): void {
  const material = getMaterial(plane);
  if (material) material[slot].texture = texture;
}

/**
 * Disconnecting needs the same callback as connecting, and the same active material, because the
 * material's signal is looked up anew on each call.
 */
export function listen(plane: PrimitiveShadowPlane, callback: () => void, connect: boolean): void {
  for (const signal of [plane.settings.sigChange, plane.getActiveMaterial()?.sigChange]) {
    if (connect) signal?.connect(callback);
    else signal?.disconnect(callback);
  }
}
