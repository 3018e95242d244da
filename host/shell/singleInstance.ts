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

  /** True if this is the first instance; otherwise that instance has received the command line. */
  async claim(argv: readonly string[]): Promise<boolean> {
    for (;;) {
      if (await this.listen()) return true;
      const found = this.socketFile();
      if (await this.handOver(argv)) return false;
      // A killed process left a stale socket file. Another instance may have replaced it meanwhile.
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

  /** Identifies the socket file, to detect its replacement by another of the same name. */
  private socketFile(): string | null {
    if (process.platform === "win32") return null;
    const file = statSync(join(this.userData, SOCKET), { throwIfNoEntry: false });
    return file ? `${file.ino} ${file.ctimeMs}` : null;
  }
}
