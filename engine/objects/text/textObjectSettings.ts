import { Matrix4 } from "../../core/math";
import { matricesEqual } from "../../core/math/mathHelpers";
import { field, withFields } from "../../core/settings/fields";
import { Settings } from "../../core/settings/settings";

const MAX_CURVE_SEGMENTS = 10_000;

/** How the letters of a text are extruded and placed. */
export class TextObjectSettings extends withFields(Settings<TextObjectSettings>, {
  /** Applies to the placement of every letter. */
  matrix: field(new Matrix4(), {
    clone: (matrix) => matrix.clone(),
    equals: (a, b) => matricesEqual(a, b),
    isCurrent: (a, b) => a.equals(b),
  }),
  /** Points per curve of an outline. */
  curveSegments: field(5, {
    limit: (count) => Math.min(Math.max(count, 1), MAX_CURVE_SEGMENTS),
    comparesBeforeLimit: true,
  }),
  /** Stored, but not used. */
  steps: 1,
  /** The depth. */
  amount: 15,
  /** Grows the outlines, or shrinks them when negative. */
  contourOffset: 0,
}) {
  protected override describeChange(): TextObjectSettings {
    return this;
  }
}
