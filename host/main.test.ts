/*
 * Builds the host into a temporary folder and drives the real app from outside, through its page,
 * its boot log and a local sign-in platform. The tests share that folder, so cookies, log and
 * sign-in state outlive the app that wrote them, and the order of the tests matters. `startApp`
 * keeps the latest app in `running`, which is stopped after each test; the platform and the folder
 * last until the end.
 */
import { spawnSync } from "node:child_process";
import { mkdirSync, mkdtempSync, readFileSync, rmSync, symlinkSync, writeFileSync } from "node:fs";
import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import { tmpdir } from "node:os";
import { join, resolve } from "node:path";
import { text } from "node:stream/consumers";
import type { Page } from "playwright";
import { build } from "vite";
import { afterAll, afterEach, beforeAll, expect, test } from "vitest";
import { DesktopApp, environmentOf, type StartOptions, userDataIn } from "../e2e/desktopApp";
import { eventually } from "./shell/chromium/testing/testWindow";

const LINK = "orbiden-manager://auth/callback";
const folder = mkdtempSync(join(tmpdir(), "orbiden-host-"));
/**
 * Keyed by the path below `dist`. The development server's test serves the page and its script
 * from here too.
 */
const files = {
  "page/index.html": `<!doctype html><title>App</title><div id="app-loader"></div>
    <a href="mailto:a@b.example">mail</a><script src="page.js"></script>`,
  "page/page.js": `
    globalThis.events = [];
    desktopApi.auth.onSessionEstablished(() => events.push("session"));
    desktopApi.auth.onAuthError((code) => events.push(code));
    document.getElementById("app-loader").remove();`,
  "page/zintara/assets/font/a.txt": "asset",
};

/** A platform that signs in anyone with the code "good". */
const codes: string[] = [];
const platform = createServer(async (request, response) => {
  const body = await text(request);
  if (request.url?.endsWith("/exchange-code")) {
    const { code } = JSON.parse(body);
    codes.push(code);
    // A wrong code gets the same `{}` with status 200, just without the cookie, so the user stays
    // null in later answers.
    if (code === "good") response.setHeader("Set-Cookie", "session=1; Path=/; Max-Age=900");
    response.end("{}");
  } else {
    // Compares the whole header: a further cookie beside the session would make the user null.
    const user = request.headers.cookie === "session=1" ? { id: "u1" } : null;
    response.end(JSON.stringify({ data: { user } }));
  }
});

const entry = join(folder, "dist/host/main.js");
/**
 * A function, since the platform has an address only once `beforeAll` has made it listen.
 */
const optionsOf = (changes: Partial<StartOptions>): StartOptions => ({
  home: folder,
  platformUrl: `http://127.0.0.1:${(platform.address() as AddressInfo).port}`,
  entry,
  ...changes,
});

let running: DesktopApp | undefined;

/**
 * Overwrites `running`, so a test that starts another app has to end the one before it;
 * `afterEach` no longer knows that one.
 */
async function startApp(changes: Partial<StartOptions> = {}): Promise<DesktopApp> {
  running = await DesktopApp.start(optionsOf(changes));
  return running;
}

const bootLogFile = join(folder, "orbiden-manager-desktop-boot.log");
const bootLog = (): string => readFileSync(bootLogFile, "utf8");
/**
 * Reads the array that `page.js` fills. A reload of the page starts it empty again.
 */
const events = (page: Page) => page.evaluate<unknown[]>("events");

beforeAll(async () => {
  await new Promise<void>((done) => platform.listen(0, "127.0.0.1", done));
  for (const [path, content] of Object.entries(files)) {
    // The `..` drops the file name: `page/index.html` needs the folder `dist/page`.
    mkdirSync(join(folder, "dist", path, ".."), { recursive: true });
    writeFileSync(join(folder, "dist", path), content);
  }
  // Makes Node run the built `main.js` as an ES module. The link below lets it find the packages
  // that an SSR build leaves as imports.
  writeFileSync(join(folder, "package.json"), '{"type":"module"}');
  symlinkSync(resolve("node_modules"), join(folder, "node_modules"));
  // The key is also the output path: `[name].js` turns it into `dist/host/main.js`, from where the
  // host finds the page in `../page`.
  const input = { "host/main": resolve("host/main.ts") };
  await build({
    configFile: false,
    publicDir: false,
    logLevel: "error",
    build: {
      ssr: true,
      outDir: join(folder, "dist"),
      emptyOutDir: false,
      rollupOptions: { input, output: { entryFileNames: "[name].js" } },
    },
  });
});
// Returns the promise of `stop`, so that the next test waits for it.
afterEach(() => running?.stop());
afterAll(() => {
  platform.close();
  rmSync(folder, { recursive: true, force: true });
});

