import { SerializationError } from "../../core/files/serializationError";

/** Real meshes shrink to a twentieth at best; DEFLATE allows a thousandth. */
const MAX_RATIO = 256;
/** Room for morph targets, which are mostly zeros and do shrink that far. */
const ALLOWANCE = 128 * 2 ** 20;

/**
 * The memory that the geometries of one file may take unpacked. It is one sum for all of them: a limit for each stream
 * would let a file of many small bombs through.
 */
export class GeometryBudget {
  private remaining: number;

  constructor(private readonly fileSize: number) {
    this.remaining = ALLOWANCE + MAX_RATIO * fileSize;
  }

  /** Throws, and takes nothing, when less is left. */
  take(bytes: number): void {
    if (bytes > this.remaining) {
      throw new SerializationError(
        `Geometry stream is too large unpacked: ${bytes} bytes from a file of ${this.fileSize}.`,
      );
    }
    this.remaining -= bytes;
  }

  /** For what was taken, but not used. */
  giveBack(bytes: number): void {
    this.remaining += bytes;
  }
}
