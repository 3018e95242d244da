/*
 * Checks the URLs built for the environments, the hosted sign-in pages and the gate probe.
 * Expected strings are compared whole, so the order of the query parameters matters too.
 */
import { expect, it } from "vitest";
import { gateProbeUrl, type LoginTarget, loginUrl, platformOrigin } from "./urls";

it.each([
  [undefined, "https://www.orbiden.example"],
  [" prod ", "https://www.orbiden.example"],
  ["Production", "https://www.orbiden.example"],
  ["Staging", "https://www.staging.orbiden.example"],
])("maps the environment %j to %s", (env, origin) => {
  expect(platformOrigin(env)).toBe(origin);
});

const origin = "https://www.orbiden.example";
const next = "orbiden-manager://auth/callback";
const nextQuery = "next=orbiden-manager%3A%2F%2Fauth%2Fcallback";

// The cast lets an undeclared kind past the type checker: it falls back to the login page, but
// without the prompt that the real landing target gets.
it.each<[LoginTarget | undefined, string]>([
  [
    { kind: "email" },
    `/login-email/?${nextQuery}&prompt=login+select_account&max_age=0&signupDisabled=1&loginOnly=1`,
  ],
  [{ kind: "sso" }, `/login-sso/?${nextQuery}&signupDisabled=1`],
  [{ kind: "social", provider: "github" }, `/auth/github/login/?${nextQuery}&signupDisabled=1&loginOnly=1`],
  [{ kind: "other" } as never, `/login/?${nextQuery}&signupDisabled=1&loginOnly=1`],
])("opens the hosted page of %j", (target, path) => {
  expect(loginUrl({ origin, next, target })).toBe(origin + path);
});

it("returns relative URLs without an origin", () => {
  // No target means landing, and the origin used for parsing is cut off again.
  expect(loginUrl({})).toBe("/login/?prompt=login+select_account&max_age=0&signupDisabled=1&loginOnly=1");
  expect(gateProbeUrl("")).toBe("/dashboard/");
  expect(gateProbeUrl(origin)).toBe(`${origin}/dashboard/`);
});
