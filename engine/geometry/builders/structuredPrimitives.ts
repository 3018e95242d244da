/*
 * Builds boxes, cones, cylinders and tori as polygon meshes whose faces share vertex objects. The
 * round shapes are laid out as rows of vertices, and neighbouring rows are joined cell by cell,
 * with the same vertex objects used wherever the surface closes. The box makes each side
 * separately and welds them afterwards. UVs are either given along with the faces, as for the side
 * of the cone and the torus, or projected once the faces exist.
 */
import { Quaternion, Vector3 } from "../../core/math";
import { UV_TYPE } from "../geometry";
import type { Face } from "../polygonMesh/face";
import { StructuredGeometry } from "../polygonMesh/structuredGeometry";
import { TextureGeometry } from "../polygonMesh/textureGeometry";
import { Vertex } from "../polygonMesh/vertex";
import { getWeldDistance, weld } from "../polygonMesh/welding/weld";
import {
  boxProjectStructured,
  cylindricalProjectStructured,
  planarProjectStructured,
} from "../uv/structuredProjections";
import type { BoxOptions } from "./box";
import type { ConeOptions } from "./cone";
import type { CylinderOptions } from "./cylinder";
import type { TorusOptions } from "./sphere";

// Shapes as editable polygon meshes. Their parameters come from the engine, never from files.

type Sharp<Options> = Omit<Options, "roundness" | "roundnessSegments" | "arc">;

const { TEXCOORD0 } = UV_TYPE;

/**
 * Segment counts go in here and into divisions as they are, so callers must pass whole numbers of
 * at least 1, and at least 3 around an axis.
 */
const times = <T>(length: number, create: (i: number) => T) => Array.from({ length }, (_, i) => create(i));

function createMesh(createUVs = false): StructuredGeometry {
  const mesh = new StructuredGeometry();
  if (createUVs) mesh.atomicAddTextureGeometry(TEXCOORD0, new TextureGeometry());
  return mesh;
}

/** The UVs are dropped when the mesh has no UV set. */
function addFace(mesh: StructuredGeometry, vertices: readonly Vertex[], uvs: readonly Vertex[] = []): Face {
  // Every loop here has at least three corners.
  return mesh.createAddAndAssociateFaces(null, { vertices, uvs: new Map([[TEXCOORD0, uvs]]) })!;
}

/** Vertices around the z axis. The first is repeated at the end. */
function createRing(radius: number, z: number, segments: number): Vertex[] {
  const ring = times(segments, (i) => {
    const angle = (2 * Math.PI * i) / segments;
    return new Vertex(radius * Math.cos(angle), radius * Math.sin(angle), z);
  });
  // The repeated entry is the same object, so the last cell closes onto the first without welding,
  // and `j + 1` is valid for every column.
  return [...ring, ring[0]];
}

/** Maps a cap so that it reads unmirrored from outside; `sign` is that of its normal's z. */
function projectCap(mesh: StructuredGeometry, faces: readonly Face[], radius: number, sign: number): void {
  if (!mesh.hasUVs()) return;
  // Both axes are as long as the cap's diameter. For a bottom cap x is reversed, since it is seen
  // from below.
  const [left, up] = [new Vector3(sign * 2 * radius, 0, 0), new Vector3(0, 2 * radius, 0)];
  planarProjectStructured(mesh, new Set(faces), new Vector3(), left, up, TEXCOORD0);
}

/** For each pair of opposite sides, the axes of its normal, its columns and its rows. */
const BOX_GRIDS = [
  ["z", "x", "y"],
  ["y", "x", "z"],
  ["x", "z", "y"],
] as const;

