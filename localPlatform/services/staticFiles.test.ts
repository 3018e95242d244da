/*
 * Runs the static file API against a real local platform over HTTP, and looks into its data folder
 * where the answers alone don't prove enough. The tests share one platform and one temporary
 * folder, so files left by one are there for the next, and new cases need names that no earlier
 * test has stored. Requests go out through `StaticApi`, as the engine sends them, or through
 * `connectAs`, which acts for a named account, or for a visitor when given null. Only the last
 * test, of `validateImage`, needs no server.
 */
import { mkdtempSync, readdirSync, readFileSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { decode } from "fast-png";
import { strToU8, zipSync } from "fflate";
import { afterAll, beforeAll, expect, it, vi } from "vitest";
import { StaticApi, validateImage } from "../../engine/api/staticApi";
import { connectAs } from "../../engine/api/testing/platformClient";
import { sampleAccounts } from "../sample/accounts";
import { SAMPLE_PROJECTS } from "../sample/storedSamples";
import { type LocalPlatform, startPlatform } from "../server";
import { isPublic, type StoredProject } from "../state/storedProject";

const dataFolder = mkdtempSync(join(tmpdir(), "static-"));
let platform: LocalPlatform;
let api: StaticApi;
/**
 * Port 0 lets the system pick a free port, so the address can differ after a restart. The client
 * is therefore made anew together with the platform, while the data folder stays the same.
 */
async function start(): Promise<void> {
  platform = await startPlatform({ port: 0, dataFolder });
  api = new StaticApi(platform.url);
}
beforeAll(start);
afterAll(async () => {
  await platform.close();
  rmSync(dataFolder, { recursive: true });
});

const SITE = "https://www.orbiden.example";
const STATIC = `${SITE}/api/qelt-static/v2/ar`;
const getIds = (project?: StoredProject) => [project?.id ?? "", project?.published[0]] as const;
const [open, published] = getIds(SAMPLE_PROJECTS.find(isPublic));
const [closed, closedPublished] = getIds(SAMPLE_PROJECTS.find(({ view }) => view.restricted));

/**
 * An archive of a single entry. The name may hold slashes or "..", which is how the tests below
 * aim at other folders.
 */
const zipOf = (name: string, content = "abc") =>
  new Blob([zipSync({ [name]: strToU8(content) }) as Uint8Array<ArrayBuffer>]);

/**
 * Sends the form directly instead of through `StaticApi`, whose `unzipFile` rejects on an error
 * status, so that a test can compare the status itself.
 */
async function unzipAs(account: string | null, filePath: string, entry: string, content?: string) {
  const body = new FormData();
  body.append("filePath", filePath);
  body.append("upload", zipOf(entry, content));
  return (await connectAs(platform.url, account))(`${STATIC}/unzip`, { method: "POST", body });
}

it("unpacks a visitor's AR file, and still serves it after a restart", async () => {
  const [folder, name] = [`${open}/ios`, `${published}_first.usdz`];
  // Reads `platform.url` at each call, because the restart below replaces `platform`.
  const head = async () =>
    (await fetch(`${platform.url}/ar/data/${folder}/${name}`, { method: "HEAD" })).status;
  expect([await head(), await api.getFileMeta(`/${folder}/${name}`, "ar")]).toEqual([404, false]);
  expect(await api.unzipFile(`/${folder}`, zipOf(name), "ar", false)).toEqual({
    url: "/api/qelt-static/v2/ar/unzip?resetPath=false",
    filePath: folder,
  });
  await platform.close();
  await start();
  expect([await head(), await api.getFileMeta(`/${folder}/${name}`, "ar")]).toEqual([200, true]);
});

// The first visitor passes the account check, as "ar" without a reset needs none, and is refused
// for the folder: 403. The other two fail that check, through the area or the reset, and get 401
// before the archive is unpacked.
it.each([
  ["a folder that is nobody's", "/x", "escaped", "ar", false, 403],
  ["another area, without an account", "/x", "escaped", "viewer", false, 401],
  ["emptying a folder, without an account", "/x", "escaped", "ar", true, 401],
] as const)("refuses %s", async (_case, folder, entry, domain, resetPath, status) => {
  const logged = vi.spyOn(console, "error").mockImplementation(() => {});
  await expect(api.unzipFile(folder, zipOf(entry), domain, resetPath)).rejects.toThrow(`HTTP ${status}`);
  // Searches the whole data folder, so a file that landed outside its intended area would be found
  // too.
  expect(readdirSync(dataFolder, { recursive: true }).join()).not.toContain("escaped");
  logged.mockRestore();
});

// Rights are judged on the folder and the entry name joined, so splitting a path differently
// changes nothing. A visitor's file has to be named after a publication, as in
// "<publication>_c.usdz"; "<project>.usdz" has no such ending and needs an editor. The climbing
// paths still begin with the editor's project, so they pass the rights check, and their 400 comes
// from storing them.
it.each([
  ["a visitor adds a configuration", null, `/${open}/ios`, `${published}_c.usdz`, 200],
  ["a visitor replaces the project's own file", null, `/${open}/ios`, `${open}.usdz`, 403],
  ["a visitor does so from the top folder", null, "/", `${open}/ios/${open}.usdz`, 403],
  ["a visitor replaces the button's image", null, `/${open}/arButton`, "a_b.png", 403],
  ["a visitor writes to a private project", null, `/${closed}/ios`, `${closedPublished}_c.usdz`, 403],
  ["a viewing member adds a configuration to it", "ivar", `/${closed}/ios`, `${closedPublished}_c.usdz`, 200],
  ["a viewing member replaces its own file", "ivar", `/${closed}/ios`, `${closed}.usdz`, 403],
  ["an editor replaces it", "edda", `/${closed}/ios`, `${closed}.usdz`, 200],
  ["a visitor names no publication", null, `/${open}/ios`, "p_c.usdz", 403],
  ["an editor writes to a folder that is nobody's", "edda", "/x", "a.glb", 403],
  ["an entry climbs", "edda", `/${open}`, "../../escaped", 400],
  ["an entry is absolute", "edda", `/${open}`, "/escaped", 400],
  ["a name is too long for the disk", null, `/${open}/ios`, `${published}_${"a".repeat(250)}.usdz`, 400],
  ["a folder climbs", "edda", `/${open}/../..`, "escaped", 400],
])("checks the rights when %s", async (_case, account, filePath, entry, status) => {
  expect((await unzipAs(account, filePath, entry)).status).toBe(status);
});

it("refuses a file without inflating it", async () => {
  const archive = zipSync({ a: new Uint8Array(1000) });
  // A ZIP entry starts with a header of 30 bytes, then its name, here the one byte "a", which puts
  // the data at index 31. The low bits of 0xff announce a block type that Deflate reserves, so no
  // inflater accepts it.
  archive[31] = 0xff; // the first byte of its data: inflating would fail, with status 400
  const statuses = [];
  for (const account of [null, "edda"]) {
    const body = new FormData();
    body.append("filePath", `/${open}`);
    body.append("upload", new Blob([archive as Uint8Array<ArrayBuffer>]));
    const send = await connectAs(platform.url, account);
    statuses.push((await send(`${STATIC}/unzip`, { method: "POST", body })).status);
  }
  // The visitor's 403 shows that the entry was turned down unread. The editor may write it, so it
  // is inflated, and fails.
  expect(statuses).toEqual([403, 400]);
});

it("keeps users of other workspaces from listing or removing a project's files", async () => {
  await api.unzipFile(`/${open}/android`, zipOf(`${published}_c.glb`), "ar", false);
  // The outsider goes first: the member's listing then also proves that the refused removal left
  // the files in place. The member's own removal empties the project's AR folder.
  for (const [account, isMember] of [
    ["emil", false],
    ["ada", true],
  ] as const) {
    const send = await connectAs(platform.url, account);
    expect((await (await send(`${STATIC}/list`)).text()).includes(`${open}/android`)).toBe(isMember);
    expect((await send(`${STATIC}/remove?filePath=${open}`, { method: "POST" })).ok).toBe(isMember);
  }
});

// Each account sends its own name as the content, with "null" for the visitor. The second upload
// is answered with 200 though nothing is replaced; only the editor's overwrites the file.
it("keeps a configuration's first file from later visitors, but not from editors", async () => {
  const path = `${open}/android/${published}_kept.glb`;
  const stored: string[] = [];
  for (const account of [null, "emil", "edda"]) {
    expect((await unzipAs(account, "/", path, String(account))).status).toBe(200);
    stored.push(await (await fetch(`${platform.url}/ar/data/${path}`)).text());
  }
  expect(stored).toEqual(["null", "null", "edda"]);
});

// The numbers are the statuses of the AR page and of the file. A visitor is redirected from the
// page, an account of another workspace is told that it doesn't exist, and both get 404 for the
// file.
it.each([
  [null, 302, 404],
  ["emil", 404, 404],
  ["ivar", 200, 200],
])("shows a private project's AR page and files to %s with %i and %i", async (account, ...statuses) => {
  const path = `${closed}/android/${closed}.glb`;
  await unzipAs("edda", "/", path);
  // Keeps the project restricted while switching its AR page on, so that the statuses depend on
  // the account alone.
  const view = "{ restricted: true, ar: { enabled: true } }";
  await (await connectAs(platform.url, "ada"))(`${SITE}/api/qelt-resources/v1/graphql`, {
    method: "POST",
    headers: { "Content-Type": "application/json" },
    body: JSON.stringify({ query: `mutation { updateProject(id: "${closed}", view: ${view}) { id } }` }),
  });
  const send = await connectAs(platform.url, account);
  // Without "manual", fetch would follow the redirect and report the status of its target instead
  // of 302.
  const getStatus = async (url: string) => (await send(SITE + url, { redirect: "manual" })).status;
  expect([await getStatus(`/viewer-ar/v1/?model=${closed}`), await getStatus(`/ar/data/${path}`)]).toEqual(
    statuses,
  );
  // `meta` and the file itself follow the same reading right, so their statuses have to agree.
  expect((await send(`${STATIC}/meta?filePath=${path}`)).status).toBe(statuses[1]);
});

it("links the file for the phone that has scanned a QR code", async () => {
  const show = async (query: string, userAgent = "") => {
    const response = await fetch(`${platform.url}/viewer-ar/v1/?${query}`, {
      headers: { "User-Agent": userAgent },
    });
    // Collects the quoted addresses of AR files, and of the script, in the order in which the page
    // names them.
    const links = [...(await response.text()).matchAll(/"(\/ar\/data[^"]*|\/arFiles.js)"/g)];
    return [response.status, ...links.map(([, url]) => url)];
  };
  const [usdz, glb] = [`${open}/ios/${published}_q.usdz`, `${open}/android/${published}_q.glb`];
  for (const path of [usdz, glb]) await unzipAs(null, "/", path);
  const query = `model=${open}&published=${published}&identifier=q`;
  // With no known phone in the user agent, the page links both formats. An iPhone gets the USDZ
  // file only, and `allowScaling=0` reaches it as a fragment of the address.
  expect(await show(query)).toEqual([200, `/ar/data/${usdz}`, `/ar/data/${glb}`]);
  expect(await show(`${query}&allowScaling=0`, "iPhone")).toEqual([
    200,
    `/ar/data/${usdz}#allowsContentScaling=0`,
  ]);
  expect(await show(`model=${open}`, "Android")).toEqual([200, "/arFiles.js"]);
  // The first query asks for the identifier "qother", for which no file was uploaded.
  expect([await show(`${query}other`), await show("model=..")]).toEqual([[404], [404]]);
});

it("says on the AR page of a project whose augmented reality is off that it is", async () => {
  const flat = SAMPLE_PROJECTS.find((project) => isPublic(project) && !project.view.ar?.enabled)?.id;
  await unzipAs("edda", "/", `${flat}/android/${flat}.glb`); // left from when it was on
  const explain = async (query: string) => (await fetch(`${platform.url}/viewer-ar/v1/?${query}`)).text();
  const reason = "Augmented reality is switched off for this project.";
  expect(await explain(`model=${flat}`)).toContain(reason);
  // A file that is merely missing must not be explained by the switch.
  expect(await explain(`model=${open}&identifier=unknown`)).not.toContain(reason);
});

it("uploads, lists, measures and removes a member's files", async () => {
  const send = await connectAs(platform.url, "ada");
  // Kept from before the spy is set: calling `fetch` inside the mock would call the mock again,
  // without end.
  const direct = fetch;
  const routed = vi
    .spyOn(globalThis, "fetch")
    .mockImplementation((url, init) =>
      String(url).startsWith(SITE) ? send(String(url), init) : direct(url, init),
    );
  const member = new StaticApi(SITE);
  await member.uploadFile(`/${open}/a.txt`, "viewer", new Blob(["abcd"]));
  // The size is that of "abcd", 4 bytes. The AR files of the same project don't show up, as
  // "viewer" is an area of its own.
  expect([await member.getViewerList(open), await member.getSizesForAll([open])]).toEqual([
    [{ name: "a.txt", size: 4 }],
    [4],
  ]);
  await member.removeFileOrSubDir(open);
  expect(await member.getViewerList()).toEqual([]);
  routed.mockRestore();
});

it("stores the middle of a profile image as a square, for its owner only", async () => {
  const send = await connectAs(platform.url, "ada");
  const id = sampleAccounts().find(({ email }) => email.startsWith("ada@"))?.id;
  // Only the middle third, from x = 150 to 300, is painted; the rest is transparent. A square cut
  // from anywhere else would not start with an opaque pixel of this colour.
  const stripes = strToU8(
    '<svg xmlns="http://www.w3.org/2000/svg" width="450" height="150"><path d="M150 0h150v150H150z" fill="#c80032"/></svg>',
  );
  const upload = async (owner: string | undefined, bytes: Uint8Array) => {
    const body = new FormData();
    body.append("upload", new Blob([bytes as Uint8Array<ArrayBuffer>]));
    body.append("filePath", `/profile/${owner}/1.png`);
    const url = STATIC.replace(/ar$/, "user/image?targetSizes=150x150");
    return (await send(url, { method: "POST", body })).status;
  };
  // Another owner's folder is refused with 403, and a single byte that is no image with 415.
  expect([await upload("other", stripes), await upload(id, Uint8Array.of(1))]).toEqual([403, 415]);
  expect(await upload(id, readFileSync("localPlatform/sample/images/watch.jpg"))).toBe(200);
  expect(await upload(id, stripes)).toBe(200);
  // The target size becomes part of the file name: "1.png" is stored as "1_150x150.png". Both
  // accepted uploads use that name, so the pixels also show that the later one replaced the photo.
  const { width, height, data } = decode(
    readFileSync(`${dataFolder}/static/user/profile/${id}/1_150x150.png`),
  );
  // The colour #c80032 is 200, 0, 50 in decimal, and 255 is full opacity.
  expect([width, height, ...data.slice(0, 4)]).toEqual([150, 150, 200, 0, 50, 255]);
});

// The limit itself, 31,457,280 bytes, is still accepted. One byte more in an unsupported format
// yields both messages, so the first problem doesn't hide the second.
it("accepts images of up to 30 MB in the known formats", () => {
  const limit = 30 * 1024 * 1024;
  expect(validateImage({ type: "image/svg+xml", size: limit })).toEqual([]);
  expect(validateImage({ type: "image/webp", size: limit + 1 })).toEqual([
    "Image type webp is not supported",
    "Maximum file size is 30 MB",
  ]);
});
