/*
 * Writes the first UV set of a mesh by projecting it from a plane, box, sphere or cylinder. The
 * entry function finds out which form of mesh it was given, then looks the shape up in a table
 * whose entries unpack the placement into the arguments of the matching projection. Structured
 * geometry is projected over its faces set, while a triangle buffer is passed as a whole.
 */
import { Vector3 } from "../../core/math";
import { UV_TYPE } from "../../geometry/geometry";
import { StructuredGeometry } from "../../geometry/polygonMesh/structuredGeometry";
import { TextureGeometry } from "../../geometry/polygonMesh/textureGeometry";
import type { QeltBufferGeometry } from "../../geometry/triangleArrays/bufferGeometry";
import {
  boxProject,
  cylindricalProject,
  planarProject,
  sphericalProject,
} from "../../geometry/uv/bufferProjections";
import {
  boxProjectStructured,
  cylindricalProjectStructured,
  planarProjectStructured,
  sphericalProjectStructured,
} from "../../geometry/uv/structuredProjections";
import type { ProjectionTransform, ProjectionType } from "./uv0Projection";

/** How each shape writes the UVs of either form of mesh. */
interface Projector {
  structured(geometry: StructuredGeometry, placement: ProjectionTransform): void;
  buffer(geometry: QeltBufferGeometry, placement: ProjectionTransform): void;
}

/**
 * "packed" has no entry in the table, so a caller has to deal with that type before it comes here.
 */
type Shape = Exclude<ProjectionType, "packed">;

const SET = UV_TYPE.TEXCOORD0;

/**
 * The size of the plane goes into the length of its axes: each is scaled along its local direction
 * first and turned afterwards. With scale.x 2 and no rotation, left is (2, 0, 0). scale.z has no
 * effect on a plane.
 */
const getPlaneAxes = ({ orientation, scale }: ProjectionTransform): [left: Vector3, up: Vector3] => [
  new Vector3(scale.x, 0, 0).applyQuaternion(orientation),
  new Vector3(0, scale.y, 0).applyQuaternion(orientation),
];

const PROJECTORS: Readonly<Record<Shape, Projector>> = {
  plane: {
    structured: (geometry, placement) => {
      planarProjectStructured(
        geometry,
        geometry.facesSet,
        placement.position,
        ...getPlaneAxes(placement),
        SET,
      );
    },
    buffer: (geometry, placement) => {
      planarProject(geometry, placement.position, ...getPlaneAxes(placement), SET);
    },
  },
  box: {
    structured: (geometry, { position, orientation, scale }) => {
      boxProjectStructured(geometry, geometry.facesSet, position, orientation, SET, scale);
    },
    buffer: (geometry, { position, orientation, scale }) => {
      boxProject(geometry, position, orientation, scale, SET);
    },
  },
  sphere: {
    structured: (geometry, { position, orientation }) => {
      sphericalProjectStructured(geometry, geometry.facesSet, position, orientation);
    },
    buffer: (geometry, { position, orientation, scale }) => {
      sphericalProject(geometry, position, orientation, scale, SET);
    },
  },
  cylinder: {
    structured: (geometry, { position, orientation, scale }) => {
      // Of the scale, this form takes half of z: a scale.z of 4 is passed on as 2.
      cylindricalProjectStructured(geometry, geometry.facesSet, position, orientation, scale.z / 2);
    },
    buffer: (geometry, { position, orientation, scale }) => {
      cylindricalProject(geometry, position, orientation, scale, SET);
    },
  },
};

/** Projects the first UV set of a geometry, in the geometry's own space. */
export function projectUVs(
  shape: Shape,
  geometry: StructuredGeometry | QeltBufferGeometry,
  placement: ProjectionTransform,
): void {
  if (geometry instanceof StructuredGeometry) {
    // A geometry without the set gets an empty one before the projection; an existing set stays in
    // place.
    if (!geometry.hasUVs(SET)) geometry.atomicAddTextureGeometry(SET, new TextureGeometry());
    PROJECTORS[shape].structured(geometry, placement);
  } else {
    PROJECTORS[shape].buffer(geometry, placement);
    geometry.tangents = null; // they followed the former UVs, and are computed again on demand
  }
}
