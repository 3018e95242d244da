/*
 * Draws the bar above the scene, with the way back, the title, full screen and, outside the web, a
 * download button. The button combines the navigation state with the record of a downloaded copy
 * into one project, which both determines the button's state and is what gets downloaded. A
 * finished download that replaced a copy is reported through `onUpdated`.
 */
import { ArrowLeft, Maximize } from "lucide-react";
import { isCancellation } from "../downloads/cancelDownloads";
import { useDownloads } from "../downloads/useDownloads";
import { normalizeError } from "../lib/normalizeError";
import { isWeb } from "../platform/shellKind";
import { DOWNLOAD_STATES, findDownloadState } from "../screens/browse/downloadStates";
import { useHeadingFocus } from "../screens/navigation/screenFocus";
import type { ViewerNavState } from "../screens/navigation/viewerNavState";
import { IconButton } from "../ui/controls/IconButton";
import { HoverTooltip } from "../ui/HoverTooltip";
import styles from "./ViewerNavBar.module.css";

interface DownloadButtonProps {
  readonly projectId: string;
  readonly title: string;
  readonly navState: ViewerNavState;
  readonly projectLoaded: boolean;
  readonly sharedUrl: string | undefined;
  /** The downloaded copy, which the viewer may be showing, has been replaced. */
  onUpdated(): void;
}

interface ViewerNavBarProps extends DownloadButtonProps {
  onBack(): void;
  onFullscreen(): void;
}

export function ViewerNavBar({ onBack, onFullscreen, ...project }: ViewerNavBarProps) {
  // Goes to the heading, whose `tabIndex` of -1 lets code focus it without adding a stop for the
  // Tab key.
  const heading = useHeadingFocus();
  return (
    <header className={styles.bar} data-qelt-navbar="1">
      <IconButton label="Go back" onClick={onBack}>
        <ArrowLeft />
      </IconButton>
      <h1 ref={heading} tabIndex={-1} dir="auto">
        {project.title}
      </h1>
      {!isWeb() && <DownloadButton {...project} />}
      <HoverTooltip label="Enter full screen" side="below">
        <IconButton label="Enter full screen" onClick={onFullscreen}>
          <Maximize />
        </IconButton>
      </HoverTooltip>
    </header>
  );
}

function DownloadButton(props: DownloadButtonProps) {
  const { projectId, title, navState, projectLoaded, sharedUrl, onUpdated } = props;
  const downloads = useDownloads();
  const record = downloads.getDownloaded(projectId);
  // Either one is enough: a copy can be updated without a workspace in the navigation state, and a
  // project opened from a workspace can be downloaded for the first time.
  if (!navState.workspaceId && !record) return null;

  // What the navigation state says wins over the older record. `??` keeps a false, so `arEnabled`
  // false stays false even if the record says true. `sharedUrl` uses `||`, so an empty address
  // gives way to the recorded one. `sharedVersion` has no fallback, as the record's version
  // describes the copy and not what is to be fetched.
  const project = {
    id: projectId,
    name: title,
    thumbnail: navState.thumbnail ?? record?.thumbnailUrl,
    sharedUrl: sharedUrl || record?.sharedUrl,
    sharedProjectId: navState.sharedProjectId ?? record?.sharedProjectId,
    sharedVersion: navState.sharedVersion,
    arEnabled: navState.arEnabled ?? record?.arEnabled,
    arAllowScaling: navState.arAllowScaling ?? record?.arAllowScaling,
    arSceneScale: navState.arSceneScale ?? record?.arSceneScale,
    arButtonImage: navState.arButtonImage ?? record?.arButtonImage,
    arButtonWidth: navState.arButtonWidth ?? (record?.arButtonWidth as number | undefined),
    hasSharedVersion: true as const,
  };

  // Errors have to be handled in here, because the click handler discards the promise.
  async function startDownload(): Promise<void> {
    const workspaceId = navState.workspaceId ?? record?.workspaceId ?? "";
    const folderId = navState.folderId ?? record?.folderId ?? "";
    try {
      await downloads.download.mutateAsync({ project, workspaceId, folderId });
      // `record` is the one from the render in which the button was clicked. After a first
      // download it is still undefined here, so no update is announced.
      if (record) onUpdated();
    } catch (error) {
      // Cancelling is the user's own choice and isn't logged as a failure.
      if (isCancellation(error)) return;
      console.error("[ViewerNavBar] download failed", { projectId, title, error: normalizeError(error) });
    }
  }

  const state = findDownloadState(downloads, project);
  const { icon, isEnabled } = DOWNLOAD_STATES[state];
  // Until the project has loaded, the button is disabled whatever its download state, and the
  // label gives the reason.
  const label = projectLoaded ? DOWNLOAD_STATES[state].label : "Loading project…";
  return (
    <HoverTooltip label={label} side="below">
      <IconButton
        label={label}
        className={styles.download}
        data-state={state}
        disabled={!projectLoaded || !isEnabled}
        onClick={() => void startDownload()}
      >
        {icon}
      </IconButton>
    </HoverTooltip>
  );
}
