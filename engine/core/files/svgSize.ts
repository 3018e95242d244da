import { equalsFloat } from "../math/scalars";

export interface Size {
  width: number;
  height: number;
}

export interface ViewBox extends Size {
  x: number;
  y: number;
}

/** The constants of the DOM interface of that name, which plain Node doesn't have. */
export interface PreserveAspectRatio {
  readonly align: number;
  readonly meetOrSlice: number;
}

const ALIGN_NONE = 1;
const ALIGN_XMIN_YMIN = 2; // followed by the other eight, x first: xMidYMin, xMaxYMin, xMinYMid and so on
const SLICE = 2;
const LENGTH_PERCENTAGE = 2;

/** The intrinsic size of an SVG. */
export function getViewPortSizeInUserUnits(svg: SVGSVGElement): Size {
  const viewBox = svg.viewBox.baseVal;
  const length = ({ baseVal }: SVGAnimatedLength, whole: number) =>
    baseVal.unitType === LENGTH_PERCENTAGE ? (baseVal.valueInSpecifiedUnits / 100) * whole : baseVal.value;
  return { width: length(svg.width, viewBox.width), height: length(svg.height, viewBox.height) };
}

export interface DrawingPlacement {
  size: Size;
  /** The centre. */
  origin: { x: number; y: number };
  /** The stretching of drawings that give up their aspect ratio. */
  scale?: { x: number; y: number };
}

/** The part of a drawing's plane that fills the viewport, in the units of its view box. */
export function getGeometrySizeAndOrigin(
  viewPort: Size,
  viewBox: ViewBox,
  { align, meetOrSlice }: PreserveAspectRatio,
): DrawingPlacement {
  const origin = { x: viewBox.x + viewBox.width / 2, y: viewBox.y + viewBox.height / 2 };
  const size = { width: viewBox.width || viewPort.width, height: viewBox.height || viewPort.height };
  const widthRatio = viewBox.width / viewPort.width;
  const heightRatio = viewBox.height / viewPort.height;
  if (equalsFloat(widthRatio, heightRatio)) return { size, origin };

  const fixedWidth = meetOrSlice === SLICE ? widthRatio < heightRatio : widthRatio > heightRatio;
  if (fixedWidth) size.height = widthRatio * viewPort.height;
  else size.width = heightRatio * viewPort.width;
  if (align === ALIGN_NONE) {
    const scale = fixedWidth ? { x: 1, y: 1 / widthRatio } : { x: 1 / heightRatio, y: 1 };
    return { size, origin, scale };
  }
  if (align >= ALIGN_XMIN_YMIN) {
    const index = align - ALIGN_XMIN_YMIN;
    // 1, 0 and -1 half differences for the min, mid and max alignments.
    if (fixedWidth) origin.y += ((1 - Math.floor(index / 3)) * (size.height - viewBox.height)) / 2;
    else origin.x += ((1 - (index % 3)) * (size.width - viewBox.width)) / 2;
  }
  return { size, origin };
}
