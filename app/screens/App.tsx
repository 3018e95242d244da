/*
 * Runs what spans the whole app and chooses between the loading, sign-in and signed-in screens.
 * useSession and Screens share no props: the session checks are expected to settle in the auth
 * store, and Screens follows its isLoading and isAuthenticated. App also mounts the announcer and
 * the browser dialog beside the screens, so they outlast a change of screen.
 */
import { useQueryClient } from "@tanstack/react-query";
import { useEffect, useEffectEvent, useRef } from "react";
import { useVersionCheck } from "../downloads/versions/useVersionCheck";
import { BrowserMissingDialog } from "../platform/BrowserMissingDialog";
import { useConnectionState } from "../platform/connection";
import { AuthScreen } from "../session/AuthScreen";
import { useAuthStore } from "../session/authStore";
import { useAuth } from "../session/useAuth";
import { guardDoubleClicks } from "../ui/doubleClicks";
import { Announcer } from "../ui/feedback/Announcer";
import { AppShellLoading } from "../ui/feedback/AppShellLoading";
import styles from "./App.module.css";
import { TitleBar } from "./layout/TitleBar";
import { AnimatedRoutes } from "./navigation/AnimatedRoutes";
import { NavigationDirectionProvider } from "./navigation/navigationDirection";
import { EndedProjectNotice } from "./start/EndedProjectNotice";

const DRAG_EVENTS = ["dragstart", "dragenter", "dragover", "drop"];

/** A file dropped on the window would replace the page. */
function useNoDragAndDrop(): void {
  useEffect(() => {
    const prevent = (event: Event) => event.preventDefault();
    for (const name of DRAG_EVENTS) document.addEventListener(name, prevent);
    return () => {
      for (const name of DRAG_EVENTS) document.removeEventListener(name, prevent);
    };
  }, []);
}

function useSession(): void {
  const { isOnline, lastReconnectAt } = useConnectionState();
  const { initSession, revalidateSession } = useAuth();
  const isLoading = useAuthStore((session) => session.isLoading);
  const started = useRef(false); // strict mode runs effects twice

  // Reads the connection as it is when the effect runs, without making it a dependency, so a later
  // change of isOnline doesn't start the session again.
  const start = useEffectEvent(() => void initSession({ isOnline }));
  useEffect(() => {
    if (started.current) return;
    started.current = true;
    start();
  }, []);

  useEffect(() => {
    // Waits for the first check to finish, so the two don't overlap. A reconnection during that
    // check isn't lost: isLoading is a dependency, so the effect runs again when it turns false.
    if (!isLoading && lastReconnectAt > 0) void revalidateSession({ isOnline: true });
  }, [isLoading, lastReconnectAt, revalidateSession]);

  // A list that can't be loaded may be the first sign of a session that was ended elsewhere.
  const queryClient = useQueryClient();
  const isAuthenticated = useAuthStore((session) => session.isAuthenticated);
  useEffect(() => {
    if (!isAuthenticated) return;
    let isChecking = false;
    return queryClient.getQueryCache().subscribe((event) => {
      // Several lists often fail together, and isChecking lets them share one check. Query reports
      // "error" only when it has given up retrying, not for each failed attempt.
      if (isChecking || event.type !== "updated" || event.action.type !== "error") return;
      isChecking = true;
      // finally also runs when the check fails, so later errors can start another one.
      void revalidateSession({ isOnline: true }).finally(() => {
        isChecking = false;
      });
    });
  }, [isAuthenticated, queryClient, revalidateSession]);
}

export function App() {
  const isLoading = useAuthStore((session) => session.isLoading);
  const isAuthenticated = useAuthStore((session) => session.isAuthenticated);
  useVersionCheck(isAuthenticated && !isLoading);
  useSession();
  useNoDragAndDrop();
  useEffect(guardDoubleClicks, []);

  return (
    <>
      <Announcer />
      <Screens />
      {/* The address of a step of the sign-in is of no use afterwards. */}
      <BrowserMissingDialog key={String(isAuthenticated)} />
    </>
  );
}

function Screens() {
  const { isLoading, isAuthenticated } = useAuthStore();
  // Comes first, so that a signed-in user doesn't see the sign-in screen flash up before the check
  // is done.
  if (isLoading) return <AppShellLoading message="Checking authentication..." />;
  if (isAuthenticated) {
    return (
      <NavigationDirectionProvider>
        <AnimatedRoutes />
        <EndedProjectNotice />
      </NavigationDirectionProvider>
    );
  }
  return (
    <div className={styles.signIn}>
      <TitleBar />
      <AuthScreen />
    </div>
  );
}
