import { createStore } from "zustand";
import type { NativeAuthResult, SignupConsent } from "../../shared/auth/native";
import type { SessionUser } from "../../shared/auth/session";
import type { LoginTarget } from "../../shared/auth/urls";
import type { Unsubscribe } from "../../shared/desktopApi";
import { sleep } from "../../shared/sleep";
import type { PlatformBridge, SocialAuthRequest } from "../platform/platformBridge";
import type { ProfileInput } from "./accountRequests";
import type { AuthError } from "./errorCopy";
import type { SessionCheck } from "./useAuth";

const POLL_INTERVAL_MS = 2000;
const POLL_TIMEOUT_MS = 180_000;

interface SignInState {
  /** The user is signing in on the platform's own page. */
  readonly isWaiting: boolean;
  /** A provider's sign-in runs inside the app. */
  readonly isSigningIn: boolean;
  readonly error: AuthError | null;
  /** The provider that knows the user while the platform has no account yet. */
  readonly signup: {
    readonly provider: string;
    readonly firstName: string;
    readonly lastName: string;
  } | null;
  readonly showsEmailForm: boolean;
  /** A new user's profile is being saved; until then a gate might ask for data already entered. */
  readonly isCompleting: boolean;
}

interface Session {
  checkSession(): Promise<SessionCheck>;
  logout(): Promise<void>;
}

/**
 * Runs a sign-in, inside the app or on the hosted page, and waits for the resulting session. The session itself
 * is kept in the session store.
 */
export class SignInFlow {
  readonly store = createStore<SignInState>(() => ({
    isWaiting: false,
    isSigningIn: false,
    error: null,
    signup: null,
    showsEmailForm: false,
    isCompleting: false,
  }));
  /** The method chosen last, which "Try again" repeats. */
  lastTarget: LoginTarget = { kind: "landing" };

  private poll: ReturnType<typeof setInterval> | undefined;
  /** Incremented when a wait begins or ends, so that a page that opens late can't resume an old wait. */
  private waits = 0;

  constructor(
    private readonly auth: PlatformBridge["auth"],
    private readonly session: Session,
    private readonly applyOccupation: (userId: string, input: ProfileInput) => Promise<void>,
  ) {}

  /** Subscribes to the adapter's events while the screen is shown. */
  listen(): Unsubscribe {
    const onVisible = () => {
      if (document.visibilityState === "visible" && this.poll !== undefined) void this.finishIfSignedIn();
    };
    document.addEventListener("visibilitychange", onVisible);
    const unsubscribe = [
      this.auth.onSessionEstablished((isUncertain) => {
        void (isUncertain ? this.finishIfSignedIn() : this.enterNewSession());
      }),
      this.auth.onAuthError((code) => this.stopWaiting({ kind: "callback", code })),
      this.auth.onLoginSurfaceDismissed(() => void this.checkDismissal()),
      () => document.removeEventListener("visibilitychange", onVisible),
      () => this.stopWaiting(),
    ];
    return () => {
      for (const stop of unsubscribe) stop();
    };
  }

  choose = (target: LoginTarget): void => {
    this.lastTarget = target;
    if (target.kind === "email" && this.auth.nativeEmail) this.update({ error: null, showsEmailForm: true });
    else if (target.kind === "social" && this.inAppSignIn(target.provider)) {
      void this.signInInApp(target.provider, { authType: "login" });
    } else void this.openHostedPage(target);
  };

  /** Creates the account that the last sign-in didn't find. */
  signUp(provider: string, consent: SignupConsent, profile: ProfileInput): void {
    const { firstName: firstname, lastName: lastname } = profile;
    void this.signInInApp(provider, { authType: "signup", consent, firstname, lastname }, profile);
  }

  /** Continues with the session of an accepted sign-in, saving the profile data of a sign-up. */
  completeProfile = async (input: ProfileInput = {}): Promise<NativeAuthResult> => {
    this.update({ isCompleting: true });
    try {
      const check = await this.findNewSession();
      if (check.status === "gated") await this.saveProfile(check.session, input);
      return check.status === "none" ? { ok: false, code: "network" } : { ok: true };
    } finally {
      this.update({ isCompleting: false });
    }
  };

  /** Checks whether the user has passed the current gate. */
  isThrough = async (): Promise<boolean> => (await this.session.checkSession()).status === "authenticated";

  tryAgain = (): void => this.choose(this.lastTarget);

  cancel = (): void => {
    this.stopWaiting(null);
    this.closeSurface();
  };

