import { toRad } from "../../core/math/mathHelpers";
import { clamp } from "../../core/math/scalars";
import type { GltfCamera, GltfLight } from "../../formats/gltf/gltfJson";
import type { ExportCameraData } from "../../scene/cameras/exportCameraData";
import type { ExportLightData, ExportSpot } from "../../scene/lights/exportLightData";

/** In radians. glTF wants the inner angle to be the smaller one. */
const MIN_CONE_FALLOFF = 1e-4;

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

/** Intensities and sizes stay in the engine's units. */
export function processLight(light: ExportLightData): GltfLight {
  const { name, type, intensity, range, spot, rectangle, tube, hemisphere } = light;
  return {
    name,
    type,
    intensity,
    range: range || undefined, // 0 stands for no limit, as a missing range does in glTF
    color: light.color.toArray(),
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
