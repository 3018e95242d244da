/*
 * Starts and ends sessions: a code is traded for a signed-in session, and signing out happens by
 * request, by navigation or together with deleting the account. The session change itself is made
 * by platform.signIn and platform.signOut. What they return has to go out as the headers of the
 * same answer, so each path that calls one of them passes its result on.
 */
import { GATE_PROBE_PATH, LOGIN_PATH } from "../../../shared/auth/urls";
import { json, type PlatformRequest, type PlatformResponse, redirect } from "../../http";
import type { Platform } from "../../platform";

export async function exchangeCode(platform: Platform, request: PlatformRequest): Promise<PlatformResponse> {
  const { code } = await request.json();
  // A code that isn't a string never reaches redeemCode.
  const account = platform.accounts.byId(
    typeof code === "string" ? platform.sessions.redeemCode(code) : undefined,
  );
  return account === null
    ? json({ error: "invalid_code" }, 400)
    : json({}, 200, platform.signIn(request, account));
}

export const logout = (platform: Platform, request: PlatformRequest): PlatformResponse =>
  json({}, 200, platform.signOut(request));

export const logoutInBrowser = (platform: Platform, request: PlatformRequest): PlatformResponse =>
  redirect(LOGIN_PATH, platform.signOut(request));

/** For a browser that the app opens here. Links and images of any page lead here as well, so they only find the button. */
export function openLogout(platform: Platform, request: PlatformRequest): PlatformResponse {
  // Browsers send "none" when the user starts the navigation, for example by typing the address. A
  // missing header counts as "none" too, so such a client is signed out at once.
  const isFromPage = (request.header("sec-fetch-site") ?? "none") !== "none";
  return isFromPage ? redirect(GATE_PROBE_PATH) : logoutInBrowser(platform, request);
}

/** People delete their own account only. */
export function deactivate(platform: Platform, request: PlatformRequest): PlatformResponse {
  const account = platform.accountOf(request);
  if (account === null) return json({ error: "unauthenticated" }, 401);
  if (account.id !== request.params.id) return json({ error: "forbidden" }, 403);
  // The sessions end before the account is removed, so that none is left pointing to an account
  // that is gone. The header from signOut is kept until the answer.
  const cookie = platform.signOut(request);
  platform.sessions.closeAllOf(account);
  platform.accounts.remove(account);
  return json({}, 200, cookie);
}