  switchAccount = async (): Promise<void> => {
    this.stopWaiting(null);
    await this.session.logout().catch(() => {});
  };

  /** Returns to the list of sign-in methods. */
  leaveForm = (): void => this.update({ signup: null, showsEmailForm: false, error: null });

  /** The platform's own sign-in page leads on to a new password. */
  resetPassword = (): void => {
    this.update({ showsEmailForm: false });
    void this.openHostedPage({ kind: "email" });
  };

  private update(changes: Partial<SignInState>): void {
    this.store.setState(changes);
  }

  private async saveProfile({ id, profile }: SessionUser, input: ProfileInput): Promise<void> {
    const missing = profile.occupation ? { ...input, occupation: undefined } : input;
    if (!Object.values(missing).some((text) => text?.trim())) return;
    await this.applyOccupation(id, missing);
    await this.session.checkSession();
  }

  private inAppSignIn(provider: string) {
    if (provider === "apple") return this.auth.nativeApple;
    return provider === "google" ? this.auth.nativeGoogle : undefined;
  }

  private async signInInApp(
    provider: string,
    request: SocialAuthRequest,
    profile?: ProfileInput,
  ): Promise<void> {
    const signIn = this.inAppSignIn(provider);
    if (!signIn) return this.openHostedPage({ kind: "social", provider });
    this.update({ error: null, isSigningIn: true });
    let result: NativeAuthResult;
    try {
      result = await signIn(request);
      if (result.ok) result = await this.completeProfile(profile);
    } catch {
      result = { ok: false, code: "authentication_failed" };
    }
    this.update({ isSigningIn: false });
    if (result.ok) this.update({ signup: null });
    else if (result.code === "unsupported") await this.openHostedPage({ kind: "social", provider });
    else if (result.code === "account_not_found" && request.authType === "login") {
      const { firstname = "", lastname = "" } = result;
      this.update({ signup: { provider, firstName: firstname.trim(), lastName: lastname.trim() } });
    } else if (result.code !== "cancelled") {
      const { code, message } = result;
      this.update({ error: { kind: "native", code, message } });
    }
  }

  private async openHostedPage(target: LoginTarget): Promise<void> {
    this.lastTarget = target;
    this.stopWaiting(null);
    this.update({ isWaiting: true, signup: null });
    const wait = this.waits;
    try {
      await this.auth.launchLogin({ target });
      if (wait === this.waits) this.startPolling();
    } catch {
      if (wait === this.waits) this.stopWaiting({ kind: "launch" });
    }
  }

  private startPolling(): void {
    const deadline = Date.now() + POLL_TIMEOUT_MS;
    let isChecking = false;
    this.poll = setInterval(async () => {
      if (Date.now() > deadline) {
        this.stopWaiting({ kind: "timeout" });
        this.closeSurface();
      } else if (!isChecking && document.visibilityState === "visible") {
        isChecking = true;
        await this.finishIfSignedIn();
        isChecking = false;
      }
    }, POLL_INTERVAL_MS);
  }

  /** Ends the wait. The current error stays unless another one, or null, is passed. */
  private stopWaiting(error = this.store.getState().error): void {
    this.waits++;
    clearInterval(this.poll);
    this.poll = undefined;
    this.update({ isWaiting: false, error });
  }

  private closeSurface(): void {
    this.auth.closeLogin().catch(() => {});
  }

  /** The platform has just opened the session, so a check that finds none has only failed. */
  private async findNewSession(): Promise<SessionCheck> {
    for (let retries = 2; ; retries--) {
      const check = await this.session.checkSession();
      if (check.status !== "none" || retries === 0) return check;
      await sleep(POLL_INTERVAL_MS);
    }
  }

  private async enterNewSession(): Promise<void> {
    const isIn = await this.finishIfSignedIn(this.findNewSession());
    if (!isIn && this.poll === undefined) this.update({ error: { kind: "native", code: "network" } });
  }

  private async finishIfSignedIn(check = this.session.checkSession()): Promise<boolean> {
    const { status } = await check;
    if (status === "none") return false;
    this.stopWaiting();
    this.closeSurface();
    return true;
  }

  /** The user closed the platform's page, maybe after signing in there. */
  private async checkDismissal(): Promise<void> {
    const { poll } = this;
    if (poll === undefined || (await this.finishIfSignedIn())) return;
    if (this.poll === poll) this.stopWaiting({ kind: "dismissed" });
  }
}
