/*
 * Finds which Gaussian splat of a cloud lies under the pointer, or whether the cloud is hit at
 * all, by projecting splat centres on the CPU. A point hit searches without a sample limit and
 * returns a selection, left empty on a miss. An object hit needs only a yes or no, so it checks
 * the projected bounding box first and then a limited sample. Both rest on one search that keeps
 * the centre closest on screen.
 */
import { constants } from "../../core/constants";
import { Box2, Box3, Vector2, Vector3 } from "../../core/math";
import { sceneObjects } from "../../core/model/sceneObjects";
import type { Plugin } from "../../scene/plugin/plugin";
import type { DrawnSplats } from "../../scene/renderTasks";
import { Selection } from "../../scene/selection/selection";
import type { Pointer } from "./hitQuery";

// Splats aren't drawn into the index textures; their centres are projected here.

export type SplatCloud = Plugin & { getSplatData(): DrawnSplats | null };

const MAX_SAMPLES = 5000;

export function isSplatCloud(object: Plugin | null | undefined): object is SplatCloud {
  return object?.type === sceneObjects.GAUSSIAN_SPLAT;
}

export function hitSplatPoints(cloud: SplatCloud, pointer: Pointer): Selection {
  const hit = new Selection();
  const nearest = findNearestSplat(cloud, pointer, Infinity);
  if (nearest < 0) return hit;
  hit.object = cloud;
  hit.addSplatPoint(nearest);
  return hit;
}

export function hitSplatObject(cloud: SplatCloud, pointer: Pointer): boolean {
  const { x, y, viewport } = pointer;
  const box = cloud.getBBox(new Box3(), cloud.getMatrix());
  if (box.isEmpty()) return false;
  const { min, max } = box;
  // The three low bits of the index choose the side on each axis: 5 is binary 101, so it gives max
  // x, min y and max z.
  const corners = Array.from(
    { length: 8 },
    (_, i) => new Vector3((i & 1 ? max : min).x, (i & 2 ? max : min).y, (i & 4 ? max : min).z),
  );
  const inFront = viewport.camera.projectTo2D(viewport, corners).filter((corner) => corner.z > 0);
  const outline = new Box2().setFromPoints(inFront.map((corner) => new Vector2(corner.x, corner.y)));
  return outline.containsPoint(new Vector2(x, y)) && findNearestSplat(cloud, pointer, MAX_SAMPLES) >= 0;
}

/** Of evenly spread samples, the one in front of the camera and nearest to the pointer; -1 if none is within the snap distance. */
function findNearestSplat(cloud: SplatCloud, { x, y, viewport }: Pointer, maxSamples: number): number {
  const data = cloud.getSplatData();
  if (!data) return -1;
  const count = Math.min(data.numSplats, maxSamples);
  // With 20,000 splats and 5,000 samples the stride is 4; without a limit it is 1. An empty cloud
  // makes it NaN, so the loop never starts and -1 comes back.
  const stride = Math.floor(data.numSplats / count);
  // `projectTo2D` would allocate two vectors for each of millions of splats.
  const toView = viewport.camera.getViewMatrix().clone().multiply(cloud.getMatrix());
  const projection = viewport.camera.getProjectionMatrix();
  const { x: width, y: height } = viewport.getResolution();
  const point = new Vector3();
  let nearest = -1;
  let nearestSquared = constants.SELECTOR.SNAP_DISTANCE ** 2;
  for (let splat = 0; splat < count * stride; splat += stride) {
    // The sign of z is tested in view space, where the camera looks along negative z, before the
    // projection overwrites the point.
    if (point.fromArray(data.positions, 3 * splat).applyMatrix4(toView).z >= 0) continue;
    point.applyMatrix4(projection);
    const squared = ((0.5 * point.x + 0.5) * width - x) ** 2 + ((0.5 * point.y + 0.5) * height - y) ** 2;
    if (squared < nearestSquared) [nearest, nearestSquared] = [splat, squared];
  }
  return nearest;
}
