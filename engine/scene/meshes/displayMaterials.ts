import { Color, Vector3 } from "../../core/math";
import { AppContext } from "../../core/settings/appContext";
import { userSettingsKeys } from "../../core/settings/userSettingsKeys";
import type { MaterialInterface } from "../../materials/materialInterface";
import { MaterialLine } from "../../materials/materialLine";

/** The highest opacity of what is drawn see-through. */
export const XRAY_OPACITY = 0.2;

const DEFAULT_LINE_COLOR = "rgb(0, 0, 0)";

/** The material of all edges and boxes, which have the colour that the user has chosen. */
const lineMaterial = new MaterialLine();

export function getLineMaterial(): MaterialLine {
  const setting = AppContext.userSettings?.getItem(userSettingsKeys.LINE_COLOR);
  const color = new Color(typeof setting === "string" ? setting : DEFAULT_LINE_COLOR);
  lineMaterial.colorValue = new Vector3().setFromColor(color);
  return lineMaterial;
}

interface XrayCopy {
  readonly material: MaterialInterface;
  /** That of the original when the copy was made. */
  readonly revision: number;
}

const xrayCopies = new WeakMap<MaterialInterface, XrayCopy>();

/** A translucent copy of the material, cached until the material changes. */
export function getXrayMaterial(original: MaterialInterface): MaterialInterface {
  const revision = original.getRevision();
  const former = xrayCopies.get(original);
  if (former?.revision === revision) return former.material;
  former?.material.dispose();
  const material = original.clone();
  material.opacityExp.setCachedValue(Math.min(material.opacity, XRAY_OPACITY));
  xrayCopies.set(original, { material, revision });
  return material;
}
