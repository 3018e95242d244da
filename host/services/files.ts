import { randomUUID } from "node:crypto";
import {
  createWriteStream,
  existsSync,
  readdirSync,
  renameSync,
  rmSync,
  statSync,
  truncateSync,
} from "node:fs";
import { readFile, rm } from "node:fs/promises";
import { basename, dirname, extname, isAbsolute, join, relative, resolve } from "node:path";
import { pipeline } from "node:stream/promises";
import { isBareIdentifier } from "../../shared/bareIdentifier";
import type { DownloadedProject } from "../../shared/downloadedProject";
import {
  qelt3ArchiveHasUnboundVariableCustomizers,
  qelt3ArchiveMissingSnapshotCustomizers,
  rejectUnboundCustomizerZip,
} from "../../shared/qelt3/unboundCustomizers";
import type { ByteSource } from "../../shared/qelt3/zipReader";
import { ArchiveFetcher } from "../lib/archiveFetcher";
import { isProjectFileExtension, PROJECT_FILE_EXTENSIONS } from "../lib/constants";
import { withFileSource } from "../lib/fileSource";
import { limitSize } from "../lib/limitSize";
import type { UserData } from "../lib/userData";
import { verifyArchive } from "../lib/verifyArchive";
import type { HttpClient } from "../shell/hostShell";
import { ArchiveMark } from "./archiveMark";

/** The suffix of partial downloads; these files are never served. */
const UNFINISHED = ".part";
const WRITE_AHEAD = 1024 * 1024;

/** The most that the viewer can read at once. */
const MAX_ARCHIVE_BYTES = 2 ** 31 - 1;

/** Downloads project archives and keeps them in the projects folder. */
export class ProjectFiles {
  private readonly arriving = new Set<string>();
  /** The archives of this run, which the page lists a little later. */
  private readonly stored = new Set<string>();
  private cancellation = new AbortController();
  private viewing = new AbortController();
  /** Abort the downloads of a project that is deleted. */
  private readonly deletions = new Map<string, AbortController>();

  constructor(
    private readonly http: HttpClient,
    private readonly userData: UserData,
  ) {}

  /** Stores a project's archive and returns its path. An older archive stays until the new one is verified. */
  async downloadProject(uuid: string, url: string): Promise<string> {
    const path = this.userData.projectFilePath(uuid, ".qelt3");
    const deletion = this.deletions.get(uuid) ?? new AbortController();
    this.deletions.set(uuid, deletion);
    const signal = AbortSignal.any([this.cancellation.signal, deletion.signal]);
    return this.receive({ url, signal, flush: true }, async (unfinished) => {
      // All of this is synchronous, so that no sign-out or deletion comes in between.
      signal.throwIfAborted();
      const mark = new ArchiveMark(path);
      const replacesDeleted = mark.state === "deleted";
      if (!existsSync(path)) mark.set("arrived");
      renameSync(unfinished, path);
      if (replacesDeleted) mark.set("arrived");
      this.stored.add(path);
      return path;
    });
  }

  /** Downloads an archive for viewing, without keeping it. */
  async fetchProjectBuffer(url: string): Promise<Uint8Array<ArrayBuffer>> {
    const signal = AbortSignal.any([this.cancellation.signal, this.viewing.signal]);
    return this.receive({ url, signal, flush: false }, (unfinished) => readFile(unfinished));
  }

  /** Makes the running downloads for viewing reject. */
  cancelProjectBuffer(): void {
    this.viewing.abort();
    this.viewing = new AbortController();
  }

  /** Makes all running downloads reject without storing anything. */
  cancelDownloads(): void {
    this.cancellation.abort();
    this.cancellation = new AbortController();
  }

  /** Downloads an archive to a temporary file, and passes it on once it is verified. */
  private async receive<T>(
    { url, signal, flush }: { readonly url: string; readonly signal: AbortSignal; readonly flush: boolean },
    use: (path: string) => Promise<T>,
  ): Promise<T> {
    const unfinished = join(this.userData.getProjectDir(), randomUUID() + UNFINISHED);
    this.arriving.add(unfinished);
    try {
      const { chunks, origin } = await this.createFetcher(signal).fetchArchive(url);
      const file = createWriteStream(unfinished, { flush, highWaterMark: WRITE_AHEAD });
      await pipeline(limitSize(chunks, MAX_ARCHIVE_BYTES), file);
      if (origin === "received") await withFileSource(unfinished, checkArchive);
      return await use(unfinished);
    } finally {
      await rm(unfinished, { force: true });
      this.arriving.delete(unfinished);
    }
  }

  private createFetcher(signal: AbortSignal = this.cancellation.signal): ArchiveFetcher {
    return new ArchiveFetcher(this.http, signal);
  }

  /**
   * The absolute path of a stored archive, when it is a file inside the projects folder. That folder may have moved
   * since the path was stored: with the user's home, or to another machine.
   */
  resolveDownloadedArchivePath(localFilePath: unknown): string | null {
    if (typeof localFilePath !== "string" || localFilePath.trim() === "") return null;
    const folder = this.userData.getProjectDir();
    let path = resolve(folder, localFilePath.trim());
    const inside = relative(folder, path);
    if (inside.startsWith("..") || isAbsolute(inside)) path = join(folder, basename(path));
    try {
      return statSync(path).isFile() ? path : null;
    } catch {
      return null;
    }
  }

  localDownloadFilePresent(localFilePath: unknown): boolean {
    return this.resolveDownloadedArchivePath(localFilePath) !== null;
  }

  async localArchiveHasUnboundVariableCustomizers(localFilePath: string): Promise<boolean> {
    const path = this.resolveDownloadedArchivePath(localFilePath);
    if (path === null) return false;
    return withFileSource(path, qelt3ArchiveHasUnboundVariableCustomizers).catch(() => false);
  }

