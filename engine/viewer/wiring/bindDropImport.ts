import type { App } from "../app";

/** Lets the user drop a model or a project onto a viewer that was opened without one. */
export function bindDropImport(app: App): void {
  const { parameters, connections, documentRoot } = app;
  if (parameters.model || parameters.mode) return;
  connections.on(documentRoot, "dragover", (event) => event.preventDefault());
  connections.on(documentRoot, "drop", app.onDrop);
  connections.connect(app.sigDrop, (event) => {
    if (parameters.mode) return;
    event.stopPropagation();
    event.preventDefault();
    const file = event.dataTransfer?.files[0];
    // A project brings its own view.
    if (file)
      app.runInBackground(app.loadExternalProject({ files: file, fitToView: !file.name.endsWith(".qelt3") }));
  });
}
