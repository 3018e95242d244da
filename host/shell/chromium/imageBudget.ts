import { isQuickDrawing } from "../../../shared/quickDrawing";
import type { DevtoolsSession, Protocol } from "./protocol";

const MEGABYTE = 1024 * 1024;
/** For all images from the web between two acts of the user. */
const MAX_BYTES = 256 * MEGABYTE;
/** For one that doesn't say how long it is. */
const MAX_UNKNOWN_LENGTH = 32 * MEGABYTE;

/**
 * Bounds what images from the web may send: a project's styles can name any of them, and one that never ends would fill
 * the page's memory and keep coming when the project is left.
 */
export class ImageBudget {
  private left = MAX_BYTES;

  /** The user has done something, if only scrolled a list of images. */
  renew(): void {
    this.left = MAX_BYTES;
  }

  /** Decides about an image whose headers have arrived. */
  async admit(document: DevtoolsSession, paused: Protocol.Fetch.RequestPausedEvent): Promise<void> {
    const { requestId, responseStatusCode, responseHeaders = [] } = paused;
    const find = (name: string) =>
      responseHeaders.find((header) => header.name.toLowerCase() === name)?.value;
    const hasBody = responseStatusCode !== undefined && Math.trunc(responseStatusCode / 100) !== 3; // errors show too
    const mustRead = find("content-encoding") || isDrawing(paused); // a few bytes can unpack to gigabytes
    const length = mustRead ? "" : find("content-length");
    if (hasBody && !/^\d+$/.test(length ?? "")) return this.forward(document, paused);
    if (hasBody && !this.take(Number(length))) return refuse(document, requestId);
    await document.send("Fetch.continueRequest", { requestId });
  }

  /** Passes on a drawing, or an image of unknown length, once it is complete. */
  private async forward(document: DevtoolsSession, paused: Protocol.Fetch.RequestPausedEvent): Promise<void> {
    const { requestId, responseStatusCode = 200, responseHeaders = [] } = paused;
    const { stream: handle } = await document.send("Fetch.takeResponseBodyAsStream", { requestId });
    const chunks: Buffer[] = [];
    let size = 0;
    for (let isComplete = false; !isComplete; ) {
      const { data, base64Encoded, eof } = await document.send("IO.read", { handle, size: MEGABYTE });
      const chunk = Buffer.from(data, base64Encoded ? "base64" : "utf8");
      size += chunk.length;
      if (!this.take(chunk.length) || size > MAX_UNKNOWN_LENGTH) {
        await document.send("IO.close", { handle });
        return refuse(document, requestId);
      }
      chunks.push(chunk);
      isComplete = eof;
    }
    await document.send("IO.close", { handle });
    const body = Buffer.concat(chunks);
    if (isDrawing(paused) && !isQuickDrawing(body.toString())) return refuse(document, requestId);
    await document.send("Fetch.fulfillRequest", {
      requestId,
      responseCode: responseStatusCode,
      responseHeaders: responseHeaders.filter(({ name }) => !/^(?:content|transfer)-encoding$/i.test(name)),
      body: body.toString("base64"),
    });
  }

  private take(bytes: number): boolean {
    if (bytes > this.left) return false;
    this.left -= bytes;
    return true;
  }
}

function isDrawing({ responseHeaders = [] }: Protocol.Fetch.RequestPausedEvent): boolean {
  return responseHeaders.some(
    ({ name, value }) => /^content-type$/i.test(name) && /^\s*image\/svg/i.test(value),
  );
}

async function refuse(document: DevtoolsSession, requestId: string): Promise<void> {
  await document.send("Fetch.failRequest", { requestId, errorReason: "BlockedByClient" });
}
