import { mkdirSync, readFileSync, renameSync, rmSync, writeFileSync } from "node:fs";
import { dirname } from "node:path";
import type { CookieJar } from "tough-cookie";
import type { CookieStore, ShellCookie } from "../hostShell";

/** The session's cookies. Persistent ones are stored in a file that only the user can read. */
export class SessionCookies implements CookieStore {
  /** Counts the calls of `remove`. */
  removals = 0;
  private jar: Promise<CookieJar> | null = null;

  constructor(private readonly path: string) {}

  /** The `Cookie` header for a URL. */
  async header(url: string): Promise<string> {
    return (await this.load()).getCookieString(url);
  }

  /** Stores the cookies that a response set. */
  async receive(url: string, setCookies: readonly string[]): Promise<void> {
    if (setCookies.length === 0) return;
    const jar = await this.load();
    for (const cookie of setCookies) await jar.setCookie(cookie, url, { ignoreError: true });
    await this.save(jar);
  }

  async get({ domain }: { readonly domain: string }): Promise<readonly ShellCookie[]> {
    const jar = await this.load();
    return (await jar.store.getAllCookies()).flatMap(({ key, domain: host, path, secure }) =>
      host !== null && (host === domain || host.endsWith(`.${domain}`))
        ? [{ name: key, domain: host, path: path ?? undefined, secure }]
        : [],
    );
  }

  async remove(url: string, name: string): Promise<void> {
    this.removals++;
    const jar = await this.load();
    for (const { key, domain, path } of await jar.getCookies(url)) {
      if (key === name) await jar.store.removeCookie(domain ?? "", path ?? "/", key);
    }
    await this.save(jar);
  }

  private load(): Promise<CookieJar> {
    this.jar ??= this.read();
    return this.jar;
  }

  private async read(): Promise<CookieJar> {
    const { CookieJar } = await import("tough-cookie"); // slow to load, and the first window needs none of it
    try {
      return await CookieJar.deserialize(readFileSync(this.path, "utf8"));
    } catch {
      return new CookieJar();
    }
  }

  private async save(jar: CookieJar): Promise<void> {
    const stored = await jar.serialize();
    const cookies = stored.cookies.filter(({ expires, maxAge }) => expires || typeof maxAge === "number");
    const fresh = `${this.path}.new`;
    try {
      mkdirSync(dirname(this.path), { recursive: true });
      writeFileSync(fresh, JSON.stringify({ ...stored, cookies }), { mode: 0o600 });
      renameSync(fresh, this.path);
    } catch (error) {
      // The session now lasts until the app quits.
      console.warn("[session] the cookies could not be stored", error);
      this.removeFile();
    }
  }

  /** The stored session may have been signed out of. */
  private removeFile(): void {
    try {
      rmSync(this.path, { force: true });
    } catch {
      // The disk is read-only.
    }
  }
}
