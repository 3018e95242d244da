import { mkdtempSync, readdirSync, readFileSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { decode, encode } from "fast-png";
import { zipSync } from "fflate";
import { afterAll, beforeAll, expect, it, vi } from "vitest";
import { StaticApi, validateImage } from "../../engine/api/staticApi";
import { connectAs } from "../../engine/api/testing/platformClient";
import { sampleAccounts } from "../sample/accounts";
import { SAMPLE_PROJECTS } from "../sample/storedSamples";
import { type LocalPlatform, startPlatform } from "../server";
import { isPublic } from "../state/storedProject";

const dataFolder = mkdtempSync(join(tmpdir(), "static-"));
let platform: LocalPlatform;
let api: StaticApi;
async function start(): Promise<void> {
  platform = await startPlatform({ port: 0, dataFolder });
  api = new StaticApi(platform.url);
}
beforeAll(start);
afterAll(async () => {
  await platform.close();
  rmSync(dataFolder, { recursive: true });
});

const zipOf = (name: string) =>
  new Blob([zipSync({ [name]: Uint8Array.of(1, 2, 3) }) as Uint8Array<ArrayBuffer>]);

it("unpacks a visitor's AR file, and still serves it after a restart", async () => {
  const head = async () => (await fetch(`${platform.url}/ar/data/m/ios/p_c.usdz`, { method: "HEAD" })).status;
  expect([await head(), await api.getFileMeta("/m/ios/p_c.usdz", "ar")]).toEqual([404, false]);
  expect(await api.unzipFile("/m/ios", zipOf("p_c.usdz"), "ar", false)).toEqual({
    url: "/api/qelt-static/v2/ar/unzip?resetPath=false",
    filePath: "m/ios",
  });
  await platform.close();
  await start();
  expect([await head(), await api.getFileMeta("/m/ios/p_c.usdz", "ar")]).toEqual([200, true]);
});

it.each([
  ["an entry that climbs", "/x", "../../escaped", "ar", false, 400],
  ["an absolute entry", "/x", "/escaped", "ar", false, 400],
  ["a folder that climbs", "/../..", "escaped", "ar", false, 400],
  ["another area, without an account", "/x", "escaped", "viewer", false, 401],
  ["emptying a folder, without an account", "/x", "escaped", "ar", true, 401],
] as const)("refuses %s", async (_case, folder, entry, domain, resetPath, status) => {
  const logged = vi.spyOn(console, "error").mockImplementation(() => {});
  await expect(api.unzipFile(folder, zipOf(entry), domain, resetPath)).rejects.toThrow(`HTTP ${status}`);
  expect(readdirSync(dataFolder, { recursive: true }).join()).not.toContain("escaped");
  logged.mockRestore();
});

const STATIC = "https://www.orbiden.example/api/qelt-static/v2/ar";
const open = SAMPLE_PROJECTS.find(isPublic)?.id;
const closed = SAMPLE_PROJECTS.find(({ view }) => view.restricted)?.id;

it.each([
  ["a visitor adds a configuration", null, `/${open}/ios`, "p_c.usdz", 200],
  ["a visitor replaces the project's own file", null, `/${open}/ios`, `${open}.usdz`, 403],
  ["a visitor does so from the top folder", null, "/", `${open}/ios/${open}.usdz`, 403],
  ["a visitor replaces the button's image", null, `/${open}/arButton`, "a_b.png", 403],
  ["a visitor writes to a private project", null, `/${closed}/ios`, "p_c.usdz", 403],
  ["a viewing member adds a configuration to it", "ivar", `/${closed}/ios`, "p_c.usdz", 200],
  ["a viewing member replaces its own file", "ivar", `/${closed}/ios`, `${closed}.usdz`, 403],
  ["an editor replaces it", "edda", `/${closed}/ios`, `${closed}.usdz`, 200],
])("checks the rights when %s", async (_case, account, filePath, entry, status) => {
  const send = await connectAs(platform.url, account);
  const body = new FormData();
  body.append("filePath", filePath);
  body.append("upload", zipOf(entry));
  expect((await send(`${STATIC}/unzip`, { method: "POST", body })).status).toBe(status);
});

it("keeps users of other workspaces from listing or removing a project's files", async () => {
  await api.unzipFile(`/${open}/android`, zipOf("p_c.glb"), "ar", false);
  for (const [account, isMember] of [
    ["emil", false],
    ["ada", true],
  ] as const) {
    const send = await connectAs(platform.url, account);
    expect((await (await send(`${STATIC}/list`)).text()).includes(`${open}/android`)).toBe(isMember);
    expect((await send(`${STATIC}/remove?filePath=${open}`, { method: "POST" })).ok).toBe(isMember);
  }
});

it("links the AR files of a configuration on the page that its QR code names", async () => {
  const show = async (query: string) => {
    const response = await fetch(`${platform.url}/viewer-ar/v1/?${query}`);
    const links = [...(await response.text()).matchAll(/href="(\/ar\/[^"]*)"/g)];
    return [response.status, ...links.map(([, url]) => url)];
  };
  await api.unzipFile("/q/ios", zipOf("p_c.usdz"), "ar", false);
  await api.unzipFile("/q/android", zipOf("p_c.glb"), "ar", false);
  await api.unzipFile("/q/android", zipOf("q.glb"), "ar", false);
  expect(await show("model=q&published=p&identifier=c")).toEqual([
    200,
    "/ar/data/q/ios/p_c.usdz",
    "/ar/data/q/android/p_c.glb",
  ]);
  expect(await show("model=q")).toEqual([200, "/ar/data/q/android/q.glb"]);
  expect(await show("model=q&published=p&identifier=other")).toEqual([404]);
  expect(await show("model=..")).toEqual([400]);
});

it("stores the middle of a profile image as a square, for its owner only", async () => {
  const send = await connectAs(platform.url, "ada");
  const id = sampleAccounts().find(({ email }) => email.startsWith("ada@"))?.id;
  const stripes = encode({
    width: 3,
    height: 1,
    channels: 3,
    data: Uint8Array.of(9, 9, 9, 200, 0, 50, 9, 9, 9),
  });
  const upload = async (owner: string | undefined, bytes: Uint8Array) => {
    const body = new FormData();
    body.append("upload", new Blob([bytes as Uint8Array<ArrayBuffer>]));
    body.append("filePath", `/profile/${owner}/1.png`);
    const url = STATIC.replace(/ar$/, "user/image?targetSizes=150x150");
    return (await send(url, { method: "POST", body })).status;
  };
  expect([await upload("other", stripes), await upload(id, Uint8Array.of(1))]).toEqual([403, 415]);
  expect(await upload(id, stripes)).toBe(200);
  const { width, height, data } = decode(
    readFileSync(`${dataFolder}/static/user/profile/${id}/1_150x150.png`),
  );
  expect([width, height, ...data.slice(0, 4)]).toEqual([150, 150, 200, 0, 50, 255]);
});

it("accepts images of up to 30 MB in the known formats", () => {
  const limit = 30 * 1024 * 1024;
  expect(validateImage({ type: "image/svg+xml", size: limit })).toEqual([]);
  expect(validateImage({ type: "image/webp", size: limit + 1 })).toEqual([
    "Image type webp is not supported",
    "Maximum file size is 30 MB",
  ]);
});
