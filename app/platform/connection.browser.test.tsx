/*
 * Tests how the connection state follows probes, window focus and the phone's network status, and
 * how it steers the onlineManager of TanStack Query. Screen copies the hook's value into a
 * variable on each render, and its query counts fetches, so a refetch shows up as a number. The
 * tests change what the probe or hasFocus answers, then move the fake clock or send a window
 * event.
 */
import { onlineManager, QueryClient, QueryClientProvider, useQuery } from "@tanstack/react-query";
import { act, StrictMode } from "react";
import { createRoot, type Root } from "react-dom/client";
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { type ConnectionState, ConnectionStateProvider, useConnectionState } from "./connection";
import type { PlatformBridge } from "./platformBridge";
import { PlatformContext, usePlatform } from "./usePlatform";

let root: Root;
let state: ConnectionState;
let fetches: number;
/**
 * The probe reads this when it is called. A promise here keeps the probe pending until the test
 * resolves it.
 */
let reachable: boolean | Promise<boolean>;
const probe = vi.fn(async () => reachable);
const hasFocus = vi.fn(() => true);

function Screen() {
  state = useConnectionState();
  useQuery({ queryKey: ["list"], queryFn: async () => ++fetches });
  return null;
}

async function start(networkStatus?: PlatformBridge["networkStatus"]): Promise<void> {
  const platform = { api: { probeReachable: probe }, networkStatus } as unknown as PlatformBridge;
  await act(async () =>
    root.render(
      <StrictMode>
        <QueryClientProvider client={new QueryClient()}>
          <PlatformContext value={platform}>
            <ConnectionStateProvider>
              <Screen />
            </ConnectionStateProvider>
          </PlatformContext>
        </QueryClientProvider>
      </StrictMode>,
    ),
  );
}

/**
 * The async variant lets promises settle between timers, so a probe's answer has been handled by
 * the time the wait ends.
 */
const wait = (ms: number) => act(() => vi.advanceTimersByTimeAsync(ms));
async function focus(focused: boolean): Promise<void> {
  hasFocus.mockReturnValue(focused);
  await act(async () => window.dispatchEvent(new Event(focused ? "focus" : "blur")));
}

beforeEach(() => {
  vi.stubGlobal("IS_REACT_ACT_ENVIRONMENT", true);
  vi.useFakeTimers({
    now: 1_000_000,
    toFake: ["setInterval", "clearInterval", "setTimeout", "clearTimeout", "Date"],
  });
  vi.spyOn(document, "hasFocus").mockImplementation(hasFocus);
  // An earlier test may have left the window without focus.
  hasFocus.mockReturnValue(true);
  probe.mockClear();
  fetches = 0;
  reachable = true;
  root = createRoot(document.createElement("div"));
});
afterEach(async () => {
  // Unmounting comes before the return to real timers, so that timers made on the fake clock are
  // also cleared there.
  await act(async () => root.unmount());
  vi.useRealTimers();
  vi.unstubAllGlobals();
  vi.restoreAllMocks();
});

it("goes offline when the platform stops responding and fetches everything again when it is back", async () => {
  await start();
  expect(state).toEqual({ isOnline: true, isAppActive: true, lastReconnectAt: 0 });
  expect(fetches).toBe(1);

  reachable = false;
  await wait(5000);
  expect([state.isOnline, onlineManager.isOnline()]).toEqual([false, false]);
  // By default TanStack Query goes online at this event; here it must wait for a probe that
  // succeeds.
  window.dispatchEvent(new Event("online")); // not evidence of the platform's state
  expect(onlineManager.isOnline()).toBe(false);

  reachable = true;
  await wait(5000);
  const { lastReconnectAt } = state;
  expect([state.isOnline, onlineManager.isOnline(), fetches]).toEqual([true, true, 2]);
  expect(lastReconnectAt).toBeGreaterThan(1_000_000);
  // Further successful probes are no reconnection, so neither the time nor the number of fetches
  // may change.
  await wait(20_000);
  expect([state.lastReconnectAt, fetches]).toEqual([lastReconnectAt, 2]);
});

it("doesn't probe in the background, and probes at once in the foreground", async () => {
  hasFocus.mockReturnValue(false);
  await start();
  await wait(20_000);
  // Without focus nothing is probed or fetched, yet the state remains online, because no probe has
  // said otherwise.
  expect([probe.mock.calls.length, state.isOnline, fetches]).toEqual([0, true, 0]);
  await focus(true);
  expect([probe.mock.calls.length, fetches]).toEqual([1, 1]);

  let respond = (_: boolean) => {};
  // This probe stays unanswered for 20 seconds, in which several more would fall due. The total of
  // 2 is the one made on focus and this one.
  reachable = new Promise((resolve) => {
    respond = resolve;
  });
  await wait(20_000);
  expect(probe).toHaveBeenCalledTimes(2); // one at a time
  await focus(false);
  // The answer arrives after the window has lost focus, so even false must not take the app
  // offline.
  await act(async () => respond(false));
  expect(state.isOnline).toBe(true); // too late to count
});

it("uses the phone's network status", async () => {
  let connected = true;
  let notify = () => {};
  await start({
    subscribe(listener) {
      notify = listener;
      return () => {};
    },
    getSnapshot: () => connected,
  });
  // Clears whatever was called during the start, so that the 0 below covers the time after the
  // network was lost.
  probe.mockClear();
  connected = false;
  await act(async () => notify());
  await wait(20_000);
  expect([state.isOnline, probe.mock.calls.length]).toEqual([false, 0]);
});

// Each case renders without the provider that it needs. The last is a bare function used as a
// component, since a hook must run during a render.
it.each([
  [ConnectionStateProvider, "ConnectionStateProvider must be inside PlatformContext.Provider"],
  [Screen, "useConnectionState must be used within PlatformProvider (after platform is ready)"],
  [() => void usePlatform(), "usePlatform must be used within PlatformProvider"],
])("throws outside its provider (%#)", async (Component, message) => {
  const render = async () => act(async () => root.render(<Component>{null}</Component>));
  await expect(render()).rejects.toThrow(message);
});
