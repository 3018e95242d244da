/*
 * Gives each API method a check for the data of its request. Small checks for targets, vectors,
 * materials, images and the gizmo come first, because the tables below use them as soon as the
 * module loads. The open requests and the account requests are separate tables that
 * `REQUEST_CHECKS` joins; its type makes the compiler refuse a method without an entry. A check
 * returns no result: it throws at the first mismatch and otherwise leaves the data as it is,
 * unknown fields included.
 */
import { isRecord } from "../../../shared/qelt3/ids";
import { TEXT_ALIGN, TEXT_HEIGHT } from "../../core/settings/fontSettings";
import { QeltImportType } from "../../loading/load/importType";
import { AlphaMode } from "../../materials/materialEnums";
import { WrapMode } from "../../textures/settings/textureConfig";
import { SLOT_PARTS } from "../json/materialJsonSerializer";
import type { ApiMethod } from "../qeltApi";
import {
  anything,
  arrayOf,
  blob,
  boolean,
  type Check,
  callback,
  each,
  either,
  imageSide,
  is,
  number,
  object,
  oneOf,
  oneOrMany,
  optional,
  partial,
  string,
  vector,
} from "./checks";
import { projectStates, sceneConfiguration } from "./configurationChecks";

/**
 * A plain test for `either`, which needs a boolean to choose its branch; the check `string` would
 * throw instead.
 */
const isString = (value: unknown) => typeof value === "string";
/**
 * `instanceof` goes by the window's own classes. A Blob that arrives through postMessage is
 * created anew in the receiving window, so it still matches.
 */
const isBlob = (value: unknown) => value instanceof Blob;

/** For operations that take none. What comes all the same is ignored. */
const noData = anything;

/**
 * The constant's name is also the field's name: the shorthand `{ objectNameOrId }` below sets
 * both, so renaming it would change what requests must send.
 */
const objectNameOrId = string;
/**
 * One string or an array of them. An empty array passes, and a wrong entry is reported with its
 * index, such as `[1]`.
 */
const objectNamesOrIds = oneOrMany(string);
const forObject = object({ objectNameOrId });
const forMaterial = object({ objectNameOrId, materialNameOrId: string });
/**
 * Kept as plain fields, not a finished check, so that `setBooleanChildOperation` can spread them
 * beside its `operation`.
 */
const forOperand = each("booleanNameOrId childNameOrId", string);
const forAnimation = object({ animationName: string });
/**
 * Only the event's type is required. A callback that is null counts as absent; another value that
 * isn't a function throws.
 */
const listener = object({ eventType: string }, { callback });
const triggers = object({ triggers: arrayOf(string) });
/**
 * Spread into the optional fields of `duplicateObjects` and `moveObjects`, so a request may give
 * both ids, one or none.
 */
const place = each("insertUnderId insertBeforeId", string);
/**
 * Requests take the ray itself as optional, but one that is given needs both vectors in full.
 */
const ray = object(each("start direction", vector));
/**
 * The three angles are required, the order isn't. Its letters must be capitals: "xyz" throws.
 */
const rotation = object(each("x y z", number), { order: oneOf(["XYZ", "XZY", "YXZ", "YZX", "ZXY", "ZYX"]) });
/** Its fields depend on the kind of primitive, and are checked against the stored ones. */
const primitiveSettings = partial({});
/**
 * The data may be absent as a whole or field by field, so `createBox` works with nothing at all. A
 * position that is given needs its x, y and z.
 */
const creation = optional(
  partial({ name: string, position: vector, rotation, scale: vector, primitiveSettings }),
);

/**
 * The allowed alignments and heights are read from the font settings, so a value added there is
 * accepted here without a change.
 */
const text3d = partial({
  ...each("text fontFamily weight", string),
  ...each("fontSize distanceX distanceY curveSegments amount contourOffset", number),
  textAlign: oneOf(Object.values(TEXT_ALIGN)),
  textHeight: oneOf(Object.values(TEXT_HEIGHT)),
});

/**
 * Used in two strengths: the `mapping` of a texture goes through `object` and needs all five
 * numbers, while a material's `globalMapping` goes through `partial` and takes any of them.
 */
const mapping = each("repeatX repeatY offsetX offsetY rotation", number);
const textureConfig = partial({
  ...each("id name", string),
  wrapping: oneOf(Object.values(WrapMode)),
  mapping: object(mapping),
  filters: partial({ ...each("hue saturation brightness contrast", number), invert: boolean }),
});
/**
 * What the textured parts of a material share. As a plain record it can be spread and widened, for
 * instance by a colour or an alpha mode.
 */