  /** Whether the archive lacks customizers that the project now has. */
  async localArchiveMissingSnapshotCustomizers(
    localFilePath: string,
    snapshotUrls: readonly string[],
  ): Promise<boolean> {
    const path = this.resolveDownloadedArchivePath(localFilePath);
    if (path === null || !Array.isArray(snapshotUrls)) return false;
    const snapshot = await this.createFetcher().fetchSharedProjectSnapshot(snapshotUrls);
    if (snapshot === null) return false;
    return withFileSource(path, (archive) => qelt3ArchiveMissingSnapshotCustomizers(archive, snapshot)).catch(
      () => false,
    );
  }

  /** Deletes a project's files; a stored path counts only when it names one of them. */
  async deleteProject(uuid: string, localFilePath?: string): Promise<void> {
    const folder = this.userData.getProjectDir();
    const stored = localFilePath ? resolve(folder, localFilePath) : "";
    const isOwn = dirname(stored) === folder && basename(stored).startsWith(`${uuid}.`);
    const usual = PROJECT_FILE_EXTENSIONS.map((ext) => this.userData.projectFilePath(uuid, ext));
    this.deletions.get(uuid)?.abort();
    this.deletions.delete(uuid);
    for (const path of new Set(isOwn ? [stored, ...usual] : usual)) await rm(path, { force: true });
  }

  async readLocalProjectBase64ByViewerUrl(viewerUrl: string): Promise<string> {
    const fileName = requestedFileName(viewerUrl);
    const safeName = basename(fileName);
    if (safeName === "" || safeName !== fileName || safeName.includes("..")) {
      throw new Error("Unsafe local viewer filename");
    }
    const extension = extname(safeName).toLowerCase();
    if (!isProjectFileExtension(extension)) {
      throw new Error(`Unsupported local viewer extension: ${extension || "(none)"}`);
    }
    try {
      return await readFile(join(this.userData.getProjectDir(), safeName), "base64");
    } catch (error) {
      if ((error as NodeJS.ErrnoException).code !== "ENOENT") throw error;
      throw new Error(`Local project file missing: ${safeName}`);
    }
  }

  /** The archives in the projects folder that may be listed. */
  storedArchives(): { readonly uuid: string; readonly localFilePath: string; readonly storedAt: Date }[] {
    const folder = this.userData.getProjectDir();
    return readdirSync(folder).flatMap((name) => {
      const uuid = basename(name, ".qelt3");
      const localFilePath = join(folder, name);
      if (uuid === name || !isBareIdentifier(uuid) || new ArchiveMark(localFilePath).state) return [];
      if (!this.localDownloadFilePresent(localFilePath)) return [];
      return [{ uuid, localFilePath, storedAt: statSync(localFilePath).mtime }];
    });
  }

  removeAllProjectFilesInDirectory(): void {
    this.removeFiles((path) => !ArchiveMark.at(path));
    this.removeMarks(({ archive }) => !existsSync(archive)); // one that could not be deleted keeps its mark
  }

  /** Deletes the partial downloads of a killed process. */
  removeUnfinishedDownloads(): void {
    this.removeFiles((path) => path.endsWith(UNFINISHED));
  }

  /**
   * Deletes the archives that could not be deleted in an earlier run and, if the list can be read, those that the run had
   * no time to list.
   */
  removeUnlistedArchives(list: readonly DownloadedProject[] | null): void {
    const listed = new Set(list?.map(({ uuid }) => `${uuid}.qelt3`));
    const isListed = ({ archive, state }: ArchiveMark) =>
      state !== "deleted" && (list === null || listed.has(basename(archive)));
    this.removeFiles((path) => {
      const mark = new ArchiveMark(path);
      return mark.state !== null && !isListed(mark) && !this.stored.has(path);
    });
    this.removeMarks((mark) => isListed(mark) || !existsSync(mark.archive));
  }

  private removeMarks(isWanted: (mark: ArchiveMark) => boolean): void {
    this.removeFiles((path) => {
      const mark = ArchiveMark.at(path);
      return mark !== null && isWanted(mark);
    });
  }

  /** Deletes files of the projects folder, except running downloads. */
  private removeFiles(isWanted: (path: string) => boolean): void {
    const folder = this.userData.getProjectDir();
    for (const entry of readdirSync(folder, { withFileTypes: true })) {
      const path = join(folder, entry.name);
      if (!entry.isFile() || !isWanted(path) || this.arriving.has(path)) continue;
      try {
        rmSync(path);
      } catch {
        disown(path); // and continue with the other files
      }
    }
  }
}

/** Makes sure that a file that can't be deleted now is never listed again: the next user must not see it. */
function disown(path: string): void {
  for (const attempt of [() => new ArchiveMark(path).set("deleted"), () => truncateSync(path)]) {
    try {
      attempt();
    } catch {
      // The folder is read-only, or another program holds the file.
    }
  }
}

async function checkArchive(archive: ByteSource): Promise<void> {
  await verifyArchive(archive);
  await rejectUnboundCustomizerZip(archive);
}

/** The file name in a viewer URL: its host and path, without the "projects/" prefix. */
function requestedFileName(viewerUrl: string): string {
  try {
    const { protocol, host, pathname } = new URL(viewerUrl);
    if (protocol !== "local-qelt3:") throw new Error(`Unsupported protocol: ${protocol}`);
    return (host + pathname).replace(/^\/+/, "").replace(/^projects\/+/, "");
  } catch (error) {
    throw new Error(`Invalid local viewer URL: ${(error as Error).message}`);
  }
}
