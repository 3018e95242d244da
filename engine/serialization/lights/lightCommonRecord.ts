/*
 * Writes and reads three switches. Two of them belong to the settings, but whether the geometry is
 * rendered is a state of the light, so reading needs both objects.
 */
import type { Light } from "../../scene/lights/light";
import type { LightSettings } from "../../scene/lights/lightSettings";
import { readSwitch } from "../records/fieldTable";

/** The part of their settings that all lights store alike. */
export interface LightCommonRecord {
  readonly renderLightGeometry?: boolean;
  readonly dynamic?: boolean;
  readonly useAO?: boolean;
}

export function serializeLightCommon(light: Light): LightCommonRecord {
  const { dynamic, useAO } = light.settings;
  return { renderLightGeometry: light.isLightGeometryRendered(), dynamic, useAO };
}

export function deserializeLightCommon(light: Light, settings: LightSettings, data: LightCommonRecord): void {
  // Missing means off, whatever the light had before; the switches below keep their current value
  // instead.
  if (readSwitch(data.renderLightGeometry, false)) light.lightEnableRenderGeometry();
  else light.lightDisableRenderGeometry();
  settings.dynamic = readSwitch(data.dynamic, settings.dynamic);
  settings.useAO = readSwitch(data.useAO, settings.useAO);
}
