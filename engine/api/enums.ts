/**
 * Holds the fixed values that records and requests are made of, as constant objects in place of
 * TypeScript enums. `ValueOf` turns such an object's type into the union of its values, and most
 * objects export that union under their own name, so one import serves as both value and type.
 * This depends on `as const`: without it the values would widen to `string` and the union would
 * accept any text.
 */
type ValueOf<Enum> = Enum[keyof Enum];

// Values of the schema's enumeration types

export const NodeCategory = {
  ENVIRONMENT: "environment",
  CAMERA: "camera",
  MODEL: "model",
  LIGHT: "light",
  MATERIAL: "material",
  TEXTURE: "texture",
  USER_INTERFACE: "user_interface",
  ANIMATION: "animation",
  INTERACTION: "interaction",
  INTERACTION_GROUP: "interaction_group",
  INTERACTION_DEPRECATED: "interactions",
  SELECTION: "selection",
  TRANSFORMATION_STATE: "transformation_state",
  GEOMETRY_UV1_DATA: "geometry_uv1_data",
  SOUND: "sound",
  EVENT_API: "event_api",
  VARIABLE: "variable",
  DATASET: "dataset",
} as const;
/**
 * Inside `typeof` the name means the constant above, elsewhere in a type position this union. A
 * plain literal such as `"camera"` is therefore accepted as well as `NodeCategory.CAMERA`.
 */
export type NodeCategory = ValueOf<typeof NodeCategory>;

/**
 * These values are upper case, unlike the `Access` and `NodeStatus` values, and string comparison
 * respects case: `"PRIVATE"` here does not equal their `"private"`.
 */
export const QueryScope = {
  PUBLIC: "PUBLIC",
  PRIVATE: "PRIVATE",
  ADMIN: "ADMIN",
  SHARED_PUBLIC: "SHARED_PUBLIC",
} as const;
export type QueryScope = ValueOf<typeof QueryScope>;

/** Workspace roles. Those without a year are the earlier generation, which stays valid. */
export const MemberPermission = {
  VIEW: "view",
  EDIT: "edit",
  COLLABORATE: "collaborate",
  MANAGE: "manage",
  COLLABORATE_2024: "collaborate_2024",
  EDIT_2024: "edit_2024",
  MANAGE_2024: "manage_2024",
  VIEW_2024: "view_2024",
} as const;
export type MemberPermission = ValueOf<typeof MemberPermission>;

export const OwnerPermission = { OWNER: "owner" } as const;
export type OwnerPermission = ValueOf<typeof OwnerPermission>;

/**
 * Spreading keeps the literal types, so the union covers all workspace roles plus `"owner"`. A
 * role added to either part appears here too, but a key used in both would take the owner's value.
 */
export const Permission = { ...MemberPermission, ...OwnerPermission } as const;
export type Permission = ValueOf<typeof Permission>;

export const UserRole = { ADMINISTRATOR: "administrator", STANDARD: "standard" } as const;
export type UserRole = ValueOf<typeof UserRole>;

export const TokenTypeColumn = { FIGMA: "figma", API: "api" } as const;
export type TokenTypeColumn = ValueOf<typeof TokenTypeColumn>;

export const EmailInvitationStatusColumn = {
  ACCEPTED: "accepted",
  ACTIVE: "active",
  DELETED: "deleted",
  EXPIRED: "expired",
} as const;
export type EmailInvitationStatusColumn = ValueOf<typeof EmailInvitationStatusColumn>;

// Values inside stored records

export const Access = {
  PRIVATE: "private",
  CLONEABLE: "cloneable",
  VIEWONLY: "view_only",
  TEMPLATE: "template",
} as const;
export type Access = ValueOf<typeof Access>;

export const Placement = { GROUND: "ground", WALL: "wall", CEILING: "ceiling" } as const;
export type Placement = ValueOf<typeof Placement>;

export const CommentNotification = { ALL: "all", NONE: "none", MENTIONS_ONLY: "mentions_only" } as const;
export type CommentNotification = ValueOf<typeof CommentNotification>;

/**
 * The values follow no single style: `customThumbnail` stands beside `loading_custom`. Use the
 * constants and do not derive a value from its key.
 */
export const FilePurpose = {
  THUMB_CUSTOM: "customThumbnail",
  LOADING_CUSTOM: "loading_custom",
  PLAY_BUTTON_CUSTOM: "play_button_custom",
  AR_BUTTON: "ar_button",
  WEBXR_ENTER_BUTTON: "webxr_enter_button",
  WEBXR_EXIT_BUTTON: "webxr_exit_button",
  RENDER: "render",
  IMPORT: "import",
  BUILDER_CONF: "builder_conf",
  EMBED: "embed",
  EMBED_ANDROID: "embed_android",
  EMBED_APPLE: "embed_apple",
  USDZ: "usdz",
  INTERACTION_PROMPT: "interaction_prompt",
  GEN_AI_IMAGE: "gen_ai_image",
} as const;
export type FilePurpose = ValueOf<typeof FilePurpose>;

export const ImportStatus = { PROCESSED: "processed", SAVED: "saved", FAILED: "failed" } as const;
export type ImportStatus = ValueOf<typeof ImportStatus>;

export const NodeStatus = { PUBLIC: "public", PRIVATE: "private" } as const;
export type NodeStatus = ValueOf<typeof NodeStatus>;

/**
 * Key and value are the same here, but code that receives a status compares it with the value.
 */
export const JobStatus = { READY: "READY", RUNNING: "RUNNING", DONE: "DONE", ERROR: "ERROR" } as const;
export type JobStatus = ValueOf<typeof JobStatus>;

/**
 * The short keys are for use in code, and the values are the job names. There is no union type of
 * the same name, so a parameter type has to be derived from `typeof JobType`.
 */
export const JobType = {
  save: "saveProject",
  publish: "publishProject",
  copy: "copyProject",
  copyBatch: "copyProjects",
  delete: "deleteProject",
  deleteBatch: "deleteProjects",
  change_owners: "changeOwners",
} as const;

/**
 * Numbers, with 0 as a valid scope: test for undefined and not for truthiness, or `MY_PRIVATE` is
 * taken for a missing scope.
 */
export const NodeSearchScope = {
  MY_PRIVATE: 0,
  MY_PUBLIC: 1,
  ALL_PUBLIC: 2,
  FROM_ORBIDEN_STATIC_ASSETS: 3,
  FROM_ORBIDEN_USER: 4,
  FROM_ORBIDEN_GENERAL: 5,
  FROM_ORBIDEN_SPLASH_SCREEN: 6,
} as const;

/** The file name that each kind of binary dependency is given. */
export const BinaryDependencyFileExtension = {
  GEOMETRY: "geometry.bin",
  FONT: "font.bin",
  IMAGE: "2d-img.bin",
  GEOMETRY_UV1_DATA: "geometry-uv1.bin",
  GEOMETRY_UV0_DATA: "geometry-uv0.bin",
  SOUND: "sound.bin",
} as const;

/** What a save does with the project's share view. */
export const VIEW_SAVE_STRATEGY = {
  KEEP_EXISTING: "KEEP_EXISTING",
  CREATE_PRIVATE: "CREATE_PRIVATE",
  CREATE_PUBLIC: "CREATE_PUBLIC",
} as const;
/**
 * Lets a parameter accept exactly the three strategies, so a misspelled one fails to compile.
 */
export type VIEW_SAVE_STRATEGY = ValueOf<typeof VIEW_SAVE_STRATEGY>;
