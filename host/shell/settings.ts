import { homedir } from "node:os";
import { join } from "node:path";

/** What the shell learns from its environment. */
export interface ShellSettings {
  /** The folder of everything that the app keeps for the user. */
  readonly userData: string;
  /** The program that shows the page. */
  readonly chromium: string;
  readonly headless: boolean;
  /** A port for tools that drive the page from outside. */
  readonly testPort?: string;
  /** A file that notes web addresses in place of the user's browser. */
  readonly openLog?: string;
  /** The address that answers for the whole platform domain. */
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
