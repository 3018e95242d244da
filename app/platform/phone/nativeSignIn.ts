/*
 * Signs in without leaving the app and reports expected failures as result values. Each public
 * sign-in method gathers its credentials, from the form or a device dialog, and hands them to one
 * shared request method. The Apple path also keeps a ticket between calls, which links a failed
 * login to the sign-up after it.
 */
import {
  type NativeAuthFailure,
  type NativeAuthRequest,
  type NativeAuthResult,
  nativeEmailBody,
  parseNativeAuthResponse,
} from "../../../shared/auth/native";
import { type NativeAuthProvider, nativeAuthUrl } from "../../../shared/auth/urls";
import type { SocialAuthRequest } from "../platformBridge";
import { getPlatformOrigin } from "../platformUrl";
import { type AppleCredential, isAvailable, type PhonePlugins } from "./phoneShell";
import { type PlatformRequests, readJsonBody } from "./platformRequests";

const UNSUPPORTED: NativeAuthFailure = { ok: false, code: "unsupported" };

/** Maps an error of the device's sign-in dialog to a result. */
function authorizeFailure(error: unknown): NativeAuthFailure {
  const { code, message } = error as { readonly code?: unknown; readonly message?: string };
  // These two codes pass through without a message; everything else becomes
  // "authentication_failed" with the dialog's text.
  if (code === "cancelled" || code === "unsupported") return { ok: false, code };
  return { ok: false, code: "authentication_failed", message };
}

/** Signs in with an e-mail address and a password, or through the device's own dialogs. */
export class NativeSignIn {
  /** Handed out with a failed Apple login, so that the sign-up that follows needs no second dialog. */
  private appleSignupTicket: string | null = null;

  constructor(
    private readonly requests: PlatformRequests,
    private readonly plugins: PhonePlugins,
  ) {}

  /**
   * Without a ticket, the next Apple sign-up opens the dialog again.
   */
  forgetTicket(): void {
    this.appleSignupTicket = null;
  }

  email(request: NativeAuthRequest): Promise<NativeAuthResult> {
    return this.postNativeAuth("email", request, nativeEmailBody(request));
  }

  async apple(request: SocialAuthRequest): Promise<NativeAuthResult> {
    const { AppleSignIn } = this.plugins;
    if (!(await isAvailable(AppleSignIn))) return UNSUPPORTED;
    const { authType, firstname, lastname } = request;

    // A login starts afresh, so a ticket from an earlier attempt, perhaps for another account,
    // can't be used.
    if (authType === "login") this.forgetTicket();
    if (this.appleSignupTicket !== null) {
      const body = { signupTicket: this.appleSignupTicket, firstname, lastname };
      const result = await this.postNativeAuth("apple", request, body);
      if (result.ok || result.credentialExpired) this.forgetTicket();
      // Only an expired ticket falls through to the dialog. After a "network" failure, for
      // instance, the ticket stays and the sign-up can be tried again without one.
      if (result.ok || !result.credentialExpired) return result;
    }

    let credential: AppleCredential;
    try {
      credential = await AppleSignIn.authorize();
    } catch (error) {
      return authorizeFailure(error);
    }
    const { identityToken, authorizationCode, nonce } = credential;
    // A typed name wins; one of blanks only trims to "" and gives way to the name from the
    // credential.
    const result = await this.postNativeAuth("apple", request, {
      identityToken,
      authorizationCode,
      nonce,
      firstname: firstname?.trim() || credential.firstname,
      lastname: lastname?.trim() || credential.lastname,
    });
    if (result.ok) return result;
    if (authType === "login" && result.signupTicket) this.appleSignupTicket = result.signupTicket;
    if (result.code !== "account_not_found") return result;
    // Adds the dialog's names to the failure, so the caller has them for a sign-up.
    return { ...result, firstname: credential.firstname, lastname: credential.lastname };
  }

  async google(request: SocialAuthRequest): Promise<NativeAuthResult> {
    const { GoogleSignIn } = this.plugins;
    if (!(await isAvailable(GoogleSignIn))) return UNSUPPORTED;
    try {
      const { idToken } = await GoogleSignIn.authorize();
      // Awaited inside the `try` so that a rejection would be mapped here too, though failed
      // requests already come back as results.
      return await this.postNativeAuth("google", request, { idToken });
    } catch (error) {
      return authorizeFailure(error);
    }
  }

  private async postNativeAuth(
    provider: NativeAuthProvider,
    { authType, consent }: SocialAuthRequest,
    body: object,
  ): Promise<NativeAuthResult> {
    // Consent not given counts as refused. The flags are sent with a sign-up only; a login body
    // goes out unchanged.
    const { gdpr = false, tou = false, mails = false } = consent ?? {};
    const consented = authType === "signup" ? { ...body, gdpr, tou, mails } : body;
    try {
      const { status, data } = await this.requests.post(
        nativeAuthUrl(getPlatformOrigin(), provider, authType),
        consented,
      );
      return parseNativeAuthResponse(status, readJsonBody(data));
    } catch {
      // Whatever throws while sending or reading the answer ends as "network", so callers need no
      // `catch` for it.
      return { ok: false, code: "network" };
    }
  }
}
