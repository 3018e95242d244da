/*
 * Loads the signed-in user and flattens the API's nested record for the viewer. fetchCurrentUser
 * sends a fixed selection of fields and passes the answer to toCloudUser, which lifts email,
 * location and role out of their sub-objects and renames the rest. A request refused as
 * unauthorized yields null, while any other failure goes to handleError.
 */
import type { Cloud } from "../../core/platform/cloud";
import { CommentNotification, type MemberPermission, type TokenTypeColumn, type UserRole } from "../enums";
import { ErrorWithExtras, handleError } from "../errors";
import type { SdkOptions } from "../graphql/resourcesSdk";
import { queryField } from "../graphql/rootFields";
import { fields } from "../graphql/selections";
import type { JsonObject } from "../records/apiRecords";

export const TermsState = { none: "none", current: "current", obsolete: "obsolete" } as const;

interface EmailInvitation {
  readonly id: string;
  readonly email: string;
  readonly permission: MemberPermission;
  readonly status: string;
  readonly createdAt: Date;
  readonly workspace: { readonly id: string };
}

/**
 * Only the id is certain. The other fields are optional because they depend on what a query
 * selected, and several may also be null.
 */
export interface ApiUser {
  readonly id: string;
  readonly username?: string;
  readonly firstName?: string;
  readonly lastName?: string;
  readonly biography?: string | null;
  readonly picture?: string | null;
  readonly questionnaire?: JsonObject | null;
  readonly isCiamUser?: boolean;
  readonly isGdprCurrent?: boolean;
  readonly isTouCurrent?: boolean;
  readonly createdAt?: Date;
  readonly emailDetails?: {
    readonly email?: string;
    readonly newsletter?: boolean;
    readonly notifyComments?: CommentNotification;
    readonly verificationToken?: string | null;
  } | null;
  readonly locationDetails?: { readonly location?: string; readonly geo?: JsonObject | null } | null;
  readonly permissions?: { readonly role: UserRole } | null;
  readonly tokens?: readonly { readonly id: string; readonly name: string; readonly type: TokenTypeColumn }[];
  readonly emailInvitations?: readonly EmailInvitation[];
  /** Only on the records of workspace members. */
  readonly rolePermissions?: string;
}

/**
 * A field that toCloudUser begins to read must be selected here too, or it arrives as undefined.
 */
const currentUserSelection = {
  ...fields("id username firstName lastName biography picture questionnaire gdpr isCiamUser isGdprCurrent"),
  ...fields("tou isTouCurrent internalNotes createdAt"),
  emailDetails: fields("email newsletter notifyComments undeliverable verificationToken"),
  locationDetails: fields("location geo"),
  permissions: fields("role"),
  tokens: fields("id name type"),
  emailInvitations: { ...fields("id email permission status createdAt"), workspace: { id: true } },
};

/**
 * Only a literal true counts as current. A flag that is false or was not selected gives
 * `obsolete`.
 */
const termsState = (isCurrent?: boolean) => (isCurrent === true ? TermsState.current : TermsState.obsolete);

export type CloudUser = ReturnType<typeof toCloudUser>;

/**
 * Email and location details may be null or missing, hence the optional chaining: `geo` then falls
 * back to an empty object and `emailIdentity` to false. `verified` is derived from the absence of
 * a verification token, so a pending token gives false and a null one gives true. `mailsComments`
 * is true for the ALL setting alone.
 */
export function toCloudUser({ emailDetails, locationDetails, ...user }: ApiUser) {
  return {
    uuid: user.id,
    email: emailDetails?.email,
    name: user.username,
    firstName: user.firstName,
    lastName: user.lastName,
    bio: user.biography,
    location: locationDetails?.location,
    role: user.permissions?.role,
    profileUrl: "",
    created: user.createdAt,
    verified: !emailDetails?.verificationToken,
    notifications: emailDetails?.newsletter,
    profile_picture: user.picture,
    gdpr: termsState(user.isGdprCurrent),
    terms: termsState(user.isTouCurrent),
    geo: locationDetails?.geo ?? {},
    emailIdentity: Boolean(emailDetails?.email),
    mailsComments: emailDetails?.notifyComments === CommentNotification.ALL,
    questionnaire: user.questionnaire,
    tokens: user.tokens,
    emailInvitations: user.emailInvitations,
    workspacePermissions: user.rolePermissions,
    isCiamUser: user.isCiamUser,
  };
}

/** Null when nobody is signed in. */
export async function fetchCurrentUser(
  cloud?: Cloud,
  extraHeaders?: SdkOptions["extraHeaders"],
): Promise<CloudUser | null> {
  // The conversion runs inside the try as well, so an error thrown by toCloudUser takes the same
  // way as a failed request.
  try {
    return toCloudUser(await queryField("user", currentUserSelection, cloud, { extraHeaders }));
  } catch (error) {
    // Being signed out is a normal state, so this test has to come before handleError. Without it,
    // each anonymous visit would be handled as a failure.
    if (error instanceof ErrorWithExtras && error.type === "Unauthorized") return null;
    return handleError({ error, name: "Error getting current user" });
  }
}
