import { isRecord, type Json } from "../qelt3/ids";

/** The signed-in user as the app sees it. */
export interface SessionUser {
  readonly id: string;
  readonly username?: string;
  readonly picture?: string;
  readonly email?: string;
  readonly consent: Consent;
  readonly profile: Profile;
  /** False only while a verification of the e-mail address is outstanding. */
  readonly emailVerified: boolean;
}

export interface Consent {
  readonly status: "current" | "never" | "outdated";
  /** Whether the current terms of service are accepted. */
  readonly terms: boolean;
  /** Whether the current privacy policy is accepted. */
  readonly privacy: boolean;
}

export interface Profile {
  readonly complete: boolean;
  readonly exempt: boolean;
  readonly firstName?: string;
  readonly lastName?: string;
  readonly occupation?: string;
}

export const SESSION_USER_QUERY =
  "{ user { id username picture tou gdpr isTouCurrent isGdprCurrent firstName lastName questionnaire isCiamUser emailDetails { email verificationToken } } }";
/** For platforms that don't know every field of the full query. */
export const MINIMAL_SESSION_USER_QUERY =
  "{ user { id username picture tou gdpr isTouCurrent isGdprCurrent } }";

/** The string unchanged, unless it is blank. */
function nonBlank(value: unknown): string | undefined {
  return typeof value === "string" && value.trim() !== "" ? value : undefined;
}

const text = (value: unknown): string | undefined => (typeof value === "string" ? value : undefined);

/** A missing flag or version never blocks the user. */
function readAcceptance(isCurrent: unknown, version: unknown): { accepted: boolean; everAccepted: boolean } {
  return {
    accepted: typeof isCurrent === "boolean" ? isCurrent : true,
    everAccepted: !(typeof version === "number" && version <= 0),
  };
}

export function readConsent(user: Json): Consent {
  const terms = readAcceptance(user.isTouCurrent, user.tou);
  const privacy = readAcceptance(user.isGdprCurrent, user.gdpr);
  if (terms.accepted && privacy.accepted) return { status: "current", terms: true, privacy: true };
  const everAccepted = terms.everAccepted || privacy.everAccepted;
  return { status: everAccepted ? "outdated" : "never", terms: terms.accepted, privacy: privacy.accepted };
}

export function readProfile(user: Json): Profile {
  if (!("firstName" in user && "lastName" in user && "questionnaire" in user)) {
    return { complete: true, exempt: false };
  }
  const exempt = user.isCiamUser === true;
  const firstName = nonBlank(user.firstName);
  const lastName = nonBlank(user.lastName);
  const entry = isRecord(user.questionnaire) ? user.questionnaire.occupation : undefined;
  const occupation = isRecord(entry) ? nonBlank(entry.value) : undefined;
  return {
    complete: exempt || (firstName !== undefined && lastName !== undefined && occupation !== undefined),
    exempt,
    ...(firstName !== undefined && { firstName }),
    ...(lastName !== undefined && { lastName }),
    ...(occupation !== undefined && { occupation }),
  };
}

/** An outstanding verification token means that the e-mail address isn't verified yet. */
export function readVerification(user: Json): boolean {
  const details = user.emailDetails;
  if (!isRecord(details) || !("verificationToken" in details)) return true;
  return !details.verificationToken;
}

function firstErrorCode(payload: unknown): { code: unknown } | null {
  if (!isRecord(payload) || !Array.isArray(payload.errors) || payload.errors.length === 0) return null;
  const [error] = payload.errors as unknown[];
  return { code: isRecord(error) && isRecord(error.extensions) ? error.extensions.code : undefined };
}

/** The code by which a response says that nobody is signed in, if it does. */
export function signedOutCode(payload: unknown): string | null {
  const code = firstErrorCode(payload)?.code;
  return code === "UNAUTHENTICATED" || code === "FORBIDDEN" ? code : null;
}

/** The user in a response, or null if nobody is signed in. */
export function parseSessionUser(payload: unknown): SessionUser | null {
  if (!isRecord(payload)) return null;
  if (signedOutCode(payload) !== null) return null;
  const user = isRecord(payload.data) ? payload.data.user : undefined;
  if (!isRecord(user) || typeof user.id !== "string") return null;
  const username = text(user.username);
  const picture = text(user.picture);
  const email = isRecord(user.emailDetails) ? nonBlank(user.emailDetails.email) : undefined;
  return {
    id: user.id,
    ...(username !== undefined && { username }),
    ...(picture !== undefined && { picture }),
    ...(email !== undefined && { email }),
    consent: readConsent(user),
    profile: readProfile(user),
    emailVerified: readVerification(user),
  };
}

/** Whether a response says that nobody is signed in. Any other one, such as a notice of maintenance, says nothing. */
export function isSignedOut(payload: unknown): boolean {
  if (signedOutCode(payload) !== null) return true;
  if (firstErrorCode(payload)?.code !== undefined) return false; // the session may be fine
  return isRecord(payload) && isRecord(payload.data) && payload.data.user === null;
}

/** Whether the platform refused the query itself rather than the session. */
function isQueryRejected(payload: unknown): boolean {
  return firstErrorCode(payload) !== null && signedOutCode(payload) === null;
}

/**
 * Fetches the signed-in user; `post` sends one query with the session's cookies and returns null if it gets no
 * response.
 */
export async function fetchSessionUser(
  post: (query: string) => Promise<unknown>,
): Promise<SessionUser | null> {
  const response = await post(SESSION_USER_QUERY);
  if (!isQueryRejected(response)) return parseSessionUser(response);
  return parseSessionUser(await post(MINIMAL_SESSION_USER_QUERY));
}
