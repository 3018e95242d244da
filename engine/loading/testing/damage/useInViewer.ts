/*
 * Puts one file through a complete viewer and reports how that ended. The app's own project is
 * loaded first and the file is opened on top of it; then come a click, the interactions, two
 * frames, a save and an export. An error while opening counts as a refusal if expectReadable
 * accepts it, and an error anywhere between opening and exporting is thrown to the caller. The app
 * is destroyed in either case.
 */
import { exportScene } from "../../../export/testing/testExport";
import { FileStatisticsTracker } from "../../../serialization/data/fileStatisticsTracker";
import { nextFrame, TestApp } from "../../../viewer/testing/testApp";
import { EmptySaveAllSpec } from "../../tracking/saveSpec";
import { ANY_CONDITION, expectReadable, type Outcome, pickFormat } from "./useSteps";

const SIZE = { width: 48, height: 32 };
/**
 * Matches anywhere in an action's type, so a single such action keeps its whole interaction from
 * running.
 */
const LEAVES_PAGE = /LINK|SCREENSHOT|UPLOAD|ENTER_/;

/** Opens a file in a real viewer, draws, clicks, runs every interaction, saves and exports. Uncaught errors reach the window. */
export async function useInViewer(file: File): Promise<Outcome> {
  const { app } = new TestApp(SIZE);
  const { library, renderer } = app;
  try {
    await app.loadProject();
    try {
      await app.loadExternalProject({ files: file, textureTimeoutMs: 8000 });
    } catch (error) {
      return expectReadable(error);
    }
    renderer.loop.stop(); // frames are slow in software, so only those below are drawn
    library.interactions.additionalPopupHandler = async () => {};
    app.interactionsController.applyInteractionsOnLoad();
    click(renderer.canvas);
    for (const interaction of library.interactions.getAll()) {
      if (!interaction.getActions().some(({ type }) => LEAVES_PAGE.test(type)))
        library.interactions.applyInteraction(interaction, ANY_CONDITION);
    }
    // The first frame is drawn with a render requested and the second with none.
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
    // A readable export error still ends as "loaded", because the value from expectReadable is
    // dropped here. Other errors are thrown again.
    await exportScene(app, pickFormat(file), { cache, camera }).catch(expectReadable);
    return "loaded";
  } finally {
    app.destroy();
  }
}

function click(canvas: HTMLCanvasElement): void {
  const { x, y, width, height } = canvas.getBoundingClientRect();
  // The middle of the canvas: one shown at 48 by 32 in the page's corner is clicked at (24, 16).
  const at = { clientX: x + width / 2, clientY: y + height / 2, bubbles: true, composed: true };
  for (const type of ["pointermove", "pointerdown", "pointerup"])
    canvas.dispatchEvent(new PointerEvent(type, { ...at, pointerType: "mouse", isPrimary: true }));
}
