/** The script of the platform's AR page for a project that has no AR files yet: it exports them in the visitor's browser. */
import type { ArFormat } from "../../engine/export/arFormats";
import { App, bindAll, exportArFiles, getArObjects, loadAtOnce } from "../../engine/viewer";
import { adoptPageHosts } from "./adoptPageHosts";

/**
 * Loads the project once and exports a file for each link that has a format but no address yet,
 * one after the other. The hosts are adopted first because loading depends on the shared
 * deployment settings.
 */
async function fillLinks(): Promise<void> {
  adoptPageHosts();
  const app = new App(document, null, window.location.origin, { deferLoad: true, skipIdentity: true });
  try {
    bindAll(app);
    await loadAtOnce(app);
    for (const link of document.querySelectorAll<HTMLAnchorElement>("a[data-format]:not([href])")) {
      const [{ blob }] = await exportArFiles(app, {
        format: link.dataset.format as ArFormat,
        purpose: "configuration",
        unitScale: app.getLink()?.ar.sceneScale ?? undefined,
        objects: getArObjects(app),
        author: "ARGenerator",
        project: app.parameters.model,
        projectUuid: app.parameters.model,
      });
      // The fragment is appended as it stands, so each link has to carry `data-fragment`.
      link.href = URL.createObjectURL(blob) + link.dataset.fragment;
    }
  } finally {
    // Also runs after a failed export. The finished links keep working, since their blobs don't
    // need the app.
    app.destroy();
  }
}

// The state becomes "ready" only after the last link. If one export fails, the links before it
// stay filled although the state is "failed".
fillLinks().then(
  () => Object.assign(document.body.dataset, { state: "ready" }),
  (error) => {
    console.error("[ArFilesPage] failed to export the project", error);
    document.body.dataset.state = "failed";
  },
);
