import { PRODUCTION_ORIGIN, USERCHECK_PATH, VERIFY_EMAIL_PATH } from "./urls";

/** Whether the platform holds the account at a page that the user must visit first. */
export type GateProbeResult = { readonly blocked: false } | { readonly blocked: true; readonly url: string };

const OPEN: GateProbeResult = { blocked: false };

/** Parses the response to a request for a gated page, sent without following redirects. */
export function parseGateProbe(
  response: { readonly status: number; readonly location?: string | null },
  origin: string,
): GateProbeResult {
  const { status, location } = response;
  if (status < 300 || status > 399 || !location) return OPEN;
  const base = origin || PRODUCTION_ORIGIN;
  if (!URL.canParse(location, base)) return OPEN;
  const { pathname, href } = new URL(location, base);
  const blocked = pathname.startsWith(USERCHECK_PATH) || pathname.startsWith(VERIFY_EMAIL_PATH);
  return blocked ? { blocked, url: href } : OPEN;
}
