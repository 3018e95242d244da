import { readFileSync, renameSync, rmSync } from "node:fs";
import { isBareIdentifier } from "../../shared/bareIdentifier";
import type { DownloadedProject } from "../../shared/downloadedProject";
import { mergeDownloadedProject } from "../../shared/mergeDownloadedProject";
import { isRecord } from "../../shared/qelt3/ids";
import { replaceFileSync } from "../lib/replaceFile";
import type { UserData } from "../lib/userData";

function isRegistry(stored: unknown): stored is DownloadedProject[] {
  return Array.isArray(stored) && stored.every(isRecord);
}

/** The list of projects kept for offline use, one file that is read and written whole. */
export class DownloadedRegistry {
  constructor(private readonly userData: UserData) {}

  /** The stored entries; null if they can't be read. */
  read(): DownloadedProject[] | null {
    try {
      return this.readDb();
    } catch {
      return null;
    }
  }

  getAll(): DownloadedProject[] {
    return this.read() ?? [];
  }

  /** Replaces the project's entry, or appends it. */
  upsert(project: DownloadedProject): void {
    if (!isBareIdentifier(project?.uuid)) {
      throw new Error("Refusing a project id that is not a bare identifier");
    }
    this.change((projects) => mergeDownloadedProject(projects, project));
  }

  remove(uuid: string): void {
    this.change((projects) => projects.filter((project) => project.uuid !== uuid));
  }

  clearAll(): void {
    try {
      this.replaceAll([]);
    } catch {
      rmSync(this.userData.dbPath(), { force: true }); // a full disk has no room for an empty list, either
    }
  }

  replaceAll(projects: readonly DownloadedProject[]): void {
    replaceFileSync(this.userData.dbPath(), JSON.stringify(projects, null, 2));
  }

  /** Unlike `getAll`, a change must not treat an unreadable list as empty. */
  private change(update: (projects: DownloadedProject[]) => DownloadedProject[]): void {
    const projects = this.readDb();
    if (projects === null) this.backUpDamagedFile();
    this.replaceAll(update(projects ?? []));
  }

  /** Null if the file doesn't hold an array of objects. */
  private readDb(): DownloadedProject[] | null {
    let text: string;
    try {
      text = readFileSync(this.userData.dbPath(), "utf8");
    } catch (error) {
      if ((error as NodeJS.ErrnoException).code === "ENOENT") return [];
      throw error;
    }
    try {
      const stored: unknown = JSON.parse(text);
      return isRegistry(stored) ? stored : null;
    } catch {
      return null;
    }
  }

  private backUpDamagedFile(): void {
    const path = this.userData.dbPath();
    const kept = `${path}.damaged-${Date.now()}`;
    renameSync(path, kept);
    console.warn(`[downloads] the list of downloaded projects was damaged; it is kept as ${kept}`);
  }
}
