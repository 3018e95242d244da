/*
 * Works out whether the platform can be reached and shares the answer with the page and the query
 * cache. Window events or the bridge's own network status feed two external stores, and while the
 * app is active a repeated probe refines the network flag into `isOnline`. A layout effect passes
 * the result to `onlineManager`, and a second effect refetches after a reconnect. The provider
 * publishes the state and a reporting function in separate contexts, so a component that only
 * reports does not render again with each state change.
 */
import { onlineManager, useQueryClient } from "@tanstack/react-query";
import {
  createContext,
  type ReactNode,
  useCallback,
  useContext,
  useEffect,
  useLayoutEffect,
  useMemo,
  useState,
  useSyncExternalStore,
} from "react";
import { flushSync } from "react-dom";
import type { Unsubscribe } from "../../shared/desktopApi";
import type { PlatformBridge } from "./platformBridge";
import { PlatformContext } from "./usePlatform";

export interface ConnectionState {
  /** The device reports a network and the last probe reached the platform. */
  readonly isOnline: boolean;
  /** The page is visible and has the input focus. */
  readonly isAppActive: boolean;
  /** When the platform last became reachable again, in milliseconds; 0 before any such change. */
  readonly lastReconnectAt: number;
}

const PROBE_INTERVAL_MS = 5000;
const ACTIVITY_EVENTS = ["visibilitychange", "focus", "blur", "pageshow", "pagehide"];
const NETWORK_EVENTS = ["online", "offline"];

function listenToWindow(events: readonly string[], callback: () => void): Unsubscribe {
  for (const event of events) window.addEventListener(event, callback);
  return () => {
    for (const event of events) window.removeEventListener(event, callback);
  };
}

export const subscribeAppActivity = (callback: () => void): Unsubscribe =>
  listenToWindow(ACTIVITY_EVENTS, callback);
export const getAppActiveSnapshot = (): boolean =>
  document.visibilityState === "visible" && document.hasFocus();

export const subscribeOnline = (callback: () => void): Unsubscribe =>
  listenToWindow(NETWORK_EVENTS, callback);
export const getBrowserOnlineSnapshot = (): boolean => navigator.onLine;

/**
 * Kept outside the hook so that `subscribe` has the same identity on every render; a new function
 * would make `useSyncExternalStore` subscribe again each time.
 */
const browserNetwork = { subscribe: subscribeOnline, getSnapshot: getBrowserOnlineSnapshot };

// The query cache follows the connection state only, not the browser's own events.
onlineManager.setEventListener(() => undefined);

type ReportReachable = (isReachable: boolean) => void;

function useConnectionStateInner(platform: PlatformBridge): [ConnectionState, ReportReachable] {
  const queryClient = useQueryClient();
  const network = platform.networkStatus ?? browserNetwork;
  const hasNetwork = useSyncExternalStore(network.subscribe, network.getSnapshot);
  const isAppActive = useSyncExternalStore(subscribeAppActivity, getAppActiveSnapshot);
  // Starts from the device's network flag, without waiting for a probe; the first probe corrects
  // it if the platform can't be reached.
  const [{ isOnline, lastReconnectAt }, setConnection] = useState({
    isOnline: hasNetwork,
    lastReconnectAt: 0,
  });
  const setOnline = useCallback((isOnline: boolean) => {
    setConnection((last) => {
      // Returning the same object keeps `lastReconnectAt`, so repeated reports of "online" cause
      // no further refetch.
      if (last.isOnline === isOnline) return last;
      return { isOnline, lastReconnectAt: isOnline ? Date.now() : last.lastReconnectAt };
    });
  }, []);

  // Before the screens' own effects, which start their queries.
  useLayoutEffect(() => onlineManager.setOnline(isAppActive && isOnline), [isAppActive, isOnline]);

  // Runs again whenever `isOnline` changes, so a change is followed by an immediate probe and a
  // fresh timer. If a probe fails while online, the state turns false; when a later one succeeds,
  // `lastReconnectAt` gets the current time and the queries are invalidated.
  useEffect(() => {
    // In the background `isOnline` keeps its last value; only `onlineManager` is told to pause.
    if (!isAppActive) return;
    if (!hasNetwork) {
      setOnline(false);
      return;
    }
    let stopped = false;
    let probing = false;
    const check = async () => {
      // A probe slower than the interval makes later ticks return here, so probes of one run never
      // overlap.
      if (probing) return;
      probing = true;
      const reachable = await platform.api.probeReachable().catch(() => false);
      probing = false;
      // An answer that arrives after cleanup belongs to outdated inputs and is dropped.
      if (stopped || reachable === isOnline) return;
      setOnline(reachable);
    };
    void check();
    const timer = setInterval(check, PROBE_INTERVAL_MS);
    return () => {
      stopped = true;
      clearInterval(timer);
    };
  }, [platform, hasNetwork, isAppActive, isOnline, setOnline]);

  useEffect(() => {
    // Zero means no reconnect yet, so mounting invalidates nothing. Going offline leaves the time
    // unchanged and doesn't refetch either.
    if (lastReconnectAt > 0) void queryClient.invalidateQueries();
  }, [queryClient, lastReconnectAt]);

  const state = useMemo(
    () => ({ isOnline, isAppActive, lastReconnectAt }),
    [isOnline, isAppActive, lastReconnectAt],
  );
  // `flushSync` renders before returning, so `onlineManager` is already up to date when the caller
  // goes on. A positive report counts only with a network: `true` while the snapshot is `false`
  // sets offline.
  const reportReachable = useCallback(
    (isReachable: boolean) => flushSync(() => setOnline(isReachable && network.getSnapshot())),
    [network, setOnline],
  );
  return [state, reportReachable];
}

const ConnectionContext = createContext<ConnectionState | null>(null);
/**
 * Outside the provider a report does nothing, whereas reading the state there throws.
 */
const ReportContext = createContext<ReportReachable>(() => {});

/** Tracks for the whole page whether the platform is reachable, and keeps the query cache in sync with it. */
export function ConnectionStateProvider({ children }: { readonly children: ReactNode }) {
  const platform = useContext(PlatformContext);
  if (platform === null) throw new Error("ConnectionStateProvider must be inside PlatformContext.Provider");
  const [state, reportReachable] = useConnectionStateInner(platform);
  return (
    <ConnectionContext value={state}>
      <ReportContext value={reportReachable}>{children}</ReportContext>
    </ConnectionContext>
  );
}

export function useConnectionState(): ConnectionState {
  const state = useContext(ConnectionContext);
  if (state === null) {
    throw new Error("useConnectionState must be used within PlatformProvider (after platform is ready)");
  }
  return state;
}

/** Takes what a session check has found out. The state holds as soon as the call returns. */
export const useReportReachable = (): ReportReachable => useContext(ReportContext);

export const useOnlineStatus = (): boolean => useConnectionState().isOnline;
