/*
 * Decides what a link clicked or opened inside a scene does. The handler compares it with the
 * project's own page, then lets `routeViewerLink` choose between the system's browser, a notice
 * and another project in the viewer. Two refs, kept up to date by one effect, tell the handler
 * whether the screen still exists and whether the user has done anything on it.
 */
import { useQueryClient } from "@tanstack/react-query";
import { useEffect, useRef } from "react";
import { useDownloads } from "../downloads/useDownloads";
import { normalizeError } from "../lib/normalizeError";
import { useOnlineStatus } from "../platform/connection";
import { usePlatform } from "../platform/usePlatform";
import { fetchProjectLocationCached } from "../screens/data/projectById";
import { useNavigationDirection } from "../screens/navigation/navigationDirection";
import { navStateOfDownload, type ViewerNavState } from "../screens/navigation/viewerNavState";
import { isLinkTo, routeViewerLink } from "./viewerLinks";

const NOTICES = {
  offline: "That linked project isn't available offline.",
  unresolved: "That linked project could not be opened.",
};

/** A screen reader clicks without a pointer and without a key. */
const ACTS = ["pointerdown", "keydown", "click"];

/** Returns the handler of a project's links. Another project takes the place of this one in the history. */
export function useOpenLink(
  projectId: string,
  projectPage: string | undefined,
  navState: ViewerNavState,
  setNotice: (text: string | null) => void,
): (url: URL) => Promise<void> {
  const { api, system } = usePlatform();
  const queryClient = useQueryClient();
  const { downloads } = useDownloads();
  const isOnline = useOnlineStatus();
  const { navigateForward } = useNavigationDirection();
  const isMounted = useRef(false);
  // A ref rather than state: it causes no render, and a handler created earlier still reads the
  // latest value.
  const hasUserActed = useRef(false);
  useEffect(() => {
    // Set here and not as the initial value, so that it is true again if React runs the effect a
    // second time after a cleanup.
    isMounted.current = true;
    // Events dispatched by a script have `isTrusted` false and don't count as an act of the user.
    // Once true, the value stays true.
    const remember = ({ isTrusted }: Event) => {
      hasUserActed.current ||= isTrusted;
    };
    // Capturing on the window sees the event before handlers further down can stop it.
    for (const act of ACTS) window.addEventListener(act, remember, true);
    return () => {
      isMounted.current = false;
      for (const act of ACTS) window.removeEventListener(act, remember, true);
    };
  }, []);

  // Example: the user opens A, and A opens B, which is then marked `isLinked`. If B opens A on
  // loading, the call is ignored until the user has acted on B's screen.
  function openProjectInViewer(uuid: string, fields: ViewerNavState): void {
    if (uuid === projectId || !isMounted.current) return;
    // Two projects that open each other on loading would take turns for ever.
    if (navState.isLinked && !hasUserActed.current) return;
    // The order matters: `source` and `isLinked` override whatever `fields` holds. `||` also
    // replaces an empty id with that of the current project.
    const state: ViewerNavState = {
      ...fields,
      workspaceId: fields.workspaceId || navState.workspaceId,
      folderId: fields.folderId || navState.folderId,
      source: navState.source,
      isLinked: true,
    };
    navigateForward(`/viewer/${uuid}`, { replace: true, state });
  }

  return async function handleOpenLink(url) {
    // A link to the project's own page leads nowhere new, so it just clears an old notice.
    if (isLinkTo(projectPage, url)) return setNotice(null);
    const outcome = routeViewerLink(url, downloads, isOnline);
    if (outcome.action === "external") {
      // A failure is logged and not thrown, so the handler still resolves.
      await system.openExternal(outcome.href).catch((error) => {
        console.error("[ProjectViewer] failed to open external link", {
          projectId,
          error: normalizeError(error),
        });
      });
    } else if (outcome.action === "unavailable") {
      setNotice(NOTICES[outcome.reason]);
    } else if (outcome.action === "open") {
      // A downloaded project brings its own state and needs no request. For others the location is
      // fetched, and the screen may be gone by the time it arrives, which `openProjectInViewer`
      // checks.
      const { uuid, sharedUrl, downloaded } = outcome;
      const fields = downloaded
        ? navStateOfDownload(downloaded)
        : { sharedUrl, ...(await fetchProjectLocationCached(queryClient, api.graphql, uuid)) };
      setNotice(null);
      openProjectInViewer(uuid, fields);
    }
  };
}
