/*
 * Puts together the viewer screen: title bar, navigation bar, scene, hints and notices.
 * `ProjectViewer` holds what outlasts a single project, and `ProjectView` is mounted afresh for
 * each project id. The name and the address come from the navigation state, then from the
 * downloaded copy, then from a lookup. On the web the scene is `EmbeddedScene`, elsewhere
 * `NativeScene`; both hand back a `halt` handle, which is called when the user leaves. The ways
 * back share one rule: full screen ends first, and the next step leaves the project.
 */
import { useQuery } from "@tanstack/react-query";
import { type RefObject, useEffect, useRef, useState } from "react";
import { useLocation, useParams } from "react-router";
import { useDownloads } from "../downloads/useDownloads";
import { useOnlineStatus } from "../platform/connection";
import { useBackButton } from "../platform/phone/useBackButton";
import { isWeb } from "../platform/shellKind";
import { usePlatform } from "../platform/usePlatform";
import { mapApiProjectToProject } from "../screens/data/folderProjects";
import { projectByIdQuery } from "../screens/data/projectById";
import { TitleBar } from "../screens/layout/TitleBar";
import { useEdgeSwipeBack } from "../screens/layout/useEdgeSwipeBack";
import { useNavigationDirection } from "../screens/navigation/navigationDirection";
import type { ViewerNavState } from "../screens/navigation/viewerNavState";
import { useOpenProjectMark } from "../screens/start/endedProject";
import { clearViewerRestore } from "../screens/start/viewerRestore";
import { FloatingNotice } from "../ui/feedback/FloatingNotice";
import { closeInScene } from "./closeInScene";
import { EmbeddedScene } from "./EmbeddedScene";
import { NativeScene } from "./NativeScene";
import styles from "./ProjectViewer.module.css";
import { temporaryCopyCache } from "./preparation/temporaryCopyCache";
import { useSavedFiles } from "./useSavedFiles";
import { useViewerFullscreen } from "./useViewerFullscreen";
import { ViewerNavBar } from "./ViewerNavBar";
import { UPDATED_MESSAGE } from "./viewerMessages";

const HINTS = {
  escape: (
    <>
      Press <kbd>ESC</kbd> to exit full screen
    </>
  ),
  swipe: "Swipe from the left edge to exit full screen",
};

/** Where the user came from. */
function parentOf({ source, workspaceId, folderId }: ViewerNavState): string {
  // This comes first, so a project opened from the downloads returns there even if its workspace
  // is known.
  if (source === "downloads") return "/downloads";
  if (!workspaceId) return "/";
  // With workspace w1 and folder f1, a project opened from the folder returns to
  // /workspace/w1/folder/f1, but one found by search returns to /workspace/w1.
  return folderId && source !== "search"
    ? `/workspace/${workspaceId}/folder/${folderId}`
    : `/workspace/${workspaceId}`;
}

/** Asks the platform for a project of which only the id is known. */
function useLookup(projectId: string, isKnown: boolean) {
  // Without a connection, or with a known name, the query stays disabled and `data` is whatever
  // the cache holds for this id.
  const { graphql } = usePlatform().api;
  const isOnline = useOnlineStatus();
  return useQuery({
    ...projectByIdQuery(graphql, projectId),
    enabled: isOnline && !isKnown,
    // A later response without the project doesn't close it.
    structuralSharing: (known, found) => found ?? known ?? null,
  });
}

/** The viewer screen. It holds what lasts while links lead from project to project. */
export function ProjectViewer() {
  const { projectId = "" } = useParams();
  const { system, files } = usePlatform();
  const fullscreen = useViewerFullscreen();
  // Kept above the keyed `ProjectView`, whose own refs are lost when a link leads to another
  // project.
  const lastPreparedId = useRef<string | null>(null);

  // The cleanup runs when the viewer is left, not when a link changes the project, so temporary
  // copies last for the whole visit. On the web it ends after the screen may sleep again. A
  // rejected wake request is ignored, and the project opens all the same.
  useEffect(() => {
    system.setKeepAwake(true).catch(() => {});
    return () => {
      system.setKeepAwake(false).catch(() => {});
      if (isWeb()) return;
      clearViewerRestore();
      temporaryCopyCache.releaseAll();
      void files.releaseTemporaryViewerProjects();
    };
  }, [system, files]);

  // The key gives a new project its own state. Without it, the loaded flag and the notice of the
  // previous project would carry over.
  return <ProjectView key={projectId} {...{ projectId, fullscreen, lastPreparedId }} />;
}

