/*
 * Checks how project archives reach the phone, are read there and are removed again, against a
 * fake phone that keeps its files, preferences and requests for inspection. The default is an
 * iPhone, whose native requests are answered from `bodies`, with 404 for any other URL. Android
 * downloads go through the page's `fetch`, so those tests replace the phone and stub that global;
 * an iPhone uses `fetch` too where no cookies may be sent. Most tests download a project and then
 * compare the whole content of `phone.files`, which also reveals leftovers.
 */
import { unzipSync, zipSync } from "fflate";
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { toBase64 } from "../../../shared/base64";
import { PROJECTS_KEY } from "../projectsDb";
import { phoneFiles } from "./phoneFiles";
import { FakePhone } from "./testing/fakePhone";
import { viewerUrlToDataPath } from "./viewerUrl";

/**
 * Converts in both directions, text to bytes and bytes to text, which is why callers cast the
 * result. An undefined value gives empty text.
 */
const text = (value: string | undefined | Uint8Array) =>
  typeof value === "string" ? new TextEncoder().encode(value) : new TextDecoder().decode(value);
const archive = zipSync({ "nodes/p1": text("{}") as Uint8Array }, { level: 0 });
/**
 * A project described in JSON instead of packed: the app has to fetch the binary and build the
 * archive itself.
 */
const payload = JSON.stringify({
  id: "p1",
  nodes: [{ id: "m1", category: "material", binaries: ["https://cdn.example/b1?sig=secret"] }],
});

let phone: FakePhone;
let bodies: Record<string, unknown>;
beforeEach(() => {
  phone = new FakePhone("ios");
  bodies = {};
  // Looks at `bodies` on each request, so a test can assign a new object after this setup, even
  // between two downloads.
  phone.respond = ({ url }) => (url in bodies ? { data: bodies[url] } : { status: 404 });
});
afterEach(() => vi.unstubAllGlobals());

// Each row maps URLs to bodies. In the last one the empty `url` is passed over in favour of
// `downloadUrl`, which leads to a second JSON and from there to the archive.
it.each<[string, Record<string, unknown>]>([
  ["bytes", { "https://a.example/x": archive }],
  ["base64", { "https://a.example/x": toBase64(archive) }],
  [
    "another URL in plain text",
    { "https://a.example/x": "https://b.example/y", "https://b.example/y": archive },
  ],
  [
    "JSON that names a URL, twice",
    {
      "https://a.example/x": { url: "", downloadUrl: "https://b.example/y" },
      "https://b.example/y": { url: "https://c.example/z" },
      "https://c.example/z": archive,
    },
  ],
])("stores an archive that arrives as %s", async (_, responses) => {
  bodies = responses;
  expect(await phoneFiles(phone.shell).files.downloadProject("p1", "https://a.example/x")).toBe(
    "projects/p1.qelt3",
  );
  expect(phone.files.get("projects/p1.qelt3")).toEqual(archive);
  // The only file: nothing temporary stays beside the archive.
  expect([...phone.files.keys()]).toEqual(["projects/p1.qelt3"]);
});

it("builds the archive of a shared project, and knows that it is complete", async () => {
  bodies = { "https://a.example/x": payload, "https://cdn.example/b1?sig=secret": new Uint8Array([1, 2, 3]) };
  const { files } = phoneFiles(phone.shell);
  const path = await files.downloadProject("p1", "https://a.example/x");
  const entries = unzipSync(phone.files.get(path) as Uint8Array);
  // The material node gets an entry of its own, and the binary is named after the last part of its
  // path, without the signed query.
  expect(Object.keys(entries)).toEqual(["binaries/", "nodes/", "nodes/p1", "nodes/m1", "binaries/b1"]);
  expect(entries["binaries/b1"]).toEqual(new Uint8Array([1, 2, 3]));

  // Forgets the download's requests, so the empty list below shows that completeness is judged
  // without asking the network.
  phone.requests.length = 0;
  expect(await files.localArchiveMissingSnapshotCustomizers(path, ["https://a.example/x"])).toBe(false);
  expect(phone.requests).toEqual([]);
  // A second download, now of a ready archive, takes the place of the first under the same path.
  bodies = { "https://a.example/x": archive };
  await files.downloadProject("p1", "https://a.example/x");
  expect([...phone.files.keys()]).toEqual([path]);
});

