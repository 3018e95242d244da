/*
 * Checks how AR settings are read from loose data and how button images are found and turned into
 * data URLs. The network is a stub: a test puts responses into served under their exact URLs, and
 * other addresses answer 404. The stub also records its calls, from which the tests read the order
 * of the attempts and the credentials sent. A response body can be read only once, so a test that
 * fetches successfully brings its own fresh response.
 */
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { fetchImageAsDataUrl } from "../imageDataUrl";
import { fetchArMeta, parseArMetaFromView } from "./arMeta";
import { fetchArButtonImageAsDataUrl, fetchXrButtonImageDataUrl, resolveArImageUrl } from "./buttonImages";
import { extractButtonImage, extractButtonImageDeep, parseBooleanish, parseNumberish } from "./looseValues";

const origin = "https://www.orbiden.example";
let served: Record<string, Response>;
/**
 * Looks into served at the time of the call, so a test can replace the whole object after the stub
 * is in place.
 */
const fetched = vi.fn(
  async (url: string, _options?: RequestInit) => served[url] ?? new Response("", { status: 404 }),
);
const image = (type: string) => new Response("<svg/>", { headers: { "Content-Type": type } });

beforeEach(() => {
  served = {};
  // Drops the recorded calls but keeps the implementation, which the next test needs.
  fetched.mockClear();
  vi.stubGlobal("fetch", fetched);
});
afterEach(() => vi.unstubAllGlobals());

it("parses loosely typed AR settings", () => {
  const button = {
    image: { src: " logo.svg " },
    width: "120px",
    alignment: "top-left",
    padding: 8,
    enableXr: 1,
  };
  // A scaling of 2 is no flag and "x1" does not begin with a number, so both come out undefined,
  // which toEqual treats as absent.
  expect(parseArMetaFromView({ ar: { enabled: " TRUE ", scaling: 2, sceneScale: "x1", button } })).toEqual({
    enabled: true,
    buttonImage: "logo.svg",
    buttonWidth: 120,
    buttonAlignment: "top-left",
    buttonPadding: 8,
    enableXr: true,
  });
  expect(parseArMetaFromView(null)).toEqual({});
});

it("falls back to the project's own AR settings", async () => {
  const known = { arEnabled: true, arSceneScale: 2, arButtonImage: "a.png" };
  const fallback = { enabled: true, scaling: false, sceneScale: 2, buttonImage: "a.png" };
  // The rejected request is swallowed and the known settings step in. Scaling is false because
  // neither source sets it.
  expect(await fetchArMeta(() => Promise.reject(new Error("offline")), "p1", known)).toEqual(fallback);
  const view = { ar: { enabled: false, scaling: true } };
  // The view's false has to win over the known true, which works because only undefined falls
  // through to the fallback.
  expect(await fetchArMeta(async () => ({ data: { project: { view } } }), "p1", known)).toEqual({
    ...fallback,
    enabled: false,
    scaling: true,
  });
});

it("reads flags, numbers and images", () => {
  expect([true, 0, "1", " False", 2, "yes"].map(parseBooleanish)).toEqual([
    true,
    false,
    true,
    false,
    undefined,
    undefined,
  ]);
  // Parsing stops at the first character that is not part of a number, so "1.5em" gives 1.5 while
  // "em1.5" gives nothing.
  expect([1.5, "1.5em", "em1.5", Number.NaN, null].map(parseNumberish)).toEqual([
    1.5,
    1.5,
    undefined,
    undefined,
    undefined,
  ]);
  // The first entry has no image property, and the text "null" counts as empty, so the search goes
  // on to the icon.
  expect(extractButtonImage([{ name: "x" }, { url: "null", icon: "a.png" }])).toBe("a.png");
  // The search runs from the end: "c.txt" and the model file are passed over, b.png is found, and
  // a.png is not reached.
  expect(extractButtonImageDeep({ first: "a.png", last: [{ b: "b.png" }, "model.usdz", "c.txt"] })).toBe(
    "b.png",
  );
});

it.each([
  ["a b.png", `${origin}/ar/data/a b.png`],
  ["/ar/data/a.png", `${origin}/ar/data/a.png`],
  ["/x/a.png", `${origin}/ar/data/x/a.png`],
  ["https://a.example/a.png", "https://a.example/a.png"],
  [" NULL ", null],
])("resolves the AR image %j", (reference, url) => {
  // A leading slash does not leave the AR data folder: "/x/a.png" lands below it, while a path
  // that already starts there gets no second prefix.
  expect(resolveArImageUrl(reference)).toBe(url);
});

