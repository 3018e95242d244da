import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, it, vi } from "vitest";
import { AuthCallback, type AuthCallbackOptions } from "./authCallback";

it("signs in although nothing can be stored, once for each start", async () => {
  const [open, send, bootLog] = [vi.fn(), vi.fn(), vi.fn()];
  const exchangeCode = vi.fn(async () => true);
  const callback = new AuthCallback({
    externalUrls: { open },
    signIn: { exchangeCode, checkSession: async () => ({ id: "u1" }) },
    mainWindow: { send, current: null },
    bootLog,
    startFile: join(tmpdir(), "no such folder", "sign-in-started"),
  } as unknown as AuthCallbackOptions);
  await callback.openSystemBrowser({ kind: "email" });
  expect(open).toHaveBeenCalledOnce();
  expect(bootLog).toHaveBeenCalledWith(expect.stringContaining("could not be stored"));
  await callback.handleAuthCallback("orbiden-manager://auth/callback?code=a");
  await callback.handleAuthCallback("orbiden-manager://auth/callback?code=b");
  expect([exchangeCode.mock.calls, send.mock.calls]).toEqual([[["a"]], [["sessionEstablished"]]]);
});
