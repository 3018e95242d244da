import { Matrix3, Matrix4, Vector3 } from "../../../core/math";
import type { GeometryBake } from "../../../core/model/geometryBake";
import { UV_TYPE } from "../../../geometry/geometry";
import { QeltBufferGeometry } from "../../../geometry/triangleArrays/bufferGeometry";
import { getTriangleNormal } from "../../../geometry/triangulation";
import { MeshObject } from "../../../scene/meshes/meshObject";
import { SkinJoint } from "../../../scene/meshes/skinJoint";
import type { Plugin } from "../../../scene/plugin/plugin";
import type { Decal } from "./decal";
import { calculateEdgePoints, type DecalFrame, findNearestTriangle, readTriangle } from "./decalFrame";
import { WebAssemblyModuleDecals } from "./decalsModule";
import { DECAL_SIMPLE, simpleDecalGeometry } from "./simpleDecalGeometry";

/** How far each layer of decals floats above the one below. */
export const EXTRUDE_DISTANCE = 0.1;

export interface TargetSurface {
  /** Shared with the object: not to be changed. */
  readonly g: QeltBufferGeometry;
  /** From the geometry's space to the world. */
  readonly m: Matrix4;
  readonly o: GeometryBake["originalLo"];
}

/** Cuts the decal out of its target anew. Returns false, and changes nothing, when the target has no surface. */
export function computeDecalGeometry(decal: Decal | null): boolean {
  const surface = decal?.object && findGeometry(decal.object);
  if (!decal || !surface) return false;
  const { parent: plane } = decal;
  const { settings } = plane;
  const mesh = surface.o instanceof MeshObject ? surface.o : null;

  const target = copySurface(surface.g);
  const jointMatrices = mesh?.isUsingJoints() ? mesh.getJointMatrices() : null;
  if (jointMatrices) target.applyJointTransforms(jointMatrices);
  target.applyMatrix(jointMatrices ? surface.m.clone().invert() : surface.m);
  decal.matrix = jointMatrices ? surface.m : new Matrix4();

  const planeToWorld = plane.getMatrix();
  const planeToTarget = decal.matrix.invert().multiply(planeToWorld).multiply(plane.additionalMatrix);
  const linear = new Matrix3().setFromMatrix4(planeToTarget);
  const frame: DecalFrame = {
    origin: new Vector3().setFromMatrixPosition(planeToTarget),
    left: new Vector3(settings.width / 2, 0, 0).applyMatrix3(linear),
    up: new Vector3(0, settings.depth / 2, 0).applyMatrix3(linear),
    offset:
      (EXTRUDE_DISTANCE * settings.decalOffset * (decal.layer + 1)) / decal.matrix.getMaxScaleOnAxis() || 0,
  };
  const result =
    settings.useSimpleDecal || DECAL_SIMPLE.enabled
      ? simpleDecalGeometry(target, settings, frame)
      : projection(target, decal, frame);
  result.applyMatrix(planeToTarget.invert());

  // The decal is cut out of the present pose, which is therefore its rest pose.
  plane.skinJoints = (mesh?.skinJoints ?? []).map(
    ({ name, joint }) =>
      new SkinJoint(name, joint, (joint?.getMatrixInverse() ?? new Matrix4()).multiply(planeToWorld)),
  );
  decal.geometry.copy(result);
  return true;
}

/** Copies only what a decal needs of a geometry, which may be large. */
function copySurface(source: QeltBufferGeometry): QeltBufferGeometry {
  const copy = new QeltBufferGeometry();
  copy.vertices = source.vertices.slice();
  copy.normals = source.normals?.slice() ?? null;
  copy.joints = source.joints?.slice() ?? null;
  copy.jointWeights = source.jointWeights?.slice() ?? null;
  copy.vertexIndices = source.vertexIndices?.slice() ?? null;
  copy.triangulations = source.triangulations;
  return copy;
}

/** Projects the plane's outline onto the nearest part of the surface. Empty until the decals module has loaded. */
export function projection(target: QeltBufferGeometry, decal: Decal, frame: DecalFrame): QeltBufferGeometry {
  const result = new QeltBufferGeometry();
  const module = WebAssemblyModuleDecals.getSync();
  if (module === null) {
    decal.recomputeWhenLoaded();
    return result;
  }
  const outline = calculateEdgePoints(decal.parent.settings).flatMap(({ x, y }) => [x, y]);
  const mesh = module.generateDecal(target, alignToSurface(frame, target), Float32Array.from(outline));
  result.vertices = mesh.positions;
  result.normals = mesh.normals;
  result.uvs.set(UV_TYPE.TEXCOORD0, mesh.uvs);
  result.joints = mesh.joints;
  result.jointWeights = mesh.weights;
  result.createVertexIndices();
  result.computeTangents();
  return result;
}

/** Turns a frame parallel to the nearest triangle, keeping the direction of its width as far as possible. */
function alignToSurface(frame: DecalFrame, { vertices }: QeltBufferGeometry): DecalFrame {
  const nearest = findNearestTriangle(vertices, frame.origin);
  const normal =
    nearest < 0 ? frame.left.clone().cross(frame.up) : getTriangleNormal(readTriangle(vertices, nearest));
  const up = normal.clone().cross(frame.left);
  const left = up.clone().cross(normal);
  return { ...frame, left: left.setLength(frame.left.length()), up: up.setLength(frame.up.length()) };
}

/** Returns the surface of an object as the operators above it have made it. */
export function findGeometry(object: Plugin): TargetSurface | null {
  const bake = (root: Plugin) => root.getBakedBufferGeometries({ ignoreVisibility: true });
  return findTopmostApplicableGeometry(object, bake(object.getRootParent())) ?? toSurface(bake(object)[0]);
}

/** Returns the first geometry in the trees that the object or one of its ancestors has made. */
export function findTopmostApplicableGeometry(
  object: Plugin,
  trees: readonly GeometryBake[],
): TargetSurface | null {
  for (const node of trees) {
    const isMatch = node.vGeometry && object.findParentAndThis((maker) => maker === node.originalLo);
    const surface = isMatch ? toSurface(node) : findTopmostApplicableGeometry(object, node.children);
    if (surface) return surface;
  }
  return null;
}

function toSurface(node: GeometryBake | undefined): TargetSurface | null {
  return node?.vGeometry ? { g: node.vGeometry, m: node.getMatrixWorld(), o: node.originalLo } : null;
}
