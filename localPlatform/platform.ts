/*
 * Holds the state objects of the local server and answers who sends a request and what that
 * account may do. A request's session cookie leads to a session, the session to an account, and
 * the account's role to its permissions. Signing in and out change the session store and return a
 * header, which the caller has to put on its response for the browser to follow. Apart from the
 * attempts, the state objects are all built on one data folder, and a reset goes through them one
 * by one.
 */
import { join } from "node:path";
import { type PermissionType, permissionsOf } from "../shared/permissions";
import type { PlatformRequest } from "./http";
import type { Workspace } from "./sample/workspaces";
import { type Account, roleOf } from "./state/account";
import { Accounts } from "./state/accounts";
import { Attempts } from "./state/attempts";
import { BinaryStore } from "./state/binaryStore";
import { Comments } from "./state/comments";
import { Letters } from "./state/letters";
import { Library } from "./state/library";
import { ProjectStates } from "./state/projectStates";
import { SESSION_SECONDS, Sessions } from "./state/sessions";
import { StaticFiles } from "./state/staticFiles";

const SESSION_COOKIE = "orbiden_session";

/** The platform's state, and the lookup of a request's account. */
export class Platform {
  readonly accounts: Accounts;
  readonly sessions: Sessions;
  readonly letters: Letters;
  readonly binaries: BinaryStore;
  readonly library: Library;
  readonly comments: Comments;
  readonly usageLogPath: string;
  readonly projectStates: ProjectStates;
  readonly staticFiles: StaticFiles;
  readonly attempts = new Attempts();

  constructor(dataFolder: string) {
    this.accounts = new Accounts(dataFolder);
    this.sessions = new Sessions(dataFolder);
    this.letters = new Letters(dataFolder);
    this.binaries = new BinaryStore(dataFolder);
    // Takes the binary store built on the line before, so these two can't change places.
    this.library = new Library(dataFolder, this.binaries);
    this.comments = new Comments(dataFolder);
    this.usageLogPath = join(dataFolder, "usage.jsonl");
    this.projectStates = new ProjectStates(dataFolder);
    this.staticFiles = new StaticFiles(dataFolder);
  }

  accountOf(request: PlatformRequest): Account | null {
    // A request without the cookie passes undefined down the same chain, and callers get null when
    // no account is found.
    return this.accounts.byId(this.sessions.accountId(request.cookie(SESSION_COOKIE)));
  }

  /** Whether the request comes from a member of the workspace whose role has the permission. */
  may(request: PlatformRequest, workspace: Workspace, permission: PermissionType): boolean {
    const account = this.accountOf(request);
    // For an anonymous request the optional chain gives undefined, and the comparison with true
    // turns that into a plain false.
    return (
      account?.workspaceIds.includes(workspace.id) === true && permissionsOf(roleOf(account)).has(permission)
    );
  }

  /** Opens a session and returns its cookie header. */
  signIn(request: PlatformRequest, account: Account): Record<"Set-Cookie", string> {
    return sessionCookie(request, this.sessions.open(account), SESSION_SECONDS);
  }

  signOut(request: PlatformRequest): Record<"Set-Cookie", string> {
    const token = request.cookie(SESSION_COOKIE);
    if (token !== undefined) this.sessions.close(token);
    // A Max-Age of 0 makes the browser drop its cookie. The header is sent even if the request had
    // none, so signing out twice does no harm.
    return sessionCookie(request, "", 0);
  }

  reset(): void {
    for (const state of [
      this.accounts,
      this.sessions,
      this.letters,
      this.library,
      this.binaries,
      this.comments,
      this.projectStates,
      this.staticFiles,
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
  // A browser replaces or drops a cookie only if its domain and path match, so signing in and out
  // both build their header here.
  if (request.forwardedDomain !== null) attributes.push(`Domain=${request.forwardedDomain}`);
  if (request.header("x-forwarded-proto") === "https") attributes.push("Secure");
  return { "Set-Cookie": attributes.join("; ") };
}
