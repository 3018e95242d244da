import { join, resolve } from "node:path";
import { parseArgs } from "node:util";
import { startPlatform } from "./server";

const { values } = parseArgs({
  options: { port: { type: "string", default: "0" }, data: { type: "string", default: ".cache/platform" } },
});

const dataFolder = resolve(values.data);

try {
  const pageFolder = join(import.meta.dirname, "../page");
  const { url } = await startPlatform({ port: Number(values.port), dataFolder, pageFolder });
  console.log(`listening ${url}`);
} catch (error) {
  console.error(
    `The sample platform can't start with its data in ${dataFolder}: ${(error as Error).message}`,
  );
  process.exit(1);
}

// When started as a child process, it exits with its parent.
process.once("disconnect", () => process.exit());
