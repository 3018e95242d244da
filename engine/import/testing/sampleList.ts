/*
 * Turns the Markdown tables of the sample list into typed rows and loads the files they name.
 * Without sample files the text is empty, and so is the list.
 */
import { Box3, Vector3 } from "../../core/math";
import { hasSampleFiles, readSampleFile } from "../../core/testing/sampleFiles";

/** A row of the samples' own list, with the figures of an independent reader. */
export interface Sample {
  readonly path: string;
  readonly companions: readonly string[];
  readonly triangles: number;
  /** In the file's units and axes. */
  readonly box: Box3;
  readonly notes: string;
}

export async function listSamples(folders: readonly string[]): Promise<Sample[]> {
  const text = hasSampleFiles ? await (await readSampleFile("SOURCES.md")).text() : "";
  return text.split(/^## /m).flatMap((section) => {
    const folder = section.slice(0, section.indexOf("/"));
    // The backtick tells data rows from the table's heading and divider.
    const rows = folders.includes(folder) ? section.split("\n").filter((line) => line.startsWith("| `")) : [];
    return rows.map((row) => {
      // The row begins with "|", so the first piece is empty and is skipped. In the names cell,
      // the first name is the main file.
      const [, names, , , , , triangles, box, notes] = row.split("|");
      const [name, ...companions] = Array.from(names.matchAll(/`(.*?)`/g), ([, match]) => match);
      const [min, max] = Array.from(box.matchAll(/\((.*?)\)/g), ([, xyz]) =>
        new Vector3().fromArray(xyz.split(",").map(Number)),
      );
      // Companions lie beside the main file: for "gltf/chair/a.gltf", "a.bin" becomes
      // "gltf/chair/a.bin".
      const path = `${folder}/${name}`;
      return {
        path,
        companions: companions.map((companion) => path.replace(/[^/]*$/, companion)),
        triangles: Number(triangles),
        box: new Box3(min, max),
        notes,
      };
    });
  });
}

/**
 * Keeps the main file first, followed by its companions in their listed order.
 */
export function readSample({ path, companions }: Sample): Promise<File[]> {
  return Promise.all([path, ...companions].map(readSampleFile));
}
