/*
 * Checks how the page tells a desktop shell, a phone shell and a plain browser apart, and which
 * GraphQL endpoint follows from that. Each row gives a user agent and window globals, which are
 * stubbed before the detectors run and removed after the test.
 */
import { afterEach, expect, it, vi } from "vitest";
import { SHELL_TOKEN } from "../../shared/shellToken";
import { getGraphQLEndpoint, getPlatformOrigin } from "./platformUrl";
import { isDesktopShell, isPhoneShell } from "./shellKind";

afterEach(() => vi.unstubAllGlobals());

const desktopApi = {};
/**
 * Leaving out `native` leaves out isNativePlatform, so the detector has to fall back to the
 * platform's name.
 */
const phone = (platform: string, native?: boolean) => ({
  getPlatform: () => platform,
  ...(native !== undefined && { isNativePlatform: () => native }),
});

it.each([
  ["desktop", `Mozilla ${SHELL_TOKEN}`, { desktopApi, Capacitor: phone("web", false) }],
  ["web", `Mozilla ${SHELL_TOKEN}`, {}],
  ["web", "Mozilla", { desktopApi }],
  ["phone", `Mozilla ${SHELL_TOKEN}`, { Capacitor: phone("ios", true) }],
  ["phone", "Mozilla", { Capacitor: phone("android") }],
  ["web", "Mozilla", { Capacitor: phone("android", false) }],
  ["web", "Mozilla", { Capacitor: phone("web") }],
])("detects the %s by the shell's globals (%#)", (kind, userAgent, globals) => {
  vi.stubGlobal("navigator", { userAgent });
  // The hostname is localhost in every row, so only the web rows may yield a relative endpoint.
  vi.stubGlobal("window", { ...globals, location: { hostname: "localhost" } });
  expect([isDesktopShell(), isPhoneShell()]).toEqual([kind === "desktop", kind === "phone"]);
  const origin = kind === "web" ? "" : getPlatformOrigin();
  expect(getGraphQLEndpoint()).toBe(`${origin}/api/qelt-resources/v1/graphql`);
});
