/*
 * Flattens the settings of a 3D text, which the object keeps in separate font and geometry groups,
 * into one plain record for API callers.
 */
import type { TEXT_ALIGN, TEXT_HEIGHT } from "../../core/settings/fontSettings";
import type { Text3D } from "../../objects/text/text3D";

export interface Text3dJson {
  readonly text: string;
  readonly fontFamily: string;
  readonly fontSize: number;
  readonly weight: string;
  readonly distanceX: number;
  readonly distanceY: number;
  readonly textAlign: TEXT_ALIGN;
  /** The letter case. */
  readonly textHeight: TEXT_HEIGHT;
  readonly curveSegments: number;
  /** The depth of the letters. */
  readonly amount: number;
  readonly contourOffset: number;
}

/**
 * The font may be missing. Family name and weight then get fallback strings, and the other fields
 * are filled in as usual.
 */
export function textToJson({ settings }: Text3D): Text3dJson {
  const { fontSize, distanceX, distanceY, textAlign, textHeight } = settings.fontSettings;
  const { curveSegments, amount, contourOffset } = settings.object;
  return {
    text: settings.expressionInput,
    fontFamily: settings.font?.getFamilyName() ?? "",
    weight: settings.font?.getWeight() ?? "",
    fontSize,
    distanceX,
    distanceY,
    textAlign,
    textHeight,
    curveSegments,
    amount,
    contourOffset,
  };
}
