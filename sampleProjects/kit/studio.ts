import apartment from "@pmndrs/assets/hdri/apartment.exr.js";
import warehouse from "@pmndrs/assets/hdri/warehouse.exr.js";
import { zipSync } from "fflate";
import { base64ToBinaryConvert } from "../../engine/core/files/binary";
import { Vector2, Vector3 } from "../../engine/core/math";
import type { SceneLibrary } from "../../engine/library/sceneLibrary";
import { BackgroundType } from "../../engine/materials/environment/bgOptions";
import { HDRImage } from "../../engine/materials/environment/hdrImage";
import { Camera } from "../../engine/scene/cameras/camera";
import { DirectionalLight } from "../../engine/scene/lights/directionalLight";
import { RadialGradientTexture } from "../../engine/textures/gradients/radialGradientTexture";
import { MAX_CAMERA_DISTANCE } from "../../engine/viewer/controls/cameraConstants";
import { DEGREES, type Point, vector } from "./curves";
import { bakeGroundShadow, collectCorners } from "./groundShadow";
import { aim, rgb, UP } from "./objects";

const ENVIRONMENTS = { apartment, warehouse };
const FIELD_OF_VIEW = 24;

export interface Studio {
  /** The colour around the product. */
  readonly backdrop: string;
  readonly view: View;
  readonly environment?: keyof typeof ENVIRONMENTS;
  /** Scales the environment and the key light. */
  readonly brightness?: number;
  /** The width of the environment image. Polished metal needs 512; without a graphics card, that takes seconds to filter. */
  readonly reflectionDetail?: number;
}

interface View {
  readonly target: Point;
  /** How much is seen from bottom to top at the target. */
  readonly height: number;
  /** In degrees, to the right of the front and above the horizon. */
  readonly azimuth: number;
  readonly elevation: number;
}

function direction(azimuth: number, elevation: number): Vector3 {
  const [around, up] = [azimuth * DEGREES, elevation * DEGREES];
  return new Vector3(Math.sin(around) * Math.cos(up), -Math.cos(around) * Math.cos(up), Math.sin(up));
}

/** Orbits freely, but stays above the ground and near the product, which keeps its place. */
export function createCamera({ target, height, azimuth, elevation }: View): Camera {
  const distance = height / 2 / Math.tan((FIELD_OF_VIEW / 2) * DEGREES);
  const camera = new Camera();
  camera.setView(
    direction(azimuth, elevation).multiplyScalar(distance).add(vector(target)),
    vector(target),
    UP,
  );
  camera.setPerspectiveFOVInput(String(FIELD_OF_VIEW));
  camera.setAspect(1.1);
  const limits = camera.settingsPreviewControls;
  limits.enabled = true;
  Object.assign(limits.orbitLimits, {
    leftLimit: 180,
    rightLimit: 180,
    upLimit: 75 - elevation,
    downLimit: elevation + 2,
  });
  Object.assign(limits.dollyLimits, {
    inLimit: 0.6,
    outLimit: (0.6 * distance) / (MAX_CAMERA_DISTANCE - distance),
  });
  limits.panLimits.enabled = true; // a panned product has no way back
  return camera;
}

export function createEnvironment(name: keyof typeof ENVIRONMENTS, width: number): HDRImage {
  // With a fixed date, projects that use the same environment name it by the same hash.
  const archive = zipSync(
    { [`${name}.exr`]: base64ToBinaryConvert(ENVIRONMENTS[name]) },
    { level: 0, mtime: "2026-01-01" },
  );
  const image = new HDRImage(new Blob([archive as BlobPart]), name, null, width);
  image.filters.saturation = 0.5;
  return image;
}

/** Gives the finished objects their backdrop, light and shadow. */
export function lightScene(library: SceneLibrary, studio: Studio): void {
  const { backdrop, view, environment = "warehouse", brightness = 1, reflectionDetail = 256 } = studio;
  const { background, twoRendererSettings: effects } = library.rendererSettings;
  const corners = collectCorners(library.getAll());
  const size = 1.3 * view.height;
  const toKey = direction(view.azimuth - 50, 52);

  const shade = (lightness: number) => rgb(backdrop).multiplyScalar(lightness);
  const gradient = new RadialGradientTexture([
    { color: shade(1.08), position: new Vector2(0.47, 0.48) },
    { color: shade(0.94), position: new Vector2(1.1, 0.8) },
  ]);
  library.textures.add(gradient);
  background.type = BackgroundType.IMAGE;
  background.imageOptions.image = gradient;
  background.backgroundColorInput = backdrop;

  const { hdrOptions } = background;
  hdrOptions.hdrImage = createEnvironment(environment, reflectionDetail);
  hdrOptions.name = environment;
  hdrOptions.intensityInput = String(Math.round(78 * brightness));
  hdrOptions.rotationInput = String(view.azimuth);
  hdrOptions.shadowIntensitySingle = 0;

  const key = aim(
    new DirectionalLight(undefined, "Key light"),
    toKey.clone().multiplyScalar(size).add(vector(view.target)),
    vector(view.target),
  );
  Object.assign(key.settings, {
    intensityInput: String(Math.round(38 * brightness)),
    angleDegrees: 12,
    color: rgb("#fff8f0"),
  });
  Object.assign(key.settings.shadow, {
    casting: true,
    extent: new Vector3(0.7 * size, 0.7 * size, 2 * size),
  });
  library.add(key);

  Object.assign(effects.pcssSettings, { enabled: true, searchRadius: Math.ceil(size / 20) });
  Object.assign(effects.ssaoSettings, { enabled: true, radius: size / 24, intensity: 0.6 });
  effects.ssrSettings.enabled = false;

  const lightmapTexture = bakeGroundShadow(corners, 2 * size, toKey);
  library.textures.add(lightmapTexture);
  library.setAndEnableGroundPlane({
    enabled: true,
    lightmapTexture,
    settings: { ...library.getGroundPlaneSettings(), size: 2 * size, color: shade(0.5), baked: true },
  });
}
