import { readFile } from "node:fs/promises";
import { extname, join, normalize } from "node:path";

/**
 * The types that browsers insist on; they guess the rest.
 * @type {Record<string, string>}
 */
export const TYPES = {
  ".js": "text/javascript",
  ".css": "text/css",
  ".svg": "image/svg+xml",
  ".wasm": "application/wasm",
};

/**
 * Reads a file that lies inside a folder, or resolves to null.
 * @param {string} folder
 * @param {string} name
 */
export function readBelow(folder, name) {
  return readFile(join(folder, normalize(`/${name}`))).catch(() => null);
}

/**
 * A Vite plugin that serves files, untransformed, below a path of the development and test servers.
 * @param {string} path
 * @param {(name: string) => Promise<Uint8Array | null> | null} read
 * @returns {import("vite").Plugin}
 */
export function serveFiles(path, read) {
  return {
    name: `serve ${path}`,
    configureServer(server) {
      server.middlewares.use(path, async (request, response) => {
        const name = decodeURIComponent(new URL(request.url ?? "", "http://localhost").pathname.slice(1));
        const bytes = await read(name);
        response.writeHead(bytes ? 200 : 404, {
          "content-type": TYPES[extname(name)] ?? "application/octet-stream",
        });
        response.end(bytes);
      });
    },
  };
}
