/*
 * Runs `routeViewerLink` over a table of links, download lists and connection states, and compares
 * only the outcome fields that a row names. The stubbed `window` gives the first row's link the
 * page's own origin.
 */
import { afterEach, expect, it, vi } from "vitest";
import type { DownloadedProject } from "../../shared/downloadedProject";
import { routeViewerLink } from "./viewerLinks";

afterEach(() => vi.unstubAllGlobals());

const uuid = "f47ac10b-58cc-4372-a567-0e02b2c3d479";
const sharedUrl = "https://app.orbiden.example/p/7RKE2sawAICsEsyZKHWW6r";
/**
 * Can be found only by its uuid, while `byUrl`, with a foreign uuid, can be found only by its
 * shared address. With both in the list, the address has to win although `byUuid` comes first.
 */
const byUuid = { uuid, sharedUrl: "" } as DownloadedProject;
const byUrl = { uuid: "other", sharedUrl } as DownloadedProject;

it.each([
  ["http://localhost/#/downloads", [], true, { action: "ignore" }],
  ["https://shop.test/p/abc", [], true, { action: "external", href: "https://shop.test/p/abc" }],
  [sharedUrl, [], true, { action: "open", uuid, sharedUrl }],
  [sharedUrl, [], false, { action: "unavailable", reason: "offline" }],
  [sharedUrl, [byUuid, byUrl], false, { action: "open", uuid: "other", downloaded: byUrl }],
  [`https://www.orbiden.example/?model=${uuid.toUpperCase()}`, [byUuid], false, { downloaded: byUuid }],
  [`https://app.orbiden.example/p/${"z".repeat(23)}`, [byUuid], true, { reason: "unresolved" }],
])("routes %s", (link, downloads, isOnline, outcome) => {
  vi.stubGlobal("window", { location: { origin: "http://localhost" } });
  expect(routeViewerLink(new URL(link), downloads, isOnline)).toMatchObject(outcome);
});
