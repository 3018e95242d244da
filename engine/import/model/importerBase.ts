import { errorMessage } from "../../../shared/errorMessage";
import { ErrorImport } from "../../core/errors";
import type { FileData, NamedBlob } from "../../core/files/files";
import { SceneBudget } from "../../core/limits/sceneBudget";
import { Matrix4 } from "../../core/math";
import { html } from "../../core/page/html";
import { Signal } from "../../core/signal";
import { getOrAdd } from "../../core/values/getOrAdd";
import type { QeltTexture } from "../../textures/qeltTexture";
import { ImageTexture } from "../../textures/still/imageTexture";
import type { ImportResult } from "../importResult";
import { type ImportData, nameImportRoot } from "./importData";
import { type ImportProgress, readImportFile } from "./importFiles";
import { createBGObjects } from "./importSceneBuilder";
import { SideFiles } from "./sideFiles";

export const NO_FACES = "No face found. The file may be corrupted.";

/** The models of an archive share its files. */
const sideFiles = new WeakMap<readonly NamedBlob[], SideFiles>();

const listNames = (names: Iterable<string>) =>
  Array.from(names, (name) => html`${name}`)
    .filter(Boolean)
    .join(" <br />");

/** What the parts of an importer share while they read one file. */
export class ImportContext {
  readonly warnings = new Set<string>();
  /** References to files that weren't imported along with the model. */
  readonly missingFiles = new Set<string>();
  /** Images of types that browsers don't know. */
  readonly unreadableImages = new Set<string>();
  private readonly pending: Promise<unknown>[] = [];
  private readonly pixels = new SceneBudget("pixels");

  constructor(
    readonly allFiles: readonly NamedBlob[],
    /** Of the model, among the files. */
    readonly path: string,
    readonly progress?: ImportProgress,
  ) {}

  /** Finds a file that the model refers to, or the side file with the path `from`. */
  findFile(reference: string, from = this.path): NamedBlob | null {
    const files = getOrAdd(sideFiles, this.allFiles, () => new SideFiles(this.allFiles));
    return files.findFileCandidate(reference, from);
  }

  createTexture(...source: ConstructorParameters<typeof ImageTexture>): ImageTexture {
    const texture = new ImageTexture(...source);
    texture.joinBudget(this.pixels); // until it joins a scene
    return texture;
  }

  /** Image tasks, which run while the geometry is read. A broken image doesn't fail the import. */
  addImageWork(work: Promise<unknown>): void {
    this.pending.push(work.catch((error) => this.warnings.add(html`An image can't be read: ${error}`)));
  }

  /** Calls back once the texture has loaded, if it has any transparency. */
  ifTransparent(texture: QeltTexture, callback: () => void): void {
    this.addImageWork(texture.load().then(() => texture.hasWhiteAlpha() || callback()));
  }

  /** Waits until the materials are complete, and reports the warnings. */
  async finish(): Promise<void> {
    await Promise.all(this.pending);
    for (const warning of this.warnings) this.progress?.(warning, true);
    this.reportMissingFiles();
    this.reportUnreadableImages();
  }

  reportMissingFiles(): void {
    const missing = listNames(this.missingFiles);
    if (missing) this.progress?.(`Importer could not find following files:<br />${missing}`, true, true);
  }

  private reportUnreadableImages(): void {
    const images = listNames(this.unreadableImages);
    if (images) this.progress?.(`Importer can't read following images:<br />${images}`, true, false, true);
  }
}

/** Reads one model file. A subclass parses its format into import data. */
export abstract class ImporterBase {
  /** Emits how much is parsed, from 0 to 1; not every format does. */
  readonly sigProgress = new Signal<number>();
  protected readonly bakeRootOrientation: boolean = false;

  /** Rejects with an `ErrorImport`. */
  async importFile(
    allFiles: readonly NamedBlob[],
    { file, name, extension }: FileData,
    progress?: ImportProgress,
    removeEmptyGroups = true,
  ): Promise<ImportResult> {
    try {
      const bytes = await readImportFile(file, name, progress);
      if (this.checkForSize && !this.checkForSize(bytes).numberOfTriangles) throw new ErrorImport(NO_FACES);
      const context = new ImportContext(allFiles, `${name}.${extension}`, progress);
      const data = await this.parseToBG(bytes, context);
      await context.finish();
      const { bakeRootOrientation } = this;
      return createBGObjects(nameImportRoot(data, name), { bakeRootOrientation, removeEmptyGroups });
    } catch (cause) {
      throw toImportError(cause, `${name}.${extension}`);
    }
  }

  getConversionScaleToMillimeters(): Matrix4 {
    return new Matrix4();
  }

  /** For formats without a signature, whose files can only be recognised by their faces. */
  protected checkForSize?(bytes: ArrayBuffer): { numberOfTriangles: number };

  /** The bytes are the importer's own. */
  protected abstract parseToBG(bytes: ArrayBuffer, context: ImportContext): ImportData | Promise<ImportData>;
}

/** The language's own errors come from data that isn't what the format promises, and mean nothing to a user. */
export function toImportError(cause: unknown, fileName: string): ErrorImport {
  if (cause instanceof ErrorImport) return cause;
  const isMalformed =
    cause instanceof TypeError || cause instanceof RangeError || cause instanceof SyntaxError;
  const message = errorMessage(cause);
  return new ErrorImport(isMalformed ? html`The file ${fileName} is corrupted.` : message, {
    cause,
  });
}

/** The unit that a comment such as "units=mm" names, or the empty string. */
export function getUnitsFromString(text: string): string {
  const word = text.includes("units") ? "units" : "unit";
  const start = text.indexOf(word);
  return (start >= 0 && /^[=:-](mm|cm|m|in|ft|yd)/.exec(text.slice(start + word.length))?.[1]) || "";
}
