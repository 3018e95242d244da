import { type Box3, type Matrix4, Vector3, Vector4 } from "../../core/math";
import type { RenderShadowsDirectionalLight } from "../scene/lights/renderDirectionalLight";
import { type FrustumBounds, UNIT_CUBE } from "./frustumBounds";

/** A flat scene that faces the light still needs a volume. */
const MIN_HALF_EXTENT = 1e-3;

type Axes = readonly [right: Vector3, up: Vector3, forward: Vector3];

/**
 * Fits an orthographic shadow along three orthonormal axes: sideways to what is in view, in depth to all that may cast
 * a shadow. Writes its view-projection matrix and returns its depth.
 */
export function calcOrthoShadowVolume(axes: Axes, bounds: FrustumBounds, viewProj: Matrix4): number {
  const x = fitRow(axes[0], bounds.viewBox);
  const y = fitRow(axes[1], bounds.viewBox);
  const z = fitRow(axes[2], bounds.sceneBox);
  viewProj.set(x.x, x.y, x.z, x.w, y.x, y.y, y.z, y.w, z.x, z.y, z.z, z.w, 0, 0, 0, 1);
  return 2 / Math.hypot(z.x, z.y, z.z);
}

/** The matrix row that maps a box's extent along an axis to -1..1. */
function fitRow(axis: Vector3, box: Box3): Vector4 {
  if (box.isEmpty()) box = UNIT_CUBE;
  const size = box.getSize(new Vector3()).multiply(axis);
  const halfExtent = (Math.abs(size.x) + Math.abs(size.y) + Math.abs(size.z)) / 2;
  const middle = box.getCenter(new Vector3()).dot(axis);
  return new Vector4(axis.x, axis.y, axis.z, -middle).divideScalar(Math.max(halfExtent, MIN_HALF_EXTENT));
}

export function updateDirectionalLightFrustum(
  lights: readonly RenderShadowsDirectionalLight[],
  bounds: FrustumBounds,
): void {
  for (const light of lights) {
    const axes: Axes = [new Vector3(), new Vector3(), new Vector3()];
    light.sourceShadowViewProjMatrix.extractBasis(...axes);
    light.shadowDistance = calcOrthoShadowVolume(axes, bounds, light.finalShadowViewProjMatrix);
  }
}
