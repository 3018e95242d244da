/*
 * Builds the gizmo's meshes on the first request and hands the same set to later callers. A shape
 * starts out at the origin, and place then changes the mesh itself, so the order of the matrices
 * decides where it ends up. Going outwards along an axis come the scale cube and then the arrow;
 * along the bisector of x and y come the scale square, the rotation arc and then the translate
 * triangle, all spaced by gizmoParams.
 */
import { Matrix4 } from "../core/math";
import { toRad } from "../core/math/mathHelpers";
import { gizmoParams } from "./gizmoParams";
import {
  alongZ,
  box,
  boxOutlines,
  createArrowPlaneLines,
  createPivotDot,
  createTriangleBG,
  cylinder,
  gizmoArrow,
  type Point,
  place,
  planeOutlines,
  ring,
  toOutlineShell,
  Z_TO_X,
} from "./gizmoShapes";

/**
 * With these lengths an arrow starts at 100 - 48 / 2 = 76, so its shaft spans 76 to 124 and the
 * rotation arc crosses its middle.
 */
const { boxSize, rotRadius, distance, sizeA, sizeB, sizeC, sizeD, linesThickness: t } = gizmoParams;
const FLAT = 0.01;
const ARROW_START = rotRadius - gizmoParams.arrowLineLength / 2;
const X_TO_BISECTOR = new Matrix4().makeRotationZ(Math.PI / 4);

const alongX = (x: number) => new Matrix4().makeTranslation(x, 0, 0);
/** From along z at the origin to a distance on the bisector of x and y. */
const ontoBisector = (offset: number) => [alongZ(offset), Z_TO_X, X_TO_BISECTOR];

let cached: ReturnType<typeof build> | undefined;

/** The meshes that all handles share; never modify them. A handle points along x, and flat pieces lie in its xy plane. */
export function gizmoGeometry(): Readonly<ReturnType<typeof build>> {
  cached ??= build();
  return cached;
}

function build() {
  return { ...buildArrows(), ...buildScaleBoxes(), ...buildRings(), ...createPivotDot() };
}

/**
 * The helper rod is split off because it goes onto the bisector; the shift along x that the loop
 * gives the other pieces would add to its own.
 */
function buildArrows() {
  const { arrowHelperLines, ...arrow } = gizmoArrow();
  for (const mesh of Object.values(arrow)) place(mesh, alongX(ARROW_START));

  // The margin pushes all three sides outwards: at 0.7 the half base grows from 5 to 6.61 and the
  // tip from 10 to 12.1.
  const triangle = (x: number, margin = 0): Point[] => [
    [x, -sizeC / 2 - 2.3 * margin, -1.5 * margin],
    [x, sizeC / 2 + 2.3 * margin, -1.5 * margin],
    [x, 0, sizeD + 3 * margin],
  ];
  // The reversed copy winds the other way, so one of the two faces is turned to the viewer from
  // either side.
  const bothSides = createTriangleBG([...triangle(0.05), ...triangle(-0.05).reverse()]);
  const frame = createArrowPlaneLines([
    triangle(t / 2, t),
    triangle(t / 2),
    triangle(-t / 2),
    triangle(-t / 2, t),
  ]);
  // The base lies at 107 and the square in buildScaleBoxes ends at 93, which leaves the gap of 14
  // centred on the arc.
  const outsideArc = ontoBisector(rotRadius + distance / 2);
  return {
    ...arrow,
    arrowPlane: place(bothSides, ...outsideArc),
    arrowPlaneLines: place(frame, ...outsideArc),
    arrowHelperPlaneLines: place(arrowHelperLines, alongX(rotRadius - distance / 2), X_TO_BISECTOR),
  };
}

function buildScaleBoxes() {
  const beforeArrow = alongX(ARROW_START - boxSize / 2);
  const insideArc = ontoBisector(rotRadius - distance / 2 - sizeB / 2);
  const cube = (edge: number) => box([edge, edge, edge]);
  return {
    scaleBox: place(cube(boxSize), beforeArrow),
    scaleBoxOutlines: place(boxOutlines(boxSize, boxSize, boxSize, 1.5 * t), beforeArrow),
    scalePlaneBox: place(box([FLAT, sizeA, sizeB]), ...insideArc),
    scaleBoxPlaneOutlines: place(planeOutlines(sizeA, sizeB, 1.5 * t), ...insideArc),
    scalePlaneHelperBox: place(cube(2 * boxSize), ...ontoBisector(ARROW_START)),
  };
}

/**
 * The arc is centred on the bisector: 90 degrees start at 45 - 45 = 0, while 60 would run from 15
 * to 75.
 */
function buildRings() {
  const { circlesThickness: tube, facePlaceRadius, facePlaceRadiusHover, pivotRadius } = gizmoParams;
  const arc = toRad(gizmoParams.rotationArc);
  const aroundBisector = new Matrix4().makeRotationZ(Math.PI / 4 - arc / 2);
  return {
    quarterCircleRot: place(ring(rotRadius, tube, { arc }), aroundBisector),
    circleHover: ring(rotRadius, tube / 2, { ringSegments: 80 }),
    torus: ring(facePlaceRadius, tube),
    circle: cylinder(facePlaceRadius, FLAT),
    torusSmall: ring(facePlaceRadiusHover, tube),
    circleSmall: cylinder(facePlaceRadiusHover, FLAT),
    torusOutlineLarge: toOutlineShell(ring(2 * pivotRadius + tube, tube, { tubeSegments: 40 })),
  };
}
