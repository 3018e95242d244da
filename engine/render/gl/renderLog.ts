export const LogType = {
  PLAIN: 0,
  ERROR: 1,
  WARNING: 2,
  TEST_GOOD: 3,
  TEST_BAD: 4,
  TEST_WARN: 5,
  TEST_INFO: 6,
} as const;
export type LogType = (typeof LogType)[keyof typeof LogType];

/** By `LogType`. */
const PREFIXES = ["", "# Error #: ", "# Warning #: ", "[√] ", "[X] ", "[!] ", "[i] "];
const FOLD_MARKER = "...truncated ";

/** The log that was constructed last. GPU objects report to it, whichever viewer they draw for: it is for developers. */
export let currentRenderLog: RenderLog | null = null;

/** Writes to the current log, and starts one if there is none. */
export function logRender(message: string, type?: LogType): void {
  (currentRenderLog ?? new RenderLog()).log(message, type);
}

/** The renderer's newest log lines, after a marker that counts the dropped ones. */
export class RenderLog {
  readonly buffer: string[] = [];

  constructor(
    readonly logToConsole = true,
    readonly maxLines = 1000,
  ) {
    currentRenderLog = this;
  }

  log(message: string, type: LogType = LogType.PLAIN): void {
    const { buffer } = this;
    const line = PREFIXES[type] + message;
    buffer.push(`${line}\n`);
    if (this.logToConsole) console[type === LogType.ERROR ? "error" : "log"](line);
    if (buffer.length <= this.maxLines) return;
    const isFolded = buffer[0].startsWith(FOLD_MARKER);
    const dropped = isFolded ? Number.parseInt(buffer[0].slice(FOLD_MARKER.length), 10) : 0;
    buffer.splice(0, isFolded ? 2 : 1, FOLD_MARKER + (dropped + 1));
  }

  getNumLines(): number {
    return this.buffer.length;
  }

  getBlob(): Blob {
    return new Blob(this.buffer);
  }

  toString(): string {
    return this.buffer.join("\n");
  }
}