// Each row gives the project id, the bodies and the full message. With no bodies the setup's 404
// applies, and the message about an invalid archive names host and path but not the signature.
it.each<[string, string, Record<string, unknown>, string]>([
  ["an id that leaves the folder", "../p1", {}, "Refusing a project id that is not a bare identifier"],
  ["an error status", "p1", {}, "Download failed: 404"],
  [
    "a body that is no archive",
    "p1",
    { "https://a.example/x?sig=secret": "aGDyfC4hg91ruPR=" },
    "Downloaded payload is not a valid .qelt3 archive (a.example/x)",
  ],
  [
    "a URL that points to itself",
    "p1",
    { "https://a.example/x?sig=secret": "https://a.example/x?sig=secret" },
    "Download redirection depth exceeded",
  ],
  [
    "a shared project one of whose files is gone",
    "p1",
    {
      "https://a.example/x?sig=secret": payload.replace(
        "https://cdn.example/b1?sig=secret",
        "https://gone.example/b",
      ),
    },
    "Failed to fetch binary: 404",
  ],
])("refuses %s and keeps the old archive", async (_, id, responses, message) => {
  bodies = responses;
  // Left from an earlier download. It has to survive every kind of failure in the table.
  phone.files.set("projects/p1.qelt3", archive);
  // An `Error` as the expectation compares the whole message. Plain text would also match a part
  // of it and let a signature at the end go unnoticed.
  await expect(
    phoneFiles(phone.shell).files.downloadProject(id, "https://a.example/x?sig=secret"),
  ).rejects.toThrow(new Error(message));
  expect([...phone.files]).toEqual([["projects/p1.qelt3", archive]]);
});

it("reports the location without its signature when there is no response", async () => {
  phone.respond = () => {
    throw new Error("offline");
  };
  const download = phoneFiles(phone.shell).files.downloadProject("p1", "https://a.example/x?sig=secret");
  await expect(download).rejects.toThrow(new Error("Download failed: offline (a.example/x)"));
});

it("keeps the old archive when the new one can't be written", async () => {
  const logged = vi.spyOn(console, "error").mockImplementation(() => {});
  bodies = { "https://a.example/x": archive };
  phone.files.set("projects/p1.qelt3", text("old") as Uint8Array);
  // The new bytes are written to a file of their own and then renamed over the old archive.
  // Failing at this last step shows that the old one is untouched until then and that the
  // temporary file is cleared away.
  phone.native.Filesystem.rename = async () => {
    throw new Error("disk full");
  };
  await expect(phoneFiles(phone.shell).files.downloadProject("p1", "https://a.example/x")).rejects.toThrow(
    "disk full",
  );
  expect([...phone.files.keys()]).toEqual(["projects/p1.qelt3"]);
  expect(text(phone.files.get("projects/p1.qelt3"))).toBe("old");
  expect(logged).toHaveBeenCalledOnce();
});

// Each row names an action that removes the project's files while its download is under way.
it.each<[string, (phone: ReturnType<typeof phoneFiles>) => Promise<void>]>([
  ["signs out", ({ clearAllLocalProjectDownloads }) => clearAllLocalProjectDownloads()],
  ["removes the project", ({ files }) => files.deleteProject("p1")],
])("leaves no archive behind when the user %s while it is written", async (_, act) => {
  bodies = { "https://a.example/x": archive };
  const local = phoneFiles(phone.shell);
  const { files } = local;
  const { Filesystem } = phone.native;
  // Keeps the real method, bound to its plugin, for the replacement below to call.
  const writeFile = Filesystem.writeFile.bind(Filesystem);
  Filesystem.writeFile = async (options) => {
    // The removal is complete before the bytes are written, so it can't catch them. The download
    // has to notice it afterwards and delete its own file.
    await act(local);
    return writeFile(options);
  };
  await expect(files.downloadProject("p1", "https://a.example/x")).rejects.toThrow("aborted");
  expect([...phone.files.keys()]).toEqual([]);
});

