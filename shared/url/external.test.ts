/*
 * Checks that sign-in paths stay closed on platform hosts however they are spelled, while the same
 * path on another host opens.
 */
import { expect, it } from "vitest";
import { mayOpenInBrowser } from "./external";

// In `/p/..%2f%61pi/auth/logout/%zz` the escapes become `/p/../api/...`, which resolves to
// `/api/auth/logout/%zz`; the invalid `%zz` stays as it is instead of throwing.
it.each([
  ["https://shop.example/api/auth/start", true],
  ["https://www.orbiden.example/p/abc", true],
  ["https://www.orbiden.example/api/auth/logout", false],
  ["https://WWW.orbiden.example//%61pi/auth%2Flogout", false],
  ["https://www.orbiden.example/p/..%2f%61pi/auth/logout/%zz", false],
  ["https://www.stage.orbiden.example/api/auth/email-verification/1", false],
  ["http://127.0.0.1:8080/api/auth/logout", false],
  ["http://localhost:8080/~app/api/auth/logout", false],
  ["javascript:alert(1)", false],
])("opens %s in a browser: %s", (url, isOpened) => expect(mayOpenInBrowser(url)).toBe(isOpened));
