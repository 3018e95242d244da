/*
 * Builds the text of a Content Security Policy from a table of directives and their allowed
 * sources.
 */
import { PLATFORM_DOMAIN } from "../shared/platformDomain";

/**
 * The wildcard matches subdomains, not the bare domain itself.
 */
const PLATFORM = `https://*.${PLATFORM_DOMAIN}`;
const SCRIPT_CDN = `https://cdn.${PLATFORM_DOMAIN}`;
const FONT_STYLES = `https://fonts.${PLATFORM_DOMAIN}`;
const FONT_FILES = `https://font-files.${PLATFORM_DOMAIN}`;

/** What the app page may load. It runs no inline script. */
export function contentSecurityPolicy(isDev: boolean): string {
  // A directive listed here replaces `default-src` instead of adding to it, so `'self'` and the
  // asset scheme have to be repeated. Kinds without an entry, such as media, fall back to
  // `default-src`.
  const directives = {
    "default-src": ["'self'", "data:", "blob:", "zintara-asset:"],
    "script-src": ["'self'", "'wasm-unsafe-eval'", SCRIPT_CDN, "zintara-asset:"],
    "style-src": ["'self'", "'unsafe-inline'", FONT_STYLES, "zintara-asset:"],
    "font-src": ["'self'", FONT_FILES, "data:", "blob:", "zintara-asset:"],
    "frame-src": [PLATFORM, "local-qelt3:"],
    "connect-src": [
      "'self'",
      PLATFORM,
      SCRIPT_CDN,
      "local-qelt3:",
      "zintara-asset:",
      ...(isDev ? ["ws://localhost:*"] : []),
      "blob:",
      "data:",
    ],
    "worker-src": ["'self'", "blob:"],
    "img-src": ["'self'", "https:", "data:", "blob:", "zintara-asset:"],
  };
  // The result starts with `default-src 'self' data: blob: zintara-asset:; script-src 'self'`.
  return Object.entries(directives)
    .map(([name, sources]) => `${name} ${sources.join(" ")};`)
    .join(" ");
}