const slot = { textureConfig, value: number };
/**
 * The order of the spreads matters, since a later key replaces an earlier one: should `SLOT_PARTS`
 * name `baseColor`, `emission` or `opacity`, the wider checks that follow it win over the plain
 * slot.
 */
const material = partial({
  ...each("id name", string),
  ...Object.fromEntries(SLOT_PARTS.map(({ part }) => [part, partial(slot)])),
  ...each("baseColor emission", partial({ ...slot, color: vector })),
  opacity: partial({ ...slot, alphaMode: oneOf(Object.values(AlphaMode)), alphaCutoff: number }),
  doubleSided: boolean,
  clearcoat: partial({ ...each("amount reflectivity roughness", number), color: vector }),
  refraction: partial({ ...each("amount IOR absorptionDepth", number), absorptionColor: vector }),
  subsurface: partial({ ...each("amount radius", number), color: vector }),
  baked: partial(each("ambientOcclusion lightmap", partial(slot))),
  globalMapping: partial(mapping),
});

/**
 * `isView` also lets typed arrays and a DataView through, so the `data` of a canvas's ImageData
 * passes without being unwrapped.
 */
const pixels = is("an ArrayBuffer", (value) => value instanceof ArrayBuffer || ArrayBuffer.isView(value));
/**
 * A Blob passes as it is. Raw pixels need their size beside them, since the buffer alone doesn't
 * tell it: 16 bytes could be 4 × 1 or 2 × 2 pixels of four bytes.
 */
const image = either(isBlob, anything, object({ image: pixels, ...each("width height", imageSide) }));
/**
 * Any finite number will do, so `left` and `top` may be negative or fractional. Only the
 * `resolution` of `mapTextureToColor` is held to whole sides.
 */
const placement = each("width height left top", number);

/**
 * Both ends are excluded: a perspective projection rests on the tangent of half the angle, which
 * is 0 at 0 and has no finite value at 180. NaN fails both comparisons.
 */
const fov = is(
  "an angle between 0 and 180",
  (value) => typeof value === "number" && value > 0 && value < 180,
);
/**
 * Bare hex digits have their own pattern because CSS wants a leading "#": "ff8800" passes by the
 * pattern, "#ff8800" and "red" by `CSS.supports`.
 */
const color = is(
  "a color",
  (value) => typeof value === "string" && (/^[\da-f]{6}$/i.test(value) || CSS.supports("color", value)),
);

/**
 * One boolean speaks for the whole group, an object for single axes: `true` and `{ x: true }` both
 * pass, while `{ x: 1 }` fails at its `x`.
 */
const handleGroup = either(isRecord, partial(each("x y z", boolean)), boolean);
/**
 * `center` takes just a boolean, unlike the other handles, which can be split by axis. The inner
 * `enabled` belongs to snapping, the outer one to the gizmo.
 */
const gizmo = partial({
  ...each("enabled advancedMode localSpace", boolean),
  handles: partial({
    ...each("translate rotate scale translatePlane scalePlane", handleGroup),
    center: boolean,
  }),
  snap: partial({
    ...each("enabled grid angle toFace toEnd toMid toEdge", boolean),
    ...each("gridResolution angleParam", number),
  }),
});

