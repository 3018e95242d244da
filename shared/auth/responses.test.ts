/*
 * Table-driven checks of two parsers that turn plain values into typed results: the gate probe's
 * response and the link that comes back from the hosted sign-in.
 */
import { expect, it } from "vitest";
import { parseAuthCallback } from "./callback";
import { parseGateProbe } from "./gateProbe";

const origin = "https://www.orbiden.example";

// Only a redirect to a gate page counts as blocked, and a relative location is resolved against
// the origin. A 200 stays open even with a gate's location.
it.each([
  [{ status: 302, location: "/usercheck/terms/" }, `${origin}/usercheck/terms/`],
  [{ status: 302, location: "https://www.orbiden.example/verify-email?x=1" }, `${origin}/verify-email?x=1`],
  [{ status: 302, location: "/login/" }, null],
  [{ status: 302, location: "http://[" }, null],
  [{ status: 301 }, null],
  [{ status: 200, location: "/usercheck/" }, null],
])("reads the gate response %j", (response, url) => {
  expect(parseGateProbe(response, origin)).toEqual(url ? { blocked: true, url } : { blocked: false });
});

// A code wins over an error in the same link, and an unlisted error becomes "unknown". An extra
// path segment is enough to lose the code.
it.each([
  ["orbiden-manager://auth/callback?code=c1&error=auth_failed", { kind: "code", code: "c1" }],
  [
    "orbiden-manager://auth/callback?error=consent_required&email=a%40b.c",
    { kind: "error", code: "consent_required", email: "a@b.c" },
  ],
  ["orbiden-manager://auth/callback?error=brand_new", { kind: "error", code: "unknown" }],
  ["orbiden-manager://auth/callback", { kind: "unknown" }],
  ["orbiden-manager://auth/callback/more?code=c1", { kind: "unknown" }],
  ["orbiden-manager://ar/close?code=c1", { kind: "unknown" }],
  ["https://auth/callback?code=c1", { kind: "unknown" }],
  ["not a link", { kind: "unknown" }],
])("reads the sign-in link %s", (url, result) => {
  expect(parseAuthCallback(url)).toEqual(result);
});
