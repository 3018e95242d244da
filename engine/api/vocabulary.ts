/**
 * Value sets of the platform's contract on which the engine takes no decision. Some repeat an engine enumeration as
 * the platform knows it, with retired members and without newer ones; engine code uses its own.
 */

import { sceneObjects as engineObjects } from "../core/model/sceneObjects";
import { namesAsValues } from "../core/values/namesAsValues";

export const Role = {
  ADMIN: "administrator",
  MEMBER: "member",
  NON_AUTH: "non-authorized",
  WEBHOOK: "webhook",
  SERVICE: "service",
} as const;
export const ExportFormat = namesAsValues("DAE", "F3D", "FBX", "OBJ", "STL", "USDZ", "glB", "glTF");
export const DatabaseComparison = { EQUAL: "=", GREATER: ">", LESS: "<", LIKE: "LIKE" } as const;
export const SentryTagAction = {
  CLONE: "clone",
  COPY: "copy",
  CREATE: "create",
  DELETE: "delete",
  GET: "get",
  MIGRATE: "migrate",
  UPDATE: "update",
} as const;
export const SecurityLogType = { LOGIN_ATTEMPT: "login_attempt", PASSWORD_RESET: "password_reset" } as const;

// biome-ignore format: a list of words
export const EXPRESSION_ENTITY_TYPE = namesAsValues(
  "OBJECT_3D", "UI", "MATERIAL", "TEXTURE", "INTERACTION", "TRIGGER", "CONDITION", "ACTION", "VARIABLE", "DATASET",
);
// biome-ignore format: a list of words
export const userInterfaceObjects = namesAsValues(
  "CUSTOMIZER", "OBJECT_SWITCHER_DATA", "MATERIAL_SWITCHER_DATA", "TITLE", "PARAGRAPH", "IMAGE", "BUTTON",
  "SEPARATOR", "DIVIDER",
);
export const TEXT_ALIGN = namesAsValues("LEFT", "CENTER", "RIGHT", "JUSTIFY");
export const TEXT_HEIGHT = namesAsValues("DEFAULT", "CAMELCASE", "UPPERCASE", "LOWERCASE");
export const ParameterMode = namesAsValues("perStep", "endPoint");
export const AnimationPlaybackType = {
  Single: "SINGLE",
  Repeat: "REPEAT",
  Reverse: "REVERSE",
  PingPong: "PINGPONG",
} as const;
export const HighlightType = namesAsValues("STROKE", "FILL");

const { BOOLEAN_OPERATOR, BONE, CLIPPING_PLANE, GAUSSIAN_SPLAT, ...sharedObjects } = engineObjects;
// biome-ignore format: a list of words
export const sceneObjects = {
  ...sharedObjects,
  ...namesAsValues(
    "LINE_OBJECT", "WHEELS", "HEMISPHERE_LIGHT", "TUBE_LIGHT", "UV_PROJECTION", "BOOLEAN_UNION", "BOOLEAN_INTERSECT",
    "BOOLEAN_SUBTRACT", "TEXTURE_BAKER",
  ),
} as const;
