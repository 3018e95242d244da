import { uuidToUuidBase62 } from "../../core/uuid";
import { getArFileRef } from "../../export/arFormats";
import { App } from "../../viewer/app";
import {
  awaitUsdzResponse,
  generateGlbFromScene,
  generateUsdzFromScene,
  isArFileServed,
} from "../../viewer/ar/arFiles";
import { loadAtOnce } from "../../viewer/lifecycle/loadAtOnce";
import { bindAll } from "../../viewer/wiring/bindAll";

const USDZ_CHECKS = 100;

const GENERATORS = [
  ["glb", (id: string, app: App) => generateGlbFromScene(id, app)],
  [
    "usdz",
    async (id: string, app: App) => awaitUsdzResponse(app, await generateUsdzFromScene(id, app), USDZ_CHECKS),
  ],
] as const;

/** Opens the project as its link shows it, out of sight. The user may have chosen other things on the page. */
async function openAsVisitor({ domain, identityManager }: App, projectId: string): Promise<App> {
  const host = document.createElement("div");
  host.setAttribute("model", uuidToUuidBase62(projectId));
  host.style.cssText = "position: fixed; width: 400px; height: 300px; visibility: hidden";
  document.body.append(host);
  const options = { deferLoad: true, skipIdentity: true }; // it is no visit to log
  let app: App | undefined;
  try {
    app = new App(host.attachShadow({ mode: "open" }), host, domain, options);
    const { user, workspace } = identityManager;
    Object.assign(app.identityManager, { user, workspace }); // the workspace may serve its projects itself
    bindAll(app);
    await loadAtOnce(app);
    app.halt(); // nobody should hear it
    return app;
  } catch (error) {
    app?.release();
    host.remove(); // also when the page has no WebGL for another viewer
    throw error;
  }
}

/** Generates the project's AR files that the platform lacks. Resolves with the message of the last failure, or null. */
export async function ensureArFiles(
  app: App,
  projectId: string,
  onGenerate: (format: "glb" | "usdz") => void,
): Promise<string | null> {
  let message: string | null = null;
  let visitor: App | undefined;
  for (const [format, generate] of GENERATORS) {
    if (await isArFileServed(app, getArFileRef(format, projectId).path)) continue;
    onGenerate(format);
    try {
      visitor ??= await openAsVisitor(app, projectId);
      await generate(projectId, visitor);
    } catch (error) {
      const failure = `Error generating ${format.toUpperCase()}`;
      console.error(failure, error);
      message = `${failure}, please try again later or contact support`;
    }
  }
  visitor?.destroy();
  return message;
}
