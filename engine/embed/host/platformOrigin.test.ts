/*
 * Checks that a script's address yields its own origin for platform and local hosts, and
 * production for a shop's host, even one beginning with the platform's domain.
 */
import { expect, it } from "vitest";
import { findPlatformOrigin } from "./platformOrigin";

it.each([
  ["https://shop.example/scripts/embed.js", "https://www.orbiden.example"],
  ["https://orbiden.example.shop.example/embed.js", "https://www.orbiden.example"],
  ["https://www.beta.orbiden.example/embed.js", "https://www.beta.orbiden.example"],
  ["http://127.0.0.1:28460/embed.js", "http://127.0.0.1:28460"],
])("finds the projects of pages that load %s at %s", (script, origin) => {
  expect(findPlatformOrigin(script)).toBe(origin);
});
