import { Box3, Plane, Vector3 } from "../../../core/math";
import { getNormal } from "../../../geometry/triangulation";
import { BOOL_OPS } from "../boolean/boolOps";

/** Convex polygons. Those that meet share their points. */
export type MeshSet = readonly Polygon[];
export type Polygon = readonly Vector3[];

type Side = "inside" | "outside";

/** Points nearer than this to a plane lie in it. In solids smaller than 10 units, it is a share of their size. */
const THICKNESS = 1e-5;
const THICKNESS_SHARE = 1e-6;

/** A binary space partition of a solid. Without a subtree, the front of a plane is outside and its back inside. */
interface Partition {
  readonly plane: Plane;
  front?: Partition;
  back?: Partition;
}

/** An open operand, such as a sheet, encloses nothing: it is cut by the other one, and adds no caps to it. */
export function computeBoolean(a: MeshSet, b: MeshSet, operation: BOOL_OPS): MeshSet {
  if (operation === BOOL_OPS.B_MINUS_A) return computeBoolean(b, a, BOOL_OPS.A_MINUS_B);
  const { min, max } = new Box3().setFromPoints([...a, ...b].flat());
  const cutter = new Cutter(Math.min(THICKNESS, THICKNESS_SHARE * min.distanceTo(max)));
  // Where faces of both lie in one plane, the directions let at most A's survive.
  if (operation === BOOL_OPS.A_MINUS_B) {
    const walls = cutter.clip(b, a, "inside", [1, -1]).map((polygon) => polygon.toReversed());
    return [...cutter.clip(a, b, "outside", [-1]), ...walls];
  }
  const [side, direction] =
    operation === BOOL_OPS.UNION ? (["outside", 1] as const) : (["inside", -1] as const);
  return [...cutter.clip(a, b, side, [direction]), ...cutter.clip(b, a, side, [1, -1])];
}

/** Whether every side has one that runs the opposite way. */
function isClosed(mesh: MeshSet): boolean {
  const successors = new Map<Vector3, Vector3[]>();
  for (const polygon of mesh) {
    polygon.forEach((point, i) => {
      if (!successors.has(point)) successors.set(point, []);
      successors.get(point)?.push(polygon[(i + 1) % polygon.length]);
    });
  }
  return [...successors].every(([point, ends]) => ends.every((end) => successors.get(end)?.includes(point)));
}

class Cutter {
  /** Where each plane has cut an edge, by the edge's front and back end, so that neighbours share the new point. */
  private readonly cuts = new Map<Vector3, { plane: Plane; back: Vector3; point: Vector3 }[]>();

  constructor(private readonly thickness: number) {}

  /**
   * Returns the parts of a mesh on one side of a solid. A part in the solid's surface is kept when it gets to that side by
   * each of the directions: a little along its normal (1), or against it (-1).
   */
  clip(mesh: MeshSet, solid: MeshSet, side: Side, directions: readonly (1 | -1)[]): MeshSet {
    const root = isClosed(solid) && this.partition(solid);
    if (!root) return side === "outside" ? mesh : [];
    return directions.reduce((polygons, towards) => this.select(polygons, root, side, towards), mesh);
  }

  private select(mesh: MeshSet, root: Partition, side: Side, towards: 1 | -1): MeshSet {
    const kept: Polygon[] = [];
    const pending: [Partition, MeshSet][] = [[root, mesh]];
    for (const [{ plane, front, back }, polygons] of pending) {
      const parts = this.split(polygons, plane);
      for (const polygon of parts.flat)
        (towards * getNormal(polygon).dot(plane.normal) > 0 ? parts.front : parts.back).push(polygon);
      for (const [subtree, part, leaf] of [
        [front, parts.front, "outside"],
        [back, parts.back, "inside"],
      ] as const) {
        if (subtree && part.length > 0) pending.push([subtree, part]);
        else if (leaf === side) for (const polygon of part) kept.push(polygon);
      }
    }
    return kept;
  }

  private partition(solid: MeshSet): Partition | undefined {
    const pending: [Partition, MeshSet][] = [];
    const createNode = ([first, ...others]: MeshSet): Partition | undefined => {
      if (!first) return undefined;
      const node = { plane: new Plane().setFromNormalAndCoplanarPoint(getNormal(first), first[0]) };
      pending.push([node, others]);
      return node;
    };
    const root = createNode(solid.filter((polygon) => getNormal(polygon).lengthSq() > 0));
    for (const [node, polygons] of pending) {
      const { front, back } = this.split(polygons, node.plane);
      node.front = createNode(front);
      node.back = createNode(back);
    }
    return root;
  }

  private split(polygons: MeshSet, plane: Plane): Record<"front" | "back" | "flat", Polygon[]> {
    const parts = { front: [] as Polygon[], back: [] as Polygon[], flat: [] as Polygon[] };
    for (const polygon of polygons) {
      const signs = polygon.map((point) => {
        const distance = plane.distanceToPoint(point);
        return Math.abs(distance) < this.thickness ? 0 : Math.sign(distance);
      });
      const [hasFront, hasBack] = [signs.includes(1), signs.includes(-1)];
      if (!hasFront || !hasBack) {
        parts[hasFront ? "front" : hasBack ? "back" : "flat"].push(polygon);
        continue;
      }
      const [front, back]: Vector3[][] = [[], []];
      polygon.forEach((point, i) => {
        const j = (i + 1) % polygon.length;
        if (signs[i] >= 0) front.push(point);
        if (signs[i] <= 0) back.push(point);
        if (signs[i] * signs[j] >= 0) return;
        const cut =
          signs[i] > 0 ? this.cutEdge(point, polygon[j], plane) : this.cutEdge(polygon[j], point, plane);
        front.push(cut);
        back.push(cut);
      });
      parts.front.push(front);
      parts.back.push(back);
    }
    return parts;
  }

  private cutEdge(front: Vector3, back: Vector3, plane: Plane): Vector3 {
    const cuts = this.cuts.get(front) ?? [];
    const known = cuts.find((cut) => cut.plane === plane && cut.back === back);
    if (known) return known.point;
    const distance = plane.distanceToPoint(front);
    const point = new Vector3().lerpVectors(front, back, distance / (distance - plane.distanceToPoint(back)));
    cuts.push({ plane, back, point });
    this.cuts.set(front, cuts);
    return point;
  }
}