// 1048576 bytes fit in one piece. One byte more needs a second call, which appends that single
// byte.
it.each([
  [1048576, ["write 1048576"]],
  [1048577, ["write 1048576", "append 1"]],
])("writes %i bytes on Android in chunks that it accepts", async (size, pieces) => {
  phone = new FakePhone("android");
  const large = new Uint8Array(size);
  // These first bytes let the body, otherwise all zeros, pass as an archive.
  large.set([80, 75, 5, 6]);
  const fetched = vi.fn(async () => new Response(large));
  vi.stubGlobal("fetch", fetched);
  await phoneFiles(phone.shell).files.downloadProject("p1", "https://www.orbiden.example/p/x");
  expect(phone.calls.map((call) => call.replace("projects/p1.qelt3.part ", ""))).toEqual(pieces);
  expect(phone.files.get("projects/p1.qelt3")?.length).toBe(size);
  expect(fetched).toHaveBeenCalledWith(
    "https://www.orbiden.example/p/x",
    expect.objectContaining({ credentials: "include" }),
  );
});

const hash = "a9993e364706816aba3e25717850c26c9cd0d89d"; // of "abc"
const site = "https://www.orbiden.example";
const projectOf = (...binaries: string[]) => JSON.stringify({ id: "p1", nodes: [{ id: "m1", binaries }] });

it("sends cookies with binaries that are named by their bytes, and never where people sign in and out", async () => {
  // The first URL ends in the hash of its content and may be fetched with cookies. The second
  // would end the session if it were.
  const [known, logout] = [`${site}/binary/ada/${hash}`, `${site}/api/auth/logout`];
  const fetched = vi.fn(async () => new Response("abc"));
  vi.stubGlobal("fetch", fetched);
  const others = [`${site}/dashboard/`, logout, "https://evil.example/redirect"];
  const project = projectOf(known, ...others);
  phone.respond = ({ url }) => {
    // The foreign URL redirects to the sign-out. The added "?2" tells this request apart from the
    // one that the project names directly.
    if (url.endsWith("/redirect")) return { status: 302, headers: { Location: `${logout}?2` } };
    return { data: url === known ? "abc" : project };
  };
  await phoneFiles(phone.shell).files.downloadProject("p1", `${site}/p/x`);
  // With `disableRedirects` each redirect comes back to the app, which chooses afresh how to
  // request the target. So the native requests end at the foreign URL, and the sign-out behind it
  // goes through `fetch` without cookies.
  expect(phone.requests.map(({ url, disableRedirects }) => [url, disableRedirects])).toEqual([
    [`${site}/p/x`, true],
    [known, true],
    ["https://evil.example/redirect", true],
  ]);
  expect(fetched.mock.calls).toMatchObject(
    [...others.slice(0, 2), `${logout}?2`].map((url) => [url, { credentials: "omit", cache: "no-store" }]),
  );

  phone = new FakePhone("android");
  // `mockClear` forgets the calls but keeps the implementation: the first fetch returns the
  // project and the later ones "abc".
  fetched.mockClear().mockResolvedValueOnce(new Response(project));
  await phoneFiles(phone.shell).files.downloadProject("p1", `${site}/p/x`);
  // On Android everything goes through `fetch`, so the options alone make the difference. The
  // binary named by its hash gets cookies and the normal cache, the others neither.
  expect(fetched.mock.calls).toMatchObject([
    [`${site}/p/x`, { credentials: "include" }],
    [known, { credentials: "include", cache: "default" }],
    ...others.map((url) => [url, { credentials: "omit", cache: "no-store" }]),
  ]);
});

