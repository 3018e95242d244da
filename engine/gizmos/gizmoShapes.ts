import { Matrix4 } from "../core/math";
import { createBox } from "../geometry/builders/box";
import { createCone } from "../geometry/builders/cone";
import { createCylinder } from "../geometry/builders/cylinder";
import { createSphere, createTorus } from "../geometry/builders/sphere";
import { UV_TYPE } from "../geometry/geometry";
import { QeltBufferGeometry } from "../geometry/triangleArrays/bufferGeometry";
import { gizmoParams } from "./gizmoParams";

export type Point = readonly [x: number, y: number, z: number];
type Mesh = QeltBufferGeometry;

const ROUND_SEGMENTS = 40;
const ROD_SEGMENTS = 10;
const AXIS_LINE_LENGTH = 2500;
const SIGNS = [-1, 1];

/** Shapes are built along z, and handles point along x. */
export const Z_TO_X = new Matrix4().makeRotationY(Math.PI / 2);

export const alongZ = (z: number) => new Matrix4().makeTranslation(0, 0, z);

/** Applies the matrices in their order. */
export function place(mesh: Mesh, ...matrices: readonly Matrix4[]): Mesh {
  for (const matrix of matrices) mesh.applyMatrix(matrix);
  return mesh;
}

function merge(meshes: readonly Mesh[]): Mesh {
  const merged = new QeltBufferGeometry();
  merged.mergeGeometries(meshes);
  return merged;
}

/** Only the far half of a reversed mesh is drawn, as a rim around a smaller one inside it. */
export function toOutlineShell(mesh: Mesh): Mesh {
  mesh.flipFaceOrientation();
  mesh.markTransformed();
  return mesh;
}

export function box([width, depth, height]: Point, center: Point = [0, 0, 0]): Mesh {
  return place(createBox({ width, depth, height }), new Matrix4().makeTranslation(...center));
}

export function cylinder(radius: number, height: number, radiusSegments = ROUND_SEGMENTS): Mesh {
  return createCylinder({ radiusTop: radius, radiusBottom: radius, height, radiusSegments, closeEnds: true });
}

export function ring(
  ringRadius: number,
  tubeRadius: number,
  { tubeSegments = ROD_SEGMENTS, ringSegments = ROUND_SEGMENTS, arc = 0 } = {},
): Mesh {
  return createTorus({ ringRadius, tubeRadius, tubeSegments, ringSegments, arc });
}

/** Every three points are a triangle. Gizmos are unlit, so the normals are only placeholders. */
export function createTriangleBG(points: readonly Point[]): Mesh {
  const mesh = new QeltBufferGeometry();
  const perCorner = (get: (point: Point, index: number) => readonly number[]) =>
    new Float32Array(points.flatMap(get));
  mesh.vertices = perCorner((point) => point);
  mesh.normals = perCorner(() => [0, 0, 1]);
  mesh.tangents = perCorner(() => [1, 0, 0, 1]);
  mesh.uvs.set(
    UV_TYPE.TEXCOORD0,
    perCorner((_, i) => [Number(i % 3 === 1), Number(i % 3 === 2)]),
  );
  mesh.vertexIndices = Uint32Array.from(points.keys());
  mesh.uvIndices.set(UV_TYPE.TEXCOORD0, mesh.vertexIndices.slice());
  return mesh;
}

/** To be drawn as lines: each segment is a triangle without area. */
export function createPolyline(points: readonly Point[]): Mesh {
  return createTriangleBG(points.slice(1).flatMap((end, i) => [points[i], end, end]));
}

/** The 12 edges of a centred box, as bars that lie outside it. */
export function boxOutlines(x: number, y: number, z: number, t: number): Mesh {
  const [dx, dy, dz] = [x, y, z].map((size) => (size + t) / 2);
  const fourBars = (bar: (a: number, b: number) => Mesh) => SIGNS.flatMap((a) => SIGNS.map((b) => bar(a, b)));
  return merge([
    ...fourBars((a, b) => box([t, t, z + 2 * t], [a * dx, b * dy, 0])),
    ...fourBars((a, b) => box([t, y + 2 * t, t], [a * dx, 0, b * dz])),
    ...fourBars((a, b) => box([x + 2 * t, t, t], [0, a * dy, b * dz])),
  ]);
}

/** The 4 sides of a centred rectangle in the yz plane. */
export function planeOutlines(y: number, z: number, t: number): Mesh {
  return merge([
    ...SIGNS.map((side) => box([t / 1.5, t, z + 2 * t], [0, (side * (y + t)) / 2, 0])),
    ...SIGNS.map((side) => box([t / 1.5, y + 2 * t, t], [0, 0, (side * (z + t)) / 2])),
  ]);
}

/** A closed triangular frame. Takes its outer front, inner front, inner back and outer back triangles. */
export function createArrowPlaneLines(loops: readonly (readonly Point[])[]): Mesh {
  const corners = loops.flatMap((from, index) => {
    const to = loops[(index + 1) % loops.length];
    return [0, 1, 2].flatMap((i) => {
      const next = (i + 1) % 3;
      return [from[i], from[next], to[next], from[i], to[next], to[i]];
    });
  });
  return createTriangleBG(corners);
}

/** The pieces of an arrow that starts at the origin and points along x. */
export function gizmoArrow(
  radius: number = gizmoParams.arrowRadius,
  t: number = gizmoParams.linesThickness,
  length: number = gizmoParams.arrowLineLength,
) {
  const tip = (radiusBottom: number, base: number) =>
    place(
      createCone({ radiusBottom, height: 2 * radiusBottom, radiusSegments: ROUND_SEGMENTS, closeEnds: true }),
      alongZ(base),
    );
  const largeTip = () => tip(radius + 2.3 * t, length);
  const collar = place(ring(radius + 1.5 * t, t, { tubeSegments: 3 }), alongZ(length - t + 1));
  const shaft = cylinder(t, length, ROD_SEGMENTS);
  const axisLine = (start: number) => place(cylinder(t / 2, AXIS_LINE_LENGTH, ROD_SEGMENTS), alongZ(start));

  const pieces = {
    arrow: tip(radius, length + 0.3 * t),
    arrowLines: merge([collar, shaft, toOutlineShell(largeTip())]),
    arrowHover: merge([largeTip(), shaft, collar]),
    arrowLinesHover: merge([axisLine(length + 2 * radius + 4 * t), axisLine(-AXIS_LINE_LENGTH)]),
    arrowHelperLines: cylinder(6 * t, length, ROD_SEGMENTS),
  };
  for (const mesh of Object.values(pieces)) place(mesh, Z_TO_X);
  return pieces;
}

export function createPivotDot(
  radius: number = gizmoParams.pivotRadius,
  thickness: number = gizmoParams.circlesThickness,
) {
  const sphere = (size: number) =>
    createSphere({ radius: size, widthSegments: ROUND_SEGMENTS, heightSegments: ROUND_SEGMENTS });
  return { dotOutline: toOutlineShell(sphere(radius + thickness)), dot: sphere(radius - thickness) };
}
