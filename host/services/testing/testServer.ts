/*
 * Lets tests talk to invented hosts without leaving the machine. The client sends the path and
 * query of each URL to one local server and names the host in a header, from which the server
 * rebuilds the URL for the test's own callback. A request is recorded before it is sent, so a
 * failed one is listed too.
 */
import { createServer, type IncomingMessage, type ServerResponse } from "node:http";
import type { AddressInfo } from "node:net";
import type { HttpClient, HttpRequest } from "../../shell/hostShell";

export interface TestServer {
  readonly http: HttpClient;
  /** The requests sent so far. */
  readonly requests: (HttpRequest & { readonly url: string })[];
  close(): Promise<void>;
}

/** A local server that plays every host, and a client that sends all requests to it. */
export async function startTestServer(
  respond: (url: URL, request: IncomingMessage, response: ServerResponse) => void,
): Promise<TestServer> {
  const server = createServer((request, response) => {
    // The URL of an incoming request has only path and query. The scheme isn't passed on, so the
    // callback sees https for http URLs as well.
    respond(new URL(request.url ?? "", `https://${request.headers["x-forwarded-host"]}`), request, response);
  });
  await new Promise<void>((resolve) => server.listen(0, "127.0.0.1", resolve));
  const { port } = server.address() as AddressInfo;

  const requests: TestServer["requests"] = [];
  return {
    requests,
    http: {
      fetch(url, request) {
        requests.push({ url, ...request });
        const { host, pathname, search } = new URL(url);
        const headers = { ...request.headers, "X-Forwarded-Host": host };
        // The headers stand after the spread, or the caller's own would replace them and the host
        // would be lost.
        return fetch(`http://127.0.0.1:${port}${pathname}${search}`, { ...request, headers });
      },
    },
    async close() {
      // Closing waits for open connections, and one that is kept alive or never answered would
      // hold it up.
      server.closeAllConnections();
      await new Promise((resolve) => server.close(resolve));
    },
  };
}
