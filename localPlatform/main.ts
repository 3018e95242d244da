import { join, resolve } from "node:path";
import { parseArgs } from "node:util";
import { startPlatform } from "./server";

const { values } = parseArgs({
  options: { port: { type: "string", default: "0" }, data: { type: "string", default: ".cache/platform" } },
});

const { url } = await startPlatform({
  port: Number(values.port),
  dataFolder: resolve(values.data),
  pageFolder: join(import.meta.dirname, "../page"),
});
console.log(`listening ${url}`);

// Started as somebody's child, it ends with them.
process.once("disconnect", () => process.exit());