/** Requests of any page, since any page can frame a published project. */
const OPEN_REQUESTS = {
  isReady: noData,
  setExternalUuid: object({ externalUuid: string }),
  importFiles: object(
    {
      files: either(
        (value) => value instanceof FileList,
        anything,
        oneOrMany(either(isBlob, anything, string)),
      ),
    },
    { importType: oneOf(Object.values(QeltImportType)) },
  ),
  importProject: string,
  clearScene: noData,

  getConfigurationOptions: noData,
  getConfigurationState: noData,
  setConfigurationState: object({ state: projectStates }),
  shareableProjectConfig: noData,
  loadProjectState: object({ stateIdOrState: either(isString, anything, sceneConfiguration) }),
  getProjectState: optional(partial({ stateId: string })),

  addEventListener: listener,
  removeEventListener: listener,
  dispatchEvent: object({ eventType: string }),
  disableInteractions: triggers,
  enableInteractions: triggers,

  getObjects: optional(partial({ objectNamesOrIds })),
  getHoveredObjects: noData,
  getSelectedObjects: noData,
  selectObjects: object({ objectNamesOrIds }, { addToSelection: boolean }),
  deselectObjects: optional(partial({ objectNamesOrIds })),
  duplicateObjects: object({ objectNamesOrIds }, { ...place, ...each("keepName keepParent", boolean) }),
  moveObjects: object({ objectNamesOrIds }, { ...place, keepGlobalPosition: boolean }),
  removeObjects: object({ objectNamesOrIds }),
  toggleVisibility: object({ objectNamesOrIds: arrayOf(string) }, { visible: boolean }),

  getPosition: forObject,
  setPosition: object({ objectNameOrId, position: vector }),
  getRotation: forObject,
  setRotation: object({ objectNameOrId, rotation }),
  getScale: forObject,
  setScale: object({ objectNameOrId, scale: vector }),

  getBooleanEnabled: forObject,
  setBooleanEnabled: object({ objectNameOrId, enabled: boolean }),
  getBooleanChildOperation: object(forOperand),
  setBooleanChildOperation: object({ ...forOperand, operation: string }),

  getPrimitives: forObject,
  setPrimitives: object({ objectNameOrId, primitiveSettings }),
  createBox: creation,
  createSphere: creation,
  createCone: creation,
  createCylinder: creation,
  createTorus: creation,
  createTube: creation,
  createPolyhedron: creation,
  createPlane: creation,
  getText3d: forObject,
  setText3d: object({ objectNameOrId, settings: text3d }),

  getAllMaterials: noData,
  getMaterials: forObject,
  getActiveMaterial: forObject,
  setActiveMaterial: forMaterial,
  removeMaterial: forMaterial,
  addOrEditMaterial: object({ material }, { objectNameOrId, isActive: boolean }),

  getTextureData: object({ textureId: string }),
  setTextureData: object({ textureId: string, image }),
  addTexture: object({ image }),
  mapTextures: object(each("baseTextureId topTextureId", string), { options: partial(placement) }),
  mapTextureToColor: object(
    { color: vector, topTextureId: string },
    { baseTextureId: string, options: partial({ ...placement, resolution: imageSide }) },
  ),

  getUploadImageTargets: noData,
  getUploadableMaterials: noData,
  applyUploadImageTarget: object({ targetId: string, image: blob }, { name: string }),
  setUploadImageHandler: optional(partial({ handler: callback })),
  clearUploadImageHandler: noData,
  respondImageUpload: optional(
    either((value) => isRecord(value) && !isBlob(value), object({ blob, name: string }), blob),
  ),

  getRayFromCoordinate: object(each("x y", number)),
  raycastObject: object({ objectNameOrId }, { ray }),
  raycastAll: optional(partial({ deepSelect: boolean, ray })),

  getAnimations: noData,
  playAnimation: forAnimation,
  stopAnimation: forAnimation,
  setAnimationPlayhead: object({ animationName: string, percentage: number }),
  removeAnimations: object({ animationNames: oneOrMany(string) }),

  setEnvironmentMap: object({ environmentMap: string }),
  rotateEnvironmentMap: object({ rotation: number }),
  getExposure: noData,
  setExposure: object({ exposure: number }),
  getBackgroundSettings: noData,
  setBackgroundSettings: partial({ ...each("groundPlane background", boolean), backgroundColor: color }),

  getFov: noData,
  setFov: object({ fov }),
  getViewState: noData,
  setViewState: object({ viewState: object(each("position target upVector", vector)) }),
  fitToView: optional(partial({ objectNameOrId, preventAnimation: boolean })),
  enableZoomWheel: object({ enable: boolean }),
  setControlsEnabled: object({ enabled: boolean }),
  setXRMode: partial({}),
  configureGizmo: optional(gizmo),

  takeScreenshot: optional(partial({ height: imageSide })),
  exportFile: object(
    { exportFormat: string },
    {
      options: partial({
        ...each("applyParentMatrix exportOnlyUsedUVs", boolean),
        fbx: oneOf(["ASCII", "Binary"]),
      }),
    },
  ),
};

/** Requests that read the visitor's account or act in its name. A frame serves them only to pages that it can trust. */
export const ACCOUNT_REQUESTS = {
  getCurrentUser: noData,
  saveProjectState: noData,
};

/** The form of each request's data. */
export const REQUEST_CHECKS: Readonly<Record<ApiMethod, Check>> = { ...OPEN_REQUESTS, ...ACCOUNT_REQUESTS };
