import { constants } from "../../core/constants";
import { Vector3 } from "../../core/math";
import { MaterialFlatColor } from "../../materials/materialFlatColor";
import { MaterialLine } from "../../materials/materialLine";

// The materials of cameras and lights in edit mode. They are shared and must not be modified.

const { r, g, b } = constants.COLOR.QELT_PURPLE;

export const LIGHTS_AND_CAMERA_MATERIAL_FACES_SEMITRANSPARENT = new MaterialFlatColor(
  new Vector3(r, g, b),
  0.8,
);
export const LIGHTS_AND_CAMERA_MATERIAL_LINES = new MaterialLine(new Vector3(r, g, b));
