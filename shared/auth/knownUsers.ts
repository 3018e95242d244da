import { isNonEmptyString, isRecord } from "../qelt3/ids";
import type { SessionUser } from "./session";

/** The stored fields of the signed-in user. */
export type AuthUser = Pick<SessionUser, "id" | "username" | "picture">;

/** What a device remembers of its users. Holds no secret. */
export interface KnownUsers {
  /** The last signed-in user, who may use the app while the platform is unreachable. */
  readonly signedIn?: AuthUser;
  /** The id of the user whose downloads this device keeps, also after the session has expired. */
  readonly downloadsOwner?: string;
}

/** Takes whatever is damaged for unknown: a wrong owner would cost the right one their downloads. */
export function readKnownUsers(stored: unknown): KnownUsers {
  const { signedIn, downloadsOwner } = isRecord(stored) ? stored : {};
  const { id, username, picture } = (isRecord(signedIn) ? signedIn : {}) as Partial<AuthUser>;
  return {
    ...(isNonEmptyString(id) && { signedIn: { id, username, picture } }),
    ...(isNonEmptyString(downloadsOwner) && { downloadsOwner }),
  };
}
