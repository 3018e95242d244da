import type { EventCallback } from "../eventManager";
import type { ApiReadyInfo } from "../operations/readinessOperations";
import type { UploadImageHandler } from "../operations/uploadOperations";
import type { ApiMethod } from "../qeltApi";

/** How a client reaches its viewer: by messages to a frame, or by calls on an element of the same page. */
export interface ViewerChannel {
  readonly element: Element;
  /** Resolves when the viewer shows its scene. */
  connect(): Promise<ApiReadyInfo>;
  request(method: ApiMethod, data?: unknown): Promise<unknown>;
  addListener(eventType: string, callback: EventCallback): Promise<unknown>;
  removeListener(eventType: string, callback: EventCallback): Promise<unknown>;
  setUploadHandler(handler: UploadImageHandler | null): Promise<unknown>;
  /** Pending requests stay pending. */
  close(): void;
}
