import type { FlattenedGeometryBake } from "../../../core/model/geometryBake";

/** The most triangles, of the base and all operands together, that are sent to the module. */
export const BOOLEAN_TRIANGLE_LIMIT = 100_000;

export type BooleanInputFault = "missing-geometry" | "empty-geometry" | "zero-triangles" | "too-large";

type Leaves = readonly FlattenedGeometryBake[] | undefined;

/** Returns the first reason not to send the input to the module. */
export function validateBooleanInput(
  base: Leaves,
  operands: readonly { readonly geometries: Leaves }[],
): BooleanInputFault | null {
  let total = 0;
  for (const leaves of [base, ...operands.map(({ geometries }) => geometries)]) {
    if (!leaves) return "missing-geometry";
    if (leaves.length === 0) return "empty-geometry";
    const count = leaves.reduce(
      (sum, { original }) => sum + Math.floor(original.vGeometry?.getFacesLength() ?? 0),
      0,
    );
    if (count === 0) return "zero-triangles";
    total += count;
  }
  return total > BOOLEAN_TRIANGLE_LIMIT ? "too-large" : null;
}
