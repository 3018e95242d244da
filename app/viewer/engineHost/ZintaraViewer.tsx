import { CircleAlert } from "lucide-react";
import { type Ref, useEffect, useEffectEvent, useImperativeHandle, useRef, useState } from "react";
import type { App } from "../../../engine/viewer/index";
import { errorMessage } from "../../../shared/errorMessage";
import { normalizeError } from "../../lib/normalizeError";
import { usePlatform } from "../../platform/usePlatform";
import { Button } from "../../ui/controls/Button";
import { ViewerLoadingOverlay } from "../ViewerLoadingOverlay";
import { ViewerMessage } from "../ViewerMessage";
import { CONTEXT_LOST_MESSAGE, LOAD_FAILED_MESSAGE } from "../viewerMessages";
import { createEngineQueries, type ZintaraViewerHandle } from "./engineHandle";
import { linkToProjectPage } from "./projectPage";
import type { SceneConfiguration } from "./sceneConfiguration";
import { loadEngineModule, startEngine } from "./startEngine";
import { useRepaintOnResume } from "./useRepaintOnResume";
import styles from "./ZintaraViewer.module.css";

console.log("[viewer:timing] viewer chunk loaded", { sincePageLoadMs: Math.round(performance.now()) });
// The engine loads while the archive is being prepared; a failure shows when it starts.
loadEngineModule().catch(() => {});

const DAMAGE_MESSAGE = "Parts of the project could not be loaded";
const STARTED_KEY = "qelt-viewer-engine-started";

function hasEverStarted(): boolean {
  try {
    return localStorage.getItem(STARTED_KEY) === "1";
  } catch {
    return false;
  }
}

function rememberStart(): void {
  try {
    localStorage.setItem(STARTED_KEY, "1");
  } catch {
    // The next start is reported as the first again.
  }
}

/** An event may fire for an interaction whose target was just removed. */
const isKnownRuntimeIssue = ({ message, error }: ErrorEvent): boolean =>
  message.includes("Cannot read properties of null (reading 'type')") &&
  String(error?.stack).includes("onEventTriggered");

/** Images are decoded after the project is read, so the loader can't report them. Rejects when one is unreadable. */
function loadImages({ library }: App): Promise<unknown> {
  return Promise.all(library.textures.getAll().map((image) => image.load()));
}

interface ZintaraViewerProps {
  readonly ref?: Ref<ZintaraViewerHandle>;
  /** A new URL restarts the engine. */
  readonly fileUrl: string;
  /** The link that the project copies and opens as its own. */
  readonly projectPage: string | undefined;
  /** Read when the engine starts. */
  readonly configuration?: SceneConfiguration;
  /** The first frame is drawn. */
  onLoaded(): void;
  onError(message: string): void;
  /** The project loads, but without some of its parts. */
  onDamage(message: string): void;
  onDropFailed(message: string): void;
  onRuntimeIssue(message: string): void;
  onOpenLink(url: URL): void;
}

type Status = "loading" | "loaded" | { readonly error: string };