it.each(["ios", "android"] as const)(
  "stores nothing of a project with a replaced file on %s",
  async (system) => {
    phone = new FakePhone(system);
    // The project names its file by the hash of "abc", but the server sends other bytes, so the
    // two don't match.
    const respond = (url: string) => (url.endsWith("/p/x") ? projectOf(`${site}/${hash}`) : "Hello, Ada");
    phone.respond = ({ url }) => ({ data: respond(url) });
    vi.stubGlobal("fetch", async (url: string) => new Response(respond(url)));
    const { files } = phoneFiles(phone.shell);
    const message = "The project archive is damaged: one of its files was replaced";
    await expect(files.downloadProject("p1", `${site}/p/x`)).rejects.toThrow(message);
    // Downloading for the viewer makes the same check, and it too must leave no file behind.
    const viewing = files.downloadProjectForViewing(`${site}/p/x`, new AbortController().signal);
    await expect(viewing).rejects.toThrow(message);
    expect([...phone.files.keys()]).toEqual([]);
  },
);

it("gives an iPhone no URL that it reads in another way than the page", async () => {
  // In the first URL the host ends in a dot. In the second, the page's parser takes the backslash
  // for a slash, so the host is evil.example, while another parser could take everything before
  // the "@" for a user name.
  const binaries = [`${site}./dashboard/`, "https://evil.example\\@www.orbiden.example/dashboard/#page"];
  bodies = { [`${site}/p/x`]: projectOf(...binaries) };
  const fetched = vi.fn(async () => new Response("Sign in"));
  vi.stubGlobal("fetch", fetched);
  const download = phoneFiles(phone.shell).files.downloadProject("p1", `${site}/p/x`);
  // The 404 comes from the second URL, which has no body in `bodies`.
  await expect(download).rejects.toThrow("404");
  expect(fetched).toHaveBeenCalledWith(binaries[0], expect.objectContaining({ credentials: "omit" }));
  // The phone gets the address as the page has parsed it, with a slash for the backslash and
  // without the fragment, so both mean the same host.
  expect(phone.requests[1].url).toBe("https://evil.example/@www.orbiden.example/dashboard/");
});

// The first URL is how the app's own files are served on Android, here another project's archive;
// the second is a device in the local network.
it.each([
  ["android", "https://localhost/_capacitor_file_/data/user/0/app/files/projects/p2.qelt3"],
  ["ios", "http://192.168.1.1/status"],
] as const)("gives no project what only the phone can reach on %s", async (system, url) => {
  phone = new FakePhone(system);
  // The URL would be answered if it were requested, so the error below can come only from the
  // refusal.
  const respond = (requested: string) => (requested === url ? "for the phone's user" : projectOf(url));
  phone.respond = (request) => ({ data: respond(request.url) });
  vi.stubGlobal("fetch", async (requested: string) => new Response(respond(requested)));
  const download = phoneFiles(phone.shell).files.downloadProject("p1", `${site}/p/x`);
  await expect(download).rejects.toThrow("Refusing to download from a loopback or private host");
});

it("stores JSON with its own bytes, which an iPhone parses", async () => {
  // The blanks matter: parsed and written again, this would be '{"b":1,"a":2}', whose bytes no
  // longer match the id.
  const json = '{ "b": 1, "a": 2 }';
  const id = "eb31f1d7925b2fec9ccbd2694f26323010c4ef7b";
  const animation = `${site}/${id}`;
  // The iPhone hands over JSON already parsed, so the original text can't be recovered from this
  // response.
  phone.respond = ({ url }) =>
    url === animation
      ? { data: JSON.parse(json), headers: { "content-type": "application/json" } }
      : { data: projectOf(animation) };
  // As a server that lets any page read its files, but not with cookies.
  vi.stubGlobal("fetch", async (_url: string, { credentials }: RequestInit) => {
    // The original text therefore has to come from `fetch`, and only a request without cookies
    // gets it.
    if (credentials !== "omit") throw new TypeError("Load failed");
    return new Response(json);
  });
  const path = await phoneFiles(phone.shell).files.downloadProject("p1", `${site}/p/x`);
  expect(text(unzipSync(phone.files.get(path) as Uint8Array)[`binaries/${id}`])).toBe(json);
});

