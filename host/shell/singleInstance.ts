import { createHash } from "node:crypto";
import { linkSync, rmSync, type Stats, statSync, unlinkSync } from "node:fs";
import { connect, createServer, type Server } from "node:net";
import { join } from "node:path";
import { json } from "node:stream/consumers";
import { setTimeout as sleep } from "node:timers/promises";

const NOBODY_LISTENS = new Set(["ECONNREFUSED", "ECONNRESET", "EPIPE", "ENOENT"]);

const SOCKET = "instance.sock";
/** The response of an instance that is about to end. */
const CLOSING = "closing";
/** How long an instance may take to listen on its socket, or to remove a stale one. */
const START_MS = 1000;
const RETRY_MS = 10;

/** The clock may have been set back since. */
const isOlderThanStart = (time: number): boolean => Math.abs(Date.now() - time) > START_MS;

/** Lets one process per user-data folder run; later ones hand it their command line. */
export class SingleInstance {
  private readonly address: string;
  private server: Server | null = null;

  constructor(
    private readonly userData: string,
    /** Returns false if this instance is about to end; the other one then waits for that, and runs itself. */
    private readonly onSecondInstance: (argv: string[]) => boolean,
  ) {
    this.address =
      process.platform === "win32"
        ? `\\\\.\\pipe\\orbiden-manager-${createHash("sha256").update(userData).digest("hex")}`
        : SOCKET;
  }

  /** True if this is the first instance; otherwise that instance has received the command line. */
  async claim(argv: readonly string[]): Promise<boolean> {
    for (;;) {
      if (await this.listen()) return true;
      const found = statSync(join(this.userData, SOCKET), { throwIfNoEntry: false });
      const response = await this.handOver(argv);
      if (response === "") return false;
      if (response === null && found && isOlderThanStart(found.mtimeMs)) this.removeStale(found);
      else await sleep(RETRY_MS);
    }
  }

  release(): void {
    if (this.server) this.inFolder(() => this.server?.close());
  }

  private listen(): Promise<boolean> {
    const server = createServer({ allowHalfOpen: true }, async (socket) => {
      socket.on("error", () => socket.destroy());
      // Kept open for the response.
      const argv = await json(socket.iterator({ destroyOnReturn: false })).catch(() => null);
      socket.end(Array.isArray(argv) && !this.onSecondInstance(argv) ? CLOSING : "");
    });
    return new Promise((resolve, reject) => {
      server.once("error", (error: NodeJS.ErrnoException) =>
        error.code === "EADDRINUSE" ? resolve(false) : reject(error),
      );
      server.once("listening", () => {
        this.server = server.unref();
        resolve(true);
      });
      this.inFolder(() => server.listen(this.address));
    });
  }

  /** Returns what the running instance responds: nothing once it has the command line. Null if there is none. */
  private handOver(argv: readonly string[]): Promise<string | null> {
    return new Promise((resolve, reject) => {
      let response = "";
      const socket = this.inFolder(() => connect(this.address));
      socket.once("error", (error: NodeJS.ErrnoException) =>
        NOBODY_LISTENS.has(error.code ?? "") ? resolve(null) : reject(error),
      );
      socket.once("close", (failed) => failed || resolve(response));
      socket.on("data", (chunk) => {
        response += chunk;
      });
      socket.end(JSON.stringify(argv));
    });
  }

  /** Uses a relative socket path, since the system truncates paths at about 100 bytes. */
  private inFolder<Result>(use: () => Result): Result {
    const before = process.cwd();
    process.chdir(this.userData);
    try {
      return use();
    } finally {
      process.chdir(before);
    }
  }

  /**
   * Removes the socket file of a killed process. Of the instances that find it at once, the one that links it may do
   * so: the file stays in place until then, so that nobody removes the socket that a faster instance has created.
   */
  private removeStale(found: Stats): void {
    const path = join(this.userData, SOCKET);
    const claim = `${path}.${found.ino}`;
    try {
      linkSync(path, claim);
    } catch (error) {
      const { code } = error as NodeJS.ErrnoException;
      if (code !== "ENOENT" && code !== "EEXIST") throw error;
      const claimed = statSync(claim, { throwIfNoEntry: false });
      if (claimed && isOlderThanStart(claimed.ctimeMs)) rmSync(claim, { force: true });
      return;
    }
    const { ino, mtimeMs } = statSync(claim);
    if (ino === found.ino && mtimeMs === found.mtimeMs) unlinkSync(path);
    unlinkSync(claim);
  }
}
