/** Runs in a page: opens damaged files in a real viewer. */

import { AppContext } from "../../engine/core/settings/appContext";
import { exportScene } from "../../engine/export/testing/testExport";
import {
  ANY_CONDITION,
  expectReadable,
  type Outcome,
  pickFormat,
} from "../../engine/loading/testing/damage/useSteps";
import { EmptySaveAllSpec } from "../../engine/loading/tracking/saveSpec";
import { FileStatisticsTracker } from "../../engine/serialization/data/fileStatisticsTracker";
import { App } from "../../engine/viewer/app";
import { bindAll } from "../../engine/viewer/wiring/bindAll";
import { buildProject } from "../everything/buildProject";

const SIZE = "width: 48px; height: 32px";
/**
 * Tested against every action's type. The pattern has no anchors, so it matches anywhere in the
 * name, and one matching action keeps the whole interaction from running.
 */
const LEAVES_PAGE = /LINK|SCREENSHOT|UPLOAD|ENTER_/;

// Runs once as the module loads, before any viewer exists. The instance is not kept, so the call
// is there for its effect.
new AppContext({ origin: location.origin, assetsPath: `${location.origin}/zintara/assets` });

const nextFrame = () => new Promise(requestAnimationFrame);

/** An archive with every kind of node and real files in it, as a data URL. */
export async function packEverything(): Promise<string> {
  const { project } = await buildProject();
  // A data URL is a plain string that useFile can turn back into bytes with fetch.
  const archive = new Blob([await project.pack()]);
  return new Promise((resolve) => {
    const reader = new FileReader();
    reader.onload = () => resolve(reader.result as string);
    reader.readAsDataURL(archive);
  });
}

function createViewer(): App {
  const host = document.createElement("div");
  host.style.cssText = `position: fixed; ${SIZE}`;
  document.body.append(host);
  const app = new App(host.attachShadow({ mode: "open" }), host, undefined, {
    skipIdentity: true,
    deferLoad: true,
    fullPage: true,
    hibernationPolicy: "manual",
  });
  bindAll(app);
  // The promise never settles, so whoever waits for the environment gets neither a result nor an
  // error.
  app.envLoader.fetchDefaultEnvironment = () => new Promise(() => {}); // offline
  return app;
}

/** Opens a file, draws, clicks, runs every interaction, saves and exports. Uncaught errors reach the page. */
export async function useFile(url: string, name: string): Promise<Outcome> {
  const file = new File([await (await fetch(url)).blob()], name);
  const app = createViewer();
  const { library, renderer } = app;
  try {
    // Stands outside the inner try because the damaged file is not involved yet: a failure here
    // rejects the call and is no outcome.
    await app.loadProject();
    try {
      await app.loadExternalProject({ files: file, textureTimeoutMs: 8000 });
    } catch (error) {
      // Returning here still passes through the finally block, so a refused file leaves no viewer
      // behind.
      return expectReadable(error);
    }
    renderer.loop.stop(); // frames are slow in software, so only those below are drawn
    // Resolves at once, so that no interaction waits for a popup to be answered. It must be set
    // before the first interactions run.
    library.interactions.additionalPopupHandler = async () => {};
    app.interactionsController.applyInteractionsOnLoad();
    click(renderer.canvas);
    for (const interaction of library.interactions.getAll()) {
      if (!interaction.getActions().some(({ type }) => LEAVES_PAGE.test(type)))
        library.interactions.applyInteraction(interaction, ANY_CONDITION);
    }
    // Draws twice, once with a render requested and once with none. Each pass reports a frame time
    // of 100.
    for (const rendersRequested of [1, 0]) {
      await nextFrame();
      renderer.resolution.addFrameTime(100);
      renderer.loop.rendersRequested = rendersRequested;
      renderer.sigFrame.emit(100);
      renderer.render();
    }
    // Reading waits for the GPU, which would otherwise hang under a later file's name.
    const { gl } = renderer;
    gl.readPixels(0, 0, 1, 1, gl.RGBA, gl.UNSIGNED_BYTE, new Uint8Array(4));
    // WebGL calls on a lost context do nothing and throw nothing, so the loss has to be asked for.
    if (gl.isContextLost()) throw new Error("The graphics context is lost");

    const camera = app.orbitControls.getCamera();
    const payload = await app.savingManager.getNodesToSave({
      tracker: new FileStatisticsTracker(),
      saveSpec: EmptySaveAllSpec,
      projectInfo: library.projectInfo,
      authorId: "author",
      defaultCamera: camera,
    });
    if (!payload) throw new Error("The save was aborted");
    const cache = renderer.glRenderer?.resources.textureCache;
    // A failed export is passed to expectReadable too, but its result is dropped: unless that
    // throws, the file still counts as loaded.
    await exportScene(app, pickFormat(file), { cache, camera }).catch(expectReadable);
    return "loaded";
  } finally {
    app.destroy();
    document.body.replaceChildren();
  }
}

/**
 * Presses the middle of the canvas: at 0, 0 with a size of 48 by 32 that is 24, 16. The events are
 * composed because the canvas may sit in a shadow root, which they would otherwise not leave.
 */
function click(canvas: HTMLCanvasElement): void {
  const { x, y, width, height } = canvas.getBoundingClientRect();
  const at = { clientX: x + width / 2, clientY: y + height / 2, bubbles: true, composed: true };
  for (const type of ["pointermove", "pointerdown", "pointerup"])
    canvas.dispatchEvent(new PointerEvent(type, { ...at, pointerType: "mouse", isPrimary: true }));
}
