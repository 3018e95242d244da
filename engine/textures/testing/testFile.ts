/** A file of `files/`, as a user would choose it. */
export async function readTestFile(name: string, type = ""): Promise<File> {
  const response = await fetch(new URL(`./files/${name}`, import.meta.url));
  return new File([await response.arrayBuffer()], name, { type });
}
