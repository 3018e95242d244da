/*
 * Checks `Snapper` by sending a vertical ray at a square of side 100 and comparing the resulting
 * point and label. The hits are built by hand, so no picking takes place. Heights tell the
 * branches apart: the object lies at 5, the grid plane passes through 0 and the reference point is
 * at 7.
 */
import { expect, it } from "vitest";
import { Ray, Vector3 } from "../../core/math";
import { Edge } from "../../geometry/polygonMesh/edge";
import { Face } from "../../geometry/polygonMesh/face";
import { Vertex } from "../../geometry/polygonMesh/vertex";
import { Selection } from "../../scene/selection/selection";
import { TestObject } from "../../scene/testing/testObjects";
import { Snapper, type SnapQuery, SnapResult } from "./snapper";

/**
 * In the object's own coordinates; expected points on it have z 5 because the object is moved up.
 */
const corners = [new Vertex(0, 0, 0), new Vertex(100, 0, 0), new Vertex(100, 100, 0), new Vertex(0, 100, 0)];

/** Of an object that lies 5 above the ground. */
function createHit(add: (hit: Selection) => void): Partial<SnapQuery> {
  const hit = new Selection();
  hit.object = new TestObject();
  hit.object.changePosition(new Vector3(0, 0, 5));
  add(hit);
  return { hit };
}
const onVertex = createHit((hit) => hit.addVertex(corners[1]));
const onEdge = createHit((hit) => hit.addEdge(new Edge(corners[0], corners[1])));
const onFace = createHit((hit) => hit.addFace(new Face(corners)));
const divisions = { snapToMid: true, snapToEdgeDivisions: true };
const guides = { smartGuidesHandler: () => new SnapResult(new Vector3(1, 2, 3), "guide") };

function snap(
  settings: Partial<Snapper>,
  query: Partial<SnapQuery>,
  x: number,
  y: number,
): SnapResult | null {
  // Straight down from z 500, so x and y are where the pointer meets a horizontal plane.
  const ray = new Ray(new Vector3(x, y, 500), new Vector3(0, 0, -1));
  const base = { hit: null, ray, referencePoint: new Vector3(0, 0, 7), planeNormal: new Vector3(0, 0, 1) };
  return Object.assign(new Snapper(), settings).getSnappedPosition({ ...base, ...query });
}
/**
 * Three decimals hide rounding errors of the matrices and angles; the unary plus drops trailing
 * zeros.
 */
const describePoint = (point: Vector3, label: string) =>
  `${point.toArray().map((value) => +value.toFixed(3))} ${label}`;

// In the tilted grid case the ray meets the plane y + z = 0 at (13, 27, -27); z is left alone and
// the rest is rounded, giving (10, 30, -27). In the angle case the arm from (0, 0, 7) to (30, -40,
// 7) is 50 long and turns to the nearest quarter, giving (0, -50, 7).
it.each<[Partial<Snapper>, Partial<SnapQuery>, number, number, string | null]>([
  [{}, onVertex, 97, 2, "100,0,5 end"],
  [{}, onEdge, 30, 2, "30,0,5 near"],
  [{ snapToMid: true }, onEdge, 3, 2, "50,0,5 mid"],
  [divisions, onEdge, 30, 2, "25,0,5 div 1/4"],
  [divisions, onEdge, 99, 2, "75,0,5 div 3/4"],
  [divisions, onEdge, 48, 2, "50,0,5 mid"],
  [{}, onFace, 13, 27, "13,27,5 face"],
  [{}, onFace, -4, 27, "-4,27,5 face"],
  [{ snapToMid: true }, onFace, 13, 27, "50,50,5 face center"],
  [{}, {}, 13, 27, "10,30,0 grid"],
  [{}, { planeNormal: new Vector3(0, 0.7, 0.7) }, 13, 27, "10,30,-27 grid"],
  [{ snapToGrid: false }, {}, 13, 27, "13,27,0 grid plane"],
  [{ active: false }, onVertex, 13, 27, "13,27,7 "],
  [{ active: false }, { ...onVertex, active: true }, 13, 27, "100,0,5 end"],
  [{ active: false }, { noFallback: true }, 13, 27, null],
  [{}, { referencePoint: null }, 13, 27, null],
  [{}, { planeNormal: new Vector3(1, 0, 0) }, 13, 27, null],
  [{ snapAngleParam: 90 }, { ...onVertex, snapToAngle: true }, 30, -40, "0,-50,7 angle 90"],
  [guides, { ...onVertex, snapToSmartGuides: true }, 0, 0, "1,2,3 guide"],
])("snaps case %#", (settings, query, x, y, expected) => {
  const result = snap(settings, query, x, y);
  expect(result && describePoint(result.globalPosition, result.snappedType)).toBe(expected);
});

it("reports the element, and the free position on an edge only while edges snap", () => {
  // Both runs snap to the middle; the flag decides whether the soft position stays at x 30 or
  // repeats the middle.
  const results = [true, false].map((snapToEdge) => snap({ snapToMid: true, snapToEdge }, onEdge, 30, 2)!);
  expect(results.map((result) => describePoint(result.globalPositionSoft, result.snappedTypeSoft))).toEqual([
    "30,0,5 near",
    "50,0,5 mid",
  ]);
  expect(results[0].snappedSelection.equals(onEdge.hit!)).toBe(true);
  expect(results[0].element).toBe(onEdge.hit!.getFirstAddedEdge());
});

it("asks picking for the elements that it snaps to", () => {
  const snapper = Object.assign(new Snapper(), { snapToMid: true });
  expect(snapper.getSelectionMask()).toMatchObject({
    vertex: false,
    edge: true,
    face: true,
    object: false,
    subobject: false,
  });
  // An option of false switches edges off although `snapToMid` wants them, but it can't switch
  // faces off while the snapper's own `snapToFace` is on.
  expect(snapper.getSelectionMask({ snapToEnd: true, snapToEdge: false, snapToFace: false })).toMatchObject({
    vertex: true,
    edge: false,
    face: true,
  });
});