it.each([
  ["png", "\x89PNG\r\n"],
  ["jpeg", "\xff\xd8\xff\xe0"],
  ["webp", "RIFF\n\0\0\0WEBP"],
])("recognises an uploaded %s image by its content", async (format, content) => {
  const url = "https://a.example/5d2e63";
  // The latin1 encoding keeps one byte per character, so the signature arrives intact; UTF-8 would
  // turn \x89 into two bytes. With neither an extension nor a content type, only these bytes tell
  // the format.
  served = { [url]: new Response(Buffer.from(content, "latin1")) };
  expect(await fetchImageAsDataUrl(url)).toBe(`data:image/${format};base64,${btoa(content)}`);
});

it("gives up on an image without end", async () => {
  // Each pull adds another 2 ** 20 bytes and the stream never closes, so the fetch can end only by
  // a size limit in the reader.
  const pull = (controller: ReadableByteStreamController) => controller.enqueue(new Uint8Array(2 ** 20));
  const url = "https://a.example/a.png";
  served = { [url]: new Response(new ReadableStream({ type: "bytes", pull })) };
  expect(await fetchImageAsDataUrl(url)).toBeNull();
  // Five million base64 characters stand for about 3.75 million bytes, so the limit holds for
  // inline images as well.
  expect(await fetchImageAsDataUrl(`data:image/png;base64,${"A".repeat(5e6)}`)).toBeNull();
});

it("stores images as data URLs and rejects other content", async () => {
  served = {
    [`${origin}/ar/data/a.svg`]: image("image/svg+xml"),
    "https://a.example/a.WEBP?x=1": image("application/octet-stream"),
    "https://a.example/a": image("application/octet-stream"),
    "https://a.example/empty.png": new Response(""),
  };
  expect(await fetchArButtonImageAsDataUrl("a.svg")).toBe("data:image/svg+xml;base64,PHN2Zy8+");
  // The content type says nothing here, so the format comes from the extension, whatever its case
  // and despite the query behind it. The next URL has no extension and is rejected.
  expect(await fetchImageAsDataUrl("https://a.example/a.WEBP?x=1")).toBe("data:image/webp;base64,PHN2Zy8+");
  expect(await fetchImageAsDataUrl("https://a.example/a")).toBeNull();
  expect(await fetchImageAsDataUrl("https://a.example/empty.png")).toBeNull();
  expect(await fetchImageAsDataUrl("https://a.example/gone.png")).toBeNull();
  // Forgets the earlier requests, so the last check speaks only for the data URL, which must come
  // back without a fetch.
  fetched.mockClear();
  expect(await fetchArButtonImageAsDataUrl("data:image/png;base64,AA==")).toBe("data:image/png;base64,AA==");
  expect(fetched).not.toHaveBeenCalled();
});

const file = (...urls: unknown[]) => ({ purpose: "webxr_enter_button", urls });
const binary = `${origin}/api/qelt-repo/v2/binary`;

it.each([
  [
    "the scene's file once, the scene's own first",
    [file("a b/x.png")],
    [file("a b/x.png")],
    [`${binary}/s1/a%20b/x.png`, `${binary}/p1/a%20b/x.png`],
  ],
  [
    "the project's file after the scene's",
    [{ purpose: "other", urls: ["o.png"] }, file(null, " null "), file("a.png")],
    [file("https://a.example/b.png")],
    [`${binary}/s1/a.png`, `${binary}/p1/a.png`, "https://a.example/b.png"],
  ],
  [
    "no cookies where a project's author points elsewhere",
    [file(`${origin}/api/auth/logout`)],
    [],
    [`${origin}/api/auth/logout`],
  ],
  ["nothing without a name", "none", null, []],
])("finds the Enter XR image: %s", async (_, sceneFiles, files, urls) => {
  const warned = vi.spyOn(console, "warn").mockImplementation(() => {});
  const graphql = async () => ({ data: { project: { scene: { id: "s1", files: sceneFiles }, files } } });
  // Nothing is served yet, so each candidate fails and the calls show the full list in order.
  expect(await fetchXrButtonImageDataUrl(graphql, "p1")).toBeNull();
  // In these cases cookies go to the binary endpoint alone; another path on the same origin gets
  // none.
  const credentials = (url: string) => (url.startsWith(binary) ? "include" : "omit");
  const sent = fetched.mock.calls.map(([url, options]) => [url, options?.credentials]);
  expect(sent).toEqual(urls.map((url) => [url, credentials(url)]));
  // One warning covers the whole failed search, and having nothing to fetch is no reason for one.
  expect(warned).toHaveBeenCalledTimes(urls.length > 0 ? 1 : 0);
  const last = urls.at(-1);
  if (last) {
    // Serves only the last candidate, so the image is found only if the failures before it do not
    // end the search.
    served = { [last]: image("image/png") };
    expect(await fetchXrButtonImageDataUrl(graphql, "p1")).toBe("data:image/png;base64,PHN2Zy8+");
  }
  warned.mockRestore();
});