/** A box with one corner at the origin. */
export function createStructuredBox(options: Sharp<BoxOptions>): StructuredGeometry {
  // Height runs along z and depth along y, for the sizes and the segments alike.
  const { widthSegments = 1, heightSegments = 1, depthSegments = 1 } = options;
  const size = new Vector3(options.width, options.depth, options.height);
  const segments = { x: widthSegments, y: depthSegments, z: heightSegments };
  const mesh = createMesh();
  for (const [normal, column, row] of BOX_GRIDS) {
    for (const level of [0, 1]) {
      // Every side has a grid of its own, so vertices along the box's edges exist more than once
      // until the weld.
      const grid = times(segments[row] + 1, (j) =>
        times(segments[column] + 1, (i) => {
          const vertex = new Vertex();
          vertex[normal] = level * size[normal];
          vertex[column] = (size[column] * i) / segments[column];
          vertex[row] = (size[row] * j) / segments[row];
          return vertex;
        }),
      );
      for (let j = 0; j < segments[row]; j++) {
        for (let i = 0; i < segments[column]; i++) {
          const [a, b, c, d] = [grid[j][i], grid[j][i + 1], grid[j + 1][i + 1], grid[j + 1][i]];
          // At level 0 a face must look down its axis. Columns before rows do so for x with z and
          // for z with y, but x with y would look up, so that grid is wound the other way. The
          // sides at level 1 are then flipped.
          const face = addFace(mesh, normal === "z" ? [a, d, c, b] : [a, b, c, d]);
          if (level === 1) face.flip();
        }
      }
    }
  }
  // Joins the borders of the six sides. The distance follows from the size of the box. UVs are
  // only added after this, so they are projected onto the joined mesh.
  weld(mesh, null, undefined, getWeldDistance(mesh.getBoundaryBox()));
  if (options.createUVs) {
    mesh.atomicAddTextureGeometry(TEXCOORD0, new TextureGeometry());
    boxProjectStructured(
      mesh,
      mesh.facesSet,
      size.clone().divideScalar(2),
      new Quaternion(),
      TEXCOORD0,
      size,
    );
  }
  return mesh;
}

/** A cone that stands on the plane z = 0. */
export function createStructuredCone(options: Sharp<ConeOptions>): StructuredGeometry {
  const { radiusBottom, height, radiusSegments: columns, heightSegments: rows = 1 } = options;
  const mesh = createMesh(options.createUVs);
  // The apex is not a ring: with 2 rows there are rings at the full and at half the radius, and
  // with 1 row only the base, so that the loop over quads adds nothing.
  const rings = times(rows, (i) =>
    createRing(radiusBottom - (i * radiusBottom) / rows, (i / rows) * height, columns),
  );
  // Rows narrow towards u = 0.5 as the cone does: halfway up, u runs from 0.25 to 0.75. The last
  // column has UVs of its own, although its vertices are those of the first.
  const uvRows = times(rows, (i) =>
    times(columns + 1, (j) => new Vertex((j / columns - 0.5) * (1 - i / rows) + 0.5, i / rows)),
  );
  for (let i = 1; i < rows; i++) {
    for (let j = 0; j < columns; j++) addFace(mesh, getCell(rings, i, j), getCell(uvRows, i, j));
  }
  const [apex, apexUv] = [new Vertex(0, 0, height), new Vertex(0.5, 1)];
  const [ring, uvRow] = [rings[rows - 1], uvRows[rows - 1]];
  for (let j = 0; j < columns; j++)
    addFace(mesh, [ring[j + 1], apex, ring[j]], [uvRow[j + 1], apexUv, uvRow[j]]);
  if (options.closeEnds) {
    const center = new Vertex();
    // Going through the centre second makes these triangles face down.
    const base = times(columns, (j) => addFace(mesh, [rings[0][j], center, rings[0][j + 1]]));
    projectCap(mesh, base, radiusBottom, -1);
  }
  return mesh;
}

/** The corners of the quad between a row and the one before it. */
function getCell(rows: readonly Vertex[][], i: number, j: number): Vertex[] {
  // Seen from outside, this runs counter-clockwise when row `i` lies above the one before it, so
  // rows have to be passed from bottom to top.
  return [rows[i][j + 1], rows[i][j], rows[i - 1][j], rows[i - 1][j + 1]];
}