/** Shows one project file in an engine of its own. */
export default function ZintaraViewer(props: ZintaraViewerProps) {
  const { fileUrl, ref } = props;
  const { api, files } = usePlatform();
  const readBase64 = files.readLocalProjectBase64ByViewerUrl;
  const host = useRef<HTMLDivElement>(null);
  const engine = useRef<App | null>(null);
  const isHalted = useRef(false);
  const [status, setStatus] = useState<Status>("loading");
  const [isContextLost, setContextLost] = useState(false);
  const [loadingDrops, setLoadingDrops] = useState(0);
  const [retries, setRetries] = useState(0);
  const [isFirstStart, setFirstStart] = useState(() => !hasEverStarted());
  const latest = useEffectEvent(() => props);

  useImperativeHandle(
    ref,
    () => ({
      ...createEngineQueries(() => engine.current),
      halt() {
        isHalted.current = true;
        engine.current?.halt();
      },
    }),
    [],
  );

  // biome-ignore lint/correctness/useExhaustiveDependencies: a retry runs it again
  useEffect(() => {
    if (!host.current) return;
    const attempt = new AbortController();
    const { signal } = attempt;
    isHalted.current = false;
    setStatus("loading");
    setFirstStart(!hasEverStarted());
    setContextLost(false);

    let hasReportedIssue = false;
    const guard = (event: Event): void => {
      // An image that fails to load sends a plain event through here.
      if (!(event instanceof ErrorEvent && isKnownRuntimeIssue(event))) return;
      event.preventDefault();
      if (!hasReportedIssue) latest().onRuntimeIssue(event.message);
      hasReportedIssue = true;
    };
    window.addEventListener("error", guard, { capture: true, signal });

    function onStarted(app: App): void {
      engine.current = app;
      linkToProjectPage(app, latest().projectPage, api.graphql);
      app.library.interactions.additionalPopupHandler = async (request) => {
        if (request.type === "OPEN_LINK") return latest().onOpenLink(request.url);
        const file = await (await loadEngineModule()).pickImageFile();
        if (file) await request.processFileCb(file);
      };
      // The engine rebuilds itself when the browser restores the context, which it may never do.
      app.renderer.sigContextLost.connect((isLost) => signal.aborted || setContextLost(isLost));
      app.sigDropLoad.connect((load) => {
        setFirstStart(false);
        setLoadingDrops((count) => count + 1);
        app
          .whileAlive(load)
          .catch((error) => signal.aborted || latest().onDropFailed(errorMessage(error)))
          .finally(() => setLoadingDrops((count) => count - 1));
      });
      app.library.sigThrowSentryError.connect(({ message, data }) => {
        if (data && "failedNodeIds" in data) latest().onDamage(message);
      });
      app.loader.sigEnvironmentFailed.connect(() => signal.aborted || latest().onDamage(DAMAGE_MESSAGE));
      // A mesh that can't be read leaves an empty object, and only this warning.
      app.library.sigImportWarning.connect(() => {
        if (app.isImporting) latest().onDamage(DAMAGE_MESSAGE);
      });
    }

    const { configuration } = latest();
    startEngine({ host: host.current, configuration, fileUrl, readBase64, signal, onStarted }).then(
      () => {
        rememberStart();
        if (signal.aborted) return;
        if (isHalted.current) engine.current?.halt();
        setStatus("loaded");
        latest().onLoaded();
        if (engine.current)
          loadImages(engine.current).catch(() => signal.aborted || latest().onDamage(DAMAGE_MESSAGE));
      },
      (error: unknown) => {
        if (signal.aborted) return;
        console.error("[ZintaraViewer] init/load failure", { fileUrl, error: normalizeError(error) });
        setStatus({ error: errorMessage(error) });
        latest().onError(errorMessage(error));
      },
    );
    return () => {
      engine.current = null;
      attempt.abort();
    };
  }, [fileUrl, readBase64, retries]);

  useRepaintOnResume(engine, host);
  const isShown = status === "loaded" && !isContextLost;

  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: a dropped file would replace the page
    <div
      className={styles.viewer}
      onDragOver={(event) => event.preventDefault()}
      onDrop={(event) => event.preventDefault()}
    >
      <div ref={host} className={styles.host} inert={!isShown} data-scene-shown={isShown} />
      {/* It fades over the scene: if the scene faded in instead, nothing would show until the browser has its picture. */}
      {typeof status === "string" && (
        <ViewerLoadingOverlay
          step={isFirstStart ? "firstStart" : "loadingScene"}
          isOver={status === "loaded" && loadingDrops === 0}
        />
      )}
      {(typeof status === "object" || isContextLost) && (
        <ViewerMessage
          icon={<CircleAlert />}
          message={isContextLost ? CONTEXT_LOST_MESSAGE : LOAD_FAILED_MESSAGE}
          detail={typeof status === "object" ? status.error : undefined}
          action={<Button onClick={() => setRetries(retries + 1)}>Retry</Button>}
        />
      )}
    </div>
  );
}
