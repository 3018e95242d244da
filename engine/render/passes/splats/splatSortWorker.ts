/*
 * Feeds the page's messages to one sort session, and hands each finished order back without a
 * copy.
 */
import { type SplatSortRequest, SplatSortSession } from "./splatSortSession";

const session = new SplatSortSession();

self.addEventListener("message", ({ data }: MessageEvent<SplatSortRequest>) => {
  const response = session.receive(data);
  if (response !== null) self.postMessage(response, { transfer: [response.order] });
});
