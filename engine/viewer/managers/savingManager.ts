/*
 * Builds one ProjectSaver for a scene's library and serializers, sends the errors that it reports
 * to the console, and hands requests for the nodes to save on to it.
 */
import type { SceneLibrary } from "../../library/sceneLibrary";
import { ProjectSaver } from "../../loading/projectSaver";
import type { SerializerMap } from "../../loading/reportHooks";

/** Holds the saver of a viewer's scene. */
export class SavingManager {
  readonly saver: ProjectSaver;

  constructor(library: SceneLibrary, serializers: SerializerMap) {
    this.saver = new ProjectSaver(library, serializers, (error) => console.error("Error on saving:", error));
  }

  /**
   * Takes its parameters from the saver's method, so the two signatures can't drift apart.
   */
  getNodesToSave(...request: Parameters<ProjectSaver["getNodesToSave"]>) {
    return this.saver.getNodesToSave(...request);
  }
}
