import { toRad } from "../../core/math/mathHelpers";
import { clamp, clamp01 } from "../../core/math/scalars";
import { GAMMA } from "../../formats/gltf/constants";
import type { GltfCamera, GltfLight } from "../../formats/gltf/gltfJson";
import type { ExportCameraData } from "../../scene/cameras/exportCameraData";
import type { ExportLightData, ExportSpot } from "../../scene/lights/exportLightData";

/** In radians. glTF wants the inner angle to be the smaller one. */
const MIN_CONE_FALLOFF = 1e-4;

/** What a file has for a display colour. */
export const toLinear = (color: readonly number[]) => color.map((value) => clamp01(value) ** GAMMA);

export function processCamera(camera: ExportCameraData, unitMeters: number): GltfCamera {
  const { name, type, perspectiveSettings: perspective, orthographicSettings: orthographic } = camera;
  const getPlanes = ({ zFar, zNear }: { zFar: number; zNear: number }) => ({
    zfar: zFar * unitMeters,
    znear: zNear * unitMeters,
  });
  return {
    name,
    type,
    extras: { targetDistance: camera.targetDistance * unitMeters },
    ...(perspective && {
      perspective: {
        aspectRatio: perspective.aspectRatio,
        yfov: perspective.yFov,
        ...getPlanes(perspective),
      },
    }),
    ...(orthographic && {
      orthographic: {
        xmag: orthographic.xMag * unitMeters,
        ymag: orthographic.yMag * unitMeters,
        ...getPlanes(orthographic),
      },
    }),
  };
}

/** Intensities, and the sizes of the lights that only the engine knows, stay in its units. */
export function processLight(light: ExportLightData, unitMeters: number): GltfLight {
  const { name, type, intensity, range, spot, rectangle, tube, hemisphere } = light;
  return {
    name,
    type,
    intensity,
    range: range ? range * unitMeters : undefined, // 0 stands for no limit, as a missing range does in glTF
    color: toLinear(light.color.toArray()),
    ...(spot && { spot: getCone(spot) }),
    ...(rectangle && { rectangle }),
    ...(tube && { tube }),
    ...(hemisphere && { hemisphere }),
  };
}

function getCone(spot: ExportSpot): GltfLight["spot"] {
  const outerConeAngle = clamp(toRad(spot.outerConeAngle), MIN_CONE_FALLOFF, Math.PI / 2);
  return {
    innerConeAngle: Math.min(toRad(spot.innerConeAngle), outerConeAngle - MIN_CONE_FALLOFF),
    outerConeAngle,
  };
}
