import { existsSync, readFileSync, statSync } from "node:fs";
import { extname, join, resolve, sep } from "node:path";
import { type Answer, redirect } from "../http";

const TYPES: Readonly<Record<string, string>> = {
  ".html": "text/html; charset=utf-8",
  ".js": "text/javascript",
  ".css": "text/css",
  ".json": "application/json",
  ".svg": "image/svg+xml",
  ".png": "image/png",
  ".jpg": "image/jpeg",
  ".woff2": "font/woff2",
  ".wasm": "application/wasm",
};

/** A file of the built app page. Its routes live in the fragment, so only "/" is the page itself. */
export function appPageFile(folder: string | undefined, path: string): Answer | null {
  if (folder === undefined || !existsSync(folder)) return path === "/" ? redirect("/dashboard/") : null;
  const root = resolve(folder);
  const file = join(root, path === "/" ? "index.html" : decodeURIComponent(path));
  if (!file.startsWith(root + sep) || !existsSync(file) || !statSync(file).isFile()) return null;
  const type = TYPES[extname(file)] ?? "application/octet-stream";
  return {
    status: 200,
    headers: { "Content-Type": type, "Cache-Control": "no-cache" },
    body: readFileSync(file),
  };
}
