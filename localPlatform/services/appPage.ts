import { existsSync, readFileSync, statSync } from "node:fs";
import { join, resolve, sep } from "node:path";
import { contentType } from "../../shared/contentType";
import { type PlatformResponse, redirect } from "../http";

/** A file of the built app page. Its routes live in the fragment, so only "/" is the page itself. */
export function appPageFile(folder: string | undefined, path: string): PlatformResponse | null {
  if (folder === undefined || !existsSync(folder)) return path === "/" ? redirect("/dashboard/") : null;
  const root = resolve(folder);
  const file = join(root, path === "/" ? "index.html" : decodeURIComponent(path));
  if (!file.startsWith(root + sep) || !existsSync(file) || !statSync(file).isFile()) return null;
  return {
    status: 200,
    headers: {
      "Content-Type": contentType(file),
      "Cache-Control": path === "/" ? "no-store" : "no-cache", // or Back would show the page to the next user
      // Shared projects may show pages in frames, and could lay an invisible one with the user's account over a button.
      "Content-Security-Policy": "frame-ancestors 'none'",
    },
    body: readFileSync(file),
  };
}
