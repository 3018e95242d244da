/** Plain Node has no page to load the vendor files into, but it has the packages that they come from. */
export async function requirePackage<Library>(name: string): Promise<Library> {
  const nodeModule = "node:module"; // in a variable, which keeps it out of the page's bundle
  const { createRequire } = await import(/* @vite-ignore */ nodeModule);
  return createRequire(import.meta.url)(name);
}
