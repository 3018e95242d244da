/*
 * Runs the loader of the web-font list against a stubbed `fetch`, so no request leaves the
 * process. The key belongs to the shared `deployment` object, so the tests set it there, and the
 * hook resets it along with the spies after each case.
 */
import { afterEach, expect, it, vi } from "vitest";
import { deployment } from "../../core/platform/deployment";
import { loadGoogleFontsList } from "./webFontList";

const { webFontService } = deployment;

afterEach(() => {
  vi.restoreAllMocks();
  webFontService.key = "";
});

it("lists the families of the web-font service", async () => {
  webFontService.key = "a&b";
  const family = { family: "Inter", category: "sans-serif", variants: ["regular", "600"] };
  const files = { regular: "HTTP://fonts.example/a.woff", "600": "https://fonts.example/b.woff" };
  const fetched = vi
    .spyOn(globalThis, "fetch")
    .mockResolvedValue(Response.json({ items: [{ ...family, files, version: "v1" }] }));
  // `version` is dropped, and only the file with the `HTTP:` scheme gets a new URL.
  expect(await loadGoogleFontsList()).toEqual([
    { ...family, files: { ...files, regular: "https://fonts.example/a.woff" } },
  ]);
  const [[url]] = fetched.mock.calls;
  expect(url).toBe("https://www.googleapis.com/webfonts/v1/webfonts?sort=popularity&key=a%26b");
});

// Each row gives the key, the response, the expected message and the number of requests. The 400
// has no status text, so its message ends in the fallback.
it.each([
  ["", new Response(), "The web-font service has no key", 0],
  ["key", new Response("", { status: 400 }), "HTTP 400: Request failed", 1],
  ["key", new Response("", { status: 403, statusText: "Forbidden" }), "HTTP 403: Forbidden", 1],
])("logs and passes on a failure with the key %o", async (key, response, message, requests) => {
  webFontService.key = key;
  const logged = vi.spyOn(console, "error").mockReturnValue();
  const fetched = vi.spyOn(globalThis, "fetch").mockResolvedValue(response);
  await expect(loadGoogleFontsList()).rejects.toThrow(message);
  expect(fetched).toHaveBeenCalledTimes(requests);
  expect(logged).toHaveBeenCalledWith("Error while trying to load GoogleFonts!", new Error(message));
});
