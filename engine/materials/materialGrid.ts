import { Vector3 } from "../core/math";
import { MaterialType } from "./materialEnums";
import { MaterialInterface } from "./materialInterface";

/**
 * The look of the endless grid: minor lines, every tenth of them a major one, points where major lines cross, and
 * the superior lines, which are the axes. Lines fade out as the squares shrink on screen. No change is emitted, and
 * copies don't include these values.
 */
export class MaterialGrid extends MaterialInterface {
  readonly type = MaterialType.GRID;

  /** Whether the grid faces the camera, for views along an axis. */
  snappedView = false;
  /** The axes of a grid that faces the camera, as unit vectors in the world. */
  cameraRight = new Vector3(1, 0, 0);
  cameraUp = new Vector3(0, 1, 0);
  animationOpacity = 1;

  fadingMultiplierSuperior = 1.5;
  fadingExponentSuperior = 0.8;
  fadingMultiplier = 1.2;
  fadingExponent = 0.2;

  /** The minor lines in a unit of the scene. */
  squareBaseScale = 1 / 100;

  // In pixels
  minorLineThickness = 1;
  majorLineThickness = 1;
  superiorLineThickness = 1;
  majorPointInnerRadius = 10;
  /** The gap that points cut into the lines. */
  majorPointOuterRadius = 10;

  minorLineInitialOpacity = 0.5;
  majorLineInitialOpacity = 0.5;
  superiorLineInitialOpacity = 0.8;

  minorLineColorValue = new Vector3(0.48, 0.48, 0.48);
  majorLineColorValue = new Vector3(0.48, 0.48, 0.48);
  superiorLineColorValue = new Vector3(0.58, 0.58, 0.58);
  majorPointColorValue = new Vector3(0.25, 0.25, 0.25);

  clone(): MaterialGrid {
    const clone = new MaterialGrid();
    clone.copy(this);
    return clone;
  }

  copyProperSettings(): void {}
}
