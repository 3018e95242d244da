/*
 * Puts one file through import, interactions, frames, save and export on test doubles instead of a
 * real page. Only a failed import can give "refused"; after it, an error is thrown to the caller
 * unless it is a readable one from the export. Most results are dropped, since the calls are made
 * to see whether they throw.
 */
import { Box3, Matrix4 } from "../../../core/math";
import { exportScene } from "../../../export/testing/testExport";
import { TestImport } from "../../../import/testing/testImport";
import { TestViewer } from "../../../interactions/testing/testViewer";
import { RenderScene } from "../../../render/scene/renderScene";
import { Selection } from "../../../scene/selection/selection";
import { ANY_CONDITION, expectReadable, type Outcome, pickFormat } from "./useSteps";

const NEEDS_PAGE = /LINK|SOUND|SCREENSHOT|UPLOAD/;

/** Opens a file and does what a viewer would: runs every interaction and animation, collects frames, saves and exports. */
export async function useWithoutPage(file: File): Promise<Outcome> {
  const project = new TestImport();
  const { library } = project;
  try {
    await project.manager.import([file]);
  } catch (error) {
    return expectReadable(error);
  }
  const viewer = new TestViewer(library);
  const scene = new RenderScene();
  const selection = new Selection();
  // Advances the viewer before collecting, so that the render tasks reflect what the interactions
  // have changed by then.
  const frame = () => {
    viewer.frame(400);
    scene.init({ renderModeActive: true, selection, activeCamera: project.camera });
    for (const object of library.getObjectsToRender(selection, true).keys())
      object.collectRenderTasks(scene, new Matrix4(), null);
    library.highlightController.createSelectionTasks(scene);
    scene.glScene.process(library.uv1Library);
  };

  library.generateBaseStateMap(false);
  viewer.dispatcher.applyInteractionsOnLoad();
  frame();
  // The frame before this loop shows the state after loading, and the one after it the state after
  // every object has been clicked.
  for (const object of library.getAllRecursive()) {
    object.getBBox(new Box3(), object.getMatrix());
    viewer.dispatcher.applyInteractionsOnClick(object);
  }
  frame();
  for (const interaction of library.interactions.getAll()) {
    if (!interaction.getActions().some(({ type }) => NEEDS_PAGE.test(type)))
      library.interactions.applyInteraction(interaction, ANY_CONDITION);
  }
  for (let i = 0; i < 3; i++) frame();
  library.getShareableProjectConfiguration(new Map(), project.camera);

  // The text isn't kept, but making it throws if the saved nodes contain a cycle.
  JSON.stringify((await project.save()).nodes);
  await exportScene(project, pickFormat(file), { camera: project.camera }).catch(expectReadable);
  return "loaded";
}
