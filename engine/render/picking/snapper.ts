/*
 * Works out where a dragged point lands, from a picking hit, a pointer ray and a reference point.
 * `getSelectionMask` comes first, as the hit has to be queried with it; `getSnappedPosition` then
 * tries angle, smart guide, mesh element and grid in that order. If none gives a finite point, the
 * ray's meeting with the plane through the reference point is used, unless the query forbids it.
 * Calculations return new vectors and leave the mesh and the query unchanged.
 */
import { Matrix4, Ray, Vector3 } from "../../core/math";
import { getOrientedAngle, getPerpendicularUnitVector, toRad } from "../../core/math/mathHelpers";
import type { Edge } from "../../geometry/polygonMesh/edge";
import { Face } from "../../geometry/polygonMesh/face";
import type { Vertex } from "../../geometry/polygonMesh/vertex";
import { getLineClosestPointParameter, getRayPlaneIntersection } from "../../geometry/tools/lines";
import { rayCastTriangulatedGeometry } from "../../geometry/tools/rayCast";
import type { Plugin } from "../../scene/plugin/plugin";
import { Selection } from "../../scene/selection/selection";
import { SelectionMask } from "../../scene/selection/selectionMask";

/** Where a dragged point goes, in the world. The soft position is the one before the last step of snapping. */
export class SnapResult {
  /**
   * Stays null for grid, plane and angle results; `snapToElement` fills in object, element and
   * selection together.
   */
  object: Plugin | null = null;
  element: Vertex | Edge | Face | null = null;
  readonly snappedSelection = new Selection();

  constructor(
    public globalPosition: Vector3,
    public snappedType: string,
    public globalPositionSoft = globalPosition.clone(),
    public snappedTypeSoft = snappedType,
  ) {}
}

export interface SnapQuery {
  /** Of a query with the snapper's selection mask. */
  readonly hit: Selection | null;
  /** Through the pointer. */
  readonly ray: Ray;
  /** Where the drag started. */
  readonly referencePoint?: Vector3 | null;
  /** Of the plane in which the point moves where nothing is hit. */
  readonly planeNormal: Vector3;
  /**
   * Needs a reference point as the centre; without one it is ignored and the other kinds of
   * snapping are tried.
   */
  readonly snapToAngle?: boolean;
  readonly snapToSmartGuides?: boolean;
  /** Snaps even while the snapper isn't active. */
  readonly active?: boolean;
  /** Gives no result rather than one that isn't snapped. */
  readonly noFallback?: boolean;
}

const ORIGIN = new Vector3();

/** Moves a dragged point onto the ends, middles and faces of meshes, onto the grid, or to whole steps of an angle. */
export class Snapper {
  active = true;
  snapToGrid = true;
  snapToMid = false;
  snapToEnd = false;
  snapToEdge = false;
  snapToEdgeDivisions = false;
  /**
   * Number of equal parts of an edge. At 1 or less there is no inner division, and `snapParameter`
   * acts as if divisions were off.
   */
  snapEdgeDivisionsParam = 4;
  snapToAngle = false;
  /** In degrees. */
  snapAngleParam = 5;
  snapToFace = true;
  gridResolution = 10;
  smartGuidesHandler: ((hit: Selection) => SnapResult | null) | null = null;

  getSelectionMask(
    options: { snapToEnd?: boolean; snapToEdge?: boolean; snapToFace?: boolean } = {},
  ): SelectionMask {
    // Object and sub-object stay off, which is what sends `Selector.hit` to its element query.
    // Middles and divisions lie on edges, so they ask for edges too.
    return Object.assign(new SelectionMask(), {
      vertex: options.snapToEnd ?? this.snapToEnd,
      edge: options.snapToEdge ?? (this.snapToMid || this.snapToEdge || this.snapToEdgeDivisions),
      face: this.snapToFace || options.snapToFace === true,
      subobject: false,
      object: false,
    });
  }

