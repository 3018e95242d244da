/*
 * Runs the single-instance lock, the settings reader and the desktop entry against real files,
 * sockets and processes. Each test gets a new temporary folder, and the instances made by the
 * shared helper record the command lines they receive in one list. The lock is tried first with
 * live owners, then with sockets left by a killed process, both within one process and across six.
 * The last two tests need no lock and compare returned values only.
 */
import { execFileSync, fork } from "node:child_process";
import { mkdirSync, mkdtempSync, readFileSync, rmSync, utimesSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { transformWithOxc } from "vite";
import { afterEach, beforeEach, expect, test } from "vitest";
import { desktopEntry } from "./linkScheme";
import { readSettings } from "./settings";
import { SingleInstance } from "./singleInstance";

let root: string;
let folder: string;
let handedOver: string[][];
beforeEach(() => {
  root = mkdtempSync(join(tmpdir(), "orbiden-system-"));
  // Three times 39 characters make 117, so an absolute socket path would exceed the limit of about
  // 100 bytes, and claiming works only through the relative path.
  folder = join(root, "deeper than the name of a socket may be".repeat(3));
  mkdirSync(folder);
  handedOver = [];
});
afterEach(() => rmSync(root, { recursive: true }));

/**
 * The new length from push is at least 1, so this instance accepts every command line.
 */
const instance = () => new SingleInstance(folder, (argv) => handedOver.push(argv) > 0);

/**
 * SIGKILL gives the child no chance to close its servers, so the socket files stay behind with
 * nobody listening.
 */
function leaveStaleSockets(folders: string[]): void {
  const script = `
    const { createServer } = require("net");
    for (const folder of process.argv.slice(1)) {
      process.chdir(folder);
      createServer().listen("instance.sock");
    }
    setImmediate(() => process.kill(process.pid, "SIGKILL"));`;
  expect(() => execFileSync(process.execPath, ["-e", script, ...folders])).toThrow();
  // A fresh file would count as an instance still starting, and claims would keep retrying until
  // it was over a second old.
  for (const name of folders) utimesSync(join(name, "instance.sock"), 0, 0);
}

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

test("an instance that starts while another one ends waits for that, and runs", async () => {
  let attempts = 0;
  // The count is 1 at the first call, so the comparison is always false and each handover is
  // answered with "closing".
  const ending = new SingleInstance(folder, () => ++attempts < 0);
  await ending.claim([]);
  // Even with an old timestamp the socket must survive, because its owner still responds.
  utimesSync(join(folder, "instance.sock"), 0, 0);
  const next = instance();
  const claimed = next.claim(["next"]);
  await expect.poll(() => attempts).toBeGreaterThan(2);
  ending.release();
  expect(await claimed).toBe(true);
  expect(handedOver).toEqual([]);
  next.release();
});

test("a stale socket blocks nobody, and only one of many instances wins", async () => {
  leaveStaleSockets([folder]);
  const starts = Array.from({ length: 5 }, instance);
  const claims = await Promise.all(starts.map((start, i) => start.claim([String(i)])));
  expect(claims.filter(Boolean)).toHaveLength(1);
  // An instance records the command line before it responds, so the list is complete once all
  // claims have resolved.
  expect(handedOver).toHaveLength(4);
  for (const start of starts) start.release();
});

test("of processes that find a stale socket at once, one runs and gets all links", {
  timeout: 60_000,
}, async () => {
  const folders = Array.from({ length: 40 }, (_, i) => join(folder, String(i)));
  for (const name of folders) mkdirSync(name);
  leaveStaleSockets(folders);
  const source = readFileSync(join(import.meta.dirname, "singleInstance.ts"), "utf8");
  // Strips the types so that plain Node processes can run the class; the appended code shares its
  // module scope.
  const { code } = await transformWithOxc(source, "singleInstance.ts");
  const script = join(root, "start.mjs");
  const claim = `
    process.on("message", async (folder) => {
      const instance = new SingleInstance(folder, () => process.send("received"));
      process.send((await instance.claim([])) ? "runs" : "handed over");
    });`;
  writeFileSync(script, code + claim);

  const messages: unknown[] = [];
  const processes = Array.from({ length: 6 }, () => fork(script, { execArgv: [] }));
  for (const child of processes) child.on("message", (message) => messages.push(message));
  const count = (message: string) => messages.filter((other) => other === message).length;
  for (const [i, name] of folders.entries()) {
    for (const child of processes) child.send(name);
    // Per folder, one process reports that it runs, five that they handed over, and the winner
    // reports five receipts: 11 messages, so 22 after the second folder.
    await expect.poll(() => messages.length, { timeout: 20_000, interval: 5 }).toBe(11 * (i + 1));
    expect([count("runs"), count("received")]).toEqual([i + 1, 5 * (i + 1)]);
  }
  for (const child of processes) child.kill();
});

test("the desktop entry quotes arguments where necessary", () => {
  const command = ["/usr/bin/node", '/home/a b/$x "y"/50%/main.js'];
  const entry = desktopEntry("orbiden-manager", command, "/home/a b/icon.png");
  // In the file, $ and quotes follow two backslashes and % is doubled; the first argument needs no
  // quotes.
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
