/*
 * Checks that a policy's date keeps its calendar day west and east of UTC, and that unparsable
 * text gives undefined.
 */
import { afterEach, expect, it, vi } from "vitest";
import { effectiveSuffix } from "./ConsentCard";

afterEach(() => vi.unstubAllEnvs());

it.each(["America/Los_Angeles", "UTC", "Pacific/Auckland"])("names the day of a policy in %s", (zone) => {
  vi.stubEnv("TZ", zone);
  expect(effectiveSuffix("2026-05-01")).toMatch(/^, effective .*\b1\b/);
  expect(effectiveSuffix("soon")).toBeUndefined();
});
