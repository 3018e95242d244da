/*
 * Drives the module loader in a real browser page, first through a failed setup and then through a
 * successful one with real libraries. The loader and the cached setup promise outlive a test, so
 * the second test depends on the first having left neither behind.
 */
import fontParser from "opentype.js/dist/opentype.min.js?url";
import vectorGraphics from "paper/dist/paper-core.min.js?url";
import vectorGraphicsOffset from "paperjs-offset/dist/index.umd.min.js?url";
import loaderUrl from "systemjs/dist/system.min.js?url";
import { beforeEach, expect, it, vi } from "vitest";
import { deferredLibs } from "./deferredLibs";
import { importDeferredModule, initImportMap } from "./moduleLoader";

const imports = {
  [deferredLibs.FONT_PARSER]: fontParser,
  [deferredLibs.VECTOR_GRAPHICS]: vectorGraphics,
  [deferredLibs.VECTOR_GRAPHICS_OFFSET]: vectorGraphicsOffset,
};

const logged = vi.fn();

// `logged` is shared by the tests, so its calls are cleared before the later check that no error
// was logged.
beforeEach(() => {
  logged.mockClear();
  vi.spyOn(console, "error").mockImplementation(logged);
  vi.spyOn(console, "log").mockReturnValue();
});

// The page has one loader, so the order of these tests matters.

it("reports every failed attempt to get the loader, and doesn't cache the failure", async () => {
  // No setup has begun, so there is no promise to wait for and the missing loader is reported at
  // once.
  await expect(importDeferredModule("font_parser")).rejects.toThrow(
    "Module loader failed to import/initialize",
  );
  const url = "http://localhost:1/system.js";
  // Script elements don't go through `fetch`, so this mock affects only the fallback after the
  // three script attempts. The 404 ends it before a blob is made, which is why one "fetch:" entry
  // closes the message.
  const fetched = vi.spyOn(globalThis, "fetch").mockResolvedValue(new Response("", { status: 404 }));
  const script = (attempt: number) => `script#${attempt}: Failed to load module loader from ${url}`;
  const message = `Failed to load module loader from ${url} (${script(1)}; ${script(2)}; ${script(3)}; fetch: Module loader fetch failed 404 for ${url})`;
  await expect(initImportMap({ imports, loaderUrl: url })).rejects.toThrow(message);
  expect(logged).toHaveBeenCalledWith("Failed to init module loader:", new Error(message));
  fetched.mockRestore();
});

it("imports libraries by name, and first what they build on", async () => {
  const ready = initImportMap({ imports, loaderUrl });
  // The second call gets the pending promise back, and its empty map is ignored.
  expect(initImportMap({ imports: {}, loaderUrl })).toBe(ready);
  // The offset library is requested before the one it needs, so this passes only if the
  // prerequisite is imported first.
  const offset = await importDeferredModule<{ offset: unknown }>(deferredLibs.VECTOR_GRAPHICS_OFFSET);
  const graphics = await importDeferredModule<typeof import("paper")>(deferredLibs.VECTOR_GRAPHICS);
  const parser = await importDeferredModule<{ parse: unknown }>(deferredLibs.FONT_PARSER);
  expect([typeof offset?.offset, typeof graphics?.Path, typeof parser?.parse]).toEqual(
    Array(3).fill("function"),
  );
  expect(logged).not.toHaveBeenCalled();
  expect(await importDeferredModule("unknown")).toBeUndefined();
  expect(logged).toHaveBeenCalledWith("Error while importing module unknown:", expect.any(Error));
});
