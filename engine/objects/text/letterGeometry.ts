import { ExtrudeGeometry, Matrix4, Quaternion, type Shape, ShapePath, Vector3 } from "../../core/math";
import { clamp } from "../../core/math/scalars";
import { removeFacesWithZeroSurfaceAreaFromBufferGeometry } from "../../geometry/edits/cleanUp";
import { UV_TYPE } from "../../geometry/geometry";
import { QeltBufferGeometry } from "../../geometry/triangleArrays/bufferGeometry";
import { boxProject } from "../../geometry/uv/bufferProjections";
import type { GlyphPath, ParsedFont } from "../../ui/model/fontParser";
import { createFillShapes } from "../shapes/fillShapes";
import { bufferGeometryFromShapes } from "../shapes/shapeGeometry";
import type { TextBevel } from "./text3DSettings";

/** All that a letter's mesh depends on, besides its font. */
export interface LetterStyle {
  readonly fontSize: number;
  readonly amount: number;
  readonly contourOffset: number;
  readonly curveSegments: number;
  readonly bevelSettings: TextBevel | null;
}

export interface Letter {
  /** Upright, with its depth along -y. Null for a blank character. */
  readonly geometry: QeltBufferGeometry | null;
  readonly advanceWidth: number;
}

/** Letters sit closer than their font says. */
const ADVANCE_FACTOR = 0.9;
/** Files may ask for any number. */
const MAX_BEVEL_SEGMENTS = 32;
/** More points can't be seen, and the time to connect them grows with their square. */
const MAX_CURVE_SEGMENTS = 100;
/** Measuring curves that are many times longer never reaches its precision, and never finishes. */
const MAX_CONTOUR_OFFSET = 1e5;
const UPRIGHT = new Matrix4().makeRotationX(Math.PI / 2);

/** Outlines that overlap are united. Glyph paths have y down, the shapes have it up. */
export function createShapesFromOpenTypePath({ commands }: GlyphPath): Promise<Shape[]> {
  const path = new ShapePath();
  const round = (value = 0) => Math.round(value * 1000) / 1000;
  for (const command of commands) {
    const [x, x1, x2] = [command.x, command.x1, command.x2].map(round);
    const [y, y1, y2] = [command.y, command.y1, command.y2].map((value) => -round(value));
    if (command.type === "M") path.moveTo(x, y);
    else if (command.type === "L") path.lineTo(x, y);
    else if (command.type === "Q") path.quadraticCurveTo(x1, y1, x, y);
    else if (command.type === "C") path.bezierCurveTo(x1, y1, x2, y2, x, y);
  }
  return createFillShapes(path.subPaths);
}

export async function createLetterShape(
  character: string,
  font: ParsedFont,
  fontSize: number,
): Promise<{ advanceWidth: number; shapes: Shape[] }> {
  const glyph = font.charToGlyph(character);
  return {
    advanceWidth: ((glyph.advanceWidth ?? 0) / font.unitsPerEm) * fontSize * ADVANCE_FACTOR,
    shapes: await createShapesFromOpenTypePath(glyph.getPath(0, 0, fontSize)),
  };
}

/** The normals are flat; the caller smooths them. */
export async function createLetterGeometry(
  character: string,
  font: ParsedFont,
  style: LetterStyle,
): Promise<Letter> {
  const { fontSize, amount: depth, bevelSettings } = style;
  const { advanceWidth, shapes } = await createLetterShape(character, font, fontSize);
  if (shapes.length === 0) return { geometry: null, advanceWidth };
  const geometry = bevelSettings
    ? extrudeWithBevel(shapes, depth, bevelSettings)
    : await bufferGeometryFromShapes(shapes, {
        depth,
        offset: clamp(style.contourOffset, -MAX_CONTOUR_OFFSET, MAX_CONTOUR_OFFSET),
        divisions: Math.min(style.curveSegments, MAX_CURVE_SEGMENTS),
      });
  geometry.applyMatrix(UPRIGHT);
  const center = geometry.getBoundaryBox().getCenter(new Vector3());
  boxProject(geometry, center, new Quaternion(), new Vector3().setScalar(fontSize), UV_TYPE.TEXCOORD0);
  if (bevelSettings) removeFacesWithZeroSurfaceAreaFromBufferGeometry(geometry);
  else geometry.computeTangents();
  return { geometry, advanceWidth };
}

function extrudeWithBevel(
  shapes: Shape[],
  depth: number,
  { size, segments, thickness }: TextBevel,
): QeltBufferGeometry {
  const bevelSegments = Math.min(segments, MAX_BEVEL_SEGMENTS);
  const options = { depth, bevelEnabled: true, bevelSize: size, bevelThickness: thickness, bevelSegments };
  return new QeltBufferGeometry().createFromAttributeGeometry(new ExtrudeGeometry(shapes, options));
}
