/** The platform's activity log. */
import { namesAsValues } from "../../core/values/namesAsValues";
import type { JsonObject } from "./apiRecords";
import type { ModelBase } from "./conversions";

// biome-ignore format: a list of words
export const Entities = namesAsValues(
  "workspace", "team", "seat", "folder", "model", "user", "counter", "event", "invitation", "conversion",
);
/**
 * EntityLogRecord takes its status from the keys of this object.
 */
export const EntityActionStatus = namesAsValues("success", "fail", "impossible");
// biome-ignore format: a list of words
export const EntityActions = {
  ...namesAsValues(
    "createWithEmail", "createWithFacebook", "createWithGoogle", "loginWithEmail", "loginWithFacebook", "loginWithGoogle",
    "move", "copy", "undelete", "harddelete", "publish", "update", "create", "delete", "updatePersonal", "updatePicture",
    "updateEmail", "updatePassword", "updateGdpr", "updateRole", "unsubscribe", "subscribe", "verify",
    "verificationResend", "passwordReset", "passwordResetRequest", "addEmailIdentity", "signup", "updateTou", "loginGDPR",
    "logout", "supportRequest", "import", "export", "embed",
  ),
  rendererChanged: "renderer_changed",
  rendererStarted: "renderer_pt_started",
  rendererStoped: "renderer_pt_stopped",
  rendererConnectionChanged: "renderer_pt_connection_changed",
  rendererDownloadedApp: "renderer_pt_downloadedApp",
  ...namesAsValues(
    "templateLoaded", "printScreen", "figmaTokenCreate", "figmaTokenDelete", "oauthTokenCreate", "oauthTokenDelete",
    "openedViewer", "hardMailSent", "softMailSent", "unhandled",
  ),
} as const;
/**
 * Kept apart from EntityActions, so these names are not among the values that the `entityAction`
 * of an EntityLogRecord lists.
 */
export const EntityActionsImport = namesAsValues(
  "conversionJobStart",
  "conversion",
  "conversionAssimp",
  "conversionFreecad",
);

/**
 * One entry of the log: who acted, on which entity, with what outcome, and the entity's state
 * before and after.
 */
export interface EntityLogRecord {
  readonly logId: string;
  /**
   * Text here, unlike the `createdAt` of the API records, which may also be a Date.
   */
  readonly createdAt: string;
  readonly sourceType: string;
  readonly sourceUserId: string;
  readonly teamId: string;
  readonly entityType: keyof typeof Entities;
  readonly entityId: string;
  /**
   * Typed by value, whereas entity type and status are typed by key. The difference matters for
   * the renderer actions, whose keys and values differ: `rendererStarted` stands for
   * "renderer_pt_started".
   */
  readonly entityAction: (typeof EntityActions)[keyof typeof EntityActions];
  readonly entityActionStatus: keyof typeof EntityActionStatus;
  /**
   * Plain JSON with unknown values, while the new state is typed as a catalogue entry. Narrow the
   * old members before comparing the two.
   */
  readonly entityDataOld: JsonObject;
  readonly entityDataNew: ModelBase;
  readonly isNew: boolean;
}
