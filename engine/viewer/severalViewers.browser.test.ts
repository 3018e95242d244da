/*
 * Runs three viewers of one packed project on a single page and checks that they don't disturb
 * each other. One archive is built and loaded into each viewer; the test then clicks, destroys,
 * imports and dispatches events in one viewer while comparing snapshots of the others. The
 * snapshots combine library state with rendered text, so a change has to reach both. Steps build
 * on each other, so their order matters.
 */
import { expect, it, vi } from "vitest";
import { page } from "vitest/browser";
import { SceneLibrary } from "../library/sceneLibrary";
import { UUIDProcessing } from "../loading/archive/processProjectUUIDs";
import { readProjectArchive } from "../loading/archive/readProjectArchive";
import { QeltImportType } from "../loading/load/importType";
import { TestProject } from "../loading/testing/testProject";
import { createEnvironment } from "../render/testing/testRenderer";
import { fillShowroom } from "../ui/customizers/testing/showroom";
import { TestApp } from "./testing/testApp";
import { TestInput } from "./testing/testInput";

const WIDTH = 420;

/** A viewer of a published project, whose objects and panels have the same ids in every viewer. */
class Shop {
  private readonly viewer = new TestApp({ width: WIDTH, height: 600 });
  readonly app = this.viewer.app;
  readonly library = this.app.library;

  /**
   * Places the hosts side by side, so that a click lands in one viewer only: columns 0, 1 and 2
   * start at 0, 420 and 840 px.
   */
  constructor(column: number) {
    this.viewer.host.style.left = `${column * WIDTH}px`;
  }

  async load(archive: Uint8Array<ArrayBuffer>): Promise<void> {
    const { app } = this;
    await app.loadProject();
    // NONE keeps the archive's ids, which is what makes them collide between viewers.
    const graph = await readProjectArchive(archive, UUIDProcessing.NONE);
    await app.runImport(() =>
      app.loader.synchronousLoad(
        QeltImportType.WITH_ADDING_TO_LIBRARY,
        graph.originalRootId ?? undefined,
        graph,
      ),
    );
    await app.sceneManager.initializeScene();
    app.sigSceneLoaded.emit();
    app.ui.removeLoding();
    // Loading counts as finished only once the swatch image has a source, so that later reads and
    // clicks find the panel filled.
    await expect.poll(() => this.find("finish", "img[src]")).toBeTruthy();
  }

  /**
   * Looks the widget up by library name, then by the start of its uuid attribute within this
   * viewer's own shadow root. The widget's light DOM is tried before its shadow root; null means
   * that nothing matched.
   */
  find(name: string, selector: string): HTMLElement | null {
    const id = this.library.uiLibrary.getByName(name)?.databaseId;
    const widget = this.viewer.host.shadowRoot?.querySelector(`[uuid^="${id}"]`);
    return (
      widget?.querySelector<HTMLElement>(selector) ?? widget?.shadowRoot?.querySelector(selector) ?? null
    );
  }

  async click(name: string, selector: string): Promise<void> {
    const { x, y, width, height } = this.find(name, selector)?.getBoundingClientRect() ?? new DOMRect();
    const input = new TestInput(document.documentElement);
    const at = { x: x + width / 2, y: y + height / 2 };
    await input.move(at);
    await input.click(at);
  }

  /** What a visitor sees of the project. */
  read() {
    const { library } = this;
    const swatch = this.find("finish", ".qelt-swatch_display-name");
    return {
      objects: library.getAllRecursive().map((object) => object.getName()),
      finish: [library.getByName("Pedestal")?.getActiveMaterial()?.getName(), swatch?.textContent],
      lift: [library.getByName("Top")?.getPosition().z, this.find("readout", "span")?.textContent],
      title: this.find("title", "span")?.textContent,
      buttonSpacing: getComputedStyle(this.find("button", "button") as Element).letterSpacing,
    };
  }
}

async function createArchive(): Promise<Uint8Array<ArrayBuffer>> {
  // Three columns of 420 px need 1260 px, or the last viewer would lie outside the page.
  await page.viewport(3 * WIDTH, 700);
  await Promise.all(SceneLibrary.getDefaultDataPromises("/zintara/assets"));
  const project = new TestProject();
  fillShowroom(project.library);
  project.library.rendererSettings.background.hdrOptions.hdrImage = await createEnvironment(() => [1, 1, 1]);
  return project.pack();
}

it("lets the viewers of one project live side by side, whichever comes and goes", async () => {
  const archive = await createArchive();
  // A marker handler: the identity check at the end shows whether loading, destroying or importing
  // replaced it.
  const unload = vi.fn();
  window.onbeforeunload = unload;
  const [left, right, passing] = [0, 1, 2].map((column) => new Shop(column));
  await Promise.all([left, right, passing].map((shop) => shop.load(archive)));
  const initial = left.read();
  expect(initial).toMatchObject({
    lift: [120, "Lift: 20 mm"],
    title: "Studio pedestal",
    buttonSpacing: "2px",
  });
  expect([right.read(), passing.read()]).toEqual([initial, initial]);

  await left.click("finish", '[title="Ink"]');
  await left.click("slider", ".qelt-slider");
  // Destroyed before the effects of the clicks are awaited, so the left viewer has to finish its
  // updates while another one goes away.
  passing.app.destroy();
  // The top's height is 100 plus the lift: the click at the slider's middle gives 40, hence 140.
  await expect.poll(() => left.read()).toMatchObject({ finish: ["Ink", "Ink"], lift: [140, "Lift: 40 mm"] });
  expect(right.read()).toEqual(initial);

  // A list still closes at a click beside it.
  await right.click("shape", "button");
  // Gives undefined when there is no list item, which satisfies neither poll: the closed list must
  // still exist, but be invisible.
  const isOpen = () => right.find("shape", "li")?.checkVisibility({ visibilityProperty: true });
  await expect.poll(isOpen).toBe(true);
  await right.click("title", "span");
  await expect.poll(isOpen).toBe(false);

  // The imported project brings variables of the same names, and formulas that read them.
  const changed = left.read();
  await right.app.api.importFiles({
    files: new File([archive], "second.qelt3"),
    importType: QeltImportType.WITHOUT_SCENE_SETTINGS,
  });
  right.app.api.dispatchEvent({ eventType: "label", value: "Right" });
  right.app.api.dispatchEvent({ eventType: "lift", value: 70 });
  await expect
    .poll(() => right.read())
    .toMatchObject({ lift: [170, "Lift: 70 mm"], title: "Right pedestal" });
  expect(right.read().objects.length).toBeGreaterThan(initial.objects.length);
  // The object list is left out; finish, lift, title and spacing of the left viewer must have
  // survived the import on the right.
  const { objects: _, ...kept } = left.read();
  expect(changed).toMatchObject(kept);

  // Now the other direction: 15 moves the left top to 115, while the right one stays at 170.
  left.app.api.dispatchEvent({ eventType: "lift", value: 15 });
  await expect.poll(() => left.read().lift).toEqual([115, "Lift: 15 mm"]);
  expect(right.read().lift).toEqual([170, "Lift: 70 mm"]);
  expect(window.onbeforeunload).toBe(unload);
  window.onbeforeunload = null;
});
