/*
 * Checks which file URLs a wrapped factory receives: from the vendor folder by default, otherwise
 * from the caller's options.
 */
import { expect, it } from "vitest";
import { AppContext } from "../settings/appContext";
import { type ModuleOptions, withVendorFiles } from "./moduleFactory";

/**
 * Stands in for a module's factory and returns what `locateFile` answers for a binary and a worker
 * script.
 */
const locate = (options?: ModuleOptions) =>
  ["a.wasm", "a.worker.js"].map((name) => options?.locateFile?.(name));

it.each<[ModuleOptions | undefined, string[]]>([
  [undefined, ["/assets/vendor/a.wasm", "/assets/vendor/a.js"]],
  [{ scriptDirectory: "/here/", mainScriptUrlOrBlob: "blob:1" }, ["/here/a.wasm", "blob:1"]],
  [{ locateFile: () => "mine" }, ["mine", "mine"]],
])("finds the files of a module that is started with %o", (options, urls) => {
  new AppContext({ origin: "", assetsPath: "/assets" });
  expect(withVendorFiles(locate, "a.js")(options)).toEqual(urls);
});
