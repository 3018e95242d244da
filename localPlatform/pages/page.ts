import font from "@fontsource-variable/inter/files/inter-latin-wght-normal.woff2?inline";
import type { PlatformRequest, PlatformResponse } from "../http";
import { type Html, html } from "./html";
import styles from "./page.css?raw";

interface PageOptions {
  readonly status?: number;
  /** A wide layout for long content. */
  readonly wide?: boolean;
  /** Lets pages of any site frame it. */
  readonly mayBeFramed?: boolean;
  /** For a page that other hosts show, too: its links lead to the website. */
  readonly request?: PlatformRequest;
}

const mark = (color: string): Html =>
  html`<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 16 16" fill="${color}" aria-hidden="true"><path d="M13.88 6.18A6.6 6.6 0 1 1 9.82 2.12A3.2 3.2 0 0 0 9.65 3.29A4.3 4.3 0 1 0 12.71 6.35A3.2 3.2 0 0 0 13.88 6.18Z"/><circle cx="12.85" cy="3.15" r="2.1"/></svg>`;
export const ICON = `data:image/svg+xml,${encodeURIComponent(mark("#8b9dff").text)}`;

export function htmlResponse(body: string, policy: string, status = 200): PlatformResponse {
  const headers = {
    "Content-Type": "text/html; charset=utf-8",
    "Content-Security-Policy": policy,
    "Cache-Control": "no-store", // or Back would show it to the next user
  };
  return { status, headers, body };
}

/** Otherwise, Back onto a page that answered a form would ask whether to send the form again. */
const FORGET_FORM = html`<script>history.replaceState(null, "", location.href)</script>`;

/** Renders a website page in the common layout. */
export function page(title: string, body: Html, options: PageOptions = {}): PlatformResponse {
  const toWebsite = (path: string) => options.request?.urlOf("www", path) ?? path;
  const { text } = html`<!doctype html>
<html lang="en">
<meta charset="utf-8">
<meta name="viewport" content="width=device-width">
<title>${title} · Orbiden</title>
<link rel="icon" href="${ICON}">
<link rel="stylesheet" href="/hosted/page.css">
<body>
<header><a class="brand" href="${toWebsite("/dashboard/")}">${mark("currentColor")} Orbiden</a></header>
<main class="${options.wide ? "wide" : ""}">${body}</main>
<footer><a href="${toWebsite("/terms-of-service/")}">Terms of Service</a><a href="${toWebsite("/privacy-policy/")}">Privacy Policy</a></footer>
${FORGET_FORM}
</body>
</html>`;
  return htmlResponse(text, options.mayBeFramed ? "" : "frame-ancestors 'none'", options.status);
}

const fixed = (type: string, body: string | Uint8Array): PlatformResponse => ({
  status: 200,
  headers: { "Content-Type": type, "Cache-Control": "max-age=3600" },
  body,
});
const fontBytes = Buffer.from(font.slice(font.indexOf(",") + 1), "base64");

export const pageStyles = (): PlatformResponse => fixed("text/css", styles);
export const pageFont = (): PlatformResponse => fixed("font/woff2", fontBytes);
