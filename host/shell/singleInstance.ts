import { createHash } from "node:crypto";
import { statSync, unlinkSync } from "node:fs";
import { connect, createServer, type Server } from "node:net";
import { join } from "node:path";
import { json } from "node:stream/consumers";

const NOBODY_LISTENS = new Set(["ECONNREFUSED", "ECONNRESET", "ENOENT"]);

const SOCKET = "instance.sock";

/** Lets one process per user-data folder run; later ones hand it their command line. */
export class SingleInstance {
  private readonly address: string;
  private server: Server | null = null;

  constructor(
    private readonly userData: string,
    private readonly onSecondInstance: (argv: string[]) => void,
  ) {
    this.address =
      process.platform === "win32"
        ? `\\\\.\\pipe\\orbiden-manager-${createHash("sha256").update(userData).digest("hex")}`
        : SOCKET;
  }

  /** Whether this process is the one; if not, the one has taken the command line. */
  async claim(argv: readonly string[]): Promise<boolean> {
    for (;;) {
      if (await this.listen()) return true;
      const found = this.socketFile();
      if (await this.handOver(argv)) return false;
      // Nobody listens: a process that was killed left the file. Another start may have replaced it meanwhile.
      if (found !== null && this.socketFile() === found) unlinkSync(join(this.userData, SOCKET));
    }
  }

  release(): void {
    if (this.server) this.inFolder(() => this.server?.close());
  }

  private listen(): Promise<boolean> {
    const server = createServer({ allowHalfOpen: true }, async (socket) => {
      socket.on("error", () => socket.destroy());
      const argv = await json(socket).catch(() => null);
      socket.end();
      if (Array.isArray(argv)) this.onSecondInstance(argv);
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

  private handOver(argv: readonly string[]): Promise<boolean> {
    return new Promise((resolve, reject) => {
      const socket = this.inFolder(() => connect(this.address));
      socket.once("error", (error: NodeJS.ErrnoException) =>
        NOBODY_LISTENS.has(error.code ?? "") ? resolve(false) : reject(error),
      );
      socket.once("close", (failed) => failed || resolve(true));
      socket.resume().end(JSON.stringify(argv));
    });
  }

  /** Sockets are named from where they lie: the system cuts their paths off at some hundred bytes. */
  private inFolder<Result>(use: () => Result): Result {
    const before = process.cwd();
    process.chdir(this.userData);
    try {
      return use();
    } finally {
      process.chdir(before);
    }
  }

  /** Tells one socket file from the next of the same name. */
  private socketFile(): string | null {
    if (process.platform === "win32") return null;
    const file = statSync(join(this.userData, SOCKET), { throwIfNoEntry: false });
    return file ? `${file.ino} ${file.ctimeMs}` : null;
  }
}
