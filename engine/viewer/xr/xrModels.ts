/*
 * Loads the models, message planes and sound that accompany an XR session, and reshapes some of
 * them for their use there. A file is fetched, imported, passed through an optional preparation
 * step and then stored in the field of `XRModels` that its key names. Failures end as null fields
 * or console warnings instead of rejections, so users of these fields have to expect null at any
 * time. The models are loaded once per instance, whereas the messages and the sound are built on
 * each call.
 */
import { Matrix4, Quaternion, Vector3 } from "../../core/math";
import { AppContext } from "../../core/settings/appContext";
import { GltfImporter } from "../../import/gltf/gltfImporter";
import { MaterialFlatColor } from "../../materials/materialFlatColor";
import { MaterialPBR } from "../../materials/materialPbr";
import { showImage } from "../../materials/showImage";
import { PrimitiveSquarePlane } from "../../objects/primitives/primitiveSquarePlane";
import { SquarePlaneSettings } from "../../objects/primitives/squarePlaneSettings";
import { BufferObject } from "../../scene/meshes/bufferObject";
import type { Plugin } from "../../scene/plugin/plugin";
import { WrapMode } from "../../textures/settings/textureConfig";
import { Sound } from "../../textures/sound";
import { SVGTexture } from "../../textures/svg/svgTexture";
import { XR_LASER_SETTINGS } from "./xrRecords";

/**
 * `keyof` leaves out private members and the pattern drops the load methods, so just the asset
 * fields remain as keys.
 */
type Asset = Exclude<keyof XRModels, `load${string}`>;

const LASER_PIECES = ["Start", "Mid", "End"];
/**
 * Minus 18 degrees, in radians.
 */
const MESSAGE_TILT = -0.1 * Math.PI;

/** Resolves with null when the file can't be had. */
async function fetchAsset(path: string): Promise<Blob | null> {
  // A network failure becomes null here and is then treated like any status other than 200.
  const response = await fetch(AppContext.conf.assetsPath + path).catch(() => null);
  return response?.status === 200 ? response.blob() : null;
}

async function loadModel(name: string): Promise<Plugin | null> {
  const file = await fetchAsset(`/models/${name}.glb`);
  if (!file) return null;
  console.log(`loaded model: /${name}.glb`);
  const { objects } = await new GltfImporter().importFile([], { file, name, extension: "glb" });
  return objects[0] ?? null;
}

async function loadStartupSound(): Promise<Sound | null> {
  const file = await fetchAsset("/xr_sound_startup.mp3");
  if (file) console.log("loaded startup sound");
  return file && new Sound("webxr_startup_sound", file);
}

/** So that each button can glow by itself. */
function unshareMaterials(model: Plugin): Plugin {
  for (const node of model.getChildrenAndThisRecursive()) {
    const material = node.getActiveMaterial();
    if (material) node.setActiveMaterial(null, material.clone());
  }
  return model;
}

/**
 * Swaps PBR materials for flat ones with the same base colour and opacity. Other materials stay as
 * they are.
 */
function makeUnlit(model: Plugin): Plugin {
  for (const node of model.getChildrenAndThisRecursive()) {
    const material = node.getActiveMaterial();
    if (material instanceof MaterialPBR)
      node.setActiveMaterial(null, new MaterialFlatColor(material.baseColor.clone(), material.opacity));
  }
  return model;
}

/** The pieces stand upright in the file. Afterwards their geometry runs along -z, in millimetres. */
function takeLaserPieces(model: Plugin): BufferObject[] | null {
  // The result follows the order of `LASER_PIECES`, whatever the order of the children in the
  // file.
  const pieces = LASER_PIECES.map((name) => model.children.find((child) => child.getName() === name));
  // A piece that wasn't found is undefined and fails this check too, so the laser is either
  // complete or null.
  if (!pieces.every((piece) => piece instanceof BufferObject)) return null;
  for (const piece of pieces) {
    piece.unlinkGeometry();
    // The piece's own matrix applies first. The half turn about x then sends (0, 0, 1) to (0, 0,
    // -1).
    piece.geometry.applyMatrix(new Matrix4().makeRotationX(Math.PI).multiply(piece.getMatrix()));
    piece.getActiveMaterial()?.opacityExp.setCachedValue(XR_LASER_SETTINGS.opacityMultiplier);
  }
  return pieces;
}

