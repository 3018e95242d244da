/*
 * Maps the client's plain methods to the request fields that their positional arguments fill, and
 * derives the methods' signatures from the same table. The names in a row stand in argument order,
 * so reordering a row changes the signature that callers see. `as const` keeps the literal names
 * and their order, from which `PlainMethods` computes the parameter tuples, while `satisfies`
 * checks the rows against the request types without widening them.
 */
import type { ApiMethod, ParametersOf, RequestOf, ResultOf } from "../qeltApi";

/** The method sends its one argument as the request's data. */
export const WHOLE_REQUEST = "whole request";

/**
 * The literal types of these two constants carry into the rows, so they are checked as field names
 * just like the names written out there.
 */
const OBJECT = "objectNameOrId";
const OBJECTS = "objectNamesOrIds";

/** What the client calls in a way of its own, or not at all. */
type OtherMethod =
  | "importFiles"
  | "moveObjects"
  | "setViewState"
  | "setTextureData"
  | "addEventListener"
  | "removeEventListener"
  | "setUploadImageHandler"
  | "clearUploadImageHandler"
  | "respondImageUpload"
  | "getUploadImageTargets"
  | "applyUploadImageTarget"
  | "shareableProjectConfig";

/** The client's plain methods, each with the request fields that its positional arguments fill. */
export const ARGUMENT_NAMES = {
  isReady: [],
  setExternalUuid: ["externalUuid"],
  getCurrentUser: [],
  getConfigurationOptions: [],
  getConfigurationState: [],
  setConfigurationState: ["state"],
  saveProjectState: [],
  loadProjectState: ["stateIdOrState"],
  getProjectState: ["stateId"],
  importProject: WHOLE_REQUEST,
  clearScene: [],

  getObjects: [OBJECTS],
  getHoveredObjects: [],
  selectObjects: [OBJECTS, "addToSelection"],
  deselectObjects: [OBJECTS],
  getSelectedObjects: [],
  duplicateObjects: [OBJECTS, "keepName", "keepParent", "insertUnderId", "insertBeforeId"],
  removeObjects: [OBJECTS],
  toggleVisibility: [OBJECTS, "visible"],
  getPosition: [OBJECT],
  setPosition: [OBJECT, "position"],
  getRotation: [OBJECT],
  setRotation: [OBJECT, "rotation"],
  getScale: [OBJECT],
  setScale: [OBJECT, "scale"],
  getBooleanEnabled: [OBJECT],
  setBooleanEnabled: [OBJECT, "enabled"],
  getBooleanChildOperation: ["booleanNameOrId", "childNameOrId"],
  setBooleanChildOperation: ["booleanNameOrId", "childNameOrId", "operation"],
  getPrimitives: [OBJECT],
  setPrimitives: [OBJECT, "primitiveSettings"],
  createBox: WHOLE_REQUEST,
  createSphere: WHOLE_REQUEST,
  createCone: WHOLE_REQUEST,
  createCylinder: WHOLE_REQUEST,
  createTorus: WHOLE_REQUEST,
  createTube: WHOLE_REQUEST,
  createPolyhedron: WHOLE_REQUEST,
  createPlane: WHOLE_REQUEST,
  getText3d: [OBJECT],
  setText3d: [OBJECT, "settings"],

  getAllMaterials: [],
  getMaterials: [OBJECT],
  getActiveMaterial: [OBJECT],
  setActiveMaterial: [OBJECT, "materialNameOrId"],
  addOrEditMaterial: [OBJECT, "material", "isActive"],
  removeMaterial: [OBJECT, "materialNameOrId"],
  getTextureData: ["textureId"],
  addTexture: ["image"],
  mapTextures: ["baseTextureId", "topTextureId", "options"],
  mapTextureToColor: ["color", "baseTextureId", "topTextureId", "options"],
  getUploadableMaterials: [],

  getBackgroundSettings: [],
  setBackgroundSettings: WHOLE_REQUEST,
  getRayFromCoordinate: ["x", "y"],
  raycastObject: [OBJECT, "ray"],
  raycastAll: ["deepSelect", "ray"],
  getAnimations: [],
  playAnimation: ["animationName"],
  stopAnimation: ["animationName"],
  setAnimationPlayhead: ["animationName", "percentage"],
  removeAnimations: ["animationNames"],
  setEnvironmentMap: ["environmentMap"],
  rotateEnvironmentMap: ["rotation"],
  getExposure: [],
  setExposure: ["exposure"],
  getFov: [],
  setFov: ["fov"],
  getViewState: [],
  takeScreenshot: ["height"],
  fitToView: [OBJECT],
  enableZoomWheel: ["enable"],
  setControlsEnabled: ["enabled"],
  setXRMode: ["mode"],
  configureGizmo: WHOLE_REQUEST,
  exportFile: ["exportFormat", "options"],

  dispatchEvent: ["eventType", "value"],
  disableInteractions: ["triggers"],
  enableInteractions: ["triggers"],
} as const satisfies {
  /**
   * An API method that is neither in the table nor in `OtherMethod` fails to compile here, and so
   * does a name that isn't a field of the method's request. The order of the names and a field
   * left out of a row go unnoticed.
   */
  [Method in Exclude<ApiMethod, OtherMethod>]: readonly (keyof RequestOf<Method>)[] | typeof WHOLE_REQUEST;
};

type Table = typeof ARGUMENT_NAMES;

/** The types of those fields, as parameters. The last ones can be left out if the request doesn't need them. */
type Positional<Request, Names> = Names extends readonly [infer Name extends keyof Request, ...infer Rest]
  ? object extends Pick<Request, Names[number] & keyof Request>
    ? [Request[Name]?, ...Positional<Request, Rest>]
    : [Request[Name], ...Positional<Request, Rest>]
  : [];

/**
 * If the method's own parameters may be empty, the single request becomes optional too; otherwise
 * the caller has to pass it.
 */
type Whole<Method extends ApiMethod> =
  [] extends ParametersOf<Method> ? [RequestOf<Method>?] : [RequestOf<Method>];

/**
 * A row that is a string selects `Whole`, and a tuple is unrolled name by name. So `setPosition`
 * takes the object and then the position, `getFov` with its empty row takes nothing, and
 * `createBox` takes one request object.
 */
export type PlainMethods = {
  [Method in keyof Table]: (
    ...values: Table[Method] extends string ? Whole<Method> : Positional<RequestOf<Method>, Table[Method]>
  ) => Promise<ResultOf<Method>>;
};
