import { build, type Rolldown } from "vite";

/** A file of `pages/` and its workers as one script, which leaves its exports in the global of that name. */
export async function bundlePage(name: string): Promise<string> {
  const [{ output }] = (await build({
    configFile: false,
    logLevel: "error",
    define: { global: "globalThis", "import.meta.url": "location.href" },
    build: { write: false, minify: false, lib: { entry: `bench/pages/${name}.ts`, formats: ["iife"], name } },
  })) as Rolldown.RolldownOutput[];
  const [{ code }, ...workers] = output;
  return workers.reduce((script, worker) => {
    const source = JSON.stringify("source" in worker ? String(worker.source) : worker.code);
    const url = `URL.createObjectURL(new Blob([${source}], { type: "text/javascript" }))`;
    return script.replaceAll(JSON.stringify(`/${worker.fileName}`), () => url);
  }, code);
}
