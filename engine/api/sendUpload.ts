/**
 * Sends a request through XMLHttpRequest, which exposes upload progress, and wraps the outcome in
 * a fetch-style Response. These statuses need a null body, since the Response constructor throws
 * if given one.
 */
const NULL_BODY_STATUSES = [204, 205, 304];

/** Does what `fetch` does, and also reports that the upload makes progress. */
export function sendUpload(
  url: string,
  { method = "GET", headers, body, signal }: RequestInit,
  onProgress: () => void,
): Promise<Response> {
  return new Promise((resolve, reject) => {
    // Throwing inside the executor rejects the promise, so an already aborted signal sends
    // nothing.
    signal?.throwIfAborted();
    const request = new XMLHttpRequest();
    request.open(method, url);
    request.responseType = "blob";
    new Headers(headers).forEach((value, name) => {
      request.setRequestHeader(name, value);
    });
    request.upload.onprogress = onProgress;
    request.onprogress = onProgress;
    request.onload = () => {
      const { status, statusText, response } = request;
      resolve(new Response(NULL_BODY_STATUSES.includes(status) ? null : response, { status, statusText }));
    };
    request.onerror = () => reject(new TypeError("Failed to fetch"));
    // Rejects with the signal's own reason, so callers can tell a timeout from other aborts.
    request.onabort = () => reject(signal?.reason);
    signal?.addEventListener("abort", () => request.abort());
    request.send(body as XMLHttpRequestBodyInit);
  });
}