/** A cylinder that stands on the plane z = 0. */
export function createStructuredCylinder(options: Sharp<CylinderOptions>): StructuredGeometry {
  const { radiusTop, radiusBottom, height, radiusSegments: columns, closeEnds } = options;
  const { heightSegments: rows = 1, capSegments = 1 } = options;
  const mesh = createMesh(options.createUVs);
  const rings = times(rows + 1, (i) =>
    createRing(radiusBottom + (i * (radiusTop - radiusBottom)) / rows, (i * height) / rows, columns),
  );
  /** Returns the corners of a cap's cell, counter-clockwise from above. Ring 0 is the triangle at the centre. */
  const createCap = (radius: number, z: number, rim: Vertex[]) => {
    const center = new Vertex(0, 0, z);
    // The rim is the side's own ring, so cap and side are joined from the start. A radius of 6
    // with 3 segments adds rings at 2 and 4 inside it, and with 1 segment the triangles reach the
    // rim directly.
    const cap = [
      ...times(capSegments - 1, (k) => createRing((radius * (k + 1)) / capSegments, z, columns)),
      rim,
    ];
    return (k: number, j: number) =>
      k === 0
        ? [cap[0][j + 1], center, cap[0][j]]
        : [cap[k][j + 1], cap[k - 1][j + 1], cap[k - 1][j], cap[k][j]];
  };

  const [bottom, side, top]: Face[][] = [[], [], []];
  if (closeEnds) {
    const getCorners = createCap(radiusBottom, 0, rings[0]);
    // The corners come in the order for a face that looks up. Each call returns a new array, so it
    // can be reversed in place.
    const add = (k: number, j: number) => bottom.push(addFace(mesh, getCorners(k, j).reverse()));
    // Inner cells go first, column by column, and those at the rim follow in a loop of their own;
    // the top cap below adds each column whole. This sets the order of the faces in the mesh.
    for (let j = 0; j < columns; j++) for (let k = 0; k < capSegments - 1; k++) add(k, j);
    for (let j = 0; j < columns; j++) add(capSegments - 1, j);
  }
  for (let i = 1; i <= rows; i++) {
    for (let j = 0; j < columns; j++) side.push(addFace(mesh, getCell(rings, i, j)));
  }
  if (closeEnds) {
    const getCorners = createCap(radiusTop, height, rings[rows]);
    for (let j = 0; j < columns; j++) {
      for (let k = 0; k < capSegments; k++) top.push(addFace(mesh, getCorners(k, j)));
    }
  }

  if (options.createUVs) {
    // Only the side is wrapped around, from a centre halfway up. The caps are projected flat
    // below, which is why the faces are kept in three lists.
    cylindricalProjectStructured(
      mesh,
      new Set(side),
      new Vector3(0, 0, height / 2),
      new Quaternion(),
      height / 2,
    );
  }
  if (closeEnds) {
    projectCap(mesh, bottom, radiusBottom, -1);
    projectCap(mesh, top, radiusTop, 1);
  }
  return mesh;
}

/** A torus around the z axis, centred on the origin. */
export function createStructuredTorus(options: Sharp<TorusOptions>): StructuredGeometry {
  const { ringRadius, tubeRadius, tubeSegments, ringSegments } = options;
  const mesh = createMesh(options.createUVs);
  const rings = times(tubeSegments, (d) => {
    // Starts at the inner side and goes under the tube, so that the cells face outwards. With
    // radii of 10 and 2, the rings begin at radius 8, pass z = -2 at a quarter and reach radius 12
    // at half.
    const angle = Math.PI + (2 * Math.PI * d) / tubeSegments;
    return createRing(ringRadius + tubeRadius * Math.cos(angle), tubeRadius * Math.sin(angle), ringSegments);
  });
  // Closes the tube with the same vertices. The UV rows below instead get a real last row and
  // column, so u and v reach 1 there and don't fall back to 0.
  rings.push(rings[0]);
  const uvRows = times(tubeSegments + 1, (d) =>
    times(ringSegments + 1, (c) => new Vertex(d / tubeSegments, c / ringSegments)),
  );
  // Faces are added tube section by tube section, not ring by ring as on the side of the cylinder.
  for (let c = 0; c < ringSegments; c++) {
    for (let d = 1; d <= tubeSegments; d++) addFace(mesh, getCell(rings, d, c), getCell(uvRows, d, c));
  }
  return mesh;
}
