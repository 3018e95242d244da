const folder: string = import.meta.env.SAMPLE_FILES ?? "";

/** Whether `SAMPLE_FILES` names the folder of 3D files made by others. Tests that need them are skipped otherwise. */
export const hasSampleFiles = folder !== "";

/** Reads a sample by its path in that folder, in Node or in a browser. */
export async function readSampleFile(path: string): Promise<File> {
  const name = path.slice(path.lastIndexOf("/") + 1);
  if (typeof document === "undefined") {
    const { readFile } = process.getBuiltinModule("node:fs/promises");
    return new File([await readFile(`${folder}/${path}`)], name);
  }
  const response = await fetch(`/sample-files/${path}`);
  if (!response.ok) throw new Error(`There is no sample file ${path}`);
  return new File([await response.arrayBuffer()], name);
}
