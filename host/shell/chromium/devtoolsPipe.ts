/*
 * Carries the commands and events of many sessions over one pair of streams. Commands get ids from
 * a shared counter, and their promises wait in a map until the answer with that id arrives or the
 * pipe is closed. Events go to listeners by session and name.
 */
import type { Readable, Writable } from "node:stream";
import type { DevtoolsSession } from "./protocol";

interface Message {
  readonly id?: number;
  readonly sessionId?: string;
  readonly method?: string;
  readonly params?: unknown;
  readonly result?: unknown;
  readonly error?: { readonly message: string };
}

interface Request {
  readonly method: string;
  readonly resolve: (result: never) => void;
  readonly reject: (error: Error) => void;
}

type Listener = (params: never) => void;

/**
 * JSON escapes control characters inside strings, so this byte can't occur within a message.
 */
const END = 0;

/** The browser's debugging pipe: JSON messages, each terminated by a zero byte, for any number of sessions. */
export class DevtoolsPipe {
  private readonly requests = new Map<number, Request>();
  private readonly listeners = new Map<string, Listener[]>();
  private lastId = 0;
  private unfinished: Buffer[] = [];
  private isClosed = false;

  constructor(
    private readonly input: Writable,
    output: Readable,
  ) {
    // A stream error without a listener would be thrown and end the process.
    input.on("error", () => {}); // the launcher handles the browser's exit
    output.on("error", () => {});
    output.on("data", (chunk: Buffer) => this.read(chunk));
  }

  /** Without an id, the session of the browser itself. */
  session(sessionId?: string): DevtoolsSession {
    // The object holds no state, so sessions created twice for one id share their listeners.
    return {
      send: (method, ...[params]) => this.send(method, params, sessionId),
      on: (event, listener) => {
        const key = listenerKey(event, sessionId);
        // The array is replaced, not extended, so a listener added during an event isn't called
        // for that event.
        this.listeners.set(key, [...(this.listeners.get(key) ?? []), listener]);
      },
    };
  }

  /** Rejects all pending requests after the browser has exited. */
  close(): void {
    this.isClosed = true;
    for (const { method, reject } of this.requests.values()) reject(gone(method));
    this.requests.clear();
  }

  private send<Result>(method: string, params: unknown, sessionId?: string): Promise<Result> {
    const id = ++this.lastId;
    return new Promise((resolve, reject) => {
      if (this.isClosed) return reject(gone(method));
      this.requests.set(id, { method, resolve, reject });
      // JSON.stringify drops undefined fields, so a command to the browser itself carries no
      // sessionId.
      this.input.write(`${JSON.stringify({ id, method, params, sessionId })}\0`);
    });
  }

  private read(chunk: Buffer): void {
    let start = 0;
    for (let end = chunk.indexOf(END); end >= 0; end = chunk.indexOf(END, start)) {
      // Pieces are joined before decoding, which keeps characters split between chunks intact. If
      // a chunk ends in {"i and the next begins with d":2}, the message is {"id":2}.
      const message = Buffer.concat([...this.unfinished, chunk.subarray(start, end)]);
      this.unfinished = [];
      start = end + 1;
      this.receive(JSON.parse(message.toString()));
    }
    if (start < chunk.length) this.unfinished.push(chunk.subarray(start));
  }

  private receive({ id, method, sessionId, params, result, error }: Message): void {
    if (method !== undefined) {
      const listeners = this.listeners.get(listenerKey(method, sessionId)) ?? [];
      for (const listener of listeners) listener(params as never);
      return;
    }
    // Ids start at 1, so a message without one finds no request and is dropped.
    const request = this.requests.get(id ?? 0);
    if (!request) return;
    this.requests.delete(id ?? 0);
    if (error) request.reject(new Error(`${request.method}: ${error.message}`));
    else request.resolve(result as never);
  }
}

const listenerKey = (event: string, sessionId = ""): string => `${sessionId} ${event}`;

const gone = (method: string): Error => new Error(`${method}: the browser is gone`);
