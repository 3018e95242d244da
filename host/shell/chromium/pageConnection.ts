import { randomBytes } from "node:crypto";
import { errorMessage } from "../../../shared/errorMessage";
import { isRecord } from "../../../shared/qelt3/ids";
import type { FromPage, ToPage } from "./pageScript";
import type { PageServer } from "./pageServer";
import { PAGE_ORIGIN } from "./pageUrls";
import type { DevtoolsSession } from "./protocol";

type OnCall = (group: string, method: string, args: readonly unknown[]) => Promise<unknown>;

/** Longer results go through the page server: the debugging pipe would copy them several times. */
const MAX_PIPED_LENGTH = 1 << 16;

/** Null for anything but a well-formed message: the page can replace the `JSON.stringify` that writes them. */
function parseMessage(payload: string): FromPage | null {
  let message: unknown;
  try {
    message = JSON.parse(payload);
  } catch {
    return null;
  }
  if (!isRecord(message)) return null;
  const { kind, url, id, group, method, args } = message;
  if (kind === "start" || kind === "resize") return { kind };
  if (kind === "newWindow" && typeof url === "string") return { kind, url };
  const isCall = kind === "call" && typeof id === "number" && Array.isArray(args);
  return isCall && typeof group === "string" && typeof method === "string"
    ? { kind, id, group, method, args }
    : null;
}

/** The host's end of the connection to the app page. It accepts messages from the page's main frame only. */
export class PageConnection {
  readonly binding = `line${randomBytes(16).toString("hex")}`;
  /** The script context of the app page; null while the main frame shows anything else. */
  private context: number | null = null;

  constructor(
    private readonly page: DevtoolsSession,
    private readonly server: PageServer,
    private readonly onCall: OnCall,
    private readonly onMessage: (message: Exclude<FromPage, { kind: "call" }>) => void,
  ) {}

  /** Call before the page's `Runtime` domain is enabled. */
  async enable(mainFrame: string): Promise<void> {
    const { page } = this;
    page.on("Runtime.executionContextCreated", ({ context: { id, origin, auxData } }) => {
      if (auxData?.frameId === mainFrame && auxData.isDefault)
        this.context = origin === PAGE_ORIGIN ? id : null;
    });
    page.on("Runtime.executionContextsCleared", () => {
      this.context = null; // the next process may use the same id for another frame
    });
    page.on("Runtime.bindingCalled", ({ name, payload, executionContextId }) => {
      if (name !== this.binding || executionContextId !== this.context) return;
      const message = parseMessage(payload);
      if (message) this.receive(message, executionContextId);
    });
    await page.send("Runtime.addBinding", { name: this.binding });
  }

  send(message: ToPage, context = this.context): void {
    if (context === null || context !== this.context) return;
    const request = {
      functionDeclaration: `function (message) { ${this.binding}(message); }`,
      arguments: [{ value: message }],
      executionContextId: context,
    };
    this.page.send("Runtime.callFunctionOn", request).catch(() => {}); // the document is gone
  }

  private receive(message: FromPage, context: number): void {
    if (message.kind === "call") {
      this.handleCall(message, context);
      return;
    }
    if (message.kind === "start") this.server.dropStored();
    this.onMessage(message);
  }

  private async handleCall(call: Extract<FromPage, { kind: "call" }>, context: number): Promise<void> {
    const { id, group, method, args } = call;
    try {
      this.send(this.pack(id, await this.onCall(group, method, args)), context);
    } catch (error) {
      const message = errorMessage(error);
      this.send({ kind: "failure", id, message }, context);
    }
  }

  private pack(id: number, value: unknown): ToPage {
    const isBytes = value instanceof Uint8Array;
    const packed = isBytes ? value : (JSON.stringify(value) ?? "");
    if (!isBytes && packed.length <= MAX_PIPED_LENGTH) return { kind: "result", id, value };
    return { kind: "stored", id, url: this.server.store(packed), isBytes };
  }
}
