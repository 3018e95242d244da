// Enumerations that several folders share. Their values are stored in projects and settings.

/** Whether the viewer keeps its view when a scene is loaded, or adopts that of the attached camera. */
export const ViewCameraType = {
  DEFAULT: "default",
  ATTACHED: "attached",
} as const;
export type ViewCameraType = (typeof ViewCameraType)[keyof typeof ViewCameraType];

/** Colour notation of the in-scene colour fields. */
export const ColorMode = {
  HEX: "HEX",
  RGB: "RGB",
} as const;
export type ColorMode = (typeof ColorMode)[keyof typeof ColorMode];

/** How an image fills its frame. */
export const OBJECT_FIT = {
  COVER: "cover",
  CONTAIN: "contain",
  FILL: "fill",
} as const;
export type OBJECT_FIT = (typeof OBJECT_FIT)[keyof typeof OBJECT_FIT];

/**
 * The role of a settings object: its owner's live object, a copy returned by a getter, or a mere carrier of
 * values into another object.
 */
export const SettingsType = {
  SET__DATA_TRANSFER: "SET__DATA_TRANSFER",
  GET__DATA_TRANSFER: "GET__DATA_TRANSFER",
  DEFAULT: "DEFAULT",
} as const;
export type SettingsType = (typeof SettingsType)[keyof typeof SettingsType];

/** Where a device can show AR. */
export const ARPlatform = {
  ANDROID: "android",
  IOS_AR_SUPPORTED: "ios",
  IOS_AR_NOT_SUPPORTED: "ios_ar_not_supported",
  NONE: "none",
} as const;
export type ARPlatform = (typeof ARPlatform)[keyof typeof ARPlatform];

/** Image filters that preview one channel of a texture slot. */
export const TexturePreviewFilterId = {
  NONE: "none",
  BASE_COLOR: "baseColor",
  EMISSION: "emission",
  LIGHT_MAP: "lightmap",
  REFLECTIVITY: "reflectivity",
  THINFILM: "thinfilm",
  OPACITY: "opacity",
  FLIP_G: "flipG",
  CHANNEL_R: "channelR",
  CHANNEL_G: "channelG",
  CHANNEL_B: "channelB",
} as const;
export type TexturePreviewFilterId = (typeof TexturePreviewFilterId)[keyof typeof TexturePreviewFilterId];

/** Where a reported problem arose. */
export const ErrorReportCategory = {
  SAVE: "save",
  DOMEVENT: "dom_event",
  GOOGLE_FONTS: "google_fonts",
  LOAD: "load",
  IMPORT: "import",
  FETCH: "fetch",
} as const;
export type ErrorReportCategory = (typeof ErrorReportCategory)[keyof typeof ErrorReportCategory];

/** How a problem is reported. */
export const ErrorReportType = {
  MESSAGE: "captureMessage",
  BREADCRUMB: "captureBreadcrumb",
  EXCEPTION: "captureException",
} as const;
export type ErrorReportType = (typeof ErrorReportType)[keyof typeof ErrorReportType];

/** File formats as export choices name them. */
export const ExportFormats = {
  OBJ: "OBJ",
  GLTF: "glTF",
  GLB: "glB",
  DAE: "DAE",
  USDZ: "USDZ",
  FBX: "FBX",
  STL: "STL",
  QELT3: "Orbiden",
  SPLAT: "SPLAT",
  PLY: "PLY",
} as const;
export type ExportFormats = (typeof ExportFormats)[keyof typeof ExportFormats];

/** Length units of import and export settings. */
export const ExportUnit = {
  MM: "Millimeters",
  CM: "Centimeters",
  DM: "Decimeters",
  M: "Meters",
  KM: "Kilometers",
  THOU: "Thou",
  INCH: "Inches",
  FOOT: "Feet",
  YARD: "Yards",
  MILE: "Miles",
} as const;
export type ExportUnit = (typeof ExportUnit)[keyof typeof ExportUnit];

/** The corner of the canvas in which the AR or XR button sits. */
export const Alignment = {
  TOP_LEFT: "top_left",
  TOP_RIGHT: "top_right",
  BOTTOM_RIGHT: "bottom_right",
} as const;
export type Alignment = (typeof Alignment)[keyof typeof Alignment];
