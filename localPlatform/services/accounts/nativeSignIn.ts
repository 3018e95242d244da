/*
 * Answers the app's own sign-in and sign-up forms with JSON instead of pages. Both handlers read
 * the body, refuse with a status and an error code at the first failed check, and otherwise attach
 * a new session to the response. Signing up stores the account and sends its verification before
 * that session is opened. Provider sign-in is refused in every case.
 */
import type { PlatformErrorCode } from "../../../shared/auth/native";
import { json, type PlatformRequest, type PlatformResponse } from "../../http";
import type { Platform } from "../../platform";
import { type Account, newAccount } from "../../state/account";
import { hashPassword, MIN_PASSWORD_LENGTH } from "../../state/passwords";
import { POLICIES } from "../../state/policies";
import { sendVerification } from "./verification";

const EMAIL = /^[^\s@]+@[^\s@]+\.[^\s@]+$/;

/**
 * Without a message the key is left out of the JSON altogether.
 */
const refuse = (status: number, error: PlatformErrorCode, message?: string): PlatformResponse =>
  json({ error, ...(message && { message }) }, status);

/**
 * A missing field or one of another type becomes an empty string, so callers needn't check types.
 */
const text = (value: unknown): string => (typeof value === "string" ? value.trim() : "");

export async function emailLogin(platform: Platform, request: PlatformRequest): Promise<PlatformResponse> {
  const body = await request.json();
  const email = text(body.email);
  if (platform.attempts.isExhausted(email))
    return json({ error: "rate_limited" }, 429, { "Retry-After": "60" });
  const account = platform.accounts.byEmail(email);
  if (account === null) return refuse(404, "account_not_found");
  if (account.method !== "email") return refuse(409, "email_registered_elsewhere");
  // The password is compared untrimmed. A missing or non-string one counts as a failed attempt,
  // just like a wrong one.
  if (typeof body.password !== "string" || !platform.accounts.isPasswordOf(account, body.password)) {
    platform.attempts.fail(email);
    return refuse(401, "authentication_failed");
  }
  platform.attempts.succeed(email);
  return json({}, 200, platform.signIn(request, account));
}

export async function emailSignup(platform: Platform, request: PlatformRequest): Promise<PlatformResponse> {
  const body = await request.json();
  const email = text(body.email);
  const password = typeof body.password === "string" ? body.password : "";
  if (!EMAIL.test(email)) return refuse(400, "authentication_failed", "Enter a valid email address.");
  if (password.length < MIN_PASSWORD_LENGTH) {
    return refuse(400, "authentication_failed", `Use at least ${MIN_PASSWORD_LENGTH} characters.`);
  }
  const existing = platform.accounts.byEmail(email);
  // The code tells the app which way in to offer: the password for an e-mail account, another
  // method otherwise.
  if (existing !== null) {
    return refuse(409, existing.method === "email" ? "email_already_exists" : "email_registered_elsewhere");
  }
  // Only the boolean true is consent; "true" or 1 is refused. Both policies are needed, while the
  // newsletter below is optional.
  if (body.gdpr !== true || body.tou !== true) return refuse(400, "consent_required");
  const account: Account = newAccount({
    email,
    method: "email",
    password: hashPassword(password),
    firstName: text(body.firstname),
    lastName: text(body.lastname),
    gdpr: POLICIES.gdprVersion,
    tou: POLICIES.touVersion,
    newsletter: body.mails === true,
  });
  platform.accounts.add(account);
  sendVerification(platform, account);
  return json({}, 201, platform.signIn(request, account));
}

/** Apple and Google tokens can't be verified locally. */
export const providerSignIn = (): PlatformResponse =>
  refuse(401, "authentication_failed", "The sample platform has no link to Apple or Google.");
