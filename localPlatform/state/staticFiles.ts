import {
  existsSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
  statSync,
  writeFileSync,
} from "node:fs";
import { dirname, join } from "node:path";

const DOMAINS = ["viewer", "ar", "user"];

/** Disks take 255, and a file is written under a longer name first. */
const MAX_NAME_BYTES = 240;

const isSafeName = (name: string) => !/^\.+$|[\\:\0]/.test(name) && Buffer.byteLength(name) <= MAX_NAME_BYTES;

/** A path that would leave its storage area. The server treats it like any malformed URL. */
class UnsafePathError extends URIError {}

/** The files of the static-files service, in one folder for each storage area. */
export class StaticFiles {
  private readonly folder: string;

  constructor(dataFolder: string) {
    this.folder = join(dataFolder, "static");
  }

  read(domain: string, path: string): Buffer | null {
    return this.isFile(domain, path) ? readFileSync(this.locate(domain, path)) : null;
  }

  isFile(domain: string, path: string): boolean {
    const file = this.locate(domain, path);
    return existsSync(file) && statSync(file).isFile();
  }

  /** Writes nothing unless all names are safe. Each file appears whole. */
  write(
    domain: string,
    folder: string,
    files: Readonly<Record<string, Uint8Array>>,
    resetFolder = false,
  ): void {
    const targets = Object.entries(files).map(([name, bytes]) => {
      if (!/^[^/]/.test(name)) throw new UnsafePathError(name);
      return [this.locate(domain, `${folder}/${name}`), bytes] as const;
    });
    if (resetFolder) this.remove(domain, folder);
    for (const [file, bytes] of targets) {
      mkdirSync(dirname(file), { recursive: true });
      writeFileSync(`${file}.part`, bytes);
      renameSync(`${file}.part`, file);
    }
  }

  /** All files below a folder, by their paths from it. */
  list(domain: string, path: string): { readonly name: string; readonly size: number }[] {
    const folder = this.locate(domain, path);
    if (!existsSync(folder) || this.isFile(domain, path)) return [];
    return readdirSync(folder, { recursive: true, encoding: "utf8" }).flatMap((name) => {
      const stats = statSync(join(folder, name));
      return stats.isFile() ? [{ name: name.replaceAll("\\", "/"), size: stats.size }] : [];
    });
  }

  remove(domain: string, path: string): void {
    if (!/[^/]/.test(path)) throw new UnsafePathError(path);
    rmSync(this.locate(domain, path), { recursive: true, force: true });
  }

  reset(): void {
    rmSync(this.folder, { recursive: true, force: true });
  }

  private locate(domain: string, path: string): string {
    const segments = path.split("/").filter(Boolean);
    if (!DOMAINS.includes(domain) || !segments.every(isSafeName)) throw new UnsafePathError(path);
    return join(this.folder, domain, ...segments);
  }
}