test("the page gets its policy, its files and the bridge, and nothing else", async () => {
  const app = await startApp();
  const { page } = app;
  const projects = join(userDataIn(folder), "projects");
  // A folder with an archive's extension is not refused by its name but fails when it is read: the
  // 500 below.
  mkdirSync(join(projects, "folder.zip"), { recursive: true });
  writeFileSync(join(projects, "p1.QELT3"), "archive");

  // `startApp` has loaded the page already; the reload yields a response whose headers can be
  // read.
  const reload = await page.reload();
  // Headers of the same name arrive joined by a comma and a space. The app's own policy contains
  // no such pair, so the split isolates it.
  const [policy] = (await reload!.headerValue("Content-Security-Policy"))!.split(", ");
  expect(policy).toBe(
    "default-src 'self' data: blob: zintara-asset:; " +
      "script-src 'self' 'wasm-unsafe-eval' https://cdn.orbiden.example zintara-asset:; " +
      "style-src 'self' 'unsafe-inline' https://fonts.orbiden.example zintara-asset:; " +
      "font-src 'self' https://font-files.orbiden.example data: blob: zintara-asset:; " +
      "frame-src https://*.orbiden.example local-qelt3:; " +
      "connect-src 'self' https://*.orbiden.example https://cdn.orbiden.example local-qelt3: zintara-asset: " +
      "blob: data:; worker-src 'self' blob:; img-src 'self' https: data: blob: zintara-asset:;",
  );

  const responses = await page.evaluate(
    async (urls) => {
      const read = async (url: string) => {
        const response = await fetch(url);
        return `${response.status} ${await response.text()}`;
      };
      return Promise.all(urls.map(read));
    },
    [
      "local-qelt3://projects/p1.QELT3",
      "local-qelt3://projects/p2.qelt3",
      "local-qelt3://projects/sub/p1.qelt3",
      "local-qelt3://projects/notes.txt",
      "local-qelt3://projects/folder.zip",
      "zintara-asset:///assets/font/a.txt",
      "/zintara/assets/font/a.txt",
      "zintara-asset:///assets/none",
    ],
  );
  // In the order of the URLs. `p2` has a proper name but doesn't exist, hence 404; the subfolder
  // and the `.txt` file don't exist either, but are refused with 403.
  expect(responses).toEqual([
    "200 archive",
    "404 Not Found",
    "403 Forbidden",
    "403 Forbidden",
    "500 Local file fetch failed",
    "200 asset",
    "200 asset",
    "404 Not Found",
  ]);
  expect(bootLog()).toContain("Z zintara asset missing: assets/none\n");

  const outcomes = await page.evaluate(async () => {
    const { db, system, auth, viewer, files } = desktopApi;
    const failure = (error: Error) => error.message;
    await auth.openHostedPage("file:///etc/passwd");
    await system.openExternal("file:///etc/passwd");
    // No user action lies between these calls, so just the first one opens. The others resolve
    // without an error, and `app.opened` shows that they did nothing.
    for (let i = 0; i < 5; i++) await system.openExternal(`https://outside.example/?a=${i}`);
    await viewer.setFullscreen(true);
    const isFullScreen = await viewer.getFullscreen();
    await viewer.setFullscreen(false);
    return {
      upsert: await db.upsert({ uuid: "a/b", name: "x" }).catch(failure),
      stored: await db.getAll(),
      download: await files.downloadProject("p9", "http://127.0.0.1/x").catch(failure),
      isFullScreen,
    };
  });
  expect(outcomes).toEqual({
    upsert: "Refusing a project id that is not a bare identifier",
    stored: [],
    download: "Refusing to download from a loopback or private host",
    isFullScreen: true,
  });
  // The mail link itself isn't opened, but the click is a user gesture, on which the window renews
  // the allowance: the next `openExternal` works again.
  await page.click("a");
  await eventually(() => bootLog().match(/openExternal refused a url that content/g)).toHaveLength(2);
  await page.evaluate(() => desktopApi.system.openExternal("https://outside.example/clicked"));
  expect(app.opened).toEqual(["https://outside.example/?a=0", "https://outside.example/clicked"]);
});

test.runIf(process.platform === "linux")("the page learns which URL no browser was found for", async () => {
  const programs = join(folder, "programs");
  mkdirSync(programs);
  // Comes first in `PATH`, so the app runs this instead of the system's program and has to take
  // status 3 as a missing browser.
  writeFileSync(join(programs, "xdg-open"), "#!/bin/sh\nexit 3\n", { mode: 0o755 });
  const env = { ORBIDEN_OPEN_LOG: "", PATH: `${programs}:${process.env.PATH}` };
  const { page } = await startApp({ env });
  const url = await page.evaluate(async () => {
    // Subscribes before the page is opened, or the event could pass unheard.
    const missing = new Promise((resolve) => desktopApi.system.onBrowserMissing(resolve));
    await desktopApi.auth.openHostedPage("https://outside.example/"); // no failure: the user opens the URL
    return missing;
  });
  expect(url).toBe("https://outside.example/");
});

