/*
 * Runs a project in the app's engine and shows each stage on the way there. `useSceneFile`
 * supplies a status, and the switch turns it into an overlay, a message or the engine itself. The
 * engine reports back through callbacks: loading goes up to the parent, errors go to
 * `useSceneFile`, and damage becomes a notice. On a phone, `PhoneAr` can take the project over;
 * the engine is then unmounted and later started again with the configuration that was kept. Two
 * effects clear the crash guard once the project has proved that it runs.
 */
import { CircleAlert, WifiOff } from "lucide-react";
import {
  lazy,
  type Ref,
  type RefObject,
  Suspense,
  useEffect,
  useImperativeHandle,
  useRef,
  useState,
} from "react";
import { untilPageEnds } from "../lib/untilPageEnds";
import { isPhoneShell } from "../platform/shellKind";
import { OFFLINE_PROJECT_NOT_DOWNLOADED_MESSAGE } from "../screens/browse/offlineMessages";
import type { ViewerNavState } from "../screens/navigation/viewerNavState";
import { Button } from "../ui/controls/Button";
import { PhoneAr } from "./ar/PhoneAr";
import type { ZintaraViewerHandle } from "./engineHost/engineHandle";
import type { SceneConfiguration } from "./engineHost/sceneConfiguration";
import { useSceneFile } from "./preparation/useSceneFile";
import { clearViewerCrashGuard, getCrashGuardMessage } from "./preparation/viewerCrashGuard";
import { useOpenLink } from "./useOpenLink";
import { ViewerLoadingOverlay } from "./ViewerLoadingOverlay";
import { ViewerMessage } from "./ViewerMessage";
import { getProjectPage } from "./viewerLinks";
import { LOAD_FAILED_MESSAGE } from "./viewerMessages";

/** A scene may also hang in the frames after its first. */
const SURVIVED_AFTER_MS = 5000;

/**
 * Shared by `lazy` and by an effect that calls it on mount, so the engine's code loads while the
 * file is still being prepared. The module system loads it once for both.
 */
const loadEngineHost = () => import("./engineHost/ZintaraViewer");
const ZintaraViewer = lazy(loadEngineHost);

interface NativeSceneProps {
  readonly ref: Ref<Pick<ZintaraViewerHandle, "halt">>;
  readonly projectId: string;
  readonly navState: ViewerNavState;
  readonly sharedUrl: string | undefined;
  readonly lastPreparedId: RefObject<string | null>;
  readonly isLoaded: boolean;
  setLoaded(isLoaded: boolean): void;
  setNotice(text: string | null): void;
  onBack(): void;
}

/** The project in the app's own engine, as the desktop and the phone show it. */
export function NativeScene({
  ref,
  navState,
  isLoaded,
  setLoaded,
  setNotice,
  onBack,
  ...request
}: NativeSceneProps) {
  // `request` is what remains of the props: `projectId`, `sharedUrl` and `lastPreparedId`. A prop
  // added to the interface but not destructured above ends up in `useSceneFile` too.
  const { projectId } = request;
  const { scene, onEngineError, retryAnyway } = useSceneFile({
    ...request,
    sharedProjectId: navState.sharedProjectId,
  });
  // Set just while the engine is mounted. `halt` therefore does nothing during preparation, behind
  // a message or after a hand-off.
  const engine = useRef<ZintaraViewerHandle>(null);
  const [isHandedOff, setHandedOff] = useState(false);
  // Kept here because the engine is unmounted during a hand-off and would lose it. The next engine
  // gets it as a prop; before the first hand-off it is undefined.
  const [configuration, keepConfiguration] = useState<SceneConfiguration>();
  useImperativeHandle(ref, () => ({ halt: () => engine.current?.halt() }), []);
  const projectPage = getProjectPage(projectId, request.sharedUrl);
  const handleOpenLink = useOpenLink(projectId, projectPage, navState, setNotice);
  useEffect(() => void loadEngineHost().catch(() => {}), []); // a failure shows when it is rendered
  // `isLoaded` lives in the parent and would outlast the engine that set it. Resetting it also
  // disables the download button and stops the timer below.
  useEffect(() => {
    if (scene.status !== "showing" || isHandedOff) setLoaded(false);
  }, [scene, isHandedOff, setLoaded]);

  // The page has survived the project once that has run for a while, or is left or closed.
  const isShowing = scene.status === "showing";
  // Depends on the boolean and not on `scene`, so another file for the same project doesn't
  // restart the effect.
  useEffect(() => {
    return isShowing ? untilPageEnds(() => clearViewerCrashGuard(projectId)) : undefined;
  }, [isShowing, projectId]);
  // An engine that loads and reports an error 2 seconds later sets `isLoaded` to false. The
  // cleanup then cancels the timer, with 3 seconds left, and this effect leaves the guard in
  // place.
  useEffect(() => {
    if (!isLoaded) return;
    const timer = setTimeout(() => clearViewerCrashGuard(projectId), SURVIVED_AFTER_MS);
    return () => clearTimeout(timer);
  }, [isLoaded, projectId]);

  switch (scene.status) {
    case "preparing":
      return <ViewerLoadingOverlay step={scene.phase} />;
    case "failed": {
      const back = <Button onClick={onBack}>Go Back</Button>;
      // The offline case is recognised by its exact text, so whoever reports it has to use this
      // same constant. Any other wording gets the general failure message.
      if (scene.message === OFFLINE_PROJECT_NOT_DOWNLOADED_MESSAGE) {
        return <ViewerMessage icon={<WifiOff />} message={scene.message} action={back} />;
      }
      // `||` lets an empty message fall back to this text as well, where `??` would leave the
      // detail blank.
      const detail = scene.message || "Unable to open local project file.";
      return (
        <ViewerMessage icon={<CircleAlert />} message={LOAD_FAILED_MESSAGE} detail={detail} action={back} />
      );
    }
    case "crashBlocked":
      return (
        <ViewerMessage
          icon={<CircleAlert />}
          message={getCrashGuardMessage()}
          detail={`Auto-retries paused after ${scene.attemptCount} attempts.`}
          action={<Button onClick={retryAnyway}>Retry Anyway</Button>}
        />
      );
    case "showing":
      // `PhoneAr` sits beside the engine and not within it, so it stays mounted while the overlay
      // replaces the engine and can end the hand-off with `setHandedOff`.
      return (
        <Suspense fallback={<ViewerLoadingOverlay step="loadingScene" />}>
          {isHandedOff ? (
            <ViewerLoadingOverlay step="loadingScene" />
          ) : (
            <ZintaraViewer
              ref={engine}
              fileUrl={scene.url}
              projectPage={projectPage}
              configuration={configuration}
              onLoaded={() => setLoaded(true)}
              onError={(message) => {
                setLoaded(false);
                onEngineError(message);
              }}
              onDamage={(message) => setNotice(`${message}.`)}
              onDropFailed={setNotice}
              onRuntimeIssue={(message) =>
                console.error("[ProjectViewer] Zintara hit a known runtime edge case", { projectId, message })
              }
              onOpenLink={handleOpenLink}
            />
          )}
          {isPhoneShell() && (
            <PhoneAr
              {...{ projectId, navState, engine, isLoaded, isHandedOff, setHandedOff, keepConfiguration }}
              sceneUrl={scene.url}
            />
          )}
        </Suspense>
      );
  }
}
