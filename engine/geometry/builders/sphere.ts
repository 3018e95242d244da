import { QeltBufferGeometry } from "../triangleArrays/bufferGeometry";
import { getArcPoint, Lathe } from "./lathe";
import type { CornerRules } from "./meshDraft";
import { limitSegments, type ShapeOptions, toCount, toRadialCount, toSize } from "./shapeParameters";

const SMOOTH: CornerRules = { normals: "merged", uvIds: "raw" };

export interface SphereOptions extends ShapeOptions {
  readonly radius: number;
  /** Around the z axis. */
  readonly widthSegments: number;
  /** From pole to pole. */
  readonly heightSegments: number;
}

/** A sphere around the origin. It is empty with fewer than 3 by 2 segments. */
export function createSphere(options: SphereOptions): QeltBufferGeometry {
  if (!(options.widthSegments >= 3 && options.heightSegments >= 2)) return new QeltBufferGeometry();
  const radius = toSize(options.radius);
  const countTriangles = (columns: number, rows: number) => 2 * columns * (rows - 1);
  const [columns, rows] = limitSegments(
    [toCount(options.widthSegments), toCount(options.heightSegments)],
    countTriangles,
  );
  const lathe = new Lathe(columns, { rings: rows + 1, triangles: countTriangles(columns, rows) });
  const rings = [lathe.addPole(-radius, -1, 0)];
  for (let row = 1; row < rows; row++) {
    rings.push(lathe.addRing(getArcPoint(0, 0, radius, Math.PI * (row / rows - 0.5)), row / rows));
  }
  rings.push(lathe.addPole(radius, 1, 1));
  joinPoleToPole(lathe, rings);
  return lathe.createGeometry(SMOOTH, options.createUVs ?? false);
}

export interface CapsuleOptions extends ShapeOptions {
  readonly radius: number;
  /** The whole length, with both caps. */
  readonly height: number;
  readonly heightSegments?: number;
  /** From each pole to the straight part. */
  readonly capSegments: number;
  readonly radiusSegments: number;
}

/** A capsule along the z axis, around the origin. It is a sphere when the height leaves no straight part. */
export function createCapsule(options: CapsuleOptions): QeltBufferGeometry {
  const { createUVs = false } = options;
  const [radius, height] = [toSize(options.radius), toSize(options.height)];
  const length = height - 2 * radius;
  if (length <= 0) {
    const heightSegments = 2 * toCount(options.capSegments);
    return createSphere({ radius, widthSegments: options.radiusSegments, heightSegments, createUVs });
  }
  const countTriangles = (columns: number, rows: number, capRows: number) =>
    2 * columns * (rows + 2 * capRows - 1);
  const [columns, rows, capRows] = limitSegments(
    [toRadialCount(options.radiusSegments), toCount(options.heightSegments), toCount(options.capSegments)],
    countTriangles,
  );
  const triangles = countTriangles(columns, rows, capRows);
  const lathe = new Lathe(columns, { rings: rows + 2 * capRows + 1, triangles });
  /** `latitude` runs from 0 at the south pole to 1 at the north pole, `along` from 0 to the straight part's length. */
  const addRing = (latitude: number, along: number) =>
    lathe.addRing(
      getArcPoint(0, along - length / 2, radius, Math.PI * (latitude - 0.5)),
      (along + 2 * radius * latitude) / height,
    );
  const rings = [lathe.addPole(-height / 2, -1, 0)];
  for (let row = 1; row <= capRows; row++) rings.push(addRing((0.5 * row) / capRows, 0));
  for (let row = 1; row < rows; row++) rings.push(addRing(0.5, (length * row) / rows));
  for (let row = 0; row < capRows; row++) rings.push(addRing(0.5 + (0.5 * row) / capRows, length));
  rings.push(lathe.addPole(height / 2, 1, 1));
  joinPoleToPole(lathe, rings);
  return lathe.createGeometry(SMOOTH, createUVs);
}

function joinPoleToPole(lathe: Lathe, rings: readonly number[]): void {
  const [south, first] = rings;
  const [last, north] = rings.slice(-2);
  for (let i = 0; i < lathe.segments; i++) lathe.addTriangle(south + i, first + i + 1, first + i);
  for (let row = 1; row < rings.length - 2; row++) lathe.addBand(rings[row], rings[row + 1]);
  for (let i = 0; i < lathe.segments; i++) lathe.addTriangle(last + i, last + i + 1, north + i);
}

export interface TorusOptions extends ShapeOptions {
  /** From the axis to the middle of the tube. */
  readonly ringRadius: number;
  readonly tubeRadius: number;
  readonly tubeSegments: number;
  readonly ringSegments: number;
  /** In radians. With an arc other than 0 the ring has two open ends. */
  readonly arc?: number;
}

/** A torus around the z axis, centred on the origin. */
export function createTorus(options: TorusOptions): QeltBufferGeometry {
  const [ringRadius, tubeRadius] = [toSize(options.ringRadius), toSize(options.tubeRadius)];
  const countTriangles = (rows: number, columns: number) => 2 * rows * columns;
  const [rows, columns] = limitSegments(
    [toRadialCount(options.tubeSegments), toRadialCount(options.ringSegments)],
    countTriangles,
  );
  const arc = Number.isFinite(options.arc) ? options.arc : 0;
  const lathe = new Lathe(columns, { rings: rows + 1, triangles: countTriangles(rows, columns) }, arc);
  const rings = Array.from({ length: rows + 1 }, (_, row) =>
    lathe.addRing(getArcPoint(ringRadius, 0, tubeRadius, Math.PI * ((2 * row) / rows - 1)), row / rows),
  );
  for (let row = 0; row < rows; row++) lathe.addBand(rings[row], rings[row + 1]);
  lathe.mergeRing(rings[rows], rings[0]);
  return lathe.createGeometry(SMOOTH, options.createUVs ?? false);
}
