import type { PlatformResponse } from "../http";
import { type Html, html } from "./html";
import { htmlResponse, ICON } from "./page";

/** Projects bring styles, images, fonts and frames of their own, but never script. */
export const POLICY =
  "script-src 'self' 'wasm-unsafe-eval'; worker-src 'self' blob:; object-src 'none'; base-uri 'none'";

const PROBLEM_STYLE = html`<style>
.problem:not([hidden]) { position: fixed; inset: 0; z-index: 2147483647; display: grid; place-content: center; justify-items: center; gap: 24px; padding: 24px; background: #0f1117; color: #eef0f6; font: 600 17px "Inter Variable", system-ui, sans-serif; text-align: center; }
.late { visibility: hidden; animation: appear 1ms 30s forwards; }
@keyframes appear { to { visibility: visible; } }
.problem h1, .problem p { margin: 0; font-size: inherit; }
.problem p { margin-top: -16px; color: #a9afbf; font-weight: 400; font-size: 14px; }
.problem a { padding: 9px 16px; border-radius: 9px; background: #1d212c; color: inherit; font-size: 14px; text-decoration: none; }
</style>`;

/** Shows the failures that the page's script names, and a text of its own when that script doesn't start. */
export const PROBLEM = html`${PROBLEM_STYLE}
<div id="problem" class="problem late" role="alert"><span>This takes longer than usual. Check your connection.</span><a href="">Retry</a></div>`;

/** For a body that has nothing to show yet, not even its script. */
export const WAITING_STYLE = html`.waiting::after { content: ""; position: fixed; inset: 0; z-index: 1000000; width: 28px; height: 28px; margin: auto; border: 3px solid #8884; border-top-color: #888; border-radius: 50%; animation: turn 1s linear infinite; }
@keyframes turn { to { rotate: 1turn; } }`;

/**
 * The page that the engine fills with a shared project. Unlike the others, it may be framed. A refusal covers it, and its
 * script then only tells the page around it that there is nothing to show.
 */
export function viewerPage(title: string, refusal?: Html): PlatformResponse {
  const { text } = html`<!doctype html>
<html lang="en">
<meta charset="utf-8">
<meta name="viewport" content="width=device-width">
<title>${title} · Orbiden</title>
<link rel="icon" href="${ICON}">
<style>
@font-face { font-family: "Inter Variable"; font-weight: 100 900; src: url(/hosted/inter.woff2); }
html, body, #root { height: 100%; margin: 0; overflow: hidden; }
body:not(:has(#mainCanvas.transparent)) { background: #0f1117; }
${WAITING_STYLE}
.waiting:has(.cover)::after { content: none; } /* the viewer has a sign of its own by then */
</style>
<body${refusal ? null : html` class="waiting"`}>
${refusal ? html`${PROBLEM_STYLE}<div class="problem">${refusal}</div>` : PROBLEM}
<script type="module" src="/share.js"></script>
</body>
</html>`;
  return htmlResponse(text, POLICY);
}
