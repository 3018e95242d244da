import { Matrix4 } from "../../core/math";
import { FILE_TO_SCENE } from "../../formats/splat/constants";
import { type SplatData, transformSplats } from "../../objects/splats/splatData";

/** A cloud with its world transform applied, in the units and axes of splat files. */
export function toFileSpace(splatData: SplatData, worldMatrix: Matrix4): SplatData {
  const scale = 1 / FILE_TO_SCENE.scale;
  const toFile = new Matrix4()
    .makeRotationX(-FILE_TO_SCENE.angleAboutX)
    .multiply(new Matrix4().makeScale(scale, scale, scale));
  return transformSplats(splatData, toFile.multiply(worldMatrix));
}