/** A plane that shows an SVG label, tilted back, with one millimetre for each unit of the drawing. */
export async function createXRMessagePlane(svg: string): Promise<Plugin> {
  const texture = new SVGTexture(new Blob([svg], { type: "image/svg+xml" }), "webxr message");
  await texture.load();
  // The size is read after the load. A drawing of 300 by 100 units gives a plane 300 mm wide and
  // 100 mm deep.
  const { width, height: depth } = texture.getOriginalSize();
  const settings = Object.assign(new SquarePlaneSettings(), { width, depth, roundnessRadius: 0 });
  const plane = new PrimitiveSquarePlane(settings, "webxr message");
  const material = Object.assign(new MaterialPBR(), { reflectivityValue: 0, doubleSided: true });
  material.baseColor = new Vector3(1, 1, 1);
  material.roughnessValueExp.cachedValue = 1;
  showImage(material, texture, WrapMode.CLAMP);
  plane.setActiveMaterial(null, material);
  plane.setQuaternion(new Quaternion().setFromAxisAngle(new Vector3(1, 0, 0), MESSAGE_TILT));
  return plane;
}

/** What a session shows and plays besides the scene, in millimetres. Each is null until it has loaded, or if it can't. */
export class XRModels {
  controllerLeft: Plugin | null = null;
  controllerRight: Plugin | null = null;
  /** A left hand; the right one is its mirror image. */
  hand: Plugin | null = null;
  targetFloor: Plugin | null = null;
  targetIntersection: Plugin | null = null;
  targetIntersectionPressed: Plugin | null = null;
  laserPieces: BufferObject[] | null = null;
  messageAim: Plugin | null = null;
  messagePlace: Plugin | null = null;
  startupSound: Sound | null = null;
  private loading: Promise<unknown> | undefined;

  /** Only the first call fetches. */
  loadXRModels(): Promise<unknown> {
    // A model that is null skips `prepare` and is stored as null.
    const load = (key: Asset, name: string, prepare: (model: Plugin) => unknown = (model) => model) =>
      this.fill(
        key,
        loadModel(name).then((model) => model && prepare(model)),
      );
    // Later calls get this same promise, even while the first load is still running. It doesn't
    // reject, because `fill` handles the failure of each asset, so one broken model doesn't keep
    // the others from being waited for.
    this.loading ??= Promise.all([
      load("controllerLeft", "xr_controller_left", unshareMaterials),
      load("controllerRight", "xr_controller_right", unshareMaterials),
      load("hand", "xr_hand_left"),
      load("targetFloor", "xr_target_floor"),
      load("targetIntersection", "xr_intersection_default", makeUnlit),
      load("targetIntersectionPressed", "xr_intersection_active", makeUnlit),
      load("laserPieces", "xr_laser", takeLaserPieces),
    ]);
    return this.loading;
  }

  /** The labels are SVG markup. */
  loadMessagesAndSound(aimLabel: string, placeLabel: string): void {
    // Nothing is returned to wait for: the three fields fill in independently, in whatever order
    // they finish.
    this.fill("messageAim", createXRMessagePlane(aimLabel));
    this.fill("messagePlace", createXRMessagePlane(placeLabel));
    this.fill("startupSound", loadStartupSound());
  }

  /**
   * Stores the asset under its key once it is ready. After a rejection the field keeps the value
   * it had, and the returned promise still resolves.
   */
  private fill(key: Asset, loading: Promise<unknown>): Promise<unknown> {
    return loading.then(
      (asset) => Object.assign(this, { [key]: asset }),
      (error) => console.warn(`The XR asset "${key}" could not be built`, error),
    );
  }
}
