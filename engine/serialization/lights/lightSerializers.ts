/*
 * Pairs each light class with its settings class and with the list of fields that make up its
 * stored record. The subclasses hold no logic: the constructor passes the three to
 * LightSerializer, which is left to work from them. Fields for point, rectangle and spot lights
 * end in the same shared tail.
 */
import { DirectionalLight, DirectionalLightSettings } from "../../scene/lights/directionalLight";
import { PointLight, PointLightSettings } from "../../scene/lights/pointLight";
import { RectangleLight, RectangleLightSettings } from "../../scene/lights/rectangleLight";
import { SpotLight, SpotLightSettings } from "../../scene/lights/spotLight";
import {
  COLOR,
  COMMON,
  DIRECTIONAL_SHADOW,
  INTENSITY,
  number,
  RADIUS,
  SETTINGS_ID,
  SHADOW,
  SIZE,
  TARGET,
  VERSION,
} from "./lightFields";
import { LightSerializer } from "./lightSerializer";

// The order of the fields is that of the stored keys.

const LOCAL_LIGHT_FIELDS = [number("maxDistance"), number("falloffOffset"), SHADOW];

/**
 * Ends in DIRECTIONAL_SHADOW instead of the shared tail, so neither "maxDistance" nor
 * "falloffOffset" is among its fields.
 */
export class DirectionalLightSerializer extends LightSerializer<DirectionalLight> {
  constructor() {
    super(DirectionalLight, DirectionalLightSettings, [
      VERSION,
      COMMON,
      TARGET,
      SETTINGS_ID,
      number("angleDegrees", "radius"),
      COLOR,
      INTENSITY,
      DIRECTIONAL_SHADOW,
    ]);
  }
}

/**
 * The only one of these lists without VERSION.
 */
export class PointLightSerializer extends LightSerializer<PointLight> {
  constructor() {
    const fields = [COMMON, SETTINGS_ID, RADIUS, COLOR, INTENSITY, ...LOCAL_LIGHT_FIELDS];
    super(PointLight, PointLightSettings, fields);
  }
}

/**
 * TARGET follows SETTINGS_ID here but precedes it for directional and spot lights, so a common
 * prefix would reorder stored keys.
 */
export class RectangleLightSerializer extends LightSerializer<RectangleLight> {
  constructor() {
    super(RectangleLight, RectangleLightSettings, [
      VERSION,
      COMMON,
      SETTINGS_ID,
      TARGET,
      SIZE,
      COLOR,
      INTENSITY,
      ...LOCAL_LIGHT_FIELDS,
    ]);
  }
}

export class SpotLightSerializer extends LightSerializer<SpotLight> {
  constructor() {
    super(SpotLight, SpotLightSettings, [
      VERSION,
      COMMON,
      TARGET,
      SETTINGS_ID,
      RADIUS,
      COLOR,
      INTENSITY,
      number("coneWidthDegreesInner"),
      number("coneWidthDegreesOuter"),
      ...LOCAL_LIGHT_FIELDS,
    ]);
  }
}
