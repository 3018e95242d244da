import type { PlatformRequest } from "./http";
import type { Account } from "./state/account";
import { Accounts } from "./state/accounts";
import { Attempts } from "./state/attempts";
import { Letters } from "./state/letters";
import { Library } from "./state/library";
import { ProjectStates } from "./state/projectStates";
import { SESSION_SECONDS, Sessions } from "./state/sessions";

const SESSION_COOKIE = "orbiden_session";

/** The platform's state, and the lookup of a request's account. */
export class Platform {
  readonly accounts: Accounts;
  readonly sessions: Sessions;
  readonly letters: Letters;
  readonly library: Library;
  readonly projectStates: ProjectStates;
  readonly attempts = new Attempts();

  constructor(dataFolder: string) {
    this.accounts = new Accounts(dataFolder);
    this.sessions = new Sessions(dataFolder);
    this.letters = new Letters(dataFolder);
    this.library = new Library(dataFolder);
    this.projectStates = new ProjectStates(dataFolder);
  }

  accountOf(request: PlatformRequest): Account | null {
    return this.accounts.byId(this.sessions.accountId(request.cookie(SESSION_COOKIE)));
  }

  /** Opens a session and returns its cookie header. */
  signIn(request: PlatformRequest, account: Account): Record<"Set-Cookie", string> {
    return sessionCookie(request, this.sessions.open(account), SESSION_SECONDS);
  }

  signOut(request: PlatformRequest): Record<"Set-Cookie", string> {
    const token = request.cookie(SESSION_COOKIE);
    if (token !== undefined) this.sessions.close(token);
    return sessionCookie(request, "", 0);
  }

  reset(): void {
    for (const state of [
      this.accounts,
      this.sessions,
      this.letters,
      this.library,
      this.projectStates,
      this.attempts,
    ])
      state.reset();
  }
}

/** All hosts of the domain share the session cookie. For direct requests it is a host-only cookie. */
function sessionCookie(request: PlatformRequest, token: string, seconds: number) {
  const attributes = [
    `${SESSION_COOKIE}=${token}`,
    "Path=/",
    `Max-Age=${seconds}`,
    "HttpOnly",
    "SameSite=Lax",
  ];
  if (request.forwardedDomain !== null) attributes.push(`Domain=${request.forwardedDomain}`);
  if (request.header("x-forwarded-proto") === "https") attributes.push("Secure");
  return { "Set-Cookie": attributes.join("; ") };
}
