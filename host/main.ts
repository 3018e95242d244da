/*
 * Wires the desktop host together and starts it. The shell, the services, the window object and
 * the sign-in handling are built first, and then the single-instance lock decides. With the lock,
 * `start` attaches the app's events and `run` waits for the browser, sets up protocols and policy,
 * and opens the window while the bridge handlers are still loading. Without it, the process quits
 * and leaves its arguments to the first instance. Deep links from the command line, a second
 * instance or the system all end in `openDeepLink`.
 */
import { existsSync } from "node:fs";
import { join } from "node:path";
import { AuthCallback, extractDeepLinkUrl, registerDeepLinkProtocol } from "./authCallback";
import { bootLog, describeFailure } from "./bootLog";
import { bridgeHandlers, dispatchCall } from "./bridgeHandlers";
import { contentSecurityPolicy } from "./contentSecurityPolicy";
import { ExternalUrls } from "./externalUrls";
import { KeepAwake } from "./keepAwake";
import { UserData } from "./lib/userData";
import { MainWindow } from "./mainWindow";
import { isPermissionGranted } from "./permissions";
import { PlatformApi } from "./services/api";
import { SignInService } from "./services/auth";
import { DownloadedRegistry } from "./services/database";
import { KnownUsersFile } from "./services/knownUsers";
import { registerPrivilegedSchemes, registerRendererAssetProtocols } from "./services/protocols";
import { ChromiumShell } from "./shell/chromium/chromiumShell";
import type { HostShell } from "./shell/hostShell";
import { readSettings } from "./shell/settings";

bootLog("main: module loaded");

/** This file runs from `dist/host/`, beside the built page in `dist/page/`. */
const entryFolder = import.meta.dirname;
const shell: HostShell = new ChromiumShell(readSettings(process.env, process.platform));
const { app, session } = shell;
app.appendSwitch("ignore-gpu-blocklist");
app.appendSwitch("enable-unsafe-webgpu");
registerPrivilegedSchemes(session);

const devServerUrl = process.env.DEV_SERVER_URL;
const isDev = Boolean(devServerUrl);
/** The macOS convention. */
const outlivesWindow = process.platform === "darwin";

const userData = new UserData(app.userData);
const api = new PlatformApi(session.http);
const signIn = new SignInService(session.http, session.cookies, api);
const externalUrls = new ExternalUrls({
  shell,
  bootLog,
  // `mainWindow` is declared further down and needs `externalUrls` itself. The reference works
  // because it is resolved when an opening fails, not here; a call before that declaration would
  // throw.
  onFailed: (url) => mainWindow.send("browserMissing", url),
});
const keepAwake = new KeepAwake(shell);
const mainWindow = new MainWindow({
  shell,
  page: devServerUrl ? { devServerUrl } : { file: join(entryFolder, "../page/index.html") },
  keepAwake,
  bootLog,
  externalUrls,
});
/**
 * Does nothing until the promise below puts its `resolve` here, which happens at once, during
 * construction. `reportReady` then settles the promise; further calls have no effect.
 */
let onFirstScreen = () => {};
const authCallback = new AuthCallback({
  externalUrls,
  signIn,
  mainWindow,
  bootLog,
  startFile: join(app.userData, "sign-in-started"),
  firstScreen: new Promise((resolve) => {
    onFirstScreen = resolve;
  }),
});
/**
 * Seen from `dist/host`, this is `app/public` in the project's root during development, and
 * `dist/page` otherwise.
 */
const icon = join(entryFolder, isDev ? "../../app/public" : "../page", "favicon-512x512.png");
if (existsSync(icon)) app.setIcon(icon);
registerDeepLinkProtocol(shell);
try {
  if (await app.requestSingleInstanceLock()) start();
  else {
    console.log("Orbiden Manager is running already: its window comes to the front.");
    await app.quit();
  }
} catch (error) {
  reportFailure(`The app can't use its folder ${app.userData}.`, error);
  app.quit();
}

/**
 * Attaches the listeners before `run` first waits, so that a link or signal that arrives while the
 * browser starts is handled.
 */