interface ProjectViewProps {
  readonly projectId: string;
  readonly fullscreen: ReturnType<typeof useViewerFullscreen>;
  readonly lastPreparedId: RefObject<string | null>;
}

function ProjectView({ projectId, fullscreen, lastPreparedId }: ProjectViewProps) {
  const { isFullscreen, hint } = fullscreen;
  // The state is null when the screen is opened by its address alone, and everything then depends
  // on the downloaded copy and the lookup.
  const navState = (useLocation().state ?? {}) as ViewerNavState;
  const { navigateBack } = useNavigationDirection();
  const downloaded = useDownloads().getDownloaded(projectId);
  // An empty name in the navigation state is kept by `??` but counts as unknown: the lookup may
  // run, and the title becomes the found name or, failing that, "Project".
  const knownName = navState.name ?? downloaded?.name;
  const lookup = useLookup(projectId, Boolean(knownName));
  const found = lookup.data;
  // Outside the web the lookup supplies just a title, and the address has to come from the
  // navigation state or the downloaded copy.
  const foundUrl = isWeb() && found ? mapApiProjectToProject(found).sharedUrl : undefined;
  const sharedUrl = navState.sharedUrl ?? downloaded?.sharedUrl ?? foundUrl;
  const title = knownName || found?.name || "Project";
  useOpenProjectMark(title);
  const [isLoaded, setLoaded] = useState(false);
  const [notice, setNotice] = useState<string | null>(null);
  const savedFile = useSavedFiles(title);
  const scene = useRef<{ halt(): void } | null>(null);

  function goBack(): void {
    scene.current?.halt();
    navigateBack(parentOf(navState));
  }

  // After the system's back action the screen stays mounted, with its old location, while it slides away.
  useEffect(() => {
    // The part after `||` runs when the new address is outside the viewer: going back to
    // #/viewer/c2 halts nothing here, while #/downloads halts the scene.
    const haltWhenLeft = () => window.location.hash.startsWith("#/viewer/") || scene.current?.halt();
    window.addEventListener("popstate", haltWhenLeft);
    return () => window.removeEventListener("popstate", haltWhenLeft);
  }, []);

  // Shared by the edge swipe and the back button. In full screen, with something open in the
  // scene, three presses of the back button close that, end full screen and leave the project; a
  // press goes no further once `closeInScene` returns true.
  const leave = isFullscreen ? fullscreen.exitViewerFullscreen : goBack;
  const swipe = useEdgeSwipeBack(leave);
  useBackButton(() => closeInScene() || leave());
  const sceneProps = {
    ...{ projectId, sharedUrl, setLoaded },
    // React passes null when the scene unmounts, so `scene.current` never keeps the handle of a
    // scene that is gone.
    ref(handle: { halt(): void } | null) {
      scene.current = handle;
    },
    onBack: goBack,
  };

  return (
    <div
      className={styles.screen}
      style={swipe.isDragging && !isFullscreen ? { translate: `${swipe.dragProgress * 100}%` } : undefined}
      data-qelt-viewer-root="1"
      {...swipe.touchHandlers}
    >
      {!isFullscreen && (
        <>
          <div data-qelt-titlebar="1">
            <TitleBar />
          </div>
          <ViewerNavBar
            {...{ projectId, title, navState, sharedUrl }}
            projectLoaded={isLoaded}
            onUpdated={() => setNotice(UPDATED_MESSAGE)}
            onBack={goBack}
            onFullscreen={fullscreen.enterViewerFullscreen}
          />
        </>
      )}
      <main className={styles.content} data-qelt-viewer-content="1">
        {!isWeb() ? (
          <NativeScene {...sceneProps} {...{ navState, lastPreparedId, isLoaded, setNotice }} />
        ) : (
          <EmbeddedScene {...sceneProps} {...{ title, lookup }} />
        )}
        {hint && <p className={styles.hint}>{HINTS[hint]}</p>}
        {savedFile && !hint && (
          <p className={styles.hint} role="status">
            {savedFile}
          </p>
        )}
        {notice && <FloatingNotice text={notice} onDismiss={() => setNotice(null)} />}
      </main>
    </div>
  );
}
