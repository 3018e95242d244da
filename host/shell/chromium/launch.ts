import { type ChildProcess, spawn } from "node:child_process";
import { mkdirSync, readFileSync, readlinkSync, unlinkSync, writeFileSync } from "node:fs";
import { hostname } from "node:os";
import { join } from "node:path";
import type { Readable, Writable } from "node:stream";
import { isRecord, type Json } from "../../../shared/qelt3/ids";
import { DevtoolsPipe } from "./devtoolsPipe";
import { PAGE_HOST, PAGE_ORIGIN } from "./pageUrls";
import { windowTheme } from "./windowTheme";

export interface LaunchOptions {
  readonly program: string;
  /** The browser's profile folder. */
  readonly profile: string;
  readonly pageServerPort: number;
  readonly url: string;
  readonly width: number;
  readonly height: number;
  readonly backgroundColor: string;
  readonly headless: boolean;
  readonly testPort?: string;
  /** Further switches, without their dashes. */
  readonly switches: readonly string[];
}

export interface Browser {
  readonly pipe: DevtoolsPipe;
  readonly exited: Promise<BrowserExit>;
  kill(): void;
}

export interface BrowserExit {
  readonly reason: string;
  readonly code: number;
}

/** Switches that turn off browser prompts and background services. */
const QUIET = [
  "--no-first-run",
  "--no-default-browser-check",
  "--hide-crash-restore-bubble",
  "--disable-background-networking",
  "--disable-component-update",
  "--disable-default-apps",
  "--disable-domain-reliability",
  "--disable-sync",
  "--password-store=basic", // the profile holds no password, so the system's keyring need not be opened
  "--disable-features=Translate,MediaRouter,GlobalMediaControls",
  "--disable-blink-features=WebBluetooth", // it prompts the user, and no permissions policy can disable it
  "--animation-duration-scale=0", // of the browser's own interface, which would show each file that is saved
  "--test-type", // hides the warning bar about unsupported switches
];

const STDERR_TAIL_LENGTH = 1000;

const CONTENT_SETTING = { allow: 1, block: 2 };

const GTK = 1;
const DARK = 2;

const PREFERENCES = {
  // What the window shows until the page has drawn; see also `windowTheme`.
  browser: { theme: { color_scheme2: DARK } },
  extensions: { theme: { system_theme: GTK } },
  credentials_enable_service: false,
  autofill: { profile_enabled: false, credit_card_enabled: false },
  download_bubble: { partial_view_enabled: false },
  profile: {
    password_manager_enabled: false,
    // One export may save several files.
    default_content_setting_values: { automatic_downloads: CONTENT_SETTING.block },
    content_settings: {
      exceptions: { automatic_downloads: { [`${PAGE_ORIGIN}:80,*`]: { setting: CONTENT_SETTING.allow } } },
    },
  },
  translate: { enabled: false },
};

/** Starts the browser with one window that has no browser controls. */
export function launchBrowser(options: LaunchOptions): Browser {
  removeForeignLock(options.profile);
  prepareProfile(options.profile);
  const child = spawn(
    options.program,
    [
      `--app=${options.url}`,
      "--remote-debugging-pipe",
      `--user-data-dir=${options.profile}`,
      // A fixed origin, whichever port is free: the page's storage is keyed by it.
      `--host-resolver-rules=MAP ${PAGE_HOST}:80 127.0.0.1:${options.pageServerPort}`,
      `--window-size=${options.width},${options.height}`,
      "--class=orbiden-manager",
      "--enable-unsafe-swiftshader", // software WebGL where there is no GPU
      "--autoplay-policy=no-user-gesture-required",
      ...QUIET,
      // App mode hides the browser's bubble in full screen, but a headless window can't change its state in it.
      options.headless ? "--headless" : "--force-app-mode",
      ...(options.testPort ? [`--remote-debugging-port=${options.testPort}`] : []),
      ...(process.getuid?.() === 0 ? ["--no-sandbox"] : []), // the sandbox refuses to run for root
      ...options.switches.map((name) => `--${name}`),
    ],
    { env: environment(options), stdio: ["ignore", "ignore", "pipe", "pipe", "pipe"] },
  );
  const [, , , input, output] = child.stdio;
  const pipe = new DevtoolsPipe(input as Writable, output as Readable);
  const exited = exitOf(child);
  exited.then(() => pipe.close());
  return { pipe, exited, kill: () => child.kill() };
}

function environment({ profile, backgroundColor, headless }: LaunchOptions): NodeJS.ProcessEnv {
  if (headless || process.platform !== "linux") return process.env;
  return { ...process.env, ...windowTheme(profile, backgroundColor) };
}

function exitOf(child: ChildProcess): Promise<BrowserExit> {
  let stderrTail = "";
  child.stderr?.on("data", (chunk: Buffer) => {
    stderrTail = (stderrTail + chunk).slice(-STDERR_TAIL_LENGTH);
  });
  return new Promise((resolve) => {
    child.once("error", ({ message }) => resolve({ reason: message, code: -1 }));
    // Not "close": a helper process of the browser may hold on to the pipes for longer.
    child.once("exit", (code, signal) =>
      resolve({
        reason: signal ?? (stderrTail.trim().split("\n").at(-1) || "no reason given"),
        code: code ?? -1,
      }),
    );
  });
}

/**
 * After a crash, the browser's lock names the computer that it ran on. If that had another name, or the folder was
 * copied from it, the browser would refuse to start. Only one host uses the profile, so nobody holds that lock.
 */
function removeForeignLock(profile: string): void {
  const path = join(profile, "SingletonLock");
  try {
    const owner = readlinkSync(path).replace(/-\d+$/, "");
    if (owner !== hostname()) unlinkSync(path);
  } catch {
    // There is no lock.
  }
}

/** Applies the settings that have no switch, keeping those that the browser has added to the file. */
function prepareProfile(profile: string): void {
  const folder = join(profile, "Default");
  const path = join(folder, "Preferences");
  const stored = readPreferences(path);
  const preferences = JSON.stringify(merge(stored, PREFERENCES));
  if (preferences === JSON.stringify(stored)) return;
  mkdirSync(folder, { recursive: true });
  writeFileSync(path, preferences);
}

function readPreferences(path: string): unknown {
  try {
    return JSON.parse(readFileSync(path, "utf8"));
  } catch {
    return {}; // the first start, or a damaged file
  }
}

function merge(base: unknown, changes: Json): Json {
  const merged = isRecord(base) ? { ...base } : {};
  for (const [key, value] of Object.entries(changes)) {
    merged[key] = isRecord(value) ? merge(merged[key], value) : value;
  }
  return merged;
}
