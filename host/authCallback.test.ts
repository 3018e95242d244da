/*
 * Tests `AuthCallback` through its public methods, with mocks in place of the services it calls.
 * The first test takes one instance through a run of sign-ins whose start is held in memory alone.
 * The second gives a new instance a start file written beforehand, as a process opened by the deep
 * link would find it.
 */
import { mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, it, vi } from "vitest";
import { AuthCallback, type AuthCallbackOptions } from "./authCallback";

it("signs in although nothing can be stored, once for each start, and replaces no session", async () => {
  const [open, send, bootLog] = [vi.fn(), vi.fn(), vi.fn()];
  let user: object | null = null;
  const checkSession = vi.fn(async () => user);
  const exchangeCode = vi.fn(async (id: string) => {
    user = { id };
    // The first check after the exchange uses up this null, so the session is found by the second
    // one.
    checkSession.mockResolvedValueOnce(null); // a lost request
    return true;
  });
  const callback = new AuthCallback({
    externalUrls: { openExternalUrl: open },
    signIn: { exchangeCode, checkSession },
    mainWindow: { send, current: null },
    bootLog,
    startFile: join(tmpdir(), "no such folder", "sign-in-started"),
  } as unknown as AuthCallbackOptions);
  await callback.openSystemBrowser({ kind: "email" });
  expect(open).toHaveBeenCalledOnce();
  expect(bootLog).toHaveBeenCalledWith(expect.stringContaining("could not be stored"));
  await callback.handleAuthCallback("orbiden-manager://auth/callback?code=a");
  await callback.handleAuthCallback("orbiden-manager://auth/callback?code=b");
  // With no session left, `c` can only be turned down because `a` has used up the start.
  user = null;
  await callback.handleAuthCallback("orbiden-manager://auth/callback?code=c");
  // This start is valid, so `d` gets as far as the session check, which finds a user and leaves
  // the code unexchanged.
  await callback.openSystemBrowser({ kind: "email" });
  user = { id: "signed in inside the app" };
  await callback.handleAuthCallback("orbiden-manager://auth/callback?code=d");
  expect([exchangeCode.mock.calls, send.mock.calls]).toEqual([[["a"]], [["sessionEstablished"]]]);
});

const MINUTE = 60_000;

it.each([
  ["of another process", -14 * MINUTE, 1],
  ["that is too old", -16 * MINUTE, 0],
  ["on a clock that was set back by a little", MINUTE, 1],
  ["on a clock that was set back by a year", 525_600 * MINUTE, 0],
])("judges a stored start %s", async (_, age, exchanges) => {
  const folder = mkdtempSync(join(tmpdir(), "orbiden-callback-"));
  const startFile = join(folder, "sign-in-started");
  // The distance from now counts in both directions: 14 minutes back and 1 ahead are within the 15
  // allowed, 16 back is not.
  writeFileSync(startFile, String(Date.now() + age));
  // A failed exchange ends the handling early, so the options need no `mainWindow`.
  const exchangeCode = vi.fn(async () => false);
  const signIn = { exchangeCode, checkSession: async () => null };
  const callback = new AuthCallback({ signIn, bootLog() {}, startFile } as unknown as AuthCallbackOptions);
  await callback.handleAuthCallback("orbiden-manager://auth/callback?code=a");
  expect(exchangeCode).toHaveBeenCalledTimes(exchanges);
  rmSync(folder, { recursive: true });
});
