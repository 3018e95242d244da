/*
 * Starts an HTTPS server on a free local port and a Chromium that resolves the hosts under
 * `.example` to it. Requests for the platform's hosts are forwarded to the platform over plain
 * HTTP, and those for other hosts are answered with a shop's markup or a file from `dist/page`.
 * The certificate is made anew at each launch. The server lives as long as the browser and closes
 * when that disconnects.
 */
import { generateKeyPairSync, sign } from "node:crypto";
import { existsSync, readFileSync } from "node:fs";
import { request as forward } from "node:http";
import { createServer } from "node:https";
import type { AddressInfo } from "node:net";
import { join, normalize } from "node:path";
import { type Browser, chromium } from "playwright";
import { findChromium } from "../scripts/chromium.mjs";
import { contentType } from "../shared/contentType";
import { isOrbidenHost } from "../shared/platformDomain";

/**
 * Encodes one DER element: tag, length, content. Lengths below 128 take one byte, and longer ones
 * are preceded by a byte that tells how many follow: 100 gives [100], 200 gives [0x81, 200], 300
 * gives [0x82, 1, 44]. Two bytes reach up to 65535.
 */
function der(tag: number, ...parts: Uint8Array[]): Buffer {
  const body = Buffer.concat(parts);
  const size =
    body.length < 128
      ? [body.length]
      : body.length < 256
        ? [0x81, body.length]
        : [0x82, body.length >> 8, body.length & 255];
  return Buffer.concat([Buffer.from([tag, ...size]), body]);
}

/** A certificate without names, signed by itself, for browsers that ignore what is wrong with it. */
function createCertificate(): { readonly key: string; readonly cert: string } {
  const { privateKey, publicKey } = generateKeyPairSync("ec", { namedCurve: "P-256" });
  const ecdsaWithSha256 = der(0x30, der(0x06, Buffer.from("2a8648ce3d040302", "hex")));
  const time = (text: string) => der(0x17, Buffer.from(text));
  // The signature's algorithm stands inside the signed content and again beside the signature, and
  // the two must agree.
  const content = der(
    0x30,
    der(0x02, Buffer.of(1)),
    ecdsaWithSha256,
    der(0x30),
    der(0x30, time("200101000000Z"), time("491231235959Z")),
    der(0x30),
    publicKey.export({ type: "spki", format: "der" }),
  );
  // A bit string starts with its number of unused bits, here 0.
  const signature = der(0x03, Buffer.of(0), sign("sha256", content, privateKey));
  const certificate = der(0x30, content, ecdsaWithSha256, signature).toString("base64");
  return {
    key: privateKey.export({ type: "pkcs8", format: "pem" }) as string,
    cert: `-----BEGIN CERTIFICATE-----\n${certificate}\n-----END CERTIFICATE-----`,
  };
}

/** Sites of others by their hosts: the markup of each one's page. Each also serves a copy of the built scripts. */
export type Shops = Map<string | undefined, string>;

/** A browser that finds the platform's hosts, and all others, under their real names: each is an origin of its own. */
export async function launchWithNamedHosts(platformUrl: string, shops: Shops = new Map()): Promise<Browser> {
  const server = createServer(createCertificate(), (request, response) => {
    const { host = "" } = request.headers;
    // Decoded before it is normalized, so that encoded dots and slashes collapse too:
    // "/%2e%2e%2fa" becomes "/../a" and then "/a".
    const path = normalize(decodeURIComponent(new URL(request.url ?? "", `https://${host}`).pathname));
    if (!isOrbidenHost(host)) {
      const file = join("dist/page", path);
      const isPage = path === "/" && shops.has(host);
      response.writeHead(isPage || existsSync(file) ? 200 : 404, {
        "Content-Type": isPage ? "text/html" : contentType(file),
      });
      response.end(isPage ? shops.get(host) : existsSync(file) && readFileSync(file));
      return;
    }
    // The `host` header is replaced below by the platform's own address, so these two headers
    // carry the name and scheme that the browser used.
    const headers = { ...request.headers, "x-forwarded-host": host, "x-forwarded-proto": "https" };
    const forwarded = forward(platformUrl + request.url, {
      method: request.method,
      headers: { ...headers, host: new URL(platformUrl).host },
    });
    forwarded.on("response", (answer) => {
      response.writeHead(answer.statusCode ?? 502, answer.headers);
      answer.pipe(response);
    });
    forwarded.on("error", () => response.destroy());
    request.pipe(forwarded);
  });
  // Port 0 lets the system choose, so the port is known only once the server listens.
  await new Promise<void>((listening) => server.listen(0, "127.0.0.1", listening));
  const { port } = server.address() as AddressInfo;
  const browser = await chromium.launch({
    executablePath: findChromium() ?? undefined,
    args: [
      "--use-angle=swiftshader",
      "--enable-unsafe-swiftshader",
      "--ignore-certificate-errors",
      `--host-resolver-rules=MAP *.example 127.0.0.1:${port}`,
    ],
  });
  // `close` alone would wait for connections that the browser had kept open.
  browser.on("disconnected", () => {
    server.closeAllConnections();
    server.close();
  });
  return browser;
}
