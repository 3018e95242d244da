import { randomBytes } from "node:crypto";
import type { FromPage, ToPage } from "./pageScript";
import type { PageServer } from "./pageServer";
import type { DevtoolsSession } from "./protocol";

type OnCall = (group: string, method: string, args: readonly unknown[]) => Promise<unknown>;

/** Longer answers go over the page server: the debugging pipe would hold them several times over. */
const MAX_PIPED_LENGTH = 1 << 16;

/** The host's end of the line to the page. */
export class PageLine {
  readonly binding = `line${randomBytes(16).toString("hex")}`;
  /** The script context of the document that is shown. */
  private context: number | null = null;

  constructor(
    private readonly page: DevtoolsSession,
    private readonly server: PageServer,
    private readonly onCall: OnCall,
    private readonly onMessage: (message: Exclude<FromPage, { kind: "call" }>) => void,
  ) {}

  /** Listens to the page or to a frame in it. */
  async enable(frame: DevtoolsSession): Promise<void> {
    frame.on("Runtime.bindingCalled", ({ name, payload, executionContextId }) => {
      if (name === this.binding) this.receive(JSON.parse(payload), executionContextId);
    });
    // Whatever a document logs is held for this listener, scenes of hundreds of megabytes included.
    frame.on("Runtime.consoleAPICalled", ({ args }) => {
      if (!args.some(({ objectId }) => objectId)) return;
      frame.send("Runtime.releaseObjectGroup", { objectGroup: "console" }).catch(() => {});
    });
    await Promise.all([
      frame.send("Runtime.enable"),
      frame.send("Runtime.addBinding", { name: this.binding }),
    ]);
  }

  send(message: ToPage, context = this.context): void {
    if (context === null) return;
    const request = {
      functionDeclaration: `function (message) { ${this.binding}(message); }`,
      arguments: [{ value: message }],
      executionContextId: context,
    };
    this.page.send("Runtime.callFunctionOn", request).catch(() => {}); // the document is gone
  }

  private receive(message: FromPage, context: number): void {
    if (message.kind === "call") {
      this.answer(message, context);
      return;
    }
    if (message.kind === "start") {
      this.context = context;
      this.server.dropStored();
    }
    this.onMessage(message);
  }

  private async answer(call: Extract<FromPage, { kind: "call" }>, context: number): Promise<void> {
    const { id, group, method, args } = call;
    try {
      this.send(this.pack(id, await this.onCall(group, method, args)), context);
    } catch (error) {
      const message = error instanceof Error ? error.message : String(error);
      this.send({ kind: "failure", id, message }, context);
    }
  }

  private pack(id: number, value: unknown): ToPage {
    const isBytes = value instanceof Uint8Array;
    const packed = isBytes ? value : (JSON.stringify(value) ?? "");
    if (!isBytes && packed.length <= MAX_PIPED_LENGTH) return { kind: "answer", id, value };
    return { kind: "stored", id, address: this.server.store(packed), isBytes };
  }
}
