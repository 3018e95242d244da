/** The gizmo keeps its size on screen, so its lengths are CSS pixels. */
export const gizmoParams = {
  /** The edge of a scale cube. */
  boxSize: 8,
  /** Of the arrow's tip, which is twice as long. */
  arrowRadius: 5,
  pivotRadius: 4,
  linesThickness: 0.7,
  circlesThickness: 0.7,
  rotRadius: 100,
  arrowLineLength: 48,
  /** In degrees. */
  rotationArc: 90,
  /** In milliseconds. */
  hoverDelay: 100,
  fadingFrom: 100,
  fadingTo: 400,
  // The sides of the plane-scale square
  sizeA: 8,
  sizeB: 8,
  // The base and the height of the plane-translate triangle
  sizeC: 10,
  sizeD: 10,
  /** The gap between that square and that triangle, which lie on either side of the rotation arc. */
  distance: 14,
  // The two discs of the centre handle
  facePlaceRadiusHover: 30,
  facePlaceRadius: 100,
} as const;
