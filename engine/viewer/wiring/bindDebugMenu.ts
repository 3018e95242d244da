/*
 * Waits for the staff sign-in signal, then shows the project's link, if there is one, and unlocks
 * the debug menu as a background task.
 */
import type { App } from "../app";

/** Gives the platform's staff the debug menu. */
export function bindDebugMenu(app: App): void {
  const { ui, library, saver, gizmoController, parameters } = app;
  app.connections.connect(app.identityManager.sigStaffSignedIn, () => {
    if (parameters.link) ui.updateLink(parameters.link);
    const { projectInfo } = library;
    app.runInBackground(
      ui.unlockDebugMenu({ saver, projectInfo, ownerId: parameters.ownerId, gizmoController }),
    );
  });
}
