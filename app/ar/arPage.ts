/*
 * Opens one project in the engine and leads from there into an immersive AR session, steered
 * entirely by the page's query string. openArPage either runs the diagnostics or checks the
 * project reference and hands it to showProject, which probes XR, loads the project and its
 * optional scene configuration, and then offers a start or explains why there is none. The probe
 * comes before the load because its result picks the loading text, but it does not stop the load.
 * Errors thrown on the way end in the status panel through the one catch in openArPage.
 */
import type { App } from "../../engine/viewer/index";
import { errorMessage } from "../../shared/errorMessage";
import { loadProjectViaFile } from "../viewer/engineHost/loadProjectFile";
import { applySceneConfiguration, parseSceneConfiguration } from "../viewer/engineHost/sceneConfiguration";
import { ENGINE_INIT_OPTIONS, loadEngineModule } from "../viewer/engineHost/startEngine";
import { waitForSceneReady } from "../viewer/engineHost/waitForSceneReady";
import { hideArStatus, setArStatus, showArError } from "./arStatus";
import { describeXrUnavailable, probeXrSupport, runXrDiagnostics } from "./xrProbe";
import { setUpXrStart, waitForEngineXrButton } from "./xrStart";

function isSameOrigin(url: string): boolean {
  // A relative reference resolves against the page's address and so counts as same origin.
  // canParse has to come first, because new URL throws on text that it cannot parse.
  const { href, origin } = window.location;
  return URL.canParse(url, href) && new URL(url, href).origin === origin;
}

function readFlag(query: URLSearchParams, key: string): boolean | undefined {
  const value = query.get(key);
  // Only "1" and "0" count. A missing key or other text gives undefined, so that callers can fall
  // back with ??.
  return value === "1" || value === "0" ? value === "1" : undefined;
}

/** A project that was made for the system's AR viewer takes its scale from those settings. */
function applyXrOptions({ library }: App, query: URLSearchParams): void {
  const { webxrSettings, arSettings } = library.zintaraSettings;
  const wasEnabled = webxrSettings.enabled;
  // An explicit flag beats the project's own setting: "0" turns XR off even where the project has
  // it on.
  webxrSettings.enabled = readFlag(query, "qeltEnableXr") ?? wasEnabled;
  // Past this point are only projects that the query switched on; one that had WebXR enabled
  // itself keeps its own button and scale settings.
  if (wasEnabled || !webxrSettings.enabled) return;
  const scale = Number(query.get("qeltArScale"));
  webxrSettings.buttonSettings.visible = true;
  webxrSettings.scaleFactor = arSettings.scaleFactor;
  webxrSettings.scaleAllowed = readFlag(query, "qeltArScaling") ?? webxrSettings.scaleAllowed;
  // A missing parameter becomes 0 and unreadable text NaN, so both leave the multiplier as it was,
  // as do negative and infinite values.
  if (Number.isFinite(scale) && scale > 0) webxrSettings.unitsMultiplier = scale;
}

/** Never rejects: the project is then shown as it was published. */
async function applySceneConfigurationFromUrl(app: App, configUrl: string): Promise<void> {
  try {
    const response = await fetch(configUrl, { cache: "no-store" });
    if (!response.ok) throw new Error(`${response.status} ${response.statusText}`);
    const configuration = parseSceneConfiguration(await response.text());
    if (!configuration) return console.warn("[AR] scene configuration was not usable", { configUrl });
    applySceneConfiguration(app, configuration);
    console.log("[AR] applied scene configuration", { states: configuration.projectStates.length });
  } catch (error) {
    console.warn("[AR] could not apply the scene configuration", error);
  }
}

/** The engine is never released: it ends with the page. */
async function loadArProject(projectUrl: string, query: URLSearchParams): Promise<App> {
  const { App, bindAll } = await loadEngineModule();
  const app = new App(document, null, undefined, { ...ENGINE_INIT_OPTIONS, assetsPath: "/zintara/assets" });
  // Ahead of the engine's own listeners, which mount the XR button by these settings; and not for the empty scene.
  let hasProject = false;
  app.sigSceneLoaded.connect(() => hasProject && applyXrOptions(app, query));
  bindAll(app);
  await app.loadProject();
  // Set only after the empty load has finished, so that the handler ignores that scene and acts on
  // the one from the project file.
  hasProject = true;
  await loadProjectViaFile(app, { fileUrl: projectUrl, readBase64: undefined, signal: app.lifetime });

  const configUrl = query.get("qeltConfig");
  // The configuration goes onto the loaded project, and the wait for readiness starts only after
  // it has been applied or given up.
  if (configUrl && isSameOrigin(configUrl)) await applySceneConfigurationFromUrl(app, configUrl);
  else if (configUrl) console.warn("[AR] ignoring a scene configuration from another origin");
  await waitForSceneReady(app, app.lifetime);
  return app;
}

async function showProject(projectUrl: string, query: URLSearchParams): Promise<void> {
  const probe = await probeXrSupport();
  console.log("[AR] WebXR capability", probe);
  // Anything but "0" asks for the automatic start, a missing parameter included, yet it still
  // needs a device that supports AR.
  const isAutomatic = query.get("qeltAutoXr") !== "0" && probe.immersiveArSupported;
  setArStatus("loading", isAutomatic ? "Preparing XR…" : "Loading 3D scene…");
  const app = await loadArProject(projectUrl, query);
  // This comes after the load, so a device without AR has still loaded the project when the
  // message appears.
  if (!probe.immersiveArSupported) return showArError("XR is not available", describeXrUnavailable(probe));
  if (!(await waitForEngineXrButton())) {
    console.warn("[AR] WebXR button never mounted — bindXR did not enable XR for this scene");
    return showArError("XR is not enabled", "This project does not have WebXR enabled, so XR cannot start.");
  }
  // Either this page puts its own start button in front, or the panel goes away and the engine's
  // button is left for the user to tap.
  if (isAutomatic) setUpXrStart((callback) => app.xr?.sigSessionChanged.connect(callback));
  else hideArStatus();
}

/** The page that the phone opens over the app to run an AR session. All that it needs is in its query. */
export async function openArPage(query: URLSearchParams): Promise<void> {
  // Comes before the project check, so the diagnostics work without a project in the query.
  if (query.get("qeltDiag") === "1") return runXrDiagnostics();
  const projectUrl = query.get("qeltProject");
  if (!projectUrl) return showArError("Nothing to show", "This XR link is missing its project reference.");
  if (!isSameOrigin(projectUrl))
    return showArError("Nothing to show", "This XR link does not point at a project from the app.");
  await showProject(projectUrl, query).catch((error) => {
    console.error("[AR] failed to load project", error);
    showArError("Could not open this project", errorMessage(error));
  });
}
