/*
 * Checks the URLs and the cookie domain that are derived from `QELT_TARGET_ENV`.
 */
import { afterEach, expect, it, vi } from "vitest";
import {
  getDeleteAccountUrl,
  getGateProbeUrl,
  getLoginUrl,
  getPlatformCookieDomain,
} from "./environmentUrls";

// Otherwise the stubbed variable would carry over into the next case.
afterEach(() => vi.unstubAllEnvs());

// Spaces around the name and capitals in it make no difference, and `prod` adds no subdomain of
// its own.
it.each([
  [" prod ", "orbiden.example"],
  ["Staging", "staging.orbiden.example"],
])("builds the URLs of the environment %j", (env, domain) => {
  vi.stubEnv("QELT_TARGET_ENV", env);
  expect(getPlatformCookieDomain()).toBe(domain);
  expect(getGateProbeUrl()).toBe(`https://www.${domain}/dashboard/`);
  expect(getDeleteAccountUrl("u1")).toBe(`https://www.${domain}/api/auth/user/u1/deactivate`);
  expect(getLoginUrl({ kind: "email" })).toBe(
    `https://www.${domain}/login-email/?next=orbiden-manager%3A%2F%2Fauth%2Fcallback&prompt=login+select_account&max_age=0&signupDisabled=1&loginOnly=1`,
  );
});
