import { Box3, type Vector2, type Vector2Like, Vector3 } from "../../core/math";
import { type FaceData, isInnerLoop } from "../tools/loops";
import { getSeparatingDistance, pathsIntersect } from "../tools/predicates";
import type { Island } from "./island";

/** The level of detail of an island, which decides how exactly overlaps are found. */
export const IslandsIntersectionDetail = {
  AABB: 0,
  CONVEX: 1,
  /** Outlines, holes and single triangles. */
  TRIANGLE: 2,
} as const;
export type IslandsIntersectionDetail =
  (typeof IslandsIntersectionDetail)[keyof typeof IslandsIntersectionDetail];

/** The corners of a triangle of an island. */
export type UVTriangle = readonly Vector2[];

const movePoints = (points: readonly Vector2Like[], offset: Vector2): Vector2[] =>
  points.map((point) => offset.clone().add(point));

/** Whether two islands, each at its position, come as near as the separation. The cheap tests come first. */
export function isIntersecting(
  island: Island,
  other: Island,
  separation: number,
  precise: boolean,
  detail: IslandsIntersectionDetail,
): boolean {
  if (areBoxesApart(island, other, separation)) return false;
  if (detail === IslandsIntersectionDetail.AABB) return true;

  const hull = movePoints(island.convexHull, island.position);
  const otherHull = movePoints(other.convexHull, other.position);
  if (getSeparatingDistance(hull, otherHull) > separation) return false;
  if (detail === IslandsIntersectionDetail.CONVEX || !precise) return true;

  const outlines = island.boundaryCascade.map((outline) => moveOutline(outline, island.position));
  const otherOutlines = other.boundaryCascade.map((outline) => moveOutline(outline, other.position));
  return (
    outlines.some((a) => otherOutlines.some((b) => doOutlinesOverlap(a, b))) ||
    island.triangles.some((triangle) =>
      getTriangleSeparation(movePoints(triangle, island.position), other, separation),
    )
  );
}

function areBoxesApart(a: Island, b: Island, separation: number): boolean {
  const margin = separation / 2;
  const isBefore = (before: Island, after: Island, axis: "x" | "y") =>
    before.max[axis] + before.position[axis] + margin < after.min[axis] + after.position[axis] - margin;
  return isBefore(a, b, "x") || isBefore(b, a, "x") || isBefore(a, b, "y") || isBefore(b, a, "y");
}

function moveOutline({ vertices, holes }: FaceData<Vector2>, offset: Vector2): FaceData<Vector2> {
  return { vertices: movePoints(vertices, offset), holes: holes.map((hole) => movePoints(hole, offset)) };
}

function doOutlinesOverlap(a: FaceData<Vector2>, b: FaceData<Vector2>): boolean {
  return pathsIntersect(a.vertices, b.vertices) || isInside(a, b) || isInside(b, a);
}

/** Whether an outline lies within another one, but in none of its holes. */
function isInside(outer: FaceData<Vector2>, { vertices }: FaceData<Vector2>): boolean {
  return isInnerLoop(outer.vertices, vertices) && !outer.holes.some((hole) => isInnerLoop(hole, vertices));
}

/** Whether a triangle of the other island comes as near to a triangle as the separation. */
export function getTriangleSeparation(triangle: UVTriangle, other: Island, separation: number): boolean {
  const corners = triangle.map(({ x, y }) => new Vector3(x - other.position.x, y - other.position.y));
  const reach = new Vector3(separation, separation, 1 + separation);
  const box = new Box3().setFromPoints(corners).expandByVector(reach);
  return other
    .kdtTree!.getTrianglesInBox(box) // the caller has initialised the island with its triangles
    .some(({ vertices }) => getSeparatingDistance(corners, vertices) <= separation);
}
