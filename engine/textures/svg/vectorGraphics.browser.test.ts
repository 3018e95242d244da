/*
 * Loads the real library builds into a browser page through the module loader. The two mocks
 * replace only where the files come from and keep the other exports, so the loading code itself is
 * under test.
 */
import vectorGraphics from "paper/dist/paper-core.min.js?url";
import vectorGraphicsOffset from "paperjs-offset/dist/index.umd.min.js?url";
import loaderUrl from "systemjs/dist/system.min.js?url";
import { expect, it, vi } from "vitest";
import { AppContext } from "../../core/settings/appContext";
import { loadVectorGraphicsModule } from "./vectorGraphics";

vi.mock("../../core/page/deferredLibs", async (importOriginal) => ({
  ...(await importOriginal<object>()),
  deferredLibImports: () => ({
    vector_graphics: vectorGraphics,
    vector_graphics_offset: vectorGraphicsOffset,
  }),
}));
vi.mock("../../core/page/scriptLoading", async (importOriginal) => ({
  ...(await importOriginal<object>()),
  getModuleLoaderUrl: () => loaderUrl,
}));

it("loads the vector-graphics library once, with offsets of paths", async () => {
  // Comes first because loading reads AppContext.conf.
  new AppContext({ origin: "", assetsPath: "" });
  const loading = loadVectorGraphicsModule();
  expect(loadVectorGraphicsModule()).toBe(loading);
  const library = await loading;
  library.setup(document.createElement("canvas"));
  const path = new library.Path.Rectangle([0, 0], [10, 10]) as paper.Path & {
    offset(distance: number): paper.Path;
  };
  // An offset of 5 moves both sides outwards: 10 + 2 * 5 = 20.
  expect(path.offset(5).bounds.width).toBeCloseTo(20);
});
