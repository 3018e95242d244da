import { mkdirSync } from "node:fs";
import { join, resolve } from "node:path";
import { isBareIdentifier } from "../../shared/bareIdentifier";
import type { ProjectFileExtension } from "./constants";

/** Where the app keeps the user's files. */
export class UserData {
  private readonly root: string;

  constructor(root: string) {
    this.root = resolve(root);
  }

  /** The folder of the stored archives; created if missing. */
  getProjectDir(): string {
    const folder = join(this.root, "projects");
    mkdirSync(folder, { recursive: true });
    return folder;
  }

  projectFilePath(uuid: string, ext: ProjectFileExtension): string {
    if (!isBareIdentifier(uuid)) throw new Error("Refusing a project id that is not a bare identifier");
    return join(this.getProjectDir(), uuid + ext);
  }

  /** The file of the downloaded-projects registry. */
  dbPath(): string {
    return join(this.root, "projects.json");
  }
}
