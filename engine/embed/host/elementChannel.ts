import { sleep } from "../../../shared/sleep";
import type { EventCallback } from "../eventManager";
import { reportFailure } from "../messageProtocol";
import type { ApiReadyInfo } from "../operations/readinessOperations";
import type { UploadImageHandler } from "../operations/uploadOperations";
import type { ApiMethod } from "../qeltApi";
import type { QeltModel } from "./qeltModel";
import type { ViewerChannel } from "./viewerChannel";

const POLL_INTERVAL_MS = 50;

/** Calls the viewer of a model element directly. A failed request rejects with an `Error`. */
export class ElementChannel implements ViewerChannel {
  private listeners: { readonly eventType: string; readonly callback: EventCallback }[] = [];
  private uploadHandler: UploadImageHandler | null = null;
  private api: unknown;

  /** The element has no methods of its own until its class is defined. */
  constructor(readonly element: Element & Partial<Pick<QeltModel, "getApi" | "getFailure">>) {}

  async connect(): Promise<ApiReadyInfo> {
    const info = await this.request("isReady");
    const former = this.api;
    this.api = this.element.getApi?.();
    if (former && former !== this.api) await this.subscribeAgain();
    return info as ApiReadyInfo;
  }

  close(): void {}

  async request(method: ApiMethod, data?: unknown): Promise<unknown> {
    const { element } = this;
    try {
      while (!element.getApi?.() && !element.getFailure?.()) {
        if (!element.isConnected) throw new Error("The viewer's element is not in the page.");
        await sleep(POLL_INTERVAL_MS);
      }
      const api = element.getApi?.();
      if (!api) throw element.getFailure?.();
      return await (api[method] as (data: unknown) => unknown)(data);
    } catch (cause) {
      throw new Error(reportFailure(method, cause), { cause });
    }
  }

  addListener(eventType: string, callback: EventCallback): Promise<unknown> {
    this.listeners.push({ eventType, callback });
    return this.request("addEventListener", { eventType, callback });
  }

  removeListener(eventType: string, callback: EventCallback): Promise<unknown> {
    this.listeners = this.listeners.filter(
      (each) => each.eventType !== eventType || each.callback !== callback,
    );
    return this.request("removeEventListener", { eventType, callback });
  }

  setUploadHandler(handler: UploadImageHandler | null): Promise<unknown> {
    this.uploadHandler = handler;
    return handler
      ? this.request("setUploadImageHandler", { handler })
      : this.request("clearUploadImageHandler");
  }

  /** The element has got another viewer, which knows of no listener. */
  private async subscribeAgain(): Promise<void> {
    for (const listener of this.listeners) await this.request("addEventListener", listener);
    if (this.uploadHandler) await this.setUploadHandler(this.uploadHandler);
  }
}