test("a sign-in started by the app completes with the deep link of a second instance", async () => {
  const app = await startApp();
  const { page } = app;
  // The second process finds the lock taken and ends with status 0, while its arguments reach the
  // first one as `secondInstance`.
  const secondStart = async (link: string) =>
    expect(await DesktopApp.startAgain(optionsOf({ args: [link] }))).toBe(0);

  // No sign-in has begun yet, so this code must not reach the platform; `codes` proves it at the
  // end. Errors are reported to the page even so, and one that the app doesn't know becomes
  // `unknown`.
  await secondStart(`${LINK}?code=stranger`);
  await secondStart("orbiden-manager://ar/close");
  await secondStart(`${LINK}?error=consent_required`);
  await secondStart(`${LINK}?error=unheard_of`);
  await eventually(() => events(page)).toEqual(["consent_required", "unknown"]);

  // Begins a sign-in, without which the good code below would be ignored like the stranger's.
  await page.evaluate(() => desktopApi.auth.openSystemBrowser({ kind: "email" }));
  expect(app.opened.at(-1)).toMatch(
    /^http:\/\/127\.0\.0\.1:\d+\/login-email\/\?next=orbiden-manager%3A%2F%2Fauth/,
  );
  await secondStart(`${LINK}?code=good`);
  // The sign-in is complete by now and accepts no second code, so `codes` holds just the first and
  // the page gets one `session`.
  await secondStart(`${LINK}?code=again`);
  await eventually(() => events(page)).toEqual(["consent_required", "unknown", "session"]);
  expect(codes).toEqual(["good"]);
  expect(await page.evaluate(() => desktopApi.auth.checkSession())).toMatchObject({ id: "u1" });
});

test("a deep link at start-up completes a sign-in only if one began in the last 15 minutes", async () => {
  // Still holds the code of the test before.
  codes.length = 0;
  // Leaves only the starts below to be counted. Without `force` a missing file throws, so this
  // test needs the earlier ones to have written the log and the cookies.
  rmSync(bootLogFile);
  rmSync(join(userDataIn(folder), "cookies.json")); // nobody is signed in any more
  const startFile = join(userDataIn(folder), "sign-in-started");
  // 16 minutes are 960,000 ms and lie beyond the limit of 900,000; 14 minutes are 840,000 and lie
  // within it.
  const minutesAgo = (minutes: number) => String(Date.now() - minutes * 60_000);
  for (const [code, startedAt] of [
    ["never", ""],
    ["late", minutesAgo(16)],
    ["good", minutesAgo(14)],
  ]) {
    writeFileSync(startFile, startedAt);
    const app = await startApp({ args: [`${LINK}?code=${code}`] });
    // An ignored code gives nothing to wait for. Had an earlier one been sent, the list would not
    // equal `good` alone, and the log must show both refusals.
    if (code === "good") await eventually(() => codes).toEqual(["good"]);
    await app.stop();
  }
  expect(bootLog().match(/auth callback ignored: no login was started from this app/g)).toHaveLength(2);
});

test("the app opens again while its last window is closing", async () => {
  const { page } = await startApp();
  // Doesn't wait for the process to end, so the next start can meet an instance that is still
  // closing.
  await page.evaluate(() => desktopApi.windowControls.close()).catch(() => {}); // the page may be gone before the result
  const again = await startApp();
  expect(await again.page.title()).toBe("App");
});

test("a deep link at start-up tells the page why a sign-in failed", async () => {
  const { page } = await startApp({ args: [`${LINK}?error=consent_required`] });
  await eventually(() => events(page)).toEqual(["consent_required"]);
});

test("a failed start prints its reason in one line", () => {
  // The dot matches no line break, so each pattern allows a single line. The second case names a
  // file as the configuration folder, so no folder can be created in it.
  const cases: [NodeJS.ProcessEnv, RegExp][] = [
    [{ CHROMIUM_PATH: "/none" }, /^The app page could not be shown\. .*ENOENT\n$/],
    [{ XDG_CONFIG_HOME: entry }, /^The app can't use its folder .*\n$/],
  ];
  for (const [env, message] of cases) {
    const { status, stderr } = spawnSync(process.execPath, [entry], {
      env: environmentOf(optionsOf({ env })),
    });
    expect([status, String(stderr)]).toEqual([1, expect.stringMatching(message)]);
  }
});

test("in development the page comes from the development server", async () => {
  const server = createServer((request, response) => {
    // Any request but the page's own gets the script.
    const path = request.url === "/?a=1" ? "page/index.html" : "page/page.js";
    response.setHeader("Content-Type", path.endsWith("html") ? "text/html" : "text/javascript");
    response.end(files[path]);
  });
  await new Promise<void>((done) => server.listen(0, "127.0.0.1", done));
  const { port } = server.address() as AddressInfo;
  const app = await startApp({ env: { DEV_SERVER_URL: `http://localhost:${port}/?a=1` } });
  expect(await app.page.title()).toBe("App");
  // Runs in the page. Assets still come from the built `dist/page/zintara`, not from the
  // development server.
  const asset = () => fetch("zintara-asset:///assets/font/a.txt").then((response) => response.text());
  expect(await app.page.evaluate(asset)).toBe("asset");
  const policy = await (await app.page.reload())!.headerValue("Content-Security-Policy");
  // The `ws:` source is there in development only; the built page's policy above lacks it.
  expect(policy).toContain(" local-qelt3: zintara-asset: ws://localhost:* blob: data:;");
  await app.stop();
  server.close();
});
