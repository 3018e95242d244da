/*
 * Makes the platform's sign-in requests and turns their outcomes into plain results. Where a
 * missing response is an ordinary outcome, the method returns a value such as null, false or
 * `network`; `resendVerification` and `deleteAccount` reject instead, so their callers have to
 * handle that. No user or token is kept in the object: requests carry the cookies through
 * `credentials`, and signing out or deleting the account removes them from the store.
 */
import { type GateProbeResult, parseGateProbe } from "../../shared/auth/gateProbe";
import {
  type NativeAuthRequest,
  type NativeAuthResult,
  nativeEmailBody,
  parseNativeAuthResponse,
} from "../../shared/auth/native";
import { fetchSessionUser, type SessionUser } from "../../shared/auth/session";
import { isBareIdentifier } from "../../shared/bareIdentifier";
import {
  getDeleteAccountUrl,
  getExchangeCodeUrl,
  getGateProbeUrl,
  getLogoutUrl,
  getNativeAuthUrl,
  getPlatformCookieDomain,
  getPlatformOrigin,
  getResendVerificationUrl,
} from "../lib/environmentUrls";
import type { CookieStore, HttpClient, HttpResponse } from "../shell/hostShell";
import { MAX_CHECK_MS, type PlatformApi } from "./api";

/** Signs the user in and out. The session itself is the platform's cookies in the shell's store. */
export class SignInService {
  constructor(
    private readonly http: HttpClient,
    private readonly cookies: CookieStore,
    private readonly api: PlatformApi,
  ) {}

  /** The signed-in user; null also without a usable response. */
  checkSession(): Promise<SessionUser | null> {
    return fetchSessionUser(async (query) => {
      try {
        const response = await this.api.postGraphQL(query, undefined, {
          signal: AbortSignal.timeout(MAX_CHECK_MS),
        });
        // The `await` matters: without it, a rejection from broken JSON or from the timeout would
        // bypass the `catch`.
        return response.ok ? await response.json() : null;
      } catch {
        return null;
      }
    });
  }

  /** Exchanges the code of a sign-in link for the session's cookies; false when the platform refuses it. */
  async exchangeCode(code: string): Promise<boolean> {
    try {
      // The body isn't needed, since cookies arrive in the response's headers.
      return (await this.post(getExchangeCodeUrl(), { code })).ok;
    } catch {
      return false;
    }
  }

  async nativeEmailAuth(request: NativeAuthRequest): Promise<NativeAuthResult> {
    let response: HttpResponse;
    try {
      response = await this.post(getNativeAuthUrl("email", request.authType), nativeEmailBody(request));
    } catch {
      return { ok: false, code: "network" };
    }
    // A body that isn't JSON becomes null, so the parser can still judge by the status, as it does
    // for 429.
    return parseNativeAuthResponse(response.status, await response.json().catch(() => null));
  }

  /** Whether the platform redirects the user to a hosted gate; no response counts as no. */
  async checkGate(): Promise<GateProbeResult> {
    const origin = getPlatformOrigin();
    try {
      // The redirect must stay unfollowed, because its `location` is the answer. It may be
      // relative, such as `/usercheck/terms/`, so the parser also gets the origin.
      const { status, headers } = await this.http.fetch(getGateProbeUrl(), {
        method: "HEAD",
        credentials: "include",
        redirect: "manual",
        signal: AbortSignal.timeout(MAX_CHECK_MS),
      });
      return parseGateProbe({ status, location: headers.get("location") }, origin);
    } catch {
      return { blocked: false };
    }
  }

  async resendVerification(): Promise<void> {
    const { ok, status } = await this.post(getResendVerificationUrl(), {});
    if (!ok) throw new Error(`Resending the verification email failed: ${status}`);
  }

  async deleteAccount(uuid: string): Promise<void> {
    // The id becomes part of a URL, where `../u1` would change the path.
    if (!isBareIdentifier(uuid)) throw new Error("Refusing an account id that is not a bare identifier");
    const { ok, status } = await this.post(getDeleteAccountUrl(uuid), {});
    if (!ok) throw new Error(`Account deletion failed: ${status}`);
    // Comes after the status check, so a failed deletion leaves the user signed in.
    await this.clearPlatformCookies();
  }

  /** Ends the session locally even when the platform is unreachable. */
  async logout(): Promise<void> {
    // Limits how long a silent platform can delay the removal of the cookies.
    const signal = AbortSignal.timeout(MAX_CHECK_MS);
    await this.http
      .fetch(getLogoutUrl(), { method: "POST", credentials: "include", signal })
      .catch(() => null);
    await this.clearPlatformCookies();
  }

  /**
   * Doesn't reject: an error ends the loop, and the calling method still completes.
   */
  async clearPlatformCookies(): Promise<void> {
    try {
      for (const cookie of await this.cookies.get({ domain: getPlatformCookieDomain() })) {
        const scheme = cookie.secure ? "https" : "http";
        const host = cookie.domain.replace(/^\./, "");
        await this.cookies.remove(`${scheme}://${host}${cookie.path || "/"}`, cookie.name);
      }
    } catch {
      // Remaining cookies expire with the platform's session.
    }
  }

  /**
   * An error status doesn't reject, so callers look at `ok` or `status`.
   */
  private post(url: string, body: object): Promise<HttpResponse> {
    return this.http.fetch(url, {
      method: "POST",
      headers: { "Content-Type": "application/json" },
      body: JSON.stringify(body),
      credentials: "include",
    });
  }
}
