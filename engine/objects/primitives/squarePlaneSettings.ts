import { field } from "../../core/settings/fields";
import {
  definePrimitiveSettings,
  keepIfEqual,
  PrimitiveSettingsChangeType,
  ROUNDNESS_RADIUS,
  size,
} from "./primitiveSettings";

/** The part of a plane that shows, in fractions of its width and depth, measured from its top left corner. */
export interface CropSettings {
  x: number;
  y: number;
  width: number;
  height: number;
}

const NO_CROP: Readonly<CropSettings> = { x: 0, y: 0, width: 1, height: 1 };

const isSameCrop = (a: Readonly<CropSettings>, b: Readonly<CropSettings>) =>
  a.x === b.x && a.y === b.y && a.width === b.width && a.height === b.height;

const { SIZE, DECAL_SETTING } = PrimitiveSettingsChangeType;

export class SquarePlaneSettings extends definePrimitiveSettings({
  formulas: {
    width: keepIfEqual(size(100)),
    depth: keepIfEqual(size(100)),
    roundnessRadius: keepIfEqual(ROUNDNESS_RADIUS),
  },
  values: {
    cropSettings: field<CropSettings>(NO_CROP, {
      equals: isSameCrop,
      clone: ({ x, y, width, height }) => ({ x, y, width, height }),
    }),
    widthSegments: 1,
    depthSegments: 1,
    roundnessEnabled: true,
    roundnessRadiusSegments: 8,
    /** Multiplies the decal's distance from its target. */
    decalOffset: 1,
    /** Cuts the decal out with a box instead of projecting the rounded outline. */
    useSimpleDecal: false,
  },
  changeTypes: { cropSettings: SIZE, decalOffset: DECAL_SETTING, useSimpleDecal: DECAL_SETTING },
  emitOnCopy: ["decalOffset", "useSimpleDecal"],
}) {
  hasSameCropSettings(crop: Readonly<CropSettings>): boolean {
    return isSameCrop(this.cropSettings, crop);
  }

  hasDefaultCropSettings(): boolean {
    return this.hasSameCropSettings(NO_CROP);
  }
}
