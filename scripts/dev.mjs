import { join } from "node:path";
import { installPackages, root } from "./setup.mjs";

/** Starts the app with its page on a development server, which applies edits of the page and the engine as they are saved. */
installPackages();
process.chdir(root);
const { createServer } = await import("vite");
const server = await createServer({ configFile: join(root, "vite.config.ts"), logLevel: "warn" });
await server.listen();
process.env.DEV_SERVER_URL = server.resolvedUrls?.local[0];
console.log(`The page comes from ${process.env.DEV_SERVER_URL}; restart after changing the host.`);
await import("./start.mjs");
