/*
 * Forwards requests to the viewer object that an element holds, polling until there is one. The
 * channel keeps its own record of listeners and the upload handler, because a later viewer of the
 * same element starts without them; `connect` hands them over. Each subscription remembers the
 * viewer it was made with, so that a repeated `connect` doesn't subscribe it twice.
 */
import { sleep } from "../../../shared/sleep";
import type { EventCallback } from "../eventManager";
import { reportFailure } from "../messageProtocol";
import type { ApiReadyInfo } from "../operations/readinessOperations";
import type { UploadImageHandler } from "../operations/uploadOperations";
import type { ApiMethod } from "../qeltApi";
import type { QeltModel } from "./qeltModel";
import type { ViewerChannel } from "./viewerChannel";

const POLL_INTERVAL_MS = 50;

interface Subscription {
  readonly eventType: string;
  readonly callback: EventCallback;
  /** The viewer that knows of it, or null after a failure; missing while it is being told. */
  api?: unknown;
}

/** Calls the viewer of a model element directly. A failed request rejects with an `Error`. */
export class ElementChannel implements ViewerChannel {
  private subscriptions: Subscription[] = [];
  private uploadHandler: UploadImageHandler | null = null;

  /** The element has no methods of its own until its class is defined. */
  constructor(readonly element: Element & Partial<Pick<QeltModel, "getApi" | "getFailure">>) {}

  async connect(): Promise<ApiReadyInfo> {
    const info = await this.request("isReady");
    // The element may have got another viewer, which knows of no listener.
    const api = this.element.getApi?.();
    // An undefined `api` means that another call is already subscribing it. Null equals no viewer,
    // so such a subscription is tried again.
    for (const subscription of this.subscriptions)
      if (subscription.api !== undefined && subscription.api !== api) await this.subscribe(subscription);
    if (this.uploadHandler) await this.setUploadHandler(this.uploadHandler);
    return info as ApiReadyInfo;
  }

  close(): void {}

  async request(method: ApiMethod, data?: unknown): Promise<unknown> {
    const { element } = this;
    try {
      // Ends on a viewer or a recorded failure; an element outside the page throws instead of
      // being polled forever.
      while (!element.getApi?.() && !element.getFailure?.()) {
        if (!element.isConnected) throw new Error("The viewer's element is not in the page.");
        await sleep(POLL_INTERVAL_MS);
      }
      const api = element.getApi?.();
      if (!api) throw element.getFailure?.();
      // Without this `await`, a rejected promise would bypass the `catch` and reach the caller
      // unwrapped.
      return await (api[method] as (data: unknown) => unknown)(data);
    } catch (cause) {
      throw new Error(reportFailure(method, cause), { cause });
    }
  }

  addListener(eventType: string, callback: EventCallback): Promise<unknown> {
    const subscription = { eventType, callback };
    this.subscriptions.push(subscription);
    return this.subscribe(subscription);
  }

  removeListener(eventType: string, callback: EventCallback): Promise<unknown> {
    // Dropped before the request is sent, so a later `connect` can't bring the listener back.
    this.subscriptions = this.subscriptions.filter(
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

  private async subscribe(subscription: Subscription): Promise<void> {
    const { eventType, callback } = subscription;
    // Cleared before the first `await`, so that an overlapping `connect` skips it.
    subscription.api = undefined;
    try {
      await this.request("addEventListener", { eventType, callback });
    } finally {
      // Read only now, since the viewer may have appeared while the request waited.
      subscription.api = this.element.getApi?.() ?? null;
    }
  }
}