  /** Null also where the ray runs parallel to the plane or the edge that it would have to meet. */
  getSnappedPosition(query: SnapQuery): SnapResult | null {
    const { ray, referencePoint, planeNormal } = query;
    // A snapped point that isn't finite becomes null here and so still gets the fallback below,
    // whose empty label marks it as not snapped.
    const result = ifFinite(this.snap(query));
    if (result || !referencePoint || query.noFallback) return result;
    return ifFinite(new SnapResult(intersect(ray, referencePoint, planeNormal), ""));
  }

  private snap(query: SnapQuery): SnapResult | null {
    const { hit, ray, referencePoint, planeNormal } = query;
    // Angle and guide snapping come before the check of `active`, so a query gets them even from
    // an inactive snapper.
    if (query.snapToAngle && referencePoint) return this.snapAngle(ray, referencePoint, planeNormal);
    const onGuide = query.snapToSmartGuides && hit && this.smartGuidesHandler?.(hit);
    if (onGuide) return onGuide;
    if (!this.active && !query.active) return null;
    const onElement = hit && this.snapToElement(hit, ray);
    if (onElement || !referencePoint) return onElement;
    // The grid plane goes through the world's origin, whereas the fallback plane goes through the
    // reference point.
    const onPlane = intersect(ray, ORIGIN, planeNormal);
    if (this.snapToGrid) return new SnapResult(this.roundToGrid(onPlane, planeNormal), "grid");
    return this.snapToFace ? new SnapResult(onPlane, "grid plane") : null;
  }

  private snapToElement(hit: Selection, ray: Ray): SnapResult | null {
    // A hit without an object is taken to be in world coordinates already.
    const matrix = hit.object?.getMatrix() ?? new Matrix4();
    const [vertex, edge, face] = [
      hit.getFirstAddedVertex(),
      hit.getFirstAddedEdge(),
      hit.getFirstAddedFace(),
    ];
    let result: SnapResult;
    // A vertex goes before an edge and an edge before a face, so a hit that holds several snaps to
    // the smallest kind.
    if (vertex) {
      result = new SnapResult(new Vector3().copy(vertex).applyMatrix4(matrix), "end");
      result.snappedSelection.addVertex(vertex);
    } else if (edge) {
      result = this.getPositionOnEdge(edge, matrix, ray);
      result.snappedSelection.addEdge(edge);
    } else if (face) {
      result = this.getPositionOnPolygon(face, matrix, ray);
      result.snappedSelection.addFace(face);
    } else {
      return null;
    }
    result.element = vertex ?? edge ?? face;
    result.object = result.snappedSelection.object = hit.object;
    return result;
  }

  private getPositionOnEdge({ start, end }: Edge, matrix: Matrix4, ray: Ray): SnapResult {
    // The ray is brought into the object's space to meet the edge there. For an object raised by
    // 5, a ray starting at z 500 starts at 495; a parameter of 0.3 on an edge of length 100 then
    // leads back to (30, 0, 5) in the world.
    const { origin, direction } = new Ray().copy(ray).applyMatrix4(matrix.clone().invert());
    const parameter = getLineClosestPointParameter(start, end, origin, direction);
    // Interpolates before transforming, so the parameter keeps its meaning when the object is
    // scaled. It isn't clamped: values outside 0 to 1 lie on the edge's extension.
    const getPoint = (at: number) => new Vector3().lerpVectors(start, end, at).applyMatrix4(matrix);
    const [snapped, label] = this.snapParameter(parameter);
    return this.snapToEdge
      ? new SnapResult(getPoint(snapped), label, getPoint(parameter), "near")
      : new SnapResult(getPoint(snapped), label);
  }

