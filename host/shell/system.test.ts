import { execFileSync } from "node:child_process";
import { mkdirSync, mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, test } from "vitest";
import { desktopEntry } from "./linkScheme";
import { readSettings } from "./settings";
import { SingleInstance } from "./singleInstance";

let root: string;
let folder: string;
let handedOver: string[][];
beforeEach(() => {
  root = mkdtempSync(join(tmpdir(), "orbiden-system-"));
  folder = join(root, "deeper than the name of a socket may be".repeat(3));
  mkdirSync(folder);
  handedOver = [];
});
afterEach(() => rmSync(root, { recursive: true }));

const instance = () => new SingleInstance(folder, (argv) => handedOver.push(argv));

test("a second instance hands its command line to the first and exits", async () => {
  const first = instance();
  expect(await first.claim(["first"])).toBe(true);
  expect(await instance().claim(["second", "orbiden-manager://auth/callback?code=é"])).toBe(false);
  expect(handedOver).toEqual([["second", "orbiden-manager://auth/callback?code=é"]]);
  first.release();
  const next = instance();
  expect(await next.claim([])).toBe(true);
  next.release();
});

test("a stale socket blocks nobody, and only one of many instances wins", async () => {
  const script =
    'require("net").createServer().listen("instance.sock", () => process.kill(process.pid, "SIGKILL"))';
  expect(() => execFileSync(process.execPath, ["-e", script], { cwd: folder })).toThrow();

  const starts = Array.from({ length: 5 }, instance);
  const claims = await Promise.all(starts.map((start, i) => start.claim([String(i)])));
  expect(claims.filter(Boolean)).toHaveLength(1);
  expect(handedOver).toHaveLength(4);
  for (const start of starts) start.release();
});

test("the desktop entry quotes arguments where necessary", () => {
  const command = ["/usr/bin/node", '/home/a b/$x "y"/50%/main.js'];
  const entry = desktopEntry("orbiden-manager", command, "/home/a b/icon.png");
  expect(entry).toContain(`Exec=/usr/bin/node "/home/a b/\\\\$x \\\\"y\\\\"/50%%/main.js" %u\n`);
  expect(entry).toContain("Icon=/home/a b/icon.png\n");
  expect(entry).toContain("MimeType=x-scheme-handler/orbiden-manager;\n");
});

test("without a display the window is headless", () => {
  const env = { XDG_CONFIG_HOME: "/c", CHROMIUM_PATH: "/bin/browser" };
  const cases: [NodeJS.ProcessEnv, NodeJS.Platform, boolean][] = [
    [env, "linux", true],
    [{ ...env, DISPLAY: ":0" }, "linux", false],
    [{ ...env, WAYLAND_DISPLAY: "wayland-0" }, "linux", false],
    [{ ...env, DISPLAY: ":0", ORBIDEN_HEADLESS: "1" }, "linux", true],
    [env, "darwin", false],
  ];
  for (const [given, platform, headless] of cases)
    expect(readSettings(given, platform).headless).toBe(headless);
  expect(readSettings(env, "linux")).toMatchObject({
    userData: "/c/orbiden-manager",
    chromium: "/bin/browser",
  });
});
