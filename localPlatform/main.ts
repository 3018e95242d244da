import { join, resolve } from "node:path";
import { parseArgs } from "node:util";
import { startPlatform } from "./server";

const { values } = parseArgs({
  options: { port: { type: "string" }, data: { type: "string", default: ".cache/platform" } },
});

/** Links that somebody has copied work again after a restart, unless another program has taken the port. */
const USUAL_PORT = 28460;

const dataFolder = resolve(values.data);
const pageFolder = join(import.meta.dirname, "../page");
const start = (port: number) => startPlatform({ port, dataFolder, pageFolder });

try {
  const { url } = await (values.port ? start(Number(values.port)) : start(USUAL_PORT).catch(() => start(0)));
  console.log(`listening ${url}`);
} catch (error) {
  console.error(
    `The sample platform can't start with its data in ${dataFolder}: ${(error as Error).message}`,
  );
  process.exit(1);
}

// When started as a child process, it exits with its parent.
process.once("disconnect", () => process.exit());
