import { pathToFileURL } from "node:url";

/**
 * Runs the bundled benchmark that the argument names.
 * @type {{ run(report: (measure: string, value: string) => void): Promise<void> }}
 */
const { run } = await import(pathToFileURL(process.argv[2]).href);
await run((measure, value) => console.log(`${measure}: ${value}`));
process.exit(0);
