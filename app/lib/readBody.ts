import { TOO_LARGE } from "../../shared/downloadErrors";

/** The body of a response. Rejects as soon as it exceeds the limit. */
export function readBody({ body, headers }: Response, maxBytes: number): Promise<Blob> {
  let size = 0;
  const limit = new TransformStream<Uint8Array, Uint8Array>({
    transform(chunk, controller) {
      size += chunk.length;
      if (size > maxBytes) throw new Error(`The file is ${TOO_LARGE}`);
      controller.enqueue(chunk);
    },
  });
  return new Response(body?.pipeThrough(limit), { headers }).blob();
}
