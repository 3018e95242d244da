/*
 * Measures how long the built app takes from a cold start to its first screen, and sets that
 * against Chromium opening a tiny page on the same machine. Both are started as fresh processes in
 * every round, one after the other, so that they don't compete. They share a temporary home
 * folder, which keeps their profiles between rounds and is deleted at the end.
 */
import { spawn } from "node:child_process";
import { mkdtempSync, rmSync } from "node:fs";
import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import { tmpdir } from "node:os";
import { join, resolve } from "node:path";
import { startPlatform } from "../localPlatform/server";
import { median } from "./support/median";

const ROUNDS = 7;

/**
 * The second animation frame comes after the first has been produced, so the request to /shown
 * tells that the page has been drawn.
 */
const PLAIN_PAGE = `<!doctype html><title>Plain</title><body style="background:#0f1117;color:#eef0f6">
<h1>Welcome</h1><button>Sign in</button>
<script>requestAnimationFrame(() => requestAnimationFrame(() => fetch("/shown")))</script>`;

/** Milliseconds until a cold-started Chromium shows a page of a few lines. */
async function timePlainPage(home: string): Promise<number> {
  let shown = (): void => {};
  const painted = new Promise<void>((done) => {
    shown = done;
  });
  const server = createServer((request, response) => {
    if (request.url === "/shown") shown();
    response.setHeader("Content-Type", "text/html").end(request.url === "/" ? PLAIN_PAGE : "");
  });
  // Port 0 lets the system pick a free one, which is known only once the server listens. The clock
  // starts after that, so the server's own start isn't counted.
  await new Promise<void>((done) => server.listen(0, "127.0.0.1", done));
  const { port } = server.address() as AddressInfo;

  const started = performance.now();
  // Chromium refuses to run as root with its sandbox on. Windows has no getuid, hence the optional
  // call.
  const sandbox = process.getuid?.() === 0 ? ["--no-sandbox"] : [];
  const flags = ["--headless=new", "--no-first-run", "--disable-background-networking", "--disable-sync"];
  const args = [...sandbox, ...flags, `--user-data-dir=${join(home, "plain")}`, `http://127.0.0.1:${port}/`];
  const env = { ...process.env, TMPDIR: home };
  const browser = spawn(process.env.CHROMIUM_PATH ?? "chromium", args, { stdio: "ignore", env });
  await painted;
  const time = performance.now() - started;
  // The listener is added before the kill, so the exit can't be missed. Waiting for it keeps a
  // dying browser from slowing the next measurement or holding on to the profile.
  const exited = new Promise((done) => browser.once("exit", done));
  browser.kill();
  await exited;
  server.close();
  return time;
}

/** Milliseconds until the cold-started app shows its first screen. */
async function timeApp(home: string, platformUrl: string): Promise<number> {
  const started = performance.now();
  // Runs the built host from the working directory, so a build has to exist. The variables after
  // the spread replace inherited ones and keep the app's files in the temporary home.
  const app = spawn(process.execPath, [resolve("dist/host/main.js")], {
    stdio: ["ignore", "pipe", "inherit"],
    env: { ...process.env, HOME: home, TMPDIR: home, LOCAL_PLATFORM: platformUrl, ORBIDEN_HEADLESS: "1" },
  });
  // The first output of the app counts as its first screen, so nothing may be printed to stdout
  // earlier.
  await new Promise((done) => app.stdout.once("data", done));
  const time = performance.now() - started;
  const exited = new Promise((done) => app.once("exit", done));
  app.kill();
  await exited;
  return time;
}

export async function run(report: (name: string, value: string) => void): Promise<void> {
  const home = mkdtempSync(join(tmpdir(), "orbiden-bench-"));
  const platform = await startPlatform({ port: 0, dataFolder: join(home, "platform") });
  const app: number[] = [];
  const plain: number[] = [];
  // Runs eight rounds and keeps seven, so the median is the fourth time in order.
  for (let round = 0; round <= ROUNDS; round++) {
    const times = [await timePlainPage(home), await timeApp(home, platform.url)];
    if (round === 0) continue; // the first start makes the profiles
    plain.push(times[0]);
    app.push(times[1]);
  }
  // The platform keeps its data inside the home folder, so it is closed before that is deleted.
  await platform.close();
  rmSync(home, { recursive: true, force: true });
  report("first screen", `${median(app).toFixed(0)} ms`);
  report("first screen against a plain page", (median(app) / median(plain)).toFixed(2));
}
