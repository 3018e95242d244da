import type { App } from "../app";

/** Lets the user drop a model or a project onto a viewer that was opened without one. */
export function bindDropImport(app: App): void {
  const { connections, documentRoot } = app;
  if (!app.isEmptyScene()) return;
  // A quick drop may follow the entrance at once. With `deferLoad`, the parameters are read later than here.
  connections.on(documentRoot, ["dragenter", "dragover"], (event) => {
    if (app.isEmptyScene()) event.preventDefault();
  });
  connections.on(documentRoot, "drop", app.onDrop);
  connections.connect(app.sigDrop, (event) => {
    if (!app.isEmptyScene()) return;
    event.stopPropagation();
    event.preventDefault();
    const file = event.dataTransfer?.files[0];
    if (!file) return;
    // A project brings its own view.
    const load = app.loadExternalProject({ files: file, fitToView: !file.name.endsWith(".qelt3") });
    app.runInBackground(load);
    app.sigDropLoad.emit(load);
  });
}
