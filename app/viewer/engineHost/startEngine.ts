import type { App } from "../../../engine/viewer/index";
import { getPlatformOrigin } from "../../platform/platformUrl";
import { hasPhonePageScheme, isIosPhoneShell } from "../../platform/shellKind";
import ENGINE_HOST_STYLE from "./engineHost.css?inline";
import { beginEngineInit } from "./engineInit";
import { loadProjectFile, type ProjectSource, prefetchProjectFile } from "./loadProjectFile";
import { applySceneConfiguration, type SceneConfiguration } from "./sceneConfiguration";
import { waitForSceneReady } from "./waitForSceneReady";

/** The engine asks for no identity, loads nothing by itself and takes input as a full page would. */
export const ENGINE_INIT_OPTIONS = { skipIdentity: true, deferLoad: true, fullPage: true, penAsMouse: true };

export const loadEngineModule = () => import("../../../engine/viewer/index");

export interface EngineStart extends ProjectSource {
  /** Gets the shadow root that the engine lives in. */
  readonly host: HTMLElement;
  /** Applied before the first frame shows. */
  readonly configuration?: SceneConfiguration;
  /** Called once the engine has its empty scene, before the project loads. */
  onStarted(app: App): void;
}

function createTimingMarker(): (label: string) => void {
  const start = performance.now();
  let previous = start;
  return (label) => {
    const now = performance.now();
    console.log("[viewer:timing]", label, {
      stepMs: Math.round(now - previous),
      totalMs: Math.round(now - start),
    });
    previous = now;
  };
}

/**
 * Builds an engine, loads the project and resolves when its first frame shows. Aborting the signal, at any time
 * and also after a failure, releases the engine.
 */
export async function startEngine(start: EngineStart): Promise<void> {
  const { host, signal } = start;
  const { turn, release } = beginEngineInit();
  const marker = createTimingMarker();
  const mark = (label: string): void => {
    signal.throwIfAborted();
    marker(label);
  };
  try {
    await turn;
    mark("init lock");
    const reading = prefetchProjectFile(start);
    const { App, bindAll } = await loadEngineModule();
    mark("zintara import");

    const root = host.shadowRoot ?? host.attachShadow({ mode: "open" });
    root.replaceChildren(Object.assign(document.createElement("style"), { textContent: ENGINE_HOST_STYLE }));
    const { origin } = window.location;
    const domain = hasPhonePageScheme() ? origin : getPlatformOrigin();
    const app = new App(root, host, domain, {
      ...ENGINE_INIT_OPTIONS,
      assetsPath: `${origin}/zintara/assets`,
    });
    signal.addEventListener("abort", () => {
      app.release();
      root.replaceChildren();
    });
    mark("app constructed");

    bindAll(app);
    await app.loadProject();
    // Nobody sees the empty scene: its one frame lets the GPU compile what all scenes share while the project is read.
    app.renderer.loop.stop();
    mark("empty scene ready");
    start.onStarted(app);
    await loadProjectFile(app, start, reading);
    mark("project imported");
    if (start.configuration) applySceneConfiguration(app, start.configuration);

    if (!isIosPhoneShell()) {
      app.assetManager.loadImagesByPurpose(undefined); // only a published project has files beside its scene
      await app
        .loadARandXRImages()
        .catch((error) => console.error("[ZintaraViewer] failed to load AR/XR images", error));
    }
    await waitForSceneReady(app, signal);
    mark("textures ready, revealing");
  } finally {
    release();
  }
}
