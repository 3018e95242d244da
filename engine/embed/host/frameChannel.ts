import { API_READY_REQUEST_ID, createRequestId, findApiId, postMessageWithTransfer } from "../apiMessages";
import type { EventCallback } from "../eventManager";
import type { ApiMessage } from "../messageProtocol";
import type { ApiReadyInfo } from "../operations/readinessOperations";
import type { UploadImageHandler } from "../operations/uploadOperations";
import type { ApiMethod } from "../qeltApi";
import type { ViewerChannel } from "./viewerChannel";

interface PendingRequest {
  resolve(data: unknown): void;
  reject(error: unknown): void;
}

/** Frames whose new `src` hasn't loaded yet: their former page may still send messages. */
const changing = new WeakSet<EventTarget>();

/** Only pages that embed viewers need it, and from their start. */
export function watchFrames(): void {
  const onChange = (changes: MutationRecord[]) => {
    for (const { target } of changes) changing.add(target);
  };
  new MutationObserver(onChange).observe(document, { subtree: true, attributeFilter: ["src"] });
  document.addEventListener("load", ({ target }) => target && changing.delete(target), true);
}

/** Returns the id that the viewer derives from the same URL. A frame that has none is reloaded with a new one. */
function findOrAssignApiId(frame: HTMLIFrameElement): string {
  if (!frame.src) throw new Error("The viewer's frame has no src.");
  const url = new URL(frame.src);
  const known = findApiId(url);
  if (known) return known;
  const apiId = createRequestId();
  url.searchParams.set("apiId", apiId);
  frame.src = url.href;
  return apiId;
}

/** Talks to a viewer in a frame. A failed request rejects with a string. */
export class FrameChannel implements ViewerChannel {
  private apiId = "";
  /** The id that the frame's `src` names. A restored page may answer first, and be replaced by that of the `src`. */
  private expectedId = "";
  private readonly pending = new Map<string | undefined, PendingRequest>();
  private readonly listeners = new Map<string, readonly EventCallback[]>();
  private uploadHandler: UploadImageHandler | null = null;

  constructor(readonly element: HTMLIFrameElement) {}

  /** Settles on the viewer's own message or on its reply, so it doesn't matter which side starts first. */
  connect(): Promise<ApiReadyInfo> {
    this.apiId = this.expectedId = findOrAssignApiId(this.element);
    window.addEventListener("message", this.receive);
    return new Promise<unknown>((resolve, reject) => {
      const earlier = this.pending.get(API_READY_REQUEST_ID);
      const markReady = (data: unknown) => {
        earlier?.resolve(data);
        resolve(data);
      };
      const fail = (reason: unknown) => {
        earlier?.reject(reason);
        reject(reason);
      };
      this.pending.set(API_READY_REQUEST_ID, { resolve: markReady, reject: fail });
      this.request("isReady").then(markReady, fail);
    }) as Promise<ApiReadyInfo>;
  }

  close(): void {
    window.removeEventListener("message", this.receive);
  }

  request(method: ApiMethod, data?: unknown): Promise<unknown> {
    return new Promise((resolve, reject) => {
      const target = this.element.contentWindow;
      if (!target) throw new Error("The viewer's frame is not in the page.");
      const requestId = createRequestId();
      const message = { qelt_uuid: this.apiId, origin: window.origin, requestId, method, ok: true, data };
      postMessageWithTransfer(target, message satisfies ApiMessage);
      this.pending.set(requestId, { resolve, reject });
    });
  }

  async addListener(eventType: string, callback: EventCallback): Promise<void> {
    const former = this.listeners.get(eventType);
    this.listeners.set(eventType, [...(former ?? []), callback]);
    if (!former) await this.request("addEventListener", { eventType });
  }

  async removeListener(eventType: string, callback: EventCallback): Promise<void> {
    const rest = this.listeners.get(eventType)?.filter((listener) => listener !== callback);
    if (rest?.length) this.listeners.set(eventType, rest);
    else if (this.listeners.delete(eventType)) await this.request("removeEventListener", { eventType });
  }

  setUploadHandler(handler: UploadImageHandler | null): Promise<unknown> {
    this.uploadHandler = handler;
    return this.request(handler ? "setUploadImageHandler" : "clearUploadImageHandler");
  }

  private readonly receive = ({ data: message, source }: MessageEvent<ApiMessage | null>): void => {
    if (!message || source !== this.element.contentWindow) return;
    if (message.qelt_uuid !== this.apiId) {
      const isRestored = message.isRestored && !changing.has(this.element);
      if (!isRestored && message.qelt_uuid !== this.expectedId) return;
      this.apiId = message.qelt_uuid;
    }
    const { requestId, method, ok, data, error } = message;
    const request = this.pending.get(requestId);
    this.pending.delete(requestId);
    if (!ok) request?.reject(error);
    else if (method === "eventUpdated") this.emit(data as { eventType: string; eventData: never });
    else if (method === "requestImageUpload") void this.upload(data as string);
    else {
      if (method === "isReady") this.subscribeAgain();
      request?.resolve(data);
    }
  };

  /** The frame may have got another page, whose viewer knows of no listener. */
  private subscribeAgain(): void {
    for (const eventType of this.listeners.keys()) void this.request("addEventListener", { eventType });
    if (this.uploadHandler) void this.request("setUploadImageHandler");
  }

  private emit({ eventType, eventData }: { eventType: string; eventData: never }): void {
    for (const listener of this.listeners.get(eventType) ?? []) listener(eventData);
  }

  private async upload(materialName: string): Promise<void> {
    if (this.uploadHandler) await this.request("respondImageUpload", await this.uploadHandler(materialName));
  }
}