function start(): void {
  app.on("secondInstance", (argv) => {
    // There may be no window yet, or none any more; the link is handled all the same.
    mainWindow.current?.restore();
    mainWindow.current?.focus();
    openDeepLink(extractDeepLinkUrl(argv));
  });
  app.on("openUrl", openDeepLink);
  app.on("windowAllClosed", () => {
    if (!outlivesWindow) app.quit();
  });
  // With these two listeners Node logs a stray error and carries on, where it would otherwise end
  // the process.
  process.on("uncaughtException", (error) => bootLog(`uncaughtException: ${describeFailure(error)}`));
  process.on("unhandledRejection", (reason) => bootLog(`unhandledRejection: ${describeFailure(reason)}`));
  process.on("SIGINT", () => app.quit());
  process.on("SIGTERM", () => app.quit());
  run().catch((error) => bootLog(`app.whenReady rejected: ${describeFailure(error)}`));
}

async function run(): Promise<void> {
  await app.whenReady();
  bootLog(`app.whenReady arch=${process.arch} execPath=${process.execPath}`);
  const assetsDir = join(entryFolder, "../page/zintara"); // the build puts them there for development too
  registerRendererAssetProtocols(session, { userData, assetsDir, bootLog });
  const policy = { "Content-Security-Policy": contentSecurityPolicy(isDev) };
  // Other responses, such as those of remote sites, keep their headers as they are.
  session.onResponseHeaders((url) => (/^(?:file:\/\/|http:\/\/localhost)/.test(url) ? policy : {}));
  session.setPermissionHandler(isPermissionGranted);
  // Not awaited: the window opens meanwhile, and `createWindow` makes the page's calls wait for
  // this promise.
  const handlers = registerIpcHandlers();
  createWindow(handlers);
  app.on("activate", () => {
    if (outlivesWindow && mainWindow.current === null) createWindow(handlers);
  });
  openDeepLink(extractDeepLinkUrl(process.argv));
  bootLog("createWindow returned");
}

async function registerIpcHandlers(): Promise<object> {
  // Both run while the browser starts: a process's first request is slow, and the page's first screen waits for
  // one.
  const [{ ProjectFiles }, { recoverDownloads }] = await Promise.all([
    import("./services/files"),
    import("./services/recoverDownloads"),
  ]);
  api.probeReachable();
  const files = new ProjectFiles(session.http, userData);
  const registry = new DownloadedRegistry(userData);
  // The handlers exist only after the recovery, so the page can't read or change the registry
  // during it. A failure is logged and the app goes on.
  await recoverDownloads(registry, files).catch((error) =>
    bootLog(`recoverDownloads failed: ${describeFailure(error)}`),
  );
  const handlers = bridgeHandlers({
    mainWindow,
    keepAwake,
    signIn,
    authCallback,
    api,
    files,
    registry,
    knownUsers: new KnownUsersFile(join(app.userData, "users.json")),
    externalUrls,
  });
  return { ...handlers, startUp: { firstScreen: reportReady } };
}

/**
 * A page that is faster than the handlers has its calls held back until they are ready. If loading
 * them fails, each call rejects with that error.
 */
function createWindow(handlers: Promise<object>): void {
  const onCall = async (group: string, method: string, args: readonly unknown[]) =>
    dispatchCall(await handlers, group, method, args);
  mainWindow.create(onCall).catch((error) => reportFailure("The app page could not be shown.", error));
}

/**
 * Sets the exit status but doesn't end the process; where that is wanted, the caller quits.
 */
function reportFailure(summary: string, error: unknown): void {
  console.error(`${summary} ${(error as Error).message}`);
  process.exitCode = 1;
}

function openDeepLink(url: string | undefined): void {
  if (url) authCallback.handleAuthCallback(url);
}

function reportReady(): void {
  onFirstScreen();
  // A missing or non-numeric variable gives NaN or 0 and falls back to the start of this process.
  // Started at 1,000 and ready at 1,850, it prints `ready 850`.
  const startedAt = Number(process.env.ORBIDEN_STARTED_AT) || performance.timeOrigin;
  console.log(`ready ${Math.round(Date.now() - startedAt)}`);
}
