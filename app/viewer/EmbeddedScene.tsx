/*
 * Shows a project's shared page in an iframe, or a message in its place. The checks run in a fixed
 * order: no connection or a failed frame first, then the state of the lookup, and the frame last.
 * The lookup counts just while there is no address, so a known one is framed at once. The parent
 * learns through `setLoaded` that the frame has loaded, and stops the page through the `halt`
 * handle.
 */
import type { UseQueryResult } from "@tanstack/react-query";
import { CircleAlert, SearchX, WifiOff } from "lucide-react";
import { type Ref, useEffect, useImperativeHandle, useRef, useState } from "react";
import { errorMessage } from "../../shared/errorMessage";
import { useDownloads } from "../downloads/useDownloads";
import { useOnlineStatus } from "../platform/connection";
import { toReachableUrl } from "../platform/platformUrl";
import { OFFLINE_PROJECT_NOT_DOWNLOADED_MESSAGE } from "../screens/browse/offlineMessages";
import { Button } from "../ui/controls/Button";
import styles from "./ProjectViewer.module.css";
import { ViewerLoadingOverlay } from "./ViewerLoadingOverlay";
import { ViewerMessage } from "./ViewerMessage";
import { LOAD_FAILED_MESSAGE } from "./viewerMessages";

const BLANK = "about:blank";

interface EmbeddedSceneProps {
  readonly ref: Ref<{ halt(): void }>;
  readonly projectId: string;
  readonly title: string;
  readonly sharedUrl: string | undefined;
  /** The request for a project of which only the id is known. */
  readonly lookup: Pick<UseQueryResult, "isLoading" | "error" | "refetch">;
  setLoaded(isLoaded: boolean): void;
  onBack(): void;
}

/** The project's share page in a frame, as a plain browser shows it. */
export function EmbeddedScene({
  ref,
  projectId,
  title,
  sharedUrl,
  lookup,
  setLoaded,
  onBack,
}: EmbeddedSceneProps) {
  const frame = useRef<HTMLIFrameElement>(null);
  const isDownloaded = useDownloads().isDownloaded(projectId);
  // `useOnlineStatus` has to stay on the left of `&&`. On the right it would be skipped for a
  // downloaded project, and React needs the same hooks in each render.
  const isOffline = !useOnlineStatus() && !isDownloaded;
  const [hasFailed, setFailed] = useState(false);

  // The frame is looked up when `halt` is called, so the call does nothing while a message or the
  // loading overlay stands in its place.
  useImperativeHandle(ref, () => ({
    halt() {
      // Setting `src` would add an entry to the page's history.
      frame.current?.contentWindow?.location.replace(BLANK);
    },
  }));

  // A failure belongs to one address and one state of the connection. When either changes, the
  // frame gets another chance.
  useEffect(() => {
    setFailed(false);
    if (isOffline) console.error("[ProjectViewer] offline without local copy", { projectId, sharedUrl });
  }, [isOffline, projectId, sharedUrl]);

  const back = <Button onClick={onBack}>Go Back</Button>;
  if (isOffline || hasFailed) {
    return (
      <ViewerMessage icon={<WifiOff />} message={OFFLINE_PROJECT_NOT_DOWNLOADED_MESSAGE} action={back} />
    );
  }
  // A disabled query isn't loading in this sense, so a lookup that never starts falls through to
  // the message at the end instead of leaving the overlay up for good.
  if (!sharedUrl && lookup.isLoading) return <ViewerLoadingOverlay step="loadingScene" />;
  if (!sharedUrl && lookup.error) {
    return (
      <ViewerMessage
        icon={<CircleAlert />}
        message={LOAD_FAILED_MESSAGE}
        detail={errorMessage(lookup.error)}
        action={<Button onClick={() => void lookup.refetch()}>Retry</Button>}
      />
    );
  }
  // Reached when the lookup has ended without an error but gave no address, or didn't run at all.
  // Asking again isn't offered here, unlike after an error.
  if (!sharedUrl) {
    return (
      <ViewerMessage
        icon={<SearchX />}
        message="Project not found or no shared URL available."
        action={back}
      />
    );
  }
  return (
    <iframe
      ref={frame}
      id="qelt-viewer-iframe"
      className={styles.frame}
      title={title}
      src={toReachableUrl(sharedUrl)}
      allow="accelerometer; autoplay; clipboard-write; encrypted-media; gyroscope; xr-spatial-tracking"
      allowFullScreen
      onLoad={() => setLoaded(true)}
      onError={() => {
        console.error("[ProjectViewer] iframe load error", { projectId, sharedUrl });
        setFailed(true);
      }}
    />
  );
}
