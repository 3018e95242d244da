import { createHash } from "node:crypto";
import { statSync, unlinkSync } from "node:fs";
import { connect, createServer, type Server } from "node:net";
import { join } from "node:path";
import { json } from "node:stream/consumers";

const NOBODY_LISTENS = new Set(["ECONNREFUSED", "ECONNRESET", "ENOENT"]);

/** Lets one process per user-data folder run; later ones hand it their command line. */
export class SingleInstance {
  private readonly address: string;
  private server: Server | null = null;

  constructor(
    userData: string,
    private readonly onSecondInstance: (argv: string[]) => void,
  ) {
    this.address =
      process.platform === "win32"
        ? `\\\\.\\pipe\\orbiden-manager-${createHash("sha256").update(userData).digest("hex")}`
        : join(userData, "instance.sock");
  }

  /** Whether this process is the one; if not, the one has taken the command line. */
  async claim(argv: readonly string[]): Promise<boolean> {
    for (;;) {
      if (await this.listen()) return true;
      const found = this.socketFile();
      if (await this.handOver(argv)) return false;
      // Nobody listens: a process that was killed left the file. Another start may have replaced it meanwhile.
      if (found !== null && this.socketFile() === found) unlinkSync(this.address);
    }
  }

  release(): void {
    this.server?.close();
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
      server.listen(this.address, () => {
        this.server = server.unref();
        resolve(true);
      });
    });
  }

  private handOver(argv: readonly string[]): Promise<boolean> {
    return new Promise((resolve, reject) => {
      const socket = connect(this.address);
      socket.once("error", (error: NodeJS.ErrnoException) =>
        NOBODY_LISTENS.has(error.code ?? "") ? resolve(false) : reject(error),
      );
      socket.once("close", (failed) => failed || resolve(true));
      socket.resume().end(JSON.stringify(argv));
    });
  }

  /** Tells one socket file from the next of the same name. */
  private socketFile(): string | null {
    if (process.platform === "win32") return null;
    const file = statSync(this.address, { throwIfNoEntry: false });
    return file ? `${file.ino} ${file.ctimeMs}` : null;
  }
}