it("waits two minutes for a server that packs the archive first", async () => {
  vi.useFakeTimers();
  phone.respond = ({ url }) => {
    // One second on either side of the limit of 120.
    const seconds = url.endsWith("/slow") ? 119 : 121;
    return new Promise((resolve) => setTimeout(() => resolve({ data: archive }), 1000 * seconds));
  };
  const { files } = phoneFiles(phone.shell);
  const downloads = ["slow", "silent"].map((name) =>
    files.downloadProject(name, `https://a.example/${name}`),
  );
  // Attached before the clock moves, so that the timeout's rejection is handled when it happens.
  // Both downloads run together, and one advance covers them.
  const outcomes = Promise.allSettled(downloads);
  await vi.advanceTimersByTimeAsync(121_000);
  // The clean-up of this file resets only stubbed globals, so the test gives back the real clock
  // itself.
  vi.useRealTimers();
  expect(await outcomes).toMatchObject([
    { status: "fulfilled", value: "projects/slow.qelt3" },
    { status: "rejected", reason: { message: "Download failed: timeout (a.example/silent)" } },
  ]);
});

it("follows no redirect to a file of the phone", async () => {
  phone.respond = () => ({ status: 302, headers: { Location: "file:///var/app/Documents/p2.qelt3" } });
  const download = phoneFiles(phone.shell).files.downloadProject("p1", "https://a.example/x");
  await expect(download).rejects.toThrow("Refusing to download from a non-http(s) URL");
  // Only the first URL was requested: the target of the redirect is checked before it is used.
  expect(phone.requests).toHaveLength(1);
});

it("stores one of two archives that arrive for a project at once, not a mixture", async () => {
  phone = new FakePhone("android");
  vi.stubGlobal("fetch", async (url: string) => {
    // Four bytes more than fit in one piece on Android, so each archive takes two writes, between
    // which the other download could put its own. The filling, 1 or 2, tells whose bytes they are.
    const bytes = new Uint8Array(1048580).fill(url.endsWith("a") ? 1 : 2);
    bytes.set([80, 75, 3, 4]);
    return new Response(bytes);
  });
  const { files } = phoneFiles(phone.shell);
  await Promise.all(["a", "b"].map((name) => files.downloadProject("p1", `https://a.example/${name}`)));
  const stored = phone.files.get("projects/p1.qelt3");
  expect(stored?.length).toBe(1048580);
  // Byte 4 is the first after the four set above and belongs to the first piece, the last byte to
  // the second. Equal values mean that both pieces come from one archive.
  expect(stored?.at(-1)).toBe(stored?.at(4));
});

it("keeps one archive for viewing until it is released", async () => {
  bodies = { "https://a.example/x": archive };
  const { files } = phoneFiles(phone.shell);
  // Left from an earlier viewing. The next download for viewing removes it, so that only the new
  // file remains.
  phone.files.set("projects/viewer-cache/view-1-abc.qelt3", archive);
  const url = await files.downloadProjectForViewing("https://a.example/x", new AbortController().signal);
  expect([...phone.files.keys()]).toEqual([
    expect.stringMatching(/^projects\/viewer-cache\/view-\d+-[0-9a-z]{6}\.qelt3$/),
  ]);
  // The URL handed to the viewer leads back to the same file in the data folder.
  expect(await files.readLocalProjectBase64ByViewerUrl?.(url)).toBe(toBase64(archive));
  await files.releaseTemporaryViewerProjects();
  expect(phone.files.size).toBe(0);
});

