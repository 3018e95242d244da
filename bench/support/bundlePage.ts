import { build, type Rolldown } from "vite";

/** A file of `pages/` as one script, which leaves its exports in the global of that name. */
export async function bundlePage(name: string): Promise<string> {
  const [{ output }] = (await build({
    configFile: false,
    logLevel: "error",
    define: { global: "globalThis" },
    build: { write: false, minify: false, lib: { entry: `bench/pages/${name}.ts`, formats: ["iife"], name } },
  })) as Rolldown.RolldownOutput[];
  return output[0].code;
}
