import { fork } from "node:child_process";
import { join } from "node:path";
import { pathToFileURL } from "node:url";
import { build } from "./build.mjs";
import { installPackages, provideChromium, root } from "./setup.mjs";

/**
 * Starts the app as a user would, with the sample platform beside it. This script is also what the desktop runs
 * for the app's own links, so it must start the host in its own process: the host registers the command line
 * that it was started with.
 */
process.env.ORBIDEN_STARTED_AT ??= String(Date.now());
installPackages();
process.env.CHROMIUM_PATH = provideChromium();
await build();

/** The sample platform ends with this process, however that ends: the channel between them closes. */
function startPlatform() {
  const platform = fork(join(root, "dist/localPlatform/main.js"), ["--data", join(root, ".cache/platform")], {
    silent: true,
  });
  platform.stderr?.pipe(process.stderr);
  return new Promise((resolve, reject) => {
    platform.once("close", reject);
    platform.stdout?.on("data", (chunk) => {
      const url = /listening (\S+)/.exec(chunk)?.[1];
      if (url) resolve(url);
    });
  });
}

const platformUrl = process.env.LOCAL_PLATFORM || (await startPlatform().catch(() => process.exit(1))); // it has said why
process.env.LOCAL_PLATFORM = platformUrl;

await import(pathToFileURL(join(root, "dist/host/main.js")).href); // doesn't return when the app runs already

const hasDisplay = process.platform !== "linux" || process.env.DISPLAY || process.env.WAYLAND_DISPLAY;
if (!hasDisplay) console.log("No display here: the window runs unseen.");
const pageUrl = process.env.DEV_SERVER_URL ?? `${platformUrl.replace("127.0.0.1", "localhost")}/`;
console.log(`The same page opens in any browser at ${pageUrl}`);
