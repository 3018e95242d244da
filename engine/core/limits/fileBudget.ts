/**
 * The most that one file may cost. Files come from strangers, and a few bytes can ask for hours or gigabytes: by sizes
 * that they declare, and by parts that refer to parts. Real files stay far below.
 */
export const FILE_LIMITS = {
  /** Parts of a drawing or a vector animation, with every copy that references make. Each costs a DOM node or more. */
  elements: 50_000,
  /** Of a decoded image. They take 4 bytes each, and a copy or two. */
  pixels: 16384 * 8192,
  /** They take 16 bytes each, and four times as long to scale and filter. */
  "HDR pixels": 8192 * 4096,
  /** Points that curves, outlines and letters are divided into. */
  points: 10_000_000,
  /** That a scene shows, with all clones. Each keeps a matrix and more. */
  meshes: 500_000,
  /** That a scene keeps, at up to 170 bytes each. No frame draws more. */
  triangles: 30_000_000,
  /** Of the sounds that play at once, in two channels. Half an hour takes 700 MB. */
  samples: 2 * 1800 * 48_000,
  /** Of JSON, where a list or an object takes as long to parse as some numbers. */
  values: 30_000_000,
  /** Of parts within parts. Trees are walked recursively, so the call stack limits their depth. */
  levels: 500,
} as const;

export type FileResource = keyof typeof FILE_LIMITS;

/** Counts what one file uses. Readers ask before they allocate, copy or descend. */
export class FileBudget {
  private readonly spent = new Map<FileResource, number>();

  /** The subject begins the error message, as in `The drawing "Logo"`. */
  constructor(private readonly subject: string) {}

  /** Adds to what the file has used so far. Throws when that is more than it may. */
  spend(resource: FileResource, amount = 1): void {
    const total = (this.spent.get(resource) ?? 0) + amount;
    this.check(resource, total);
    this.spent.set(resource, total);
  }

  /** Throws when the amount alone is too much. */
  check(resource: FileResource, amount: number): void {
    const limit = FILE_LIMITS[resource];
    if (amount <= limit) return;
    throw new Error(
      `${this.subject} has more than ${limit.toLocaleString("en")} ${resource}. Make it smaller or simpler, and try again.`,
    );
  }
}