  /** The middle wins a tie with a division, and where both are a whole edge away. */
  private snapParameter(parameter: number): [parameter: number, label: string] {
    const count = this.snapEdgeDivisionsParam;
    // Written as `!(count > 1)` so that NaN fails as well.
    if (!this.snapToEdgeDivisions || !(count > 1)) return this.snapToMid ? [0.5, "mid"] : [parameter, "near"];
    // Kept from 1 to count - 1, so the edge's ends are no divisions: 0.99 * 4 rounds to 4 and
    // becomes 3, which is 3/4.
    const step = Math.min(Math.max(Math.round(parameter * count), 1), count - 1);
    // With 4 parts, 0.3 is 0.05 from 1/4 and 0.2 from the middle, so the division wins. At 0.48
    // both candidates are 0.5, and the strict comparison leaves it to the middle. At 2 the
    // division is 1.25 away, beyond the limit of 1, so the middle wins again.
    const isNearer = Math.abs(step / count - parameter) < Math.min(Math.abs(0.5 - parameter), 1);
    return this.snapToMid && !isNearer ? [0.5, "mid"] : [step / count, `div ${Math.round(step)}/${count}`];
  }

  private getPositionOnPolygon(face: Face, matrix: Matrix4, ray: Ray): SnapResult {
    // Clones first, because `applyMatrix4` changes a vector in place and these vertices belong to
    // the mesh.
    const inWorld = new Face(face.vertices.map((vertex) => vertex.clone().applyMatrix4(matrix)));
    // The ray can miss the polygon, as picking also accepts pixels near the pointer. The face's
    // plane then serves instead, which is how x -4 stays -4 beside a square that starts at 0.
    const point =
      rayCastTriangulatedGeometry(ray.origin, ray.direction, inWorld) ??
      intersect(ray, inWorld.vertices[0], inWorld.getNormal());
    return this.snapToMid
      ? new SnapResult(inWorld.getCenter(), "face center", point, "face")
      : new SnapResult(point, "face");
  }

  /** Leaves the coordinate alone along which the normal mostly points. */
  private roundToGrid(point: Vector3, normal: Vector3): Vector3 {
    const [x, y, z] = normal.toArray().map(Math.abs);
    // On a tie the later axis is taken: a normal of (0, 0.7, 0.7) keeps z.
    const axis = x > y && x > z ? 0 : y > z ? 1 : 2;
    const rounded = point
      .clone()
      .divideScalar(this.gridResolution)
      .round()
      .multiplyScalar(this.gridResolution);
    // Rounding this coordinate too could lift the point off a plane that lies between two grid
    // steps.
    return rounded.setComponent(axis, point.getComponent(axis));
  }

  private snapAngle(ray: Ray, center: Vector3, normal: Vector3): SnapResult {
    // `applyAxisAngle` below expects an axis of unit length.
    const axis = normal.clone().normalize();
    const point = intersect(ray, center, axis);
    const arm = point.clone().sub(center);
    const reference = getPerpendicularUnitVector(axis);
    const step = toRad(this.snapAngleParam);
    // Angles count from a direction derived from the axis alone, not from where the drag began.
    // With steps of 5 degrees, 52 becomes 50 and 53 becomes 55.
    const angle = Math.round(getOrientedAngle(reference, arm.clone().normalize(), axis) / step) * step;
    // Turns the reference direction, stretched to the arm's length, so the distance from the
    // centre is kept. This changes `reference` in place and therefore has to follow the angle's
    // calculation.
    const snapped = reference.multiplyScalar(arm.length()).applyAxisAngle(axis, angle).add(center);
    return new SnapResult(snapped, `angle ${this.snapAngleParam}`, point);
  }
}

function intersect({ origin, direction }: Ray, planePoint: Vector3, planeNormal: Vector3): Vector3 {
  return getRayPlaneIntersection(origin, direction, planePoint, planeNormal);
}

/**
 * One squared length covers three coordinates, since a NaN or infinite one makes the sum NaN or
 * infinite.
 */
function ifFinite(result: SnapResult | null): SnapResult | null {
  return result && Number.isFinite(result.globalPosition.lengthSq()) ? result : null;
}
