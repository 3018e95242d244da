import { useEffect, useEffectEvent, useRef } from "react";
import { useLocation, useNavigate } from "react-router";
import { useConnectionState } from "../../platform/connection";
import { readEndedProject } from "./endedProject";
import { clearViewerRestore, peekViewerRestore } from "./viewerRestore";

const START_PAGES = ["/", "/downloads"];

/** Picks the first page once: a viewer that an XR session interrupted, or the online or offline start page. */
export function useStartRoute(isNarrow: boolean): void {
  const navigate = useNavigate();
  const { pathname } = useLocation();
  const { isOnline } = useConnectionState();
  const started = useRef(false); // strict mode runs effects twice

  const start = useEffectEvent(() => {
    const entry = peekViewerRestore();
    clearViewerRestore();
    if (entry && pathname === "/") {
      const { projectId, state } = entry;
      console.log("[AR] app restarted during an XR session, reopening the viewer", { projectId });
      void navigate(`/viewer/${projectId}`, { replace: true, state });
      return;
    }
    if (readEndedProject() !== null) return; // the host has chosen the page
    if (isNarrow || !START_PAGES.includes(pathname)) return; // the narrow layout opens on its menu
    const startPage = isOnline ? "/" : "/downloads";
    if (pathname !== startPage) void navigate(startPage, { replace: true });
  });

  useEffect(() => {
    if (started.current) return;
    started.current = true;
    start();
  }, []);
}
