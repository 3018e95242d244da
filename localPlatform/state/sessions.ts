/*
 * Hands out random tokens and one-time codes and turns them back into account ids. Sessions are
 * saved to a file under the SHA-256 digest of their token, while codes live in memory and end with
 * the process. Both carry an expiry time in milliseconds, which is compared with the clock when
 * they are used.
 */
import { createHash, randomBytes } from "node:crypto";
import { join } from "node:path";
import type { Account } from "./account";
import { JsonFile } from "./jsonFile";

/**
 * In seconds, 2,592,000 in all, so `open` multiplies it by 1000 to match `Date.now()`.
 */
export const SESSION_SECONDS = 30 * 24 * 3600;
const CODE_MS = 5 * 60_000;

interface Session {
  readonly accountId: string;
  readonly expiresAt: number;
}

const digest = (token: string): string => createHash("sha256").update(token).digest("hex");

/** The active sessions. The file holds only digests of their tokens. */
export class Sessions {
  private readonly file: JsonFile<Record<string, Session>>;
  private readonly codes = new Map<string, Session>();

  constructor(dataFolder: string) {
    this.file = new JsonFile(join(dataFolder, "sessions.json"), () => ({}));
  }

  open(account: Account): string {
    const token = randomBytes(32).toString("base64url");
    this.file.value[digest(token)] = {
      accountId: account.id,
      expiresAt: Date.now() + SESSION_SECONDS * 1000,
    };
    this.file.save();
    // The caller gets the only copy of the token, since it can't be worked out from the stored
    // digest.
    return token;
  }

  accountId(token: string | undefined): string | undefined {
    const session = token === undefined ? undefined : this.file.value[digest(token)];
    return session !== undefined && session.expiresAt > Date.now() ? session.accountId : undefined;
  }

  close(token: string): void {
    delete this.file.value[digest(token)];
    this.file.save();
  }

  closeAllOf(account: Account): void {
    // Keeps the sessions of all other accounts and replaces the whole record with them.
    const others = Object.entries(this.file.value).filter(([, session]) => session.accountId !== account.id);
    this.file.value = Object.fromEntries(others);
    this.file.save();
  }

  /** A one-time code for an account, used in deep links. */
  issueCode(account: Account): string {
    const code = randomBytes(24).toString("base64url");
    this.codes.set(code, { accountId: account.id, expiresAt: Date.now() + CODE_MS });
    return code;
  }

  /** The id of the account that a code is for. */
  redeemCode(code: string): string | undefined {
    const issued = this.codes.get(code);
    // Deleted before the expiry check, so a code is used up by its first try, even a late one.
    this.codes.delete(code);
    return issued !== undefined && issued.expiresAt > Date.now() ? issued.accountId : undefined;
  }

  reset(): void {
    this.codes.clear();
    this.file.reset();
  }
}
