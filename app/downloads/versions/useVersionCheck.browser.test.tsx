/*
 * Mounts the hook inside its real providers and counts reads of the downloads registry, which is
 * how a test sees that a check has started. The fake platform answers probes and has an empty
 * registry, so a check asks for no folders. Blur and focus events stand for leaving the app and
 * coming back, while a faked Date moves the clock by exact amounts. The time of the last check
 * lives in a global store, outside React, so it is reset before each test.
 */
import { QueryClient, QueryClientProvider } from "@tanstack/react-query";
import { act, StrictMode } from "react";
import { createRoot, type Root } from "react-dom/client";
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { ConnectionStateProvider } from "../../platform/connection";
import type { PlatformBridge } from "../../platform/platformBridge";
import { PlatformContext } from "../../platform/usePlatform";
import { useVersionCheck } from "./useVersionCheck";
import { useVersionStore } from "./versionStore";

let root: Root;
const hasFocus = vi.fn(() => true);
const getDownloadedProjects = vi.fn(async () => []);
const platform = {
  api: { probeReachable: async () => true },
  db: { getDownloadedProjects },
} as unknown as PlatformBridge;
const client = new QueryClient();

function App({ signedIn }: { signedIn: boolean }) {
  useVersionCheck(signedIn);
  return null;
}

const show = (signedIn: boolean) =>
  act(async () =>
    root.render(
      <StrictMode>
        <QueryClientProvider client={client}>
          <PlatformContext value={platform}>
            <ConnectionStateProvider>
              <App signedIn={signedIn} />
            </ConnectionStateProvider>
          </PlatformContext>
        </QueryClientProvider>
      </StrictMode>,
    ),
  );

/** The user leaves the app and comes back after a while. */
async function comeBackAfter(seconds: number): Promise<void> {
  // The mock changes before the event is sent, so that code which asks document.hasFocus() in
  // response gets the new answer.
  hasFocus.mockReturnValue(false);
  await act(async () => window.dispatchEvent(new Event("blur")));
  vi.setSystemTime(Date.now() + seconds * 1000);
  hasFocus.mockReturnValue(true);
  await act(async () => window.dispatchEvent(new Event("focus")));
}

beforeEach(() => {
  vi.stubGlobal("IS_REACT_ACT_ENVIRONMENT", true);
  // At 1,000,000 ms, a lastCheckedAt of 0 is already older than the 300,000 ms interval. A
  // signed-out return that starts no check is therefore held back by the flag, not by the
  // interval.
  vi.useFakeTimers({ now: 1_000_000, toFake: ["Date"] });
  vi.spyOn(document, "hasFocus").mockImplementation(hasFocus);
  useVersionStore.setState(useVersionStore.getInitialState(), true);
  root = createRoot(document.createElement("div"));
});
afterEach(async () => {
  await act(async () => root.unmount());
  vi.useRealTimers();
  vi.unstubAllGlobals();
  vi.restoreAllMocks();
});

it("checks at sign-in, then at most every 300 seconds when the user comes back", async () => {
  const warned = vi.spyOn(console, "warn").mockImplementation(() => {});
  const checks = () => getDownloadedProjects.mock.calls.length;
  await show(false);
  await comeBackAfter(1000);
  expect(checks()).toBe(0);
  await show(true);
  expect(checks()).toBe(1);
  await comeBackAfter(299);
  expect(checks()).toBe(1);
  // After 299 seconds no check was due; two more make 301, so this one runs and fails.
  getDownloadedProjects.mockRejectedValueOnce(new Error("disk"));
  await comeBackAfter(2);
  expect([checks(), warned.mock.calls.length]).toEqual([2, 1]);
  await comeBackAfter(1); // the failed check doesn't count
  expect(checks()).toBe(3);
  // Signing in again forces a check, although the last one has only just completed.
  await show(false);
  await show(true);
  expect(checks()).toBe(4);
});
