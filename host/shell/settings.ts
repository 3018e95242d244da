import { homedir } from "node:os";
import { join } from "node:path";

/** The shell's settings, read from environment variables. */
export interface ShellSettings {
  /** The app's user-data folder. */
  readonly userData: string;
  /** The browser's executable. */
  readonly chromium: string;
  readonly headless: boolean;
  /** A debugging port for test drivers. */
  readonly testPort?: string;
  /** A file to which URLs are logged instead of being opened in the system browser. */
  readonly openLog?: string;
  /** The URL of the server that replaces the whole platform domain. */
  readonly localPlatform?: string;
}

const APP_FOLDER = "orbiden-manager";

export function readSettings(env: NodeJS.ProcessEnv, platform: NodeJS.Platform): ShellSettings {
  const hasDisplay = platform !== "linux" || Boolean(env.DISPLAY || env.WAYLAND_DISPLAY);
  return {
    userData: join(configFolder(env, platform), APP_FOLDER),
    chromium: env.CHROMIUM_PATH || "chromium",
    headless: env.ORBIDEN_HEADLESS === "1" || !hasDisplay,
    testPort: env.ORBIDEN_TEST_PORT,
    openLog: env.ORBIDEN_OPEN_LOG,
    localPlatform: env.LOCAL_PLATFORM,
  };
}

function configFolder(env: NodeJS.ProcessEnv, platform: NodeJS.Platform): string {
  if (platform === "darwin") return join(homedir(), "Library", "Application Support");
  if (platform === "win32") return env.APPDATA || join(homedir(), "AppData", "Roaming");
  return env.XDG_CONFIG_HOME || join(homedir(), ".config");
}
