/*
 * Cuts a decal mesh out of a target mesh with a box around the rectangle that a DecalFrame
 * describes. The polygons near the box are picked first, turned into a structured mesh and clipped
 * against the six sides. What remains gets flat projected UVs, loses the faces that look away, is
 * welded, and is reduced to the piece nearest the frame's origin. Its vertices are then moved
 * outwards by the frame's offset.
 */
import { Plane, Vector3 } from "../../../core/math";
import { bufferGeometryToStructured, structuredGeometryToBuffer } from "../../../geometry/conversions";
import { clipGeometry } from "../../../geometry/edits/clip";
import { UV_TYPE } from "../../../geometry/geometry";
import type { Face } from "../../../geometry/polygonMesh/face";
import type { StructuredGeometry } from "../../../geometry/polygonMesh/structuredGeometry";
import { TextureGeometry } from "../../../geometry/polygonMesh/textureGeometry";
import { getWeldDistance, weld } from "../../../geometry/polygonMesh/welding/weld";
import { growFull } from "../../../geometry/tools/growFull";
import { getPointToTriangleDistance } from "../../../geometry/tools/triangles";
import type { QeltBufferGeometry } from "../../../geometry/triangleArrays/bufferGeometry";
import { planarProjectStructured } from "../../../geometry/uv/structuredProjections";
import type { SquarePlaneSettings } from "../squarePlaneSettings";
import { type DecalFrame, readTriangle } from "./decalFrame";

/**
 * Read anew on each cut, so a changed percentage affects the next decal, not those already cut.
 */
export const DECAL_SIMPLE = {
  /** Cuts every decal this way, whatever its plane says. */
  enabled: false,
  /** The depth of the box, against the mean of the plane's sides. */
  depthPercentage: 100,
};

/** Cuts a decal out with a box around the plane's rectangle. It has square corners and no joints. The target is used up. */
export function simpleDecalGeometry(
  target: QeltBufferGeometry,
  { width, depth }: SquarePlaneSettings,
  { origin, left, up, offset }: DecalFrame,
): QeltBufferGeometry {
  const normal = left.clone().cross(up).normalize();
  // Dividing by 4 takes half of the mean side. Sides of 100 and 60 at 100 percent give 40, so the
  // box reaches 40 to both sides of the plane and is 80 deep.
  const halfDepth = ((Math.abs(width) + Math.abs(depth)) / 4) * (DECAL_SIMPLE.depthPercentage / 100);
  // Six outward axes, each with the point where its side of the box lies. `left` and `up` run from
  // the centre to an edge, so they serve as offset and direction at once.
  const sides = [normal.clone().multiplyScalar(halfDepth), left, up]
    .flatMap((axis) => [axis, axis.clone().negate()])
    .map((axis) => ({ point: origin.clone().add(axis), axis }));
  // Only the sign of a distance to these planes is used, so the axes need no unit length.
  const planes = sides.map(({ point, axis }) => new Plane().setFromNormalAndCoplanarPoint(axis, point));
  const mesh = bufferGeometryToStructured(getPolygonsNear(target, planes));
  for (const { point, axis } of sides) clipGeometry(mesh, point, axis);

  mesh.atomicAddTextureGeometry(UV_TYPE.TEXCOORD0, new TextureGeometry());
  // The projection takes whole edges, hence the doubling. The axes are cloned because
  // multiplyScalar changes its vector, and these belong to the caller's frame.
  const [fullLeft, fullUp] = [left, up].map((axis) => axis.clone().multiplyScalar(2));
  planarProjectStructured(mesh, mesh.facesSet, origin, fullLeft, fullUp, UV_TYPE.TEXCOORD0);
  // Must run before the nearest piece is sought, or a rear wall close to the origin could be
  // chosen. Faces at exactly 90 degrees stay.
  for (const face of mesh.facesSet) if (face.getNormal().dot(normal) < 0) mesh.removeFace(null, face);
  weld(mesh, null, undefined, getWeldDistance(mesh.getBoundaryBox()));
  keepNearestPiece(mesh, origin);

  const direction = new Vector3();
  for (const vertex of mesh.verticesSet) {
    direction.set(0, 0, 0);
    // Sums the normals that the vertex has in its faces, so that faces sharing it move together
    // and no gap opens. Normals (1, 0, 0) and (0, 0, 1) with an offset of 2 move it by about 1.41
    // along x and z.
    for (const face of vertex.faces) direction.add(face.normals[face.vertices.indexOf(vertex)]);
    vertex.addScaledVector(direction.normalize(), offset);
  }
  return structuredGeometryToBuffer(mesh);
}

/** Drops the polygons that are plainly outside the box, since a polygon mesh of the whole target would take seconds. */
function getPolygonsNear(target: QeltBufferGeometry, planes: readonly Plane[]): QeltBufferGeometry {
  const isNear = (triangle: number) => {
    const [a, b, c] = readTriangle(target.vertices, triangle);
    // A triangle fails only if all its corners lie on or beyond the same side. A large one that
    // spans the box therefore passes, as may some outside near a corner, which the clipping
    // removes.
    return planes.every(
      (side) => Math.min(side.distanceToPoint(a), side.distanceToPoint(b), side.distanceToPoint(c)) < 0,
    );
  };
  // One near triangle keeps its whole polygon. The list on the target is overwritten, so the keys
  // below count the kept polygons.
  target.triangulations = target.getFullTriangulations().filter((polygon) => polygon.some(isNear));
  return target.createSubgeometryFromFaces(new Set(target.triangulations.keys()));
}

function keepNearestPiece(mesh: StructuredGeometry, point: Vector3): void {
  let nearest: Face[] = [];
  let nearestDistance = Number.POSITIVE_INFINITY;
  for (const face of mesh.facesSet) {
    const { vertices } = face;
    for (const [a, b, c] of face.getTriangulatedIndices()) {
      const distance = getPointToTriangleDistance(point, [vertices[a], vertices[b], vertices[c]]);
      // The strict comparison lets the first face win a tie.
      if (distance < nearestDistance) [nearest, nearestDistance] = [[face], distance];
    }
  }
  const piece = growFull(nearest);
  for (const face of mesh.facesSet) if (!piece.has(face)) mesh.removeFace(null, face);
  // Comes after the faces are removed, since that is what leaves vertices without a face.
  for (const vertex of mesh.verticesSet) if (vertex.faces.length === 0) mesh.removeVertex(null, vertex);
}