it.each(["ios", "android"] as const)("stores nothing for a viewer that closed on %s", async (system) => {
  phone = new FakePhone(system);
  const viewer = new AbortController();
  // The viewer closes while the request is under way, yet the native response still arrives with a
  // whole archive, which has to be dropped.
  phone.respond = () => {
    viewer.abort();
    return { data: archive };
  };
  vi.stubGlobal("fetch", (_url: string, { signal }: RequestInit) => {
    viewer.abort();
    // Rejects with the signal's reason, as a real `fetch` does when aborted.
    return Promise.reject(signal?.reason);
  });
  const download = phoneFiles(phone.shell).files.downloadProjectForViewing(
    "https://a.example/x",
    viewer.signal,
  );
  // The anchors require the bare message: an abort isn't wrapped as a failed download with its
  // location.
  await expect(download).rejects.toThrow(/^This operation was aborted$/);
  expect(phone.files.size).toBe(0);
});

// Blanks around a path are trimmed, a query is dropped and "%20" becomes a space. A web address on
// a foreign host, a path with a leading slash and empty text give null.
it.each([
  [" projects/p1.qelt3 ", "projects/p1.qelt3"],
  ["https://localhost/_capacitor_file_/data/user/0/app/files/projects/a%20b.qelt3?x=1", "projects/a b.qelt3"],
  ["capacitor://localhost/_capacitor_file_/var/Documents/projects/p1.qelt3", "projects/p1.qelt3"],
  ["file:///var/Library/NoCloud/projects/p1.qelt3", "projects/p1.qelt3"],
  ["file:///elsewhere/projects/p1.qelt3", "projects/p1.qelt3"],
  ["https://a.example/projects/p1.qelt3", null],
  ["/projects/p1.qelt3", null],
  ["", null],
])("reads the data-folder path of %j", (url, path) => {
  expect(viewerUrlToDataPath(url)).toBe(path);
});

it("reads nothing outside its folder", async () => {
  const read = phoneFiles(phone.shell).files.readLocalProjectBase64ByViewerUrl;
  // "%2e%2e" decodes to "..", so the path has to be checked after decoding.
  const url = "https://localhost/_capacitor_file_/app/files/projects/%2e%2e/secrets";
  await expect(read?.(url)).rejects.toThrow("Unsafe local viewer URL");
  // An empty file is treated like one that isn't there.
  phone.files.set("projects/p1.qelt3", new Uint8Array());
  await expect(read?.("projects/p1.qelt3")).rejects.toThrow("Local project file missing");
});

it("lists the projects whose archive is there, and forgets the others", async () => {
  const { db, clearAllLocalProjectDownloads } = phoneFiles(phone.shell);
  phone.files.set("projects/p1.qelt3", archive);
  const kept = { uuid: "p1", name: "One", localFilePath: "projects/p1.qelt3" };
  // Three changes to one stored list at the same time; none may overwrite another.
  await Promise.all([
    db.upsertProject({ uuid: "p2", name: "Two", localFilePath: "projects/p2.qelt3" }),
    db.upsertProject(kept),
    db.upsertProject({ uuid: "p3", name: "Three" }),
  ]);
  // p2 names an archive that isn't there and p3 names none. Reading drops both and also writes the
  // shortened list back, as the next line shows.
  expect(await db.getDownloadedProjects()).toEqual([kept]);
  expect(phone.preferences.get(PROJECTS_KEY)).toBe(JSON.stringify([kept]));
  await clearAllLocalProjectDownloads();
  expect([phone.files.size, phone.preferences.get(PROJECTS_KEY)]).toEqual([0, "[]"]);
  // A damaged list is reported as an error and not taken for an empty one.
  phone.preferences.set(PROJECTS_KEY, "[{");
  await expect(db.getDownloadedProjects()).rejects.toThrow(SyntaxError);
});
