/** The envelope of every window message between a viewer and the page that frames it. */
export interface ApiMessage {
  /** The viewer's API id. */
  readonly qelt_uuid: string;
  /** The host page's, in requests. It proves nothing: the viewer goes by the origin of the message event. */
  readonly origin?: string;
  /** Pairs a reply with its request. */
  readonly requestId?: string;
  /** An operation, or "eventUpdated", "requestImageUpload" or "postViewData" from the viewer. */
  readonly method: string;
  readonly ok?: boolean;
  readonly data?: unknown;
  readonly error?: string;
  /** Set in the "isReady" messages of a viewer that the browser has restored, whose id the host page may not know. */
  readonly isRestored?: true;
}

/** Whether the browser has restored this page, as after Back. The `src` of its frame may name another one. */
export function isRestored(): true | undefined {
  const [visit] = performance.getEntriesByType("navigation") as PerformanceNavigationTiming[];
  return (visit && visit.type !== "navigate") || undefined;
}

/** Logs the failure of an operation and returns the string that the host page gets. */
export function reportFailure(method: string, failure: unknown): string {
  console.error(failure);
  return describeFailure(method, failure);
}

export function describeFailure(method: string, failure: unknown): string {
  const message = typeof failure === "string" ? failure : (failure as Error | null | undefined)?.message;
  return `Error processing event "${method}": ${message || "Unexpected exception"}`;
}
