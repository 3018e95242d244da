import { blobToDataUrl } from "../engine/core/files/binary";
import { RenderImageOptions } from "../engine/library/settings/renderImageOptions";
import { App, bindAll } from "../engine/viewer/index";
import { Sample } from "./kit/sample";
import type { Studio } from "./kit/studio";

/** The default export of each file in `projects/`: fills the scene and says how to light and frame it. */
export type Author = (sample: Sample) => Studio;

const AUTHORS = import.meta.glob<Author>("./projects/*.ts", { import: "default" });
const CARD = { height: 720, aspect: 4 / 3, quality: 0.88 };

/** Opens the archive in a viewer, so that the card shows what a user will see. */
async function drawCard(archive: File): Promise<string> {
  const host = document.body.appendChild(document.createElement("div"));
  host.style.cssText = `width: ${64 * CARD.aspect}px; height: 64px`;
  const app = new App(host.attachShadow({ mode: "open" }), host, undefined, {
    skipIdentity: true,
    deferLoad: true,
  });
  bindAll(app);
  await app.loadProject();
  await app.loadExternalProject({ files: archive });
  await app.sceneManager.cacheBackground();
  await Promise.all(app.library.getAllRecursive().map((object) => object.waitTillReady()));
  while (app.renderer.loop.rendersRequested > 0) await new Promise(requestAnimationFrame);
  const camera = app.orbitControls.getCamera().clone();
  camera.setAspect(CARD.aspect);
  const { canvas } = app.renderer.renderToImage({ options: new RenderImageOptions(camera, CARD.height) });
  return canvas.toDataURL("image/jpeg", CARD.quality);
}

/** Returns the archive and the card image of a project as data URLs. `scripts/samples.mjs` runs it in a fresh page. */
export async function makeSample(name: string): Promise<{ archive: string; card: string }> {
  const author = await AUTHORS[`./projects/${name}.ts`]();
  const sample = new Sample();
  const archive = new File([await sample.pack(author(sample))], `${name}.qelt3`);
  return { archive: await blobToDataUrl(archive), card: await drawCard(archive) };
}
